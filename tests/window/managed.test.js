import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { reader, startProgram, startService } from './program.js';

const service = await startService('../../examples/weekend.json');
after(service.stop);
const { page, stop } = await startProgram(service.options);
after(stop);

const { find, press, shows } = reader(page);

async function signIn() {
    await find('Электронная почта').fill('anna@example.org');
    await find('Пароль').fill('Пароль 1');
    await page.keyboard.press('Enter');
    await find('Код из приложения').fill('123456');
    await page.keyboard.press('Enter');
    await shows('Орлова Анна');
}

// Makes a code for the operator, and goes on with it to the opened copy.
async function takeOver(button) {
    await press('Сгенерировать личный код');
    const code = await (await page.waitForSelector('.managed-generated input')).evaluate((input) => input.value);
    await find('Я сохранил личный код оператора').click();
    await press(button);
    await press('Готово');
    await open(code);
    return code;
}

async function open(code) {
    await find('Личный код оператора').fill(code);
    await page.keyboard.press('Enter');
    await page.waitForSelector('#roster-event-name');
}

test('a lent competition is drawn, decided on with the site over a broken line, and handed to the next operator', async () => {
    await press('Кабинет');
    await signIn();
    await press('Доступные мне соревнования');
    await press('Подготовить по аккаунту');
    const code = await takeOver('Подготовить соревнование');

    await press('Старты — Пони, тест 2.1');
    await find('Длительность одного выступления, с').fill('420');
    await press('Предпросмотр жеребьёвки');
    await find('Причина новой редакции').fill('Снялась пара');
    await find('Подтверждаю замену действующего стартового листа').click();
    await press('Сохранить редакцию');
    await press('Проверить отправку стартов');
    await find('Отправить локальную редакцию').click();
    await find('Причина решения').fill('Жеребьёвка при судьях');
    service.answerNext({ path: '/api/v1/desktop-draw-sync/managed/*/programs/*/confirm', status: 503 });
    await press('Подтвердить решение на сайте');
    await press('Повторить отправку решения');
    await shows('Решение принято сайтом');
    const [own, onSite] = await page.$$eval('.draw-list-table', (tables) =>
        tables.map(({ tBodies: [{ rows }] }) => [...rows].map(({ cells }) => [...cells].map((cell) => cell.innerText))),
    );
    assert.deepEqual(
        onSite.map(([position, pair]) => [position, pair]),
        own.map(([position, , , athlete, horse]) => [position, `${athlete} · ${horse}`]),
    );

    service.answerNext({ withdraw: true });
    service.answerNext({ account: '0a000000-0000-4000-8000-000000000002' });
    await page.evaluate(() => window.dispatchEvent(new Event('focus')));
    await shows('Только просмотр и резервная копия');
    await press('Кабинет');
    await press('Выйти');
    await signIn();
    await press('К соревнованиям');
    await press('На компьютере');
    await press('Открыть по коду оператора');
    await open(code);
    await press('Резервные копии');
    await takeOver('Принять соревнование');
    await shows('Доступно без интернета до');
    await press('Старты — Пони, тест 2.1');
    await shows('Редакция 1 · Жеребьёвка');
});
