import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openCopy, reader, signIn, startProgram, startService, takeOver } from './program.js';

const service = await startService('../../examples/weekend.json');
after(service.stop);
const { page, stop } = await startProgram(service.options);
after(stop);

const { find, press, shows } = reader(page);

test('a lent competition is drawn, decided on with the site over a broken line, and handed to the next operator', async () => {
    await press('Кабинет');
    await signIn(page);
    await press('Доступные мне соревнования');
    await press('Подготовить по аккаунту');
    const code = await takeOver(page, 'Подготовить соревнование');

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
    await signIn(page);
    await press('К соревнованиям');
    await press('На компьютере');
    await press('Открыть по коду оператора');
    await openCopy(page, code);
    await press('Резервные копии');
    await takeOver(page, 'Принять соревнование');
    await shows('Доступно без интернета до');
    await press('Старты — Пони, тест 2.1');
    await shows('Редакция 1 · Жеребьёвка');
});
