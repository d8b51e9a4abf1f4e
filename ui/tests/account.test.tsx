import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, test, vi } from 'vitest';
import type { AccountCompetition, AccountStatus } from '../src/client/records';
import { DesktopApp } from '../src/frame/DesktopApp';
import { refuse, roster, startProgram, transferCode } from './support/program';

const user = userEvent.setup();
const press = (name: string) => user.click(screen.getByRole('button', { name }));

const competition = (id: string, name: string, more: Partial<AccountCompetition> = {}): AccountCompetition => ({
    id,
    name,
    status: 'in_progress',
    startsOn: '2026-05-30',
    endsOn: '2026-05-31',
    venue: null,
    ...more,
});

const competitions = [
    competition('spring', 'Кубок весны', { venue: 'Манеж «Берёзка»' }),
    competition('autumn', 'Кубок осени', { status: 'finished', startsOn: '2025-10-04', endsOn: '2025-10-04' }),
    competition('summer', 'Кубок лета', { status: 'registration_open' }),
];

const connected: AccountStatus = {
    kind: 'connected',
    channel: 'test',
    name: 'Орлова Анна',
    secondFactorPassed: true,
    competitions,
};

const refuseAccount = (code: string) => Promise.reject(code) as Promise<never>;

const goOffline = (isOffline: boolean) => {
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(!isOffline);
    fireEvent(window, new Event(isOffline ? 'offline' : 'online'));
};

afterEach(() => vi.restoreAllMocks());

function startConnected(answers: Parameters<typeof startProgram>[0] = {}) {
    const program = startProgram({
        get_desktop_account: () => connected,
        refresh_desktop_account: () => connected,
        get_desktop_account_competition_access: () => ({ export: true, secondFactorRequired: false }),
        download_desktop_account_package: () => ({ packageText: 'package', transferCode }),
        ...answers,
    });
    render(<DesktopApp />);
    return program;
}

async function showCompetitions() {
    await screen.findByText('Веб-кабинет подключён · Тестовый стенд');
    await press('Доступные мне');
    return screen.findByRole('list', { name: 'Список соревнований' });
}

test.each([
    [false, /^Эта программа не готовит соревнования по аккаунту/],
    [true, /^Для подготовки по аккаунту войдите с подтверждённым вторым фактором/],
])('a second factor is asked for only where the program prepares competitions: %s', async (isPrepared, text) => {
    startConnected({
        get_desktop_account: () => ({ ...connected, secondFactorPassed: false }),
        refresh_desktop_account: () => ({ ...connected, secondFactorPassed: false }),
        can_prepare_managed_workspaces: () => isPrepared,
    });
    const list = await showCompetitions();
    await user.click(within(list).getAllByRole('button', { name: 'Подготовить по аккаунту' })[0]!);
    await screen.findByText(text);
});

