import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, test, vi } from 'vitest';
import { isOperatorCode, normalizeOperatorCode } from '../src/base/codes';
import type {
    AccountStatus,
    ManagedAccessStatus,
    ManagedLanReadiness,
    ManagedWorkspaceState,
    RosterUpdatePreview,
} from '../src/client/records';
import { DesktopApp } from '../src/frame/DesktopApp';
import { refuse, roster, startProgram, transferCode } from './support/program';

const user = userEvent.setup({ applyAccept: false });
const press = async (name: string) => user.click(await screen.findByRole('button', { name }));

const code = 'ABCD-2345-EFGH-6789';
const [copy, other] = ['0a000000-0000-4000-8000-000000000000', '0b000000-0000-4000-8000-000000000000'];
const now = () => Math.floor(Date.now() / 1000);
const working = (): ManagedAccessStatus => ({ mode: 'working', checkedAt: now(), expiresAt: now() + 3600 });
const receipt = (slotId: string) => ({ slotId, operatorCode: null, checkedAt: now(), expiresAt: now() + 3600 });

const permit = (ready: boolean, canCoordinate = false, canRefresh = false) => ({ ready, canCoordinate, canRefresh });

const connected: AccountStatus = {
    kind: 'connected',
    channel: 'test',
    name: 'Орлова Анна',
    secondFactorPassed: true,
    competitions: [
        {
            id: 'spring',
            name: 'Кубок весны',
            status: 'in_progress',
            startsOn: '2026-05-30',
            endsOn: '2026-05-31',
            venue: null,
        },
    ],
};

afterEach(() => vi.restoreAllMocks());

function start(answers: Parameters<typeof startProgram>[0] = {}, access = working()) {
    const status = { schemaVersion: 12, workspace: null, operationCount: 1, rosterImported: true };
    const program = startProgram({
        get_desktop_account: () => connected,
        refresh_desktop_account: () => connected,
        list_managed_workspaces: () => [{ id: copy, unavailable: false }],
        get_managed_lan_state: () => permit(false),
        list_managed_draw_lan_confirmed: () => [],
        open_managed_workspace: ({ slotId }) => ({ slotId, epoch: 'first', status, roster, access }),
        refresh_managed_workspace: (_, headers): ManagedWorkspaceState => ({
            kind: 'active',
            epoch: headers['x-trevalon-workspace-epoch']!,
            access,
            verification: 'confirmed',
        }),
        ...answers,
    });
    render(<DesktopApp />);
    return program;
}

async function openCopy() {
    await press('Открыть по коду оператора');
    await user.type(screen.getByLabelText('Личный код оператора'), `${code}{Enter}`);
    await screen.findByRole('heading', { name: roster.competition.name, level: 1 });
}

test.each([
    [' abcd-2345-efgh-6789 ', true],
    ['ABCD2345EFGH6789', true],
    ['ABCD2345EFGH678', false],
    ['ABCD2345-EFGH6789', false],
    ['ABCD-2345-EFGH-6780', false],
    ['ABCI-2345-EFGH-6789', false],
])('the operator code %j is valid: %s', (text, valid) => {
    expect(isOperatorCode(normalizeOperatorCode(text))).toBe(valid);
});

test('the account prepares a copy with a new code, which is kept first, and leads to the copy', async () => {
    const program = start({
        list_managed_workspaces: () => [],
        generate_managed_operator_code: () => 'ABCD-0000-EFGH-6789',
        prepare_managed_workspace: () => refuse('managed_access_unavailable'),
    });
    await screen.findByText('Веб-кабинет подключён · Тестовый стенд');
    await press('Доступные мне');
    await press('Подготовить по аккаунту');
    await press('Сгенерировать личный код');
    await screen.findByText('Не удалось сгенерировать личный код. Повторите попытку.');
    program.commands.generate_managed_operator_code = () => code;
    await press('Сгенерировать личный код');
    expect((await screen.findByLabelText<HTMLInputElement>('Новый личный код оператора')).value).toBe(code);
    const submit = screen.getByRole<HTMLButtonElement>('button', { name: 'Подготовить соревнование' });
    expect(submit.disabled).toBe(true);
    await user.click(screen.getByLabelText('Я сохранил личный код оператора'));
    await user.click(submit);
    await screen.findByText('Не удалось проверить доступ. Подключитесь к сайту и повторите.');
    screen.getByText(/эта программа не готовит соревнования по аккаунту/);

    program.commands.prepare_managed_workspace = () => receipt(copy);
    await user.click(submit);
    await screen.findByRole('heading', { name: 'Автономный доступ подготовлен' });
    expect(program.named('prepare_managed_workspace').at(-1)!.args).toEqual({
        competitionId: 'spring',
        channel: 'test',
        operatorCode: code,
    });
    await press('Готово');
    await screen.findByText('Копия оператора 0A0000000000');
    screen.getByLabelText('Личный код оператора');
});

