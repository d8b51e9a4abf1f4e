import assert from 'node:assert/strict';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { exampleCode, openExample, reader, startProgram } from './program.js';

const { page, home, stop } = await startProgram();
after(stop);

const { find, press, shows, startList } = reader(page);

test('a competition comes back from its backup with the starts that were drawn', async () => {
    await openExample(page);
    await press('Старты — Пони, тест 1.1');
    await find('Длительность одного выступления, с').fill('420');
    await press('Предпросмотр жеребьёвки');
    await shows('Предпросмотр порядка');
    await press('Сохранить редакцию');
    await shows('Стартовый лист сохранён. Редакция 1.');
    const drawn = await startList();

    await press('Резервные копии');
    await press('Создать резервную копию');
    await shows('Сохранена копия');
    const files = await readdir(home, { recursive: true });
    const backup = files.find((file) => file.endsWith('.trevalon-backup'));

    await press('Закрыть состав');
    await press('Восстановить из копии');
    await (await page.waitForSelector('#backup-file')).uploadFile(join(home, backup));
    await find('Исходный код переноса').fill('A'.repeat(43));
    await press('Восстановить копию');
    await shows('Не удалось открыть резервную копию.');
    await find('Исходный код переноса').fill(exampleCode);
    await press('Восстановить копию');
    await press('Старты — Пони, тест 1.1');
    await shows('Редакция 1');
    assert.deepEqual(await startList(), drawn);
});