test('the secretary signs in, takes a competition with its code, and signs out', async () => {
    const program = startProgram({
        login_desktop_account: () => ({ kind: 'secondFactor', channel: 'test', recoveryAvailable: true }),
        complete_desktop_account_second_factor: () => refuseAccount('rejected'),
        get_desktop_account_competition_access: () => ({ export: true, secondFactorRequired: false }),
        download_desktop_account_package: () => ({ packageText: 'package', transferCode }),
        refresh_desktop_account: () => connected,
        logout_desktop_account: () => ({ kind: 'signedOut', logoutConfirmed: false }),
    });
    render(<DesktopApp />);
    await press('Кабинет');
    const password = await screen.findByLabelText<HTMLInputElement>('Пароль');
    await user.type(password, 'забыт');
    await user.selectOptions(screen.getByLabelText('Канал'), 'Тестовый стенд');
    expect(password.value).toBe('');
    await user.type(screen.getByLabelText('Электронная почта'), 'anna@example.org');
    await user.type(password, ' Пароль 1{Enter}');
    expect(program.named('login_desktop_account')[0]!.args).toEqual({
        channel: 'test',
        email: 'anna@example.org',
        password: ' Пароль 1',
    });

    // A wrong code can be mended, in either form.
    program.commands.get_desktop_account = () => ({ kind: 'secondFactor', channel: 'test', recoveryAvailable: true });
    const code = await screen.findByLabelText<HTMLInputElement>('Код из приложения');
    await waitFor(() => expect(document.activeElement).toBe(code));
    await user.paste(' 123 456 '); // as it stands in a message
    expect(code.checkValidity()).toBe(true);
    await user.keyboard('{Enter}');
    expect((await screen.findByRole('alert')).textContent).toMatch(/^Веб-кабинет отклонил/);
    expect(code.value).toBe('');
    expect(document.activeElement).toBe(code);
    await press('Использовать резервный код');
    program.commands.complete_desktop_account_second_factor = () => connected;
    await user.type(screen.getByLabelText('Резервный код'), ' abc {Enter}');
    await screen.findByRole('heading', { name: 'Орлова Анна' });
    expect(program.named('complete_desktop_account_second_factor').map(({ args }) => args)).toEqual([
        { code: '123456', recovery: false },
        { code: 'abc', recovery: true },
    ]);

    await press('Доступные мне соревнования');
    const list = await screen.findByRole('list', { name: 'Список соревнований' });
    await user.click(within(list).getAllByRole('button', { name: 'Пакет и код переноса' })[0]!);
    await user.click(await screen.findByRole('button', { name: 'Получить пакет и код' }));
    expect((await screen.findByLabelText<HTMLInputElement>('Код открытия состава')).value).toBe(transferCode);
    const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Сохранить на компьютере' });
    expect(save.disabled).toBe(true);
    await user.click(screen.getByLabelText('Я сохранил код отдельно от состава'));
    await user.click(save);
    await screen.findByRole('heading', { name: roster.competition.name, level: 1 });
    expect(program.named('import_workspace_slot')[0]!.args).toEqual({ packageText: 'package', transferCode });

    await press('Кабинет');
    await press('Выйти');
    await screen.findByText(/^Сеанс на компьютере закрыт/);
    expect(Object.values(localStorage).concat(Object.values(sessionStorage))).toEqual([]);
});

test('the list is searched by words and by status, and a roster is prepared only in sight', async () => {
    const program = startConnected();
    const list = await showCompetitions();
    const names = () =>
        within(list)
            .getAllByRole('heading')
            .map(({ textContent }) => textContent);
    expect(names()).toEqual(['Кубок весны', 'Кубок лета']);
    await user.click(within(list).getAllByRole('button', { name: 'Пакет и код переноса' })[0]!);
    await screen.findByRole('button', { name: 'Получить пакет и код' });

    const search = screen.getByLabelText('Название или место проведения');
    await user.type(search, ' березка  КУБОК ');
    expect(names()).toEqual(['Кубок весны']);
    screen.getByRole('button', { name: 'Получить пакет и код' });
    await user.click(screen.getByLabelText('Завершённые и отменённые'));
    screen.getByText('По этому запросу ничего не найдено.');
    await press('Сбросить фильтры');
    expect(document.activeElement).toBe(search);
    screen.getByText('Показано 3 из 3');
    expect(screen.queryByRole('button', { name: 'Получить пакет и код' })).toBeNull();

    await user.type(search, 'осени');
    const refreshes = program.named('refresh_desktop_account').length;
    await press('Обновить список');
    await screen.findByText('Показано 1 из 3');
    expect(program.named('refresh_desktop_account')).toHaveLength(refreshes + 1);
});