test('an open copy follows its access: it starts anew when the rights change, and closes when they are lost', async () => {
    const program = start();
    await openCopy();
    expect(program.named('open_managed_workspace')[0]!.args).toEqual({ slotId: copy, operatorCode: code });
    await screen.findByText(/^Доступно без интернета до/);
    await press('Обмен');
    await screen.findByRole('heading', { name: 'Автоматическая сверка' });
    // What only a competition of this computer may do is not asked for.
    expect(program.calls.filter(({ name }) => /desktop.*_lan\b/.test(name))).toEqual([]);

    const handoff = { ...working(), mode: 'handoff' } as const;
    program.commands.refresh_managed_workspace = () => ({
        kind: 'active',
        epoch: 'second',
        access: handoff,
        verification: 'confirmed',
    });
    fireEvent(window, new Event('focus'));
    await screen.findByText('Только просмотр и резервная копия');
    expect(screen.queryByRole('button', { name: 'Выгрузки' })).toBeNull();

    program.commands.save_managed_workspace_backup = () => ({ filename: 'a.trevalon-managed-backup', directory: '/b' });
    await press('Резервные копии');
    await press('Создать резервную копию');
    await screen.findByText('Папка сохранения: /b');
    expect(program.named('save_managed_workspace_backup')[0]!.headers).toEqual({
        'x-trevalon-workspace-epoch': 'second',
    });

    program.commands.refresh_managed_workspace = () => refuse('managed_grant_expired');
    fireEvent(window, new Event('focus'));
    await screen.findByText(/^Автономный доступ завершён/);
    await waitFor(() =>
        expect(program.named('lock_desktop_roster')[0]!.headers).toEqual({ 'x-trevalon-workspace-epoch': 'second' }),
    );
});

test('the site is asked at once when the program takes the access for over, which a clock that was set back does too', async () => {
    const program = start({ create_managed_lan_invite: () => refuse('managed_grant_expired') });
    await openCopy();
    await press('Обмен');
    const questions = program.named('refresh_managed_workspace').length;
    await press(invite);
    await waitFor(() => expect(program.named('refresh_managed_workspace')).toHaveLength(questions + 1));
});

test('the user is changed only after a question when that closes a copy in which something is unsaved', async () => {
    const program = start({
        get_managed_web_draw_cache: () => ({ current: null, webStale: false, review: null }),
        logout_desktop_account: () => ({ kind: 'signedOut', logoutConfirmed: true }),
        login_desktop_account: () => ({ kind: 'signedOut', logoutConfirmed: null }),
    });
    program.saveDraw('dressage');
    const confirm = vi.spyOn(window, 'confirm').mockReturnValue(true);
    await openCopy();
    await press('Кабинет');
    await press('Выйти');
    await screen.findByLabelText('Пароль');
    expect(confirm).not.toHaveBeenCalled();

    await press('Рабочее соревнование');
    await press('Старты — Средний приз');
    await press('Ручная перестановка');
    await press('Старт 2 выше');
    await press('Кабинет');
    confirm.mockReturnValue(false);
    await user.type(await screen.findByLabelText('Электронная почта'), 'anna@example.org');
    await user.type(screen.getByLabelText('Пароль'), 'Пароль 1{Enter}');
    expect(confirm).toHaveBeenCalledOnce();
    expect(program.named('login_desktop_account')).toEqual([]);
    expect(screen.getByLabelText<HTMLInputElement>('Пароль').value).toBe('Пароль 1');
    confirm.mockReturnValue(true);
    await press('Войти');
    expect(program.named('login_desktop_account')).toHaveLength(1);
});

