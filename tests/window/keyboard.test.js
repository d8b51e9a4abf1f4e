import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openExample, reader, startProgram } from './program.js';

const { page, stop } = await startProgram();
after(stop);
const { find, press } = reader(page);
const hasFocus = (selector) => page.waitForSelector(`${selector}:focus`);

test('what has the focus is never hidden under the header of the window', async () => {
    await openExample(page);
    await press('Старты — Пони, тест 1.1');
    await find('Длительность одного выступления, с').fill('420');
    await press('Предпросмотр жеребьёвки');
    for (const [width, height] of [
        [1040, 720],
        [640, 520],
    ]) {
        await page.setViewport({ width, height });
        await (await page.waitForSelector('.draw-preview form button')).focus(); // below a list that is taller than the window
        await page.keyboard.down('Shift');
        for (let i = 0; i < 10; i++) {
            await page.keyboard.press('Tab');
            const hidden = await page.evaluate(async () => {
                for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
                const { left, top } = document.activeElement.getBoundingClientRect();
                return !document.activeElement.contains(document.elementFromPoint(left + 8, top + 8));
            });
            const name = await page.evaluate(() => document.activeElement.outerHTML.slice(0, 100));
            assert(!hidden, `${name} at ${width} × ${height}`);
        }
        await page.keyboard.up('Shift');
    }
    await page.setViewport(null);
});

test('whoever scrolls on while something runs is not brought back to its button', async () => {
    await press('Отменить предпросмотр'); // or closing would ask
    await press('Резервные копии');
    await page.setViewport({ width: 900, height: 300 });
    await page.evaluate(() => {
        const { invoke } = trevalon;
        const openLate = () => new Promise((opened) => setTimeout(opened, 500));
        window.trevalon = { ...trevalon, invoke: (name, ...rest) => (/folder$/.test(name) ? openLate() : invoke(name, ...rest)) };
    });
    const button = await find('Открыть папку резервных копий').waitHandle();
    await button.click();
    await page.evaluate(() => scrollTo(0, 0));
    await page.waitForFunction((button) => !button.disabled && button.matches(':focus'), {}, button);
    assert.equal(await page.evaluate(() => scrollY), 0);
    await page.setViewport(null);
});

test('the focus stays on the page when what had it goes', async () => {
    await press('Обновить проверку'); // is disabled for a moment
    await hasFocus('button');
    await press('Закрыть состав');
    await hasFocus('#desktop-main');
    await press('Восстановить из копии');
    await press('Вернуться');
    await hasFocus('button[aria-expanded="false"]');
});
