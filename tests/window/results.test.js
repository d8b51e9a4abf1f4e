import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openExample, reader, startProgram } from './program.js';

const { page, stop } = await startProgram();
after(stop);

const type = async (...keys) => {
    for (const key of keys) await (/^[A-Z]/.test(key) ? page.keyboard.press(key) : page.keyboard.type(key));
};

test('the marks of a whole program are entered without the mouse, and give its places', async () => {
    await openExample(page);
    await reader(page).press('Результаты — Полоса препятствий');
    await (await page.waitForSelector('.desktop-result-pairs-table button')).focus();
    for (const [i, mark] of ['7,5', '8', '6,5', '8'].entries()) {
        await type('Enter');
        await page.waitForSelector('[name^="mark:"]:focus');
        for (const _ of await page.$$('[name^="mark:"]')) await type(mark, 'Tab');
        await type('ArrowDown', 'Tab', '0', 'Tab', '0', 'Tab', 'Анна', 'Tab', 'Space', 'Tab', 'Tab', 'Enter');
        await page.waitForFunction((i) => document.querySelectorAll('tr')[i + 1].cells[4].innerText.includes('%'), {}, i);
        await page.waitForSelector('.desktop-result-pairs-table :focus');
    }
    const places = await page.$$eval('.results-places td:first-child', (cells) => cells.map((cell) => cell.innerText));
    assert.deepEqual(places, ['1 (разделено)', '1 (разделено)', '3', '4']);
});