test('a copy that closes because the user signs out does so without an alarm', async () => {
    const program = start({ logout_desktop_account: () => ({ kind: 'signedOut', logoutConfirmed: true }) });
    await openCopy();
    program.commands.refresh_managed_workspace = () => refuse('workspace_changed');
    await press('Кабинет');
    await press('Выйти');
    await waitFor(() => expect(screen.queryByRole('button', { name: 'Рабочее соревнование' })).toBeNull());
    await press('Соревнования');
    await screen.findByText('Подготовлено по аккаунту');
    expect(screen.queryByRole('alert')).toBeNull();
});

test('what was not saved is named when the right to a copy ends, and nobody is asked', async () => {
    const program = start({ get_managed_web_draw_cache: () => ({ current: null, webStale: false, review: null }) });
    program.saveDraw('dressage');
    const confirm = vi.spyOn(window, 'confirm');
    const changeOrder = async () => {
        await press('Старты — Средний приз');
        await press('Ручная перестановка');
        await press('Старт 2 выше');
    };
    const change = async (answer: () => ManagedWorkspaceState, epoch: string) => {
        program.commands.refresh_managed_workspace = answer;
        fireEvent(window, new Event('focus'));
        await waitFor(() => expect(screen.getByRole('alert').textContent).toContain('изменён вручную и не сохранён.'));
        const readEpoch = () => program.named('get_desktop_readiness').at(-1)!.headers['x-trevalon-workspace-epoch'];
        await waitFor(() => expect(readEpoch()).toBe(epoch));
    };
    await openCopy();
    await changeOrder();
    const withdrawn = { ...working(), mode: 'handoff' } as const;
    await change(() => ({ kind: 'active', epoch: 'second', access: withdrawn, verification: 'confirmed' }), 'second');
    await press('Закрыть состав');

    program.commands.refresh_managed_workspace = () => refuse('managed_access_unavailable');
    await openCopy();
    await changeOrder();
    await change(() => ({ kind: 'closed' }), 'first');
    await screen.findByRole('button', { name: 'Проверить и обновить доступ' });
    expect(confirm).not.toHaveBeenCalled();
});

test('a successor takes over the open copy', async () => {
    const program = start({ accept_managed_workspace_handoff: () => receipt(copy) }, { ...working(), mode: 'handoff' });
    await openCopy();
    await press('Резервные копии');
    await user.click(await screen.findByLabelText(/^У меня уже есть/));
    await user.type(screen.getByLabelText('Личный код оператора'), `${code.toLowerCase()}{Enter}`);
    await press('Готово');
    await screen.findByText('Подготовлено по аккаунту');
    const [call] = program.named('accept_managed_workspace_handoff');
    expect(call).toMatchObject({ args: { operatorCode: code }, headers: { 'x-trevalon-workspace-epoch': 'first' } });
});

test('the page is concealed from the end of the access until it is renewed, and keeps what it shows', async () => {
    const access = working();
    const program = start({}, access);
    await openCopy();
    let answer: (state: ManagedWorkspaceState) => void = () => undefined;
    program.commands.refresh_managed_workspace = () => new Promise((resolve) => (answer = resolve));
    const later = (access.expiresAt + 1) * 1000;
    vi.spyOn(Date, 'now').mockReturnValue(later);
    fireEvent(window, new Event('focus'));
    await screen.findByText('Завершаем автономный доступ…');
    expect(screen.queryByRole('heading', { name: roster.competition.name })).toBeNull();
    const renewed = { ...access, expiresAt: access.expiresAt + 3600 };
    await act(async () => answer({ kind: 'active', epoch: 'first', access: renewed, verification: 'unavailable' }));
    await screen.findByRole('heading', { name: roster.competition.name });
    screen.getByText('Проверка прав на сайте пока недоступна.');
});

