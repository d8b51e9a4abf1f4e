import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { makeRoster, openRoster, reader, startProgram } from './program.js';

const { page, home, stop } = await startProgram();
after(stop);
const { press, shows } = reader(page);

test('no page of a competition is wider than the smallest window, however long the names are', async () => {
    const name = 'Достопримечательность'.repeat(3);
    const judges = ['H', 'C', 'B'].map((position) => [position, position + name]);
    const starts = [[name, name, name, name], ...Array.from({ length: 30 }, (_, i) => [`Всадник ${i}`, 'Гранит'])];
    const programs = [{ name, arena: name, profile: 'pony_1_1_2016', judges, starts }];
    const { file, code } = makeRoster(home, { name, programs });
    await page.setViewport({ width: 640, height: 520 });
    await openRoster(page, file, code);

    for (const [section, content] of [
        ['Обзор', 'Допущено заявок'],
        ['Состав', 'Допущенных заявок'],
        ['Старты', 'Подготовка порядка стартов'],
        ['Результаты', 'Результаты по зачётам'],
        ['Выгрузки', 'Вид документа'],
        ['Обмен', 'Файл обмена'],
        ['Резервные копии', 'Версия приложения'],
    ]) {
        await press(section);
        await shows(content);
        const overflow = await page.evaluate(() => document.documentElement.scrollWidth - document.documentElement.clientWidth);
        assert.equal(overflow, 0, section);
    }
});

test('a preview comes into sight, and the scrollbar of its table with it', async () => {
    await press('Выгрузки');
    await page.select('.report-workspace select', 'final_protocol');
    await press('Предпросмотр');
    await page.waitForFunction(() => document.querySelector('.desktop-report-document')?.getBoundingClientRect().top < innerHeight / 2);
    assert(await page.$$eval('.desktop-report-table', (tables) => tables.every((table) => table.offsetHeight < innerHeight)));
});
