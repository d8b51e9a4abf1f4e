import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { makeRoster, openRoster, reader, startProgram } from './program.js';

// The computers of an office have private addresses. Here 10.0.0.1 is both of them, in a network of this test's own.
const network = 'ip link set lo up && ip address add 10.0.0.1/8 dev lo && exec "$0" "$1"';

if (!process.env.OFFICE) {
    test('two programs exchange marks, and a difference is settled without the mouse', () => {
        const { NODE_TEST_CONTEXT, ...env } = process.env;
        const command = ['--user', '--map-root-user', '--net', 'sh', '-c', network, process.execPath];
        execFileSync('unshare', [...command, fileURLToPath(import.meta.url)], {
            env: { ...env, OFFICE: '1' },
            stdio: 'inherit',
        });
    });
} else {
    const programs = [await startProgram(), await startProgram()];
    try {
        await exchange(...programs);
    } finally {
        for (const program of programs) await program.stop();
    }
}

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