test('a managed backup is compared first, and again after any change, and then takes the place of its copy', async () => {
    const program = start({
        preview_managed_workspace_restore: () => ({ confirmation: 'yes', currentCopy: 'different' }),
        restore_managed_workspace_backup: () => refuse('workspace_changed'),
    });
    await user.click(await screen.findByText('Ещё'));
    await press('Восстановить управляемую копию');
    const file = screen.getByLabelText('Файл управляемой копии (.trevalon-managed-backup)');
    await user.upload(file, new File(['a'], 'a.trevalon-backup'));
    await press('Проверить резервный файл');
    screen.getByText('Выберите файл .trevalon-managed-backup.');
    await user.upload(file, new File(['a'], 'A.TREVALON-MANAGED-BACKUP'));
    const input = screen.getByLabelText<HTMLInputElement>('Личный код оператора');
    await user.type(input, `${code}{Enter}`);
    await screen.findByText(/^Данные в текущей копии отличаются/);
    await press('Подтвердить и восстановить');
    await screen.findByText('Состояние рабочей копии изменилось. Проверьте резервный файл ещё раз.');
    expect(input.value).toBe('');

    program.commands.restore_managed_workspace_backup = () => receipt(other);
    program.commands.list_managed_workspaces = () => [{ id: other, unavailable: false }];
    await user.type(input, `${code}{Enter}`);
    await press('Подтвердить и восстановить');
    const findList = () => screen.getByRole('list', { name: 'Соревнования, подготовленные по аккаунту' });
    await waitFor(() => within(findList()).getByText('Копия оператора 0B0000000000'));
    expect(program.named('restore_managed_workspace_backup').at(-1)!.headers).toEqual({
        'x-trevalon-slot-id': copy,
        'x-trevalon-operator-code': code,
        'x-trevalon-restore-confirmation': 'yes',
    });
});

const preview: RosterUpdatePreview = {
    comparison: {
        currentVersion: '3',
        incomingVersion: '4',
        currentExportedAt: '2026-05-20T09:00:00Z',
        incomingExportedAt: '2026-05-21T09:00:00Z',
        competition: null,
        programs: [],
        entries: [],
        starts: [],
    },
    blockers: [],
    addedEntries: 2,
    addedClasses: 0,
    token: 'token',
};

test('a newer roster comes from the site, is applied to a new copy, and the way leads there', async () => {
    const program = start({
        prepare_managed_roster_update: () => preview,
        apply_managed_roster_update: () => refuse('roster_conflict', 'Состав уже другой.'),
    });
    await openCopy();
    await press('Состав');
    await press('Сравнить с другой выгрузкой');
    const apply = async (typed: string) => {
        await user.click(await screen.findByLabelText('Сверил изменения состава.'));
        fireEvent.change(screen.getByLabelText('Личный код оператора'), { target: { value: typed } });
        await press('Применить обновление');
    };
    await press('Проверить обновление на сайте');
    await apply(code.slice(1));
    await screen.findByText('Вставьте личный код оператора целиком, с дефисами или без них.');
    await apply(code);
    await screen.findByText('Состав или результаты изменились. Проверьте обновление на сайте ещё раз.');
    expect(screen.queryByText('Результат сравнения')).toBeNull();

    program.commands.apply_managed_roster_update = () => receipt(other);
    await press('Проверить обновление на сайте');
    await apply(code.toLowerCase());
    await screen.findByText('Обновлённый состав сохранён на этом компьютере.');
    expect(program.named('apply_managed_roster_update').at(-1)!.args).toEqual({ token: 'token', operatorCode: code });
    expect(screen.getByRole('button', { name: 'Проверить обновление на сайте' }).matches(':disabled')).toBe(true);
    await press('Закрыть текущий состав и перейти к новой копии');
    await user.type(await screen.findByLabelText('Личный код оператора'), `${code}{Enter}`);
    await screen.findByRole('heading', { name: roster.competition.name, level: 1 });
    expect(program.named('open_managed_workspace').at(-1)!.args.slotId).toBe(other);
});

