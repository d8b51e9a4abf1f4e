import assert from 'node:assert/strict';
import { openExample, reader, testOffice } from './program.js';

await testOffice(import.meta.url, 'three computers share one start order, though a wrong one decided first', shareOrder);

async function shareOrder(anna, vera, oleg) {
    for (const { page } of [anna, vera, oleg]) {
        await openExample(page);
        await reader(page).press('Старты');
        await page.locator('summary::-p-text(Передача стартов по локальной сети)').click();
    }
    const [main, station, wrong] = [anna, vera, oleg].map(({ page }) => reader(page));

    // On the day before, somebody made a station the coordinator.
    await draw(oleg.page);
    const wrongCode = await coordinate(oleg.page, '10.0.0.3');
    await wrong.press('Отправить остальным');
    await confirm(oleg.page);
    await connect(vera.page, '10.0.0.3', wrongCode);
    await station.shows('Порядок ниже подтверждён');
    await wrong.press('Остановить координатор');

    await draw(anna.page);
    const code = await coordinate(anna.page, '10.0.0.1');
    await main.press('Отправить остальным');
    await confirm(anna.page);
    for (const { page } of [vera, oleg]) {
        await connect(page, '10.0.0.1', code);
        await pressByKey(page, 'Взять порядки этого координатора'); // it may have come up under the header
        await reader(page).shows('Порядок ниже подтверждён координатором и обновляется сам.');
        assert.deepEqual(await reader(page).startList(), await main.startList());
    }
    await main.shows('Этот порядок получают подключённые компьютеры.'); // also when it took them long to connect

    // A station replaces the order, and everybody has the new one without pressing anything.
    await draw(vera.page);
    await station.press('Предложить координатору');
    await confirm(vera.page);
    for (const { shows, startList } of [main, wrong]) {
        await shows('Редакция 3 · ');
        assert.deepEqual(await startList(), await station.startList());
    }

    // Whoever takes the coordinator's place goes on with the orders of the office, and not with his own of the day before.
    await main.press('Остановить координатор');
    await wrong.shows('Возможно, уже действует другой порядок.');
    await pressByKey(oleg.page, 'Запустить координатор');
    await wrong.find('Другой координатор остановлен и больше не нужен').click();
    await wrong.press('Продолжить с подтверждёнными порядками');
    await wrong.shows('Этот порядок получают подключённые компьютеры.');
    assert.deepEqual(await wrong.startList(), await station.startList());
}

async function pressByKey(page, button) {
    await (await page.waitForSelector(`::-p-aria([name="${button}"][role="button"])`)).focus();
    await page.keyboard.press('Enter');
}

async function draw(page) {
    const { find, press, shows } = reader(page);
    await find('Длительность одного выступления, с').fill('300');
    await press('Предпросмотр жеребьёвки');
    await press('Сохранить редакцию');
    await shows('Стартовый лист сохранён.');
}

async function coordinate(page, address) {
    await page.locator('summary::-p-text(Сделать этот компьютер координатором)').click();
    await reader(page).find('IPv4-адрес этого компьютера').fill(address);
    await page.keyboard.press('Enter');
    await reader(page).shows('Координатор стартов работает.');
    return page.$eval('.lan-access dd:last-child code', ({ innerText }) => innerText);
}

async function connect(page, address, code) {
    // `fill` would empty the field unseen by the page, which may put the earlier address back.
    const field = await reader(page).find('IPv4-адрес координатора стартов').waitHandle();
    await field.evaluate((field) => field.select());
    await field.type(address);
    await reader(page).find('Код допуска координатора').fill(code);
    await page.keyboard.press('Enter');
}

async function confirm(page) {
    const { find, press, shows } = reader(page);
    await find('Причина изменения порядка на координаторе').fill('Порядок дня');
    await find('Подтверждаю перенос предложенного порядка на координатор').click();
    await press('Подтвердить передачу');
    await shows('Координатор сохранил стартовый лист.');
}
