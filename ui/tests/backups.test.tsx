import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, test, vi } from 'vitest';
import type {
    DrawLanConfirmed,
    DrawLanEndpoint,
    DrawLanFailoverState,
    ProgramDraw,
    RosterUpdateBlocker,
    RosterUpdatePreview,
} from '../src/client/records';
import { DesktopApp } from '../src/frame/DesktopApp';
import { emptyList, firstDraw, noReserve, refuse, roster, startProgram, transferCode } from './support/program';

afterEach(() => void vi.useRealTimers());

const user = userEvent.setup({ applyAccept: false });
const press = (name: string) => user.click(screen.getByRole('button', { name }));

async function openSection(name: string) {
    render(<DesktopApp />);
    await user.click((await screen.findAllByRole('button', { name: 'Открыть по коду' }))[0]!);
    await user.type(screen.getByLabelText('Код переноса'), transferCode);
    await press('Открыть состав');
    await user.click(await screen.findByRole('button', { name }));
}

test('the readiness of every program stands beside the backups', async () => {
    const program = startProgram();
    await openSection('Резервные копии');
    const table = await screen.findByRole('table', { name: 'Готовность программ' });
    const cells = within(table)
        .getAllByRole('row')
        .map((row) => [...row.children].map((cell) => cell.textContent).join(' | '));
    expect(cells.slice(1)).toEqual([
        'Маршрут 110 см | 1 | Не готов | Не готово | Не подготовлены | 0',
        'Средний приз | 2 | Готов | Готово | Подготовлены | 1',
        'Троеборье, манежная езда | 1 | Не готов | Не готово | Не применимо | 2',
        'Предварительный приз | 0 | Не готов | Готово | Не подготовлены | 3',
    ]);

    program.commands.get_desktop_readiness = () => refuse('storage_unavailable', 'Нет доступа.');
    await press('Обновить проверку');
    expect((await screen.findByRole('alert')).textContent).toBe('Нет доступа.');
});

test('a backup that fails leaves the name of the last one in place', async () => {
    const program = startProgram({
        save_desktop_backup: () => ({ filename: 'trevalon-backup-1.trevalon-backup', directory: '/data/backups' }),
    });
    await openSection('Резервные копии');
    await press('Создать резервную копию');
    await screen.findByText('Сохранена копия trevalon-backup-1.trevalon-backup');
    expect(program.named('save_desktop_backup')[0]!.headers).toEqual({ 'x-trevalon-workspace-epoch': 'epoch 1' });

    program.commands.save_desktop_backup = () => refuse('backup_writing_failed', 'Нет места.');
    await press('Создать резервную копию');
    expect((await screen.findByRole('alert')).textContent).toBe('Нет места.');
    screen.getByText('Сохранена копия trevalon-backup-1.trevalon-backup');

    program.commands.open_desktop_backup_folder = () => new Promise(() => undefined);
    await press('Открыть папку резервных копий');
    await screen.findByText('Открываем папку…');
    expect(screen.queryByRole('alert')).toBeNull();
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Создать резервную копию' }).disabled).toBe(true);
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Обзор' }).disabled).toBe(true);
});

test('a backup is checked, restored with its code and opened', async () => {
    const program = startProgram();
    render(<DesktopApp />);
    await user.click(await screen.findByRole('button', { name: 'Восстановить из копии' }));
    const file = screen.getByLabelText('Файл копии (.trevalon-backup)');
    const code = screen.getByLabelText<HTMLInputElement>('Исходный код переноса');

    const withSize = (size: number) =>
        Object.defineProperty(new File([], 'a.trevalon-backup'), 'size', { value: size });
    for (const [backup, text] of [
        [new File(['backup'], 'a.trevalon-managed-backup'), 'Выберите файл .trevalon-backup.'],
        [withSize(0), 'Выбранный файл пуст.'],
        [withSize(64 * 1024 * 1024 + 1), 'Резервная копия превышает 64 МиБ.'],
        [withSize(64 * 1024 * 1024), 'Вставьте код из 43 символов целиком.'],
    ] as const) {
        await user.upload(file, backup);
        await press('Восстановить копию');
        expect(screen.getByRole('alert').textContent).toBe(text);
    }
    expect(document.activeElement).toBe(code);

    await user.upload(file, new File(['backup'], 'Кубок.TREVALON-BACKUP'));
    const { restore_workspace_slot: restore } = program.commands;
    program.commands.restore_workspace_slot = () => refuse('backup_invalid', 'Проверьте файл, код и версию.');
    await user.type(code, transferCode);
    expect(screen.queryByRole('alert')).toBeNull();
    await press('Восстановить копию');
    expect((await screen.findByRole('alert')).textContent).toBe('Проверьте файл, код и версию.');
    expect(code.value).toBe('');

    program.commands.restore_workspace_slot = restore;
    await user.type(code, ` ${transferCode} `);
    await press('Восстановить копию');
    await screen.findByRole('heading', { name: roster.competition.name, level: 1 });
    const call = program.named('restore_workspace_slot')[1]!;
    expect(new TextDecoder().decode(call.args)).toBe('backup');
    expect(call.headers).toEqual({ 'x-trevalon-transfer-code': transferCode });
});