test.each<[string, ManagedLanReadiness, boolean, boolean]>([
    ['that nobody else shares', permit(false), false, false],
    ['that coordinates', permit(true, true), true, true],
    ['that has stopped coordinating', permit(true, true), false, true],
    ['whose permit is outdated', permit(false, false, true), false, true],
])('a copy %s says before the update whether other computers stay behind', async (_, state, coordinates, warns) => {
    const running = { address: '10.0.0.1:47652', code: 'c'.repeat(22), mode: 'normal' } as const;
    start({
        get_managed_lan_state: () => state,
        get_managed_draw_lan_status: () => (coordinates ? running : null),
        prepare_managed_roster_update: () => ({
            ...preview,
            blockers: coordinates ? [{ kind: 'lan_draw', id: null }] : [],
        }),
    });
    await openCopy();
    await press('Состав');
    await press('Сравнить с другой выгрузкой');
    await press('Проверить обновление на сайте');
    await screen.findByText(coordinates ? /^Остановите координатор в/ : /^Новых заявок — 2/);
    expect(screen.queryByText(/^Остальные компьютеры останутся с прежним составом/) !== null).toBe(warns);
});

test('an invitation is accepted with its code and that of the operator', async () => {
    const program = start({
        get_desktop_account: () => ({ kind: 'signedOut', logoutConfirmed: null }),
        login_desktop_account: () => connected,
        redeem_managed_lan_invite: () => receipt(other),
    });
    await user.click(await screen.findByText('Принять приглашение для локальной сети'));
    await press('Открыть кабинет');
    await user.type(await screen.findByLabelText('Электронная почта'), 'anna@example.org');
    await user.type(screen.getByLabelText('Пароль'), 'secret{Enter}');
    await screen.findByText(/^Веб-кабинет подключён/);
    await press('Соревнования');
    await user.click(await screen.findByText('Принять приглашение для локальной сети'));
    const invitation = screen.getByLabelText<HTMLInputElement>('Код полученного приглашения');
    const known = screen.getByLabelText<HTMLInputElement>(/^У меня уже есть/);
    await user.type(invitation, transferCode.slice(1));
    expect(known.disabled).toBe(true);
    fireEvent.change(invitation, { target: { value: ` ${transferCode} ` } });
    await user.click(known);
    const accept = () => user.type(screen.getByLabelText('Личный код оператора'), `${code}{Enter}`);
    const redeem = program.commands.redeem_managed_lan_invite!;
    program.commands.get_desktop_account = () => connected;
    program.commands.redeem_managed_lan_invite = () => refuse('managed_access_denied');
    await accept();
    await screen.findByText(/^Сайт не принял приглашение/);
    program.commands.redeem_managed_lan_invite = () => refuse('roster_conflict');
    await accept();
    await screen.findByText(/^Это соревнование уже есть на этом компьютере/);
    program.commands.redeem_managed_lan_invite = () => refuse('managed_operator_code_invalid');
    await accept();
    await screen.findByText(/сгенерируйте новый/);

    program.commands.redeem_managed_lan_invite = redeem;
    await accept();
    await press('Готово');
    await screen.findByText('Копия оператора 0B0000000000');
    expect(program.named('redeem_managed_lan_invite').at(-1)!.args).toEqual({
        channel: 'test',
        code: transferCode,
        operatorCode: code,
    });
});

const invite = 'Создать приглашение для локальной сети';
const renew = 'Обновить допуск к локальному обмену';

test.each<[ManagedLanReadiness, string[], RegExp | null]>([
    [permit(false), [invite], null],
    [permit(true, true), [invite], /готов к обмену стартами/],
    [permit(true), [], /подключён к обмену по приглашению/],
    [permit(false, false, true), [renew], null],
])('with the permit %j a copy on loan is offered %j', async (state, offered, status) => {
    start({ get_managed_lan_state: () => state });
    await openCopy();
    await press('Обмен');
    const panel = within(await screen.findByRole('region', { name: 'Допуск к локальному обмену' }));
    await waitFor(() => expect(panel.queryAllByRole('button').map(({ textContent }) => textContent)).toEqual(offered));
    if (status) panel.getByText(status);
    expect(screen.queryByText('Получение подтверждённых стартов') !== null).toBe(state.ready && !state.canCoordinate);
});

