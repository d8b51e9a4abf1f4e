import assert from 'node:assert/strict';
import { makeRoster, openRoster, reader, testOffice } from './program.js';

await testOffice(import.meta.url, 'a right time replaces the wrong one of another computer, which nobody has to confirm', correct);

async function correct(anna, vera) {
    const { file, code } = makeRoster(anna.home, {
        programs: [
            {
                name: 'Маршрут',
                discipline: 'show_jumping',
                profile: 'rider_kids_90cm_b2',
                judges: [['JURY', 'Ким Олег']],
                starts: [['Белова', 'Гранит']],
            },
        ],
    });
    for (const { page } of [anna, vera]) await openNorms(page, file, code);
    await connect(anna.page, 'Ведущий компьютер', 'Включить локальный обмен');
    await connect(vera.page, 'Подключиться к ведущему', 'Подключиться');

    await enter(anna.page, '58,12');
    await reader(anna.page).shows('Подтверждённый протокол сохранён, результат рассчитан.');
    await reader(vera.page).shows('Редакция 1 · с другого компьютера');
    await enter(vera.page, '58,21');
    await reader(vera.page).press('Перейти к сверке');
    await reader(vera.page).find('Редакция 2 · черновик, сохранён здесь').click();
    await vera.page.locator('.jumping-review [name=operatorName]').fill('Вера');
    await vera.page.locator('.jumping-review [type=checkbox]').click();
    await reader(vera.page).press('Подтвердить выбранный протокол');
    await reader(vera.page).shows('Протокол сверён и сохранён.');

    // Whoever types the same has compared it.
    await reader(anna.page).shows('Редакция 2 · сохранена здесь');
    await enter(anna.page, '58,21', 'Описка');
    for (const { page } of [anna, vera]) {
        await reader(page).shows('В этой программе нет протоколов для сверки.');
        const result = await page.$eval('section.results-form .saved-result-summary', (summary) => summary.innerText);
        assert.match(result, /Время для определения места 58,210 с/);
    }
}

async function openNorms(page, file, code) {
    await openRoster(page, file, code);
    await reader(page).press('Результаты');
    await reader(page).find('Способ хронометража').fill('electronic');
    await reader(page).find('Норма времени маршрута, с').fill('60');
    await reader(page).press('Сохранить нормы');
    await reader(page).shows('Нормы времени сохранены.');
}

async function connect(page, mode, button) {
    await page.locator('summary ::-p-text(Обмен протоколами конкура)').click();
    await reader(page).find(mode).click();
    await page.locator('.score-lan-address').fill('10.0.0.1');
    await reader(page).press(button);
    await reader(page).find('Остановить локальный обмен').wait();
}

// The protocol of the only pair, as it stands on paper.
async function enter(page, time, reason) {
    await page.locator('.desktop-result-pairs-table button').click();
    const field = (name) => page.locator(`section.results-form [name="${name}"]`);
    await field('elapsed:0').fill(time);
    for (const name of ['knockdowns', 'waterFaults', 'disobediences']) await field(`${name}:0`).fill('0');
    await field('fallen:0').fill('false');
    await field('disposition').fill('score');
    await field('operatorName').fill('Анна');
    if (reason) await field('reason').fill(reason);
    await field('transferred').click();
    await field('paper').click();
}
