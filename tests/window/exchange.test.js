import assert from 'node:assert/strict';
import { makeRoster, openRoster, reader, testOffice } from './program.js';

await testOffice(import.meta.url, 'two programs exchange marks, and a difference is settled without the mouse', exchange);

async function exchange(anna, vera) {
    const { file, code } = makeRoster(anna.home, {
        programs: [
            {
                name: 'Шаг',
                judges: [
                    ['C', 'Орлова Вера'],
                    ['H', 'Ким Олег'],
                    ['B', 'Ершов Пётр'],
                ],
                starts: [['Белова', 'Гранит']],
            },
        ],
    });
    for (const { page } of [anna, vera]) await openRoster(page, file, code);

    await enter(anna.page, '7,5');
    await enter(vera.page, '8');
    await start(anna.page, 'Ведущий компьютер', 'Включить локальный обмен');
    await start(vera.page, 'Подключиться к ведущему', 'Подключиться');
    await reader(vera.page).shows('Связь установлена.');
    assert.equal(await vera.page.$eval('code', (address) => address.innerText), '10.0.0.1');
    for (const { page } of [anna, vera]) await reader(page).shows('Конфликт оценок');

    await vera.page.focus('.score-sync-resolution select');
    for (const key of ['ArrowDown', 'Tab', 'Enter']) await vera.page.keyboard.press(key);
    await reader(vera.page).shows('Решение сохранено в журнале.');
    for (const { page } of [anna, vera]) {
        await reader(page).shows('Операций в журнале — 3.');
        assert.equal(await page.$('.score-sync-resolution'), null);
    }
}

async function start(page, mode, button) {
    await reader(page).press('Обмен');
    await reader(page).find(mode).click();
    await page.locator('.score-lan-address').fill('10.0.0.1');
    await reader(page).press(button);
    await reader(page).find('Остановить локальный обмен').wait();
}

// A draft with the first mark of the first sheet.
async function enter(page, mark) {
    await reader(page).press('Результаты');
    await page.locator('.desktop-result-pairs-table button').click();
    await page.locator('[name^="mark:"]').fill(mark);
    await reader(page).press('Сохранить черновик');
    await reader(page).shows('Черновик сохранён.');
}