test('what the site refuses is said, and the account is shown as it then is', async () => {
    const program = startConnected({ get_desktop_account_competition_access: () => refuseAccount('access_denied') });
    const take = async () =>
        user.click(within(await showCompetitions()).getAllByRole('button', { name: 'Пакет и код переноса' })[0]!);
    await take();
    await screen.findByRole('heading', { name: 'Доступ нужно проверить' });
    expect(screen.getByRole('alert').textContent).toBe('Доступ изменился. Обновите список соревнований.');
    await press('Проверить связь и доступ');

    program.commands.get_desktop_account_competition_access = () => ({ export: false, secondFactorRequired: true });
    await take();
    await screen.findByText(/^Подтвердите второй фактор для выдачи пакета/);
    program.commands.get_desktop_account_competition_access = () => ({ export: true, secondFactorRequired: false });
    program.commands.import_workspace_slot = () => refuse('roster_conflict');
    await press('Отменить подготовку');
    await take();
    await user.click(await screen.findByRole('button', { name: 'Получить пакет и код' }));
    await user.click(await screen.findByLabelText('Я сохранил код отдельно от состава'));
    await press('Сохранить на компьютере');
    expect((await screen.findByRole('alert')).textContent).toMatch(/^Для этого соревнования уже сохранена другая/);

    await press('Кабинет');
    program.commands.logout_desktop_account = () => refuseAccount('busy');
    program.commands.get_desktop_account = () => refuseAccount('busy');
    await press('Выйти');
    await screen.findByRole('heading', { name: 'Нужно обновить доступ' });
    expect(screen.getByRole('alert').textContent).toBe('Дождитесь завершения текущего действия.');
});

test('an answer that comes after the computer went offline is dropped, and the account is read again once it is back', async () => {
    let answer = (_: { packageText: string; transferCode: string }) => {};
    const program = startConnected({
        download_desktop_account_package: () => new Promise((resolve) => (answer = resolve)),
    });
    const list = await showCompetitions();
    await user.click(within(list).getAllByRole('button', { name: 'Пакет и код переноса' })[0]!);
    await user.click(await screen.findByRole('button', { name: 'Получить пакет и код' }));
    const refreshes = program.named('refresh_desktop_account').length;

    act(() => goOffline(true));
    await screen.findByRole('heading', { name: 'Нет связи с кабинетом' });
    act(() => goOffline(false));
    expect(program.named('refresh_desktop_account')).toHaveLength(refreshes);
    await act(async () => answer({ packageText: 'package', transferCode }));
    await screen.findByRole('list', { name: 'Список соревнований' });
    expect(program.named('refresh_desktop_account')).toHaveLength(refreshes + 1);
    expect(screen.queryByLabelText('Код открытия состава')).toBeNull();
});

test('the competitions stay while the account is in use for something else', async () => {
    const program = startConnected({ refresh_desktop_account: () => refuseAccount('busy') });
    await screen.findByText('Веб-кабинет подключён · Тестовый стенд');
    program.commands.get_desktop_account = () => refuseAccount('busy');
    await press('Доступные мне');
    await screen.findByRole('list', { name: 'Список соревнований' });
    expect(screen.queryByRole('alert')).toBeNull();
    await press('Обновить список');
    expect((await screen.findByRole('alert')).textContent).toBe('Дождитесь завершения текущего действия.');
    screen.getByRole('list', { name: 'Список соревнований' });
});

test('the second factor is asked for again once the computer is back on the network', async () => {
    startProgram({
        get_desktop_account: () => ({ kind: 'secondFactor', channel: 'test', recoveryAvailable: false }),
        refresh_desktop_account: () => refuseAccount('sign_in_required'),
        complete_desktop_account_second_factor: () => connected,
    });
    render(<DesktopApp />);
    await press('Кабинет');
    await screen.findByLabelText('Код из приложения');
    act(() => goOffline(true));
    await screen.findByRole('heading', { name: 'Нет связи с кабинетом' });
    act(() => goOffline(false));
    const code = await screen.findByLabelText('Код из приложения');
    expect(screen.queryByRole('alert')).toBeNull();
    await user.type(code, '123456{Enter}');
    await screen.findByRole('heading', { name: 'Орлова Анна' });
});
