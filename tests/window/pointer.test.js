import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openExample, reader, startProgram } from './program.js';

const { page, stop } = await startProgram();
after(stop);

// As a hand does it: both clicks go to one spot of the window, whatever is there by then.
async function doubleClick(element) {
    const { x, y, width, height } = await element.boundingBox();
    await page.mouse.click(x + width / 2, y + height / 2, { count: 2, delay: 50 });
}

const form = 'section.results-form:not([hidden])';
const focused = () => page.$eval(':focus', ({ name }) => name);
const typedMarks = () => page.$$eval(`${form} [name^="mark:"]`, (marks) => marks.filter(({ value }) => value).map(({ name, value }) => [name, value]));

test('both clicks of two hit the same, though a message appears between them or the page leads on', async () => {
    await openExample(page);
    await reader(page).press('Результаты — Пони, тест 1.1');
    for (const [pair, height] of [720, 1000].entries()) {
        await page.setViewport({ width: 1280, height });
        const button = await page.waitForSelector(`tr:nth-child(${pair + 1}) button`);
        await button.evaluate((button) => button.scrollIntoView({ block: 'center' }));
        await doubleClick(button);
        await page.waitForSelector('[name^="mark:"]:focus');
        const first = await focused();

        await page.keyboard.type('75');
        const marks = await page.$$(`${form} td:nth-child(3) input`); // of the first judge
        const places = await Promise.all(marks.map((mark) => mark.boundingBox()));
        const lowest = marks[places.findLastIndex((place) => place.y + place.height < height)]; // where the message floats
        await doubleClick(lowest);
        const [name, isSeen] = await lowest.evaluate((mark) => {
            const { x, bottom } = mark.getBoundingClientRect();
            return [mark.name, document.elementFromPoint(x + 9, bottom - 9) === mark];
        });
        assert(isSeen);
        await page.keyboard.type('9');
        assert.deepEqual(await typedMarks(), [[first, '75'], [name, '9']]);

        const save = await page.$(`${form} [name="draft"]`);
        await save.evaluate((button) => button.scrollIntoView({ block: 'center' }));
        await doubleClick(save);
        assert.equal(await focused(), first);
    }
});