const preview: RosterUpdatePreview = {
    comparison: {
        currentVersion: '3',
        incomingVersion: '4',
        currentExportedAt: '2026-05-20T09:00:00Z',
        incomingExportedAt: 'вчера',
        competition: null,
        programs: [],
        entries: [{ id: 'entry', kind: 'changed', previous: 'Алмаз', incoming: null, fields: ['Лошадь', 'Команда'] }],
        starts: [],
    },
    blockers: [],
    addedEntries: 2,
    addedClasses: 1,
    token: 'token',
};

const drawnInOffice: ProgramDraw = {
    revision: 1,
    rows: [],
    current: null,
    settings: null,
    office: { inForce: null, overrulesSaved: false, hasCoordinated: true },
};

async function compare(code = transferCode) {
    await user.upload(screen.getByLabelText('Файл состава (.trevalon)'), new File(['package'], 'new.trevalon'));
    await user.type(screen.getByLabelText('Код переноса'), code);
    await press('Сравнить выгрузки');
}

test('a newer export shows what it changes and is saved as a copy of its own', async () => {
    const program = startProgram({
        preview_desktop_roster_update: () => preview,
        export_desktop_roster_update: () => refuse('roster_conflict', 'Уже сохранён другой пакет.'),
    });
    await openSection('Состав');
    await press('Сравнить с другой выгрузкой');
    await compare();
    await screen.findByText('В выгрузках есть различия.');
    screen.getByText('Версия допуска 3 · 20 мая 2026 г., 09:00:00 UTC');
    screen.getByText('Версия допуска 4 · вчера');
    const table = screen.getByRole('table', { name: 'Допущенные заявки (1)' });
    expect(
        within(table)
            .getAllByRole('cell')
            .map((cell) => cell.textContent),
    ).toEqual(['ИзмененоЛошадь, Команда', 'Алмаз', '—']);

    const code = screen.getByLabelText<HTMLInputElement>('Код свежей выгрузки');
    const confirmation = screen.getByRole<HTMLInputElement>('checkbox', { name: 'Сверил изменения состава.' });
    fireEvent.change(code, { target: { value: transferCode.slice(1) } });
    await user.click(confirmation);
    await press('Сохранить обновлённую копию');
    expect((await screen.findByRole('alert')).textContent).toBe('Укажите полный код свежей выгрузки.');
    expect([code.value, confirmation.checked]).toEqual(['', false]);

    const save = async () => {
        fireEvent.change(await screen.findByLabelText('Код свежей выгрузки'), { target: { value: transferCode } });
        await user.click(screen.getByRole('checkbox', { name: 'Сверил изменения состава.' }));
        await press('Сохранить обновлённую копию');
    };
    await save(); // after a colleague's mark has arrived
    await screen.findByText('Состав или результаты изменились. Сравните выгрузки заново.');
    expect(screen.queryByText('Результат сравнения')).toBeNull();
    program.commands.export_desktop_roster_update = () => ({
        filename: 'new.trevalon-backup',
        directory: '/data/backups',
    });
    program.commands.get_desktop_draw = () => drawnInOffice;
    await compare();
    await screen.findByText(/^Если порядки стартов здесь не последние подтверждённые, сравните выгрузки на компьютере/);
    screen.getByText(/^Если остальные уже перешли на новый состав/);
    screen.getByText(/^Сначала соберите результаты/);
    await save();
    expect((await screen.findByText('new.trevalon-backup')).parentElement!.textContent).toMatch(
        /на всех компьютерах\. Затем на одном запустите координатор/,
    );
    expect(program.named('export_desktop_roster_update')[1]!.args).toEqual({
        packageText: 'package',
        transferCode,
        token: 'token',
    });
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Сохранить обновлённую копию' }).disabled).toBe(true);

    await user.upload(screen.getByLabelText('Файл состава (.trevalon)'), new File(['other'], 'other.trevalon'));
    expect(screen.queryByText('Результат сравнения')).toBeNull();
    await press('К составу');
    expect(document.activeElement).toBe(screen.getByRole('region', { name: 'Состав' }));
});

test('an export that cannot be taken over says why, once for each reason', async () => {
    const program = startProgram({ preview_desktop_roster_update: () => refuse('roster_different_competition') });
    await openSection('Состав');
    await press('Сравнить с другой выгрузкой');
    await compare();
    expect((await screen.findByRole('alert')).textContent).toBe('Выберите выгрузку этого же соревнования.');

    const blockers: RosterUpdateBlocker[] = [
        { kind: 'entry', id: 'a' },
        { kind: 'entry', id: 'b' },
        { kind: 'older_export', id: null },
    ];
    program.commands.preview_desktop_roster_update = () => ({ ...preview, blockers });
    await compare();
    const reasons = await screen.findByRole('region', { name: 'Проверка обновления' });
    expect(
        within(reasons)
            .getAllByRole('listitem')
            .map((item) => item.textContent),
    ).toEqual(['Есть снятые или изменённые заявки.', 'Для применения нужна более свежая выгрузка.']);
    expect(screen.queryByLabelText('Код свежей выгрузки')).toBeNull();
    within(reasons).getByText(/^Выбранная выгрузка не новее исходной/);
    expect(within(reasons).queryByText(/начните с новым составом/)).toBeNull();

    program.commands.preview_desktop_roster_update = () => ({ ...preview, blockers: blockers.slice(0, 2) });
    await compare();
    await screen.findByText(/начните с новым составом/);
});

