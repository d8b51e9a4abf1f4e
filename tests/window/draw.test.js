import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { openExample, reader, startProgram } from './program.js';

const { page, stop } = await startProgram();
after(stop);

const { find, press, shows, startList } = reader(page);

test('the secretary draws the starts of a program, draws them again, saves them and corrects them by hand', async () => {
    await openExample(page);
    await press('Старты — Пони, тест 1.1');
    await find('Длительность одного выступления, с').fill('420');
    await press('Предпросмотр жеребьёвки');
    await shows('Предпросмотр порядка');

    await press('Добавить перерыв');
    await find('Перерыв 1 после старта').fill('1');
    await find('Длительность перерыва 1, с').fill('600');
    await press('Предпросмотр жеребьёвки');
    await shows('Предпросмотр порядка');
    const drawn = await startList();
    await press('Сохранить редакцию');
    await shows('Стартовый лист сохранён. Редакция 1.');
    assert.deepEqual(await startList(), drawn);
    assert.deepEqual(drawn.slice(0, 3).map(([, , time]) => time), ['12:00:00', '12:17:00', '12:24:00']);

    await press('Ручная перестановка');
    await press('Старт 2 выше');
    await press('Проверить ручной порядок');
    await find('Причина новой редакции').fill('Просьба тренера');
    await find('Подтверждаю замену действующего стартового листа').click();
    await press('Сохранить редакцию');
    await shows('Стартовый лист сохранён. Редакция 2.');
    const riders = (list) => list.map(([, , , rider, horse]) => `${rider} · ${horse}`);
    const [first, second, ...others] = riders(drawn);
    assert.deepEqual(riders(await startList()), [second, first, ...others]);
});

test('the secretary saves the list of all pairs on paper and as a workbook', async () => {
    const save = async (kind, extension) => {
        await press(`Сохранить ${kind}`);
        await shows(extension);
        const [notice, directory] = await page.$$eval('.report-workspace-file p', (lines) => lines.map((line) => line.innerText));
        return readFileSync(join(directory, notice.split(' ')[1]), 'latin1');
    };
    await press('Выгрузки');
    await press('Предпросмотр');

    // On paper, the last row of a table has room for the notes below it. What is lower would get a sheet of its own.
    const report = await page.waitForSelector('.desktop-report-document');
    await page.emulateMediaType('print');
    const overhangs = await report.evaluate((report) => {
        report.dataset.printed = 'document';
        const tables = [...report.querySelectorAll('.table-with-text')];
        const findBottom = (element) => element.getBoundingClientRect().bottom;
        return tables.map((table) => findBottom(table.lastElementChild) - findBottom(table.querySelector('table')));
    });
    assert(overhangs.length > 0 && Math.max(...overhangs) <= 0, `notes lie ${overhangs} pixels below their table`);
    await page.emulateMediaType(null);

    const pageCounts = [...(await save('PDF', '.pdf')).matchAll(/\/Count (\d+)/g)].map(([, count]) => Number(count));
    assert(Math.max(...pageCounts) > 7, 'each program begins a page, and so do the sources');
    assert.match(await save('XLSX', '.xlsx'), /^PK/);
});
