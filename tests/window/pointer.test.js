import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { openExample, reader, startProgram } from './program.js';

const { page, stop } = await startProgram();
after(stop);

// As a hand does it: both clicks go to one spot of the window, whatever is there by then.
async function doubleClick(element) {
    const { x, y, width, height } = await element.boundingBox();
    await page.mouse.click(x + width / 2, y + height / 2, { count: 2, delay: 50 });
}
// For the robot these are two clicks, as slow ones are for the engine.
async function clickSlowlyTwice(element) {
    const { x, y, width, height } = await element.boundingBox();
    await page.mouse.click(x + width / 2, y + height / 2);
    await sleep(100); // the page may lead on meanwhile
    await page.mouse.click(x + width / 2 + 9, y + height / 2 + 6);
}
// The button of the mouse comes up elsewhere, so that nothing was clicked.
async function slipOff(element) {
    const { x, y, width, height } = await element.boundingBox();
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2, y - 9);
    await page.mouse.up();
}

const form = 'section.results-form:not([hidden])';
const focused = () => page.$eval(':focus', ({ name }) => name);
const typedMarks = () => page.$$eval(`${form} [name^="mark:"]`, (marks) => marks.filter(({ value }) => value).map(({ name, value }) => [name, value]));

test('both clicks of two hit the same, though a message appears between them or the page leads on', async () => {
    await openExample(page);
    await reader(page).press('Результаты — Пони, тест 1.1');
    const hands = [doubleClick, clickSlowlyTwice].flatMap((clickTwice) => [720, 1000].map((height) => [clickTwice, height]));
    for (const [pair, [clickTwice, height]] of hands.entries()) {
        await page.setViewport({ width: 1280, height });
        const button = await page.waitForSelector(`tr:nth-child(${pair + 1}) button`);
        await button.evaluate((button) => button.scrollIntoView({ block: 'center' }));
        await clickTwice(button);
        await page.waitForSelector('[name^="mark:"]:focus');
        const first = await focused();

        await page.keyboard.type('75');
        const marks = await page.$$(`${form} td:nth-child(3) input`); // of the first judge
        const places = await Promise.all(marks.map((mark) => mark.boundingBox()));
        const lowest = marks[places.findLastIndex((place) => place.y + place.height < height)]; // where the message floats
        await clickTwice(lowest);
        const [name, isSeen] = await lowest.evaluate((mark) => {
            const { x, bottom } = mark.getBoundingClientRect();
            return [mark.name, document.elementFromPoint(x + 9, bottom - 9) === mark];
        });
        assert(isSeen);
        await page.keyboard.type('9');
        assert.deepEqual(await typedMarks(), [[first, '75'], [name, '9']]);
        await lowest.evaluate((mark) => mark.select());
        await clickTwice(lowest);
        await page.keyboard.type('8');
        assert.deepEqual(await typedMarks(), [[first, '75'], [name, '8']]);

        const box = await page.$(`${form} [name="transferred"]`);
        await box.evaluate((box) => box.scrollIntoView({ block: 'center' }));
        await slipOff(box);
        await clickTwice(box);
        assert(await box.evaluate((box) => box.checked));

        const save = await page.$(`${form} [name="draft"]`);
        await save.evaluate((button) => button.scrollIntoView({ block: 'center' }));
        await clickTwice(save);
        assert.equal(await focused(), first);
    }
});

test('a selected value that is dragged stays in its field, and is replaced by what is typed', async () => {
    const [from, to] = await page.$$(`${form} [name^="mark:"]`);
    await from.evaluate((mark) => {
        mark.scrollIntoView({ block: 'center' });
        mark.select();
    });
    const [start, end] = [await from.boundingBox(), await to.boundingBox()];
    await page.mouse.move(start.x + 14, start.y + start.height / 2);
    await page.mouse.down();
    await page.mouse.move(end.x + 14, end.y + end.height / 2, { steps: 9 });
    await page.mouse.up();
    await page.keyboard.type('9');
    assert.deepEqual(await page.evaluate((...marks) => marks.map(({ value }) => value), from, to), ['9', '']);
});

