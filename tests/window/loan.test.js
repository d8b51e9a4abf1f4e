import { reader, testOffice } from './program.js';

const name = 'an invited computer gets a competition on loan, and its order becomes that of the office';
await testOffice(import.meta.url, name, shareLoan, '../../examples/weekend.json');

async function shareLoan(first, second) {
    const [anna, vera] = [reader(first.page), reader(second.page)];
    await signIn(anna, first.page);
    await anna.press('Доступные мне соревнования');
    await anna.press('Подготовить по аккаунту');
    await openCopy(anna, first.page, 'Подготовить соревнование');
    await anna.press('Обмен');
    await anna.press('Создать приглашение для локальной сети');
    const invitation = await valueOf(first.page, '#desktop-event-exchange');
    await anna.shows('Этот компьютер готов к обмену стартами');

    await signIn(vera, second.page);
    await vera.press('Соревнования');
    await second.page.locator('::-p-text(Принять приглашение для локальной сети)').click();
    await vera.find('Код полученного приглашения').fill(invitation);
    await openCopy(vera, second.page, 'Принять приглашение');

    await anna.press('Старты');
    await openPanel(first.page, 'draw');
    await anna.find('IPv4-адрес этого компьютера').fill('10.0.0.1');
    await anna.press('Запустить координатор');
    await anna.shows('Координатор стартов работает.');
    const code = await first.page.$eval('.lan-access dd:last-child', (code) => code.textContent);

    await vera.press('Старты');
    await vera.find('Длительность одного выступления, с').fill('420');
    await vera.press('Предпросмотр жеребьёвки');
    await vera.press('Сохранить редакцию');
    await vera.shows('Стартовый лист сохранён.');
    await openPanel(second.page, 'draw');
    await vera.find('IPv4-адрес координатора').fill('10.0.0.1');
    await vera.find('Код допуска').fill(code);
    await vera.press('Сверить стартовый лист с координатором');
    await vera.find('Причина изменения порядка на координаторе').fill('Первый порядок');
    await vera.find('Подтверждаю перенос предложенного порядка на координатор').click();
    await vera.press('Подтвердить передачу');
    await vera.shows('Координатор сохранил стартовый лист. Редакция 1.');

    await vera.press('Обмен');
    await openPanel(second.page, 'exchange');
    await vera.find('IPv4-адрес координатора стартов').fill('10.0.0.1');
    await vera.find('Код допуска координатора').fill(code);
    await vera.press('Подключить получение');
    await vera.press('Состав');
    await vera.shows('Подтверждённый лист координатора · редакция 1');
}

async function signIn({ press, find, shows }, page) {
    await press('Кабинет');
    await find('Электронная почта').fill('anna@example.org');
    await find('Пароль').fill('Пароль 1');
    await press('Войти');
    await find('Код из приложения').fill('123456');
    await page.keyboard.press('Enter');
    await shows('Орлова Анна');
}

// With a new personal code, which the copy then opens with.
async function openCopy({ press, find }, page, button) {
    await press('Сгенерировать личный код');
    const code = await valueOf(page, '.managed-generated');
    await find('Я сохранил личный код оператора').click();
    await press(button);
    await press('Готово');
    await find('Личный код оператора').fill(code);
    await press('Открыть состав');
    await page.waitForSelector('#roster-event-name');
}

async function valueOf(page, around) {
    const input = await page.waitForSelector(`${around} input[readonly]`);
    return input.evaluate((input) => input.value);
}

function openPanel(page, section) {
    return page.locator(`#desktop-event-${section} .lan-details summary`).click();
}