// Whatever is stopped before the reserve has the newest orders would bring back earlier ones, and so would a copy that is made before the
// last one is confirmed.
const stepsOfReserve =
    /Сначала соберите результаты.*на третьем компьютере, подключённом к координатору. Если такого нет:.*на резерве подключитесь.*Остановите.*создайте резервную копию, восстановите её/;
// Whether it is connected or not: nobody knows whether it has heard of the last order.
const stepsOfStation =
    /Сначала соберите результаты.*Подключите этот компьютер к координатору.*Остановите координатор на.*Здесь запустите.*сломан, его заменит резервный/;

test('an office with a coordinator reads how it comes to a newer roster, each computer its own steps in their order', async () => {
    const onCoordinator = /Сравните выгрузки на компьютере, который подтверждает старты/;
    for (const [mode, state, isConnected, blockers, steps] of [
        ['normal', {}, false, ['lan_draw'], /Остановите координатор в разделе «Старты» и сравните выгрузки ещё раз/],
        [null, {}, true, ['lan_draw', 'pending_scores'], stepsOfStation],
        [null, {}, false, ['lan_draw'], stepsOfStation],
        [null, { protectedPrimary: true }, false, ['lan_draw'], stepsOfReserve],
        ['relay', { reserve: 'paired' }, true, ['lan_draw'], stepsOfReserve],
        [null, { protectedPrimary: true, ordersAtStake: ['dressage'] }, true, ['lan_draw'], onCoordinator],
        [null, { reserve: 'promoted', ordersAtStake: ['dressage'] }, true, ['lan_draw'], onCoordinator],
        ['normal', {}, false, ['lan_draw', 'entry'], null],
        ['normal', {}, false, ['lan_draw', 'no_additions'], null],
    ] as [
        DrawLanEndpoint['mode'] | null,
        Partial<DrawLanFailoverState>,
        boolean,
        RosterUpdateBlocker['kind'][],
        RegExp | null,
    ][]) {
        startProgram({
            get_desktop_draw_lan_status: () => mode && { address: '10.0.0.1:47652', code: 'code', mode },
            get_desktop_draw_lan_failover_state: () => ({ ...noReserve, ...state }),
            get_desktop_draw_lan_coordinator: () => (isConnected ? { address: '10.0.0.2', code: 'code' } : null),
            poll_desktop_draw_lan_confirmed: () => null,
            preview_desktop_roster_update: () => ({
                ...preview,
                blockers: blockers.map((kind) => ({ kind, id: null })),
            }),
        });
        await openSection('Состав');
        await press('Сравнить с другой выгрузкой');
        await compare();
        const reasons = await screen.findByRole('region', { name: 'Проверка обновления' });
        if (steps) {
            await waitFor(() => expect(reasons.textContent).toMatch(steps));
            within(reasons).getByText(/^Если остальные уже перешли на новый состав, восстановите здесь их копию/);
        } else expect(within(reasons).queryByText(/координатор /)).toBeNull();
        cleanup();
    }
});

test('whoever is to stop the coordinator reads which confirmed orders would give way to others, as long as they would', async () => {
    vi.useFakeTimers({ shouldAdvanceTime: true });
    const confirm = (programId: string, revision: number, list = emptyList) =>
        ({ programId, revision, list, settings: firstDraw }) satisfies DrawLanConfirmed;
    const orders = [confirm('jumping', 2), confirm('dressage', 5)];
    const program = startProgram({
        get_desktop_draw_lan_status: () => ({ address: '10.0.0.1', code: 'code', mode: 'normal' }),
        list_desktop_draw_lan_confirmed: () => orders,
        poll_desktop_draw_lan_confirmed: ({ programId }) => orders.find((order) => order.programId === programId)!,
        preview_desktop_roster_update: () => ({ ...preview, blockers: [{ kind: 'lan_draw', id: null }] }),
    });
    const { current } = program.saveDraw('jumping');
    await openSection('Состав');
    await press('Сравнить с другой выгрузкой');
    await compare();
    await screen.findByText(
        /^После остановки координатора неподтверждённый порядок заменит подтверждённый: «Маршрут 110 см»\./,
    );
    orders[0] = confirm('jumping', 3, current!);
    await act(() => vi.advanceTimersByTimeAsync(4000));
    expect(screen.queryByText(/^После остановки координатора неподтверждённый/)).toBeNull();
});
