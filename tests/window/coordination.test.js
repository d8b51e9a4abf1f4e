import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { makeRoster, openRoster, reader, testOffice } from './program.js';

await testOffice(import.meta.url, 'the reserve goes on with the confirmed starts, and gives the role back', failOver);

async function failOver(anna, vera) {
    const { file, code } = makeRoster(anna.home, {
        programs: [
            {
                name: 'Шаг',
                startsAt: '2026-09-12T06:00:00Z',
                judges: [['C', 'Орлова Вера']],
                starts: [
                    ['Белова', 'Гранит'],
                    ['Громов', 'Буран'],
                ],
            },
        ],
    });
    for (const { page } of [anna, vera]) await openRoster(page, file, code);
    const [main, reserve] = [reader(anna.page), reader(vera.page)];

    // The main computer decides alone at first.
    await main.press('Старты');
    await main.find('Длительность одного выступления, с').fill('300');
    await main.press('Предпросмотр жеребьёвки');
    await main.press('Сохранить редакцию');
    await main.shows('Стартовый лист сохранён.');
    const order = await main.startList();
    await openPanel(anna.page, 'Сделать этот компьютер координатором');
    await main.find('IPv4-адрес этого компьютера').fill('10.0.0.1');
    await anna.page.keyboard.press('Enter');
    await main.shows('Координатор стартов работает.');
    await main.press('Резервные копии');
    await main.press('Создать резервную копию');
    await main.shows('Сохранена копия');
    await main.press('Старты');
    await main.press('Остановить координатор');

    await reserve.press('Старты');
    await openPanel(vera.page);
    await carry(anna, vera, 'Файл копии координатора', '.trevalon-backup', 'Подготовить резерв из копии');
    await reserve.shows('Копия готова.');
    await reserve.find('IPv4-адрес этого компьютера').fill('10.0.0.2');
    await reserve.press('Запустить приём на резерве');
    await main.find('IPv4-адрес резерва').fill('10.0.0.2');
    await main.find('Код резерва').fill(await readCode(vera.page));
    await anna.page.keyboard.press('Enter');
    await main.shows('Координатор стартов работает с резервом.');
    await reserve.shows('Резерв привязан к основному компьютеру');

    await main.press('Сверить стартовый лист с координатором');
    await main.find('Причина изменения порядка на координаторе').fill('Первый порядок');
    await main.find('Подтверждаю перенос предложенного порядка на координатор').click();
    await anna.page.keyboard.press('Enter');
    await main.shows('Координатор сохранил стартовый лист.');

    await pressByKey(anna.page, 'Остановить координатор'); // it may have come up under the header
    await reserve.find('Основной компьютер выключен или отключён от сети').click();
    await reserve.press('Активировать резервный координатор');
    await reserve.shows(' · Координатор');
    assert.deepEqual(await reserve.startList(), order);

    await reserve.press('Остановить координатор');
    await main.press('Создать запрос возврата');
    const request = await (await anna.page.waitForSelector('textarea[readonly]:focus')).evaluate(({ value }) => value);
    await reserve.find('Запрос возврата с основного компьютера').click();
    await vera.page.keyboard.sendCharacter(request.replace(/.{76}/g, '$&\n')); // a message has broken it into lines
    await reserve.find('Подтверждаю завершение работы резерва в роли координатора').click();
    await reserve.press('Сохранить файл передачи');
    await reserve.shows('Резерв завершил работу координатора.');
    await carry(vera, anna, 'Файл передачи роли', '.trevalon-lan-return', 'Принять журнал координатора');
    await main.shows('Роль возвращена.');

    // The next reserve is the former one, and the main computer decides through it again.
    await main.press('Создать файл повторной подготовки');
    await main.shows('Сохранён файл повторной подготовки');
    await carry(anna, vera, 'Файл с основного компьютера', '.trevalon-lan-rearm', 'Подготовить резерв повторно');
    await reserve.shows('Резерв подготовлен.');
    await vera.page.keyboard.type('10.0.0.2');
    await vera.page.keyboard.press('Enter');
    await reserve.shows('Приём от основного компьютера включён.');
    await main.find('IPv4-адрес этого компьютера').fill('10.0.0.1');
    await main.find('IPv4-адрес резерва').fill('10.0.0.2');
    await main.find('Код резерва').fill(await readCode(vera.page));
    await anna.page.keyboard.press('Enter');
    await main.shows('Координатор стартов работает с резервом.');
    await main.shows(' · Координатор');
    assert.deepEqual(await main.startList(), order);
}

async function openPanel(page, ...others) {
    for (const summary of ['Передача стартов по локальной сети', 'Резервный компьютер', ...others]) {
        await (await page.waitForSelector(`summary::-p-text(${summary})`)).press('Enter');
    }
}

async function readCode(page) {
    const code = await page.waitForSelector('.lan-access dd:last-child code');
    return code.evaluate(({ innerText }) => innerText);
}

async function carry(from, to, label, extension, button) {
    const name = readdirSync(from.home, { recursive: true }).find((name) => name.endsWith(extension));
    const picker = await to.page.waitForSelector(`::-p-aria([name="${label} (${extension})"])`);
    await picker.uploadFile(join(from.home, name));
    await pressByKey(to.page, button);
}

async function pressByKey(page, button) {
    await (await page.waitForSelector(`::-p-aria([name="${button}"][role="button"])`)).focus();
    await page.keyboard.press('Enter');
}