test('the first computer invites a second one, and may then coordinate with the commands of its copy', async () => {
    const program = start({
        create_managed_lan_invite: () => ({ code: 'short', expiresAt: now() }),
        get_managed_draw_lan_status: () => null,
        start_managed_draw_lan: ({ address }) => ({
            address: `${address}:47652`,
            code: 'c'.repeat(22),
            mode: 'normal',
        }),
    });
    program.saveDraw('jumping');
    await openCopy();
    await press('Обмен');
    await press(invite);
    await screen.findByText('Не удалось подготовить приглашение. Проверьте подключение и вход в кабинет.');
    program.commands.create_managed_lan_invite = () => ({ code: transferCode, expiresAt: now() + 600 });
    program.commands.get_managed_lan_state = () => permit(true, true);
    await press(invite);
    expect((await screen.findByLabelText<HTMLInputElement>('Код приглашения')).value).toBe(transferCode);
    await screen.findByText('Этот компьютер готов к обмену стартами по локальной сети.');

    await press('Старты');
    await user.click(await screen.findByText('Передача стартов по локальной сети'));
    await user.type(await screen.findByLabelText('IPv4-адрес этого компьютера'), '10.0.0.1{Enter}');
    await waitFor(() => expect(program.named('start_managed_draw_lan')[0]?.args.address).toBe('10.0.0.1'));
    expect(screen.queryByText('Резервный компьютер')).toBeNull();
    expect(screen.queryByText('Передать локальную редакцию')).toBeNull();

    // Another section was shown: the code is no longer on the screen. Without a permit nobody coordinates.
    program.commands.get_managed_lan_state = () => refuse('managed_access_denied', 'Нет права.');
    await press('Обмен');
    await screen.findByText('Нет права.');
    expect(screen.queryByLabelText('Код приглашения')).toBeNull();
    await press('Старты');
    expect(screen.queryByText('Передача стартов по локальной сети')).toBeNull();
    program.commands.get_managed_lan_state = () => permit(true, true);
    await press('Обмен');
    await screen.findByRole('button', { name: invite });
});

test('an operator whose session has ended is asked to sign in again', async () => {
    const program = start({ create_managed_lan_invite: () => refuse('managed_access_denied', 'Войдите в кабинет.') });
    await openCopy();
    await press('Обмен');
    program.commands.get_desktop_account = () => ({ kind: 'signedOut', logoutConfirmed: null });
    await press(invite);
    await screen.findByText(/^Сеанс в кабинете завершён/);
    expect(screen.queryByText(/^Веб-кабинет подключён/)).toBeNull();

    // Doing so has its price, which is named before.
    program.commands.get_managed_draw_lan_status = () => ({ address: '10.0.0.1:47652', code: '', mode: 'normal' });
    await press('Открыть кабинет');
    await screen.findByLabelText('Пароль');
    await screen.findByText(/Координатор стартов на этом компьютере остановится/);
});

test('an invited computer offers its orders and follows, until it loses the right', async () => {
    const lanCode = 'c'.repeat(22);
    const program = start({
        get_managed_lan_state: () => permit(true),
        preview_managed_draw_lan: () => ({ kind: 'saved', revision: 5 }),
        poll_managed_draw_lan_confirmed: () => null,
    });
    program.saveDraw('jumping');
    await openCopy();
    await press('Старты — Маршрут 110 см');
    const summary = await screen.findByText('Передача стартов по локальной сети');
    await user.click(summary);
    const panel = within(summary.parentElement!);
    await user.type(await panel.findByLabelText('IPv4-адрес координатора стартов'), '10.0.0.1');
    await user.type(panel.getByLabelText('Код допуска координатора'), `${lanCode}{Enter}`);
    await press('Сверить стартовый лист с координатором');
    await screen.findByText('Координатор сохранил стартовый лист. Редакция 5.');
    expect(screen.queryByText('Координатор стартов на этом компьютере')).toBeNull();
    expect(program.named('get_managed_draw_lan_status')).toEqual([]);

    await press('Обмен');
    await user.click(await screen.findByText('Получение подтверждённых стартов'));
    program.commands.poll_managed_draw_lan_confirmed = () => refuse('managed_grant_expired');
    await user.click(screen.getByRole('button', { name: 'Обновить подключение' })); // with the code from before
    await screen.findAllByText('Получение остановлено. Проверьте автономный доступ к составу.');
    screen.getByRole('button', { name: 'Подключить получение' });
});
