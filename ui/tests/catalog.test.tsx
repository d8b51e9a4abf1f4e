import { render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import { formatLocalMoment, hoursToSeconds, instantFormatter } from '../src/base/times';
import { DesktopApp } from '../src/frame/DesktopApp';
import { refuse, roster, startProgram, transferCode } from './support/program';

const user = userEvent.setup();
const press = (name: string) => user.click(screen.getByRole('button', { name }));
const currentView = () => screen.getByRole('navigation', { name: 'Разделы Trevalon' }).querySelector('[aria-current]');

async function openFirstCopy() {
    await user.click((await screen.findAllByRole('button', { name: 'Открыть по коду' }))[0]!);
    await user.type(screen.getByLabelText('Код переноса'), transferCode);
    await press('Открыть состав');
    await screen.findByRole('heading', { name: roster.competition.name, level: 1 });
}

test('a code that opens two copies offers both, and the chosen one opens with that code', async () => {
    const program = startProgram();
    render(<DesktopApp />);
    const input = await screen.findByLabelText<HTMLInputElement>('Код переноса сохранённого состава');
    await user.type(input, `${transferCode.slice(1)}{Enter}`);
    expect(screen.getByRole('alert').textContent).toBe('Вставьте код из 43 символов целиком.');
    expect(document.activeElement).toBe(input);
    expect(program.named('find_workspace_slots_by_code')).toEqual([]);

    await user.type(input, ` ${transferCode} {Enter}`);
    const found = await screen.findByRole('region', { name: 'Найденные соревнования' });
    expect(input.value).toBe('');
    await user.click(within(found).getAllByRole('button', { name: /^Открыть состав/ })[0]!);
    await screen.findByRole('heading', { name: roster.competition.name, level: 1 });
    expect(program.named('open_workspace_slot')[0]!.args).toEqual({ slotId: 'legacy', transferCode });
    expect(currentView()?.textContent).toBe('Рабочее соревнование');
    const firstRead = () => program.named('get_desktop_readiness')[0];
    await waitFor(() => expect(firstRead()?.headers).toEqual({ 'x-trevalon-workspace-epoch': 'epoch 1' }));
});

test('the copies of one competition are told apart by their last entries', async () => {
    const at = (hour: number) => Date.UTC(2026, 8, 12, hour) / 1000;
    const copies = (...lastEntries: (number | null)[]) =>
        ['legacy', '0c4f7a1e-2b3d-4c5e-8f90-a1b2c3d4e5f6'].map((id, i) => ({
            id,
            lastEntryAt: lastEntries[i]!,
            arrivedAt: at(9),
        }));
    const program = startProgram({ list_copy_dates: () => copies(at(10), null) });
    render(<DesktopApp />);
    const list = await screen.findByRole('list', { name: 'Закрытые соревнования' });
    const arrived = `На этом компьютере с ${formatLocalMoment(at(9))}`;
    await within(list).findByText(`Последняя запись ${formatLocalMoment(at(10))} · ${arrived}`);
    within(list).getByText(`Записей пока нет · ${arrived}`);

    program.commands.get_last_entry = () => at(15);
    await openFirstCopy();
    await screen.findByText(`Последняя запись ${formatLocalMoment(at(15))}`);
    program.commands.list_copy_dates = () => copies(at(15), null);
    await press('Соревнования');
    await screen.findByText(`Последняя запись ${formatLocalMoment(at(15))} · ${arrived}`);
});

test('a roster file is checked before it is sent, and a refusal says what to mend', async () => {
    const program = startProgram({ list_workspace_slots: () => [] });
    const anyFile = userEvent.setup({ applyAccept: false });
    render(<DesktopApp />);
    await screen.findByText('Подготовьте первое соревнование');
    await press('Выбрать файл состава');
    const file = screen.getByLabelText('Файл состава (.trevalon)');
    const code = screen.getByLabelText('Код переноса');

    for (const [name, content, text] of [
        ['roster.trevalon.txt', 'package', 'Выберите файл с расширением .trevalon.'],
        ['roster.trevalon', '', 'Выбранный файл пуст. Скачайте файл состава заново.'],
        ['roster.trevalon', 'x'.repeat(5_600_001), 'Файл превышает допустимый размер 5,6 МБ.'],
    ] as const) {
        await anyFile.upload(file, new File([content], name));
        await user.type(code, transferCode);
        await press('Импортировать состав');
        expect(screen.getByRole('alert').textContent).toBe(text);
        expect(document.activeElement).toBe(file);
    }

    await anyFile.upload(file, new File(['package'], 'Кубок.TREVALON'));
    program.commands.import_workspace_slot = () => refuse('invalid_transfer_code', 'Код не подходит.');
    await user.type(code, transferCode);
    await press('Импортировать состав');
    expect((await screen.findByRole('alert')).textContent).toBe('Проверьте код переноса.');
    await waitFor(() => expect(document.activeElement).toBe(code));
    expect(code.getAttribute('aria-invalid')).toBe('true');

    program.commands.import_workspace_slot = () => new Promise(() => undefined);
    await user.type(code, ` ${transferCode}`);
    await press('Импортировать состав');
    await screen.findByRole('button', { name: 'Открываем…' });
    expect(program.named('import_workspace_slot')[1]!.args).toEqual({ packageText: 'package', transferCode });
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Соревнования' }).disabled).toBe(true);
});

test('a busy competition stays open, and one that changed elsewhere is left', async () => {
    const program = startProgram({ lock_desktop_roster: () => refuse('workspace_busy') });
    render(<DesktopApp />);
    await openFirstCopy();
    await press('Закрыть состав');
    expect((await screen.findByRole('alert')).textContent).toMatch(/^Дождитесь окончания обмена/);
    expect(currentView()?.textContent).toBe('Рабочее соревнование');

    program.commands.lock_desktop_roster = () => refuse('workspace_changed');
    await press('Закрыть состав');
    expect((await screen.findByRole('alert')).textContent).toMatch(/^Рабочий состав уже изменился/);
    expect(currentView()?.textContent).toBe('Соревнования');
    expect(screen.queryByRole('button', { name: 'Рабочее соревнование' })).toBeNull();
    await waitFor(() => expect(program.named('list_workspace_slots')).toHaveLength(2));

    await openFirstCopy();
    expect(program.named('get_desktop_readiness').at(-1)!.headers['x-trevalon-workspace-epoch']).toBe('epoch 2');
});

test('whoever reads the saved competitions again gets all that there is to know of them', async () => {
    const fail = () => refuse('storage_unavailable');
    const answers = {
        list_workspace_slots: () => [{ id: 'legacy', rosterImported: true, unavailable: false }],
        list_managed_workspaces: () => [{ id: 'lent', unavailable: false }],
        list_copy_dates: () => ['legacy', 'lent'].map((id) => ({ id, lastEntryAt: null, arrivedAt: null })),
    };
    for (const [button, healthy] of [
        ['Повторить', {}],
        ['Обновить список копий', { list_workspace_slots: answers.list_workspace_slots }],
    ] as const) {
        const program = startProgram({
            list_workspace_slots: fail,
            list_managed_workspaces: fail,
            list_copy_dates: fail,
            ...healthy,
        });
        const { unmount } = render(<DesktopApp />);
        await screen.findByRole('button', { name: button });
        Object.assign(program.commands, answers);
        await press(button);
        expect(await screen.findAllByText('Записей пока нет')).toHaveLength(2);
        unmount();
    }
});

test("an open competition shows its times by the program's own rules for its zone", async () => {
    startProgram();
    window.trevalon.readTimeZone = async (name) => (name === 'Europe/Moscow' ? [[0, 18000]] : []);
    render(<DesktopApp />);
    await openFirstCopy();
    expect(instantFormatter('Europe/Moscow', hoursToSeconds)('2026-05-30T06:30:00Z')).toBe('11:30:00');
});