test('what is pasted replaces a number that was clicked twice', async () => {
    await page.evaluate(() => addEventListener('contextmenu', (event) => event.preventDefault())); // it would wait for its user
    const mark = await page.$(`${form} [name^="mark:"]`);
    await mark.evaluate((mark) => mark.scrollIntoView({ block: 'center' }));
    await doubleClick(mark);
    await mark.click({ button: 'right' });
    await page.keyboard.sendCharacter('6');
    assert.equal(await mark.evaluate(({ value }) => value), '6');
});

test('whoever misses a button by a little hits it with the next click', async () => {
    const button = await page.$('tr:nth-child(5) button');
    await button.evaluate((button) => button.scrollIntoView({ block: 'center' }));
    const { x, y } = await button.boundingBox();
    await page.mouse.click(x - 3, y + 9);
    await page.mouse.click(x + 9, y + 9);
    assert.equal(await page.$eval(`${form} h3`, ({ innerText }) => innerText), await button.evaluate(({ innerText }) => innerText));
});

test('a slow click on a field that has come under the pointer changes no value, nor does what is typed then', async () => {
    for (const mark of await page.$$(`${form} [name^="mark:"]`)) await mark.type('7');
    for (const key of ['Enter', 'ArrowDown', 'Enter', '0', 'Enter', '0', 'Enter', 'A', 'Enter', ' ']) await page.keyboard.press(key);
    const values = () => page.$$eval(`${form} [name]`, (fields) => fields.map(({ value }) => value));
    const typed = await values();

    const [button, errors] = [await page.$('tr:nth-child(5) button'), await page.$(`${form} [name="technicalErrors"]`)];
    await button.evaluate((button) => button.scrollIntoView({ block: 'center' }));
    const { y } = await button.boundingBox();
    const { x } = await errors.boundingBox();
    await page.mouse.click(x + 9, y + 9);
    await page.waitForSelector('[name^="mark:"]:focus');
    await errors.evaluate((errors, y) => scrollBy(0, errors.getBoundingClientRect().top - y), y);
    await page.mouse.click(x + 9, y + 9);
    // News on the page give the focus back to what has lost it.
    await page.evaluate(async () => {
        document.body.append('');
        for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    });
    await page.keyboard.press('Tab');
    await page.keyboard.type('4');
    assert.deepEqual(await values(), typed);
    await reader(page).shows('Ввод остановлен');
});

// Presses where something was, whatever is there by now.
const pressAt = ({ x, y, width, height }) => page.mouse.click(x + width / 2, y + height / 2);

test('one section after the other is opened at the places where they were, whatever each was scrolled', async () => {
    const sections = await page.$$('.desktop-event-nav button');
    for (const [width, scrolled] of [[1280, 0], [1280, 9999], [900, 9999], [640, 0], [640, 9999]]) {
        await page.setViewport({ width, height: 720 });
        await page.evaluate((top) => scrollTo(0, top), scrolled);
        const places = await Promise.all(sections.map((section) => section.boundingBox()));
        for (const [i, section] of sections.entries()) {
            await pressAt(places[i]);
            assert(await section.evaluate((button) => button.matches('[aria-current]')), `${i} at ${width}, ${scrolled}`);
        }
    }
});

test('a start moves on to the end of the order under a pointer that rests', async () => {
    const { find, press, shows } = reader(page);
    await page.setViewport({ width: 1280, height: 1000 });
    await press('Обзор');
    await press('Старты — Пони, тест 1.1');
    await find('Длительность одного выступления, с').fill('420');
    await press('Предпросмотр жеребьёвки');
    await press('Сохранить редакцию');
    await press('Ручная перестановка');
    const starts = () => page.$$eval('.draw-reorder li > span:nth-child(2)', (names) => names.map((name) => name.innerText));
    const [moved, ...others] = await starts();
    const button = await find('Старт 1 ниже').waitHandle();
    await button.evaluate((button) => button.scrollIntoView());
    const place = await button.boundingBox();
    for (const _ of others) await pressAt(place);
    assert.deepEqual(await starts(), [...others, moved]);
});
