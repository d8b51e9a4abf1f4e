import { render, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import { WorkspaceInvokerProvider } from '../src/client/workspace';
import { CompetitionWorkspacePage } from '../src/sections/CompetitionWorkspacePage';
import { refuse, roster, startProgram } from './support/program';

const user = userEvent.setup();
const press = (name: string) => user.click(screen.getByRole('button', { name }));

const renderPage = () =>
    render(
        <WorkspaceInvokerProvider epoch="now">
            <CompetitionWorkspacePage
                deferExchange={false}
                mode="local"
                roster={roster}
                onClose={() => {}}
                onManagedUpdated={() => {}}
            />
        </WorkspaceInvokerProvider>,
    );

test('the overview shows what each program lacks, by day, and asks again after a failure', async () => {
    let answers = 0;
    const program = startProgram();
    const { get_desktop_readiness: answer } = program.commands;
    program.commands.get_desktop_readiness = (...call) =>
        answers++ === 0 ? refuse('storage_unavailable', 'Диск недоступен.') : answer!(...call);
    renderPage();
    expect((await screen.findByRole('alert')).textContent).toBe('Диск недоступен.');
    await press('Повторить проверку');
    await screen.findByRole('button', { name: 'Обновить состояние' });

    const days = screen.getAllByRole('region', { name: /^Программы на/ });
    expect(days.map((day) => day.getAttribute('aria-label'))).toEqual([
        'Программы на 30.05.2026',
        'Программы на 31.05.2026',
    ]);
    const [first] = within(days[0]!).getAllByRole('listitem');
    within(first!).getByRole('heading', { name: 'Средний приз' });
    expect(first!.querySelector('dl')!.textContent).toBe(
        'Допущено заявок2Стартовый листЕстьСудействоНастроеноВремя стартовЗаданыЗаписано протоколов1',
    );
});

test('the roster lists pairs in start order and finds names whatever their ё', async () => {
    startProgram();
    renderPage();
    await press('Состав');
    const rowsOf = (name: string) =>
        within(screen.getByRole('region', { name }))
            .getAllByRole('row')
            .map((row) => [...row.children].map((cell) => cell.textContent).join(' | '));
    expect(rowsOf('Средний приз')).toEqual([
        'Всадник | Лошадь | Зачёт | Старт из пакета',
        'Орлов Пётр | Буран | Общий зачёт | № 14 · 09:30',
        'Семёнова Анна | Алмаз | Общий зачёт | Позиция 2',
    ]);

    const search = screen.getByRole('searchbox');
    for (const [text, programs, rows] of [
        ['семенова', ['Средний приз'], 2],
        ['ЗАРЕЧЬЕ', ['Средний приз'], 2],
        ['средний', ['Средний приз'], 3],
        ['Троёборье', ['Троеборье, манежная езда'], 2],
        ['нет такого', [], 0],
    ] as const) {
        await user.clear(search);
        await user.type(search, text);
        expect(screen.queryAllByRole('heading', { level: 3 }).map((title) => title.textContent)).toEqual(programs);
        expect(screen.queryAllByRole('row')).toHaveLength(rows);
    }
    screen.getByText('По этому запросу в составе ничего не найдено.');
    await press('Обзор');
    await press('Состав');
    expect(screen.getByRole<HTMLInputElement>('searchbox').value).toBe('нет такого');
});

test('an editor keeps unsaved work while another program is edited', async () => {
    startProgram();
    renderPage();
    await press('Старты — Средний приз');
    expect(document.activeElement).toBe(screen.getByRole('region', { name: 'Старты' }));
    const type = async (text: string) => {
        const input = await screen.findByRole('spinbutton', { name: 'Для одного всадника' });
        await user.clear(input);
        await user.type(input, text);
    };
    await type('7');
    const choice = screen.getByLabelText('Программа стартов');
    expect([...choice.children].map((option) => option.textContent)).toEqual([
        'Выберите программу',
        '31.05.2026 · Маршрут 110 см',
        '30.05.2026 · Средний приз',
    ]);
    await user.selectOptions(choice, 'jumping');
    await type('3');
    await press('Состав');
    await press('Старты');
    await user.selectOptions(choice, 'dressage');
    screen.getByRole('heading', { name: 'Средний приз' });
    expect(screen.getByRole<HTMLInputElement>('spinbutton', { name: 'Для одного всадника' }).value).toBe('7');
});
