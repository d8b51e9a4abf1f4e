import { reader, signIn, takeOver, testOffice } from './program.js';

const name = 'an invited computer gets a competition on loan, and its order becomes that of the office';
await testOffice(import.meta.url, name, shareLoan, '../../examples/weekend.json');

async function shareLoan(first, second) {
    const [anna, vera] = [reader(first.page), reader(second.page)];
    await anna.press('Кабинет');
    await signIn(first.page);
    await anna.press('Доступные мне соревнования');
    await anna.press('Подготовить по аккаунту');
    await takeOver(first.page, 'Подготовить соревнование');
    await anna.press('Обмен');
    await anna.press('Создать приглашение для локальной сети');
    const invitation = await (await first.page.waitForSelector('#desktop-event-exchange input[readonly]')).evaluate((input) => input.value);
    await anna.shows('Этот компьютер готов к обмену стартами');

    await vera.press('Кабинет');
    await signIn(second.page);
    await vera.press('Соревнования');
    await second.page.locator('::-p-text(Принять приглашение для локальной сети)').click();
    await vera.find('Код полученного приглашения').fill(invitation);
    await takeOver(second.page, 'Принять приглашение');

    await anna.press('Старты');
    await openPanel(first.page);
    await anna.find('IPv4-адрес этого компьютера').fill('10.0.0.1');
    await anna.press('Запустить координатор');
    await anna.shows('Координатор стартов работает.');
    const code = await first.page.$eval('.lan-access dd:last-child', (code) => code.textContent);

    await vera.press('Старты');
    await vera.find('Длительность одного выступления, с').fill('420');
    await vera.press('Предпросмотр жеребьёвки');
    await vera.press('Сохранить редакцию');
    await vera.shows('Стартовый лист сохранён.');
    await openPanel(second.page);
    await vera.find('IPv4-адрес координатора стартов').fill('10.0.0.1');
    await vera.find('Код допуска координатора').fill(code);
    await vera.press('Подключить получение');
    await vera.press('Сверить стартовый лист с координатором');
    await vera.find('Причина изменения порядка на координаторе').fill('Первый порядок');
    await vera.find('Подтверждаю перенос предложенного порядка на координатор').click();
    await vera.press('Подтвердить передачу');
    await vera.shows('Координатор сохранил стартовый лист. Редакция 1.');

    await vera.press('Состав');
    await vera.shows('Подтверждённый лист координатора · редакция 1');
}

function openPanel(page) {
    return page.locator('#desktop-event-draw details summary').click();
}
