import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, test, vi } from 'vitest';
import { isOperatorCode, normalizeOperatorCode } from '../src/base/codes';
import type { AccountStatus, ManagedAccessStatus, ManagedWorkspaceState } from '../src/client/records';
import { DesktopApp } from '../src/frame/DesktopApp';
import { refuse, roster, startProgram } from './support/program';

const user = userEvent.setup({ applyAccept: false });
const press = async (name: string) => user.click(await screen.findByRole('button', { name }));

const code = 'ABCD-2345-EFGH-6789';
const [copy, other] = ['0a000000-0000-4000-8000-000000000000', '0b000000-0000-4000-8000-000000000000'];
const now = () => Math.floor(Date.now() / 1000);
const working = (): ManagedAccessStatus => ({ mode: 'working', checkedAt: now(), expiresAt: now() + 3600 });
const receipt = (slotId: string) => ({ slotId, operatorCode: null, checkedAt: now(), expiresAt: now() + 3600 });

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

test('whoever has copies here is asked for the code they have', async () => {
    start();
    await screen.findByText('Веб-кабинет подключён · Тестовый стенд');
    await press('Доступные мне');
    await press('Подготовить по аккаунту');
    screen.getByLabelText('Личный код оператора');
    expect(screen.queryByRole('button', { name: 'Сгенерировать личный код' })).toBeNull();
});

test('an open copy follows its access: it starts anew when the rights change, and closes when they are lost', async () => {
    const program = start();
    await openCopy();
    expect(program.named('open_managed_workspace')[0]!.args).toEqual({ slotId: copy, operatorCode: code });
    await screen.findByText(/^Доступно без интернета до/);
    await press('Обмен');
    await screen.findByRole('heading', { name: 'Автоматическая сверка' });
    // What only a competition of this computer may do is not asked for.
    expect(program.calls.filter(({ name }) => /_lan\b|_lan_/.test(name))).toEqual([]);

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
    const list = await screen.findByRole('list', { name: 'Соревнования, подготовленные по аккаунту' });
    await within(list).findByText('Копия оператора 0B0000000000');
    expect(program.named('restore_managed_workspace_backup').at(-1)!.headers).toEqual({
        'x-trevalon-slot-id': copy,
        'x-trevalon-operator-code': code,
        'x-trevalon-restore-confirmation': 'yes',
    });
});
