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
    const marks = ['7,5', '8', '6,5', '8'];
    for (const [i, mark] of marks.entries()) {
        await type('Enter');
        await page.waitForSelector('[name^="mark:"]:focus');
        const gaps = await page.$$eval('[name^="mark:"]', (fields) => fields.filter((field) => !field.value).length);
        for (let gap = 0; gap < gaps; gap++) await type(mark, 'Enter');
        // The next pair is typed while this one is saved.
        await type('ArrowDown', 'Enter', '0', 'Enter', '0', 'Enter', 'Анна', 'Enter', 'Space', 'Enter', 'Enter');
        const next = marks[i + 1];
        if (next) await type('Enter', next);
        await page.waitForFunction((i) => document.querySelectorAll('tr')[i + 1].cells[4].innerText.includes('%'), {}, i);
        if (next) assert.equal(await page.$eval(':focus', (field) => field.value), next);
        await type('Escape');
        await page.waitForSelector('.desktop-result-pairs-table :focus');
    }
    const places = await page.$$eval('.results-places td:first-child', (cells) => cells.map((cell) => cell.innerText));
    assert.deepEqual(places, ['1 (разделено)', '1 (разделено)', '3', '4']);
});
