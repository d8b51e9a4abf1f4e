import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { after, test } from 'node:test';
import { reader, startProgram, startService } from './program.js';

const service = await startService('../../examples/weekend.json');
after(service.stop);
const { page, home, stop } = await startProgram(service.options);
after(stop);

const { find, press, shows } = reader(page);

test('the secretary takes a competition from her account, and leaves no trace of it but the competition', async () => {
    await press('Кабинет');
    await find('Электронная почта').fill('anna@example.org');
    await find('Пароль').fill('Пароль 0');
    await press('Войти');
    await shows('Веб-кабинет отклонил введённые данные');
    await find('Пароль').fill('Пароль 1');
    await page.keyboard.press('Enter');
    await find('Код из приложения').fill('123456');
    await page.keyboard.press('Enter');
    await shows('Орлова Анна');
    await press('Доступные мне соревнования');
    await press('Пакет и код переноса');
    await press('Получить пакет и код');
    const code = await (await page.waitForSelector('input[readonly]')).evaluate((input) => input.value);
    await find('Я сохранил код отдельно от состава').click();
    await press('Сохранить на компьютере');
    await page.waitForSelector('#roster-event-name');

    await press('Кабинет');
    service.answerNext({ path: '/api/v1/auth/logout', status: 503 });
    await press('Выйти');
    await shows('Сеанс на компьютере закрыт');
    for (const secret of ['Пароль 1', code, 'anna@example.org'])
        assert.equal(spawnSync('grep', ['-rslaF', secret, home]).stdout.toString(), '', secret); // files may come and go
});

test('the window goes on while the site is silent', async () => {
    service.answerNext({ path: '/api/v1/auth/login', silent: true });
    await find('Электронная почта').fill('anna@example.org');
    await find('Пароль').fill('Пароль 1');
    await page.keyboard.press('Enter');
    await shows('Входим…');
    await press('Рабочее соревнование');
    await press('Закрыть состав');
    await shows('Состав закрыт.');
});
