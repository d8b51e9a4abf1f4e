import { act, fireEvent, render, renderHook, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import type { JumpingSyncRow, ResultsView, ScoreCell, ScoreLanStatus, ScoreSyncState } from '../src/client/records';
import { WorkspaceInvokerProvider } from '../src/client/workspace';
import { ScoreJournal } from '../src/exchange/ScoreJournal';
import { useLanExchange } from '../src/exchange/useLanExchange';
import { DesktopApp } from '../src/frame/DesktopApp';
import { CompetitionWorkspacePage } from '../src/sections/CompetitionWorkspacePage';
import { refuse, roster, startProgram, stoppedLan, stoppedWeb, transferCode } from './support/program';

const user = userEvent.setup({ applyAccept: false });
const press = (name: string) => user.click(screen.getByRole('button', { name }));
const region = (name: string) => within(screen.getByRole('region', { name }));
const focused = () => document.activeElement;

async function openExchange() {
    render(<DesktopApp />);
    await user.click((await screen.findAllByRole('button', { name: 'Открыть по коду' }))[0]!);
    await user.type(screen.getByLabelText('Код переноса'), transferCode);
    await press('Открыть состав');
    await user.click(await screen.findByRole('button', { name: 'Обмен' }));
}

const connected: ScoreLanStatus = { ...stoppedLan, mode: 'peer', address: '10.0.0.1:47651', state: 'connected' };

afterEach(() => void vi.useRealTimers());

test('the status of an exchange is asked for after each answer, and never overtakes a start', async () => {
    vi.useFakeTimers();
    const answers: ((status: ScoreLanStatus) => void)[] = [];
    const program = startProgram({
        get_desktop_score_lan: () => new Promise((resolve) => answers.push(resolve)),
        start_desktop_score_lan: () => connected,
    });
    const wrapper = ({ children }: { children: ReactNode }) => (
        <WorkspaceInvokerProvider epoch="now">{children}</WorkspaceInvokerProvider>
    );
    const { result, unmount } = renderHook(() => useLanExchange('score', true), { wrapper });
    await act(() => vi.advanceTimersByTimeAsync(5000));
    expect(answers).toHaveLength(1);
    await act(async () => answers[0]!(stoppedLan));
    await act(() => vi.advanceTimersByTimeAsync(1199));
    expect(answers).toHaveLength(1);
    await act(() => vi.advanceTimersByTimeAsync(1));
    expect(answers).toHaveLength(2);

    await act(() => result.current.start({ mode: 'peer', address: '10.0.0.1' }));
    await act(async () => answers[1]!(stoppedLan));
    expect(result.current).toMatchObject({ running: true, status: { address: '10.0.0.1' } });

    program.commands.get_desktop_score_lan = () => refuse('storage_unavailable');
    await act(() => vi.advanceTimersByTimeAsync(1200));
    expect(result.current).toMatchObject({ running: true, text: null });
    unmount();
    const { length } = program.calls;
    await vi.advanceTimersByTimeAsync(5000);
    expect(program.calls).toHaveLength(length);
});

test('the computers are joined by address, and every section tells how it goes', async () => {
    let status = stoppedLan;
    const program = startProgram({
        desktop_score_sync_status: () => ({ operationCount: 0, cells: [] }),
        get_desktop_score_lan: () => status,
        start_desktop_score_lan: () => refuse('score_sync_invalid', 'Укажите локальный IPv4-адрес.'),
        stop_desktop_score_lan: () => (status = stoppedLan),
    });
    await openExchange();
    await screen.findByText('Оценок для сверки нет.');
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Сохранить файл обмена' }).disabled).toBe(true);
    await user.click(await screen.findByRole('radio', { name: 'Подключиться к ведущему' }));
    const address = screen.getByLabelText<HTMLInputElement>('IPv4-адрес ведущего компьютера');
    await user.type(address, ' 8.8.8.8{Enter}');
    expect((await screen.findByRole('alert')).textContent).toBe('Укажите локальный IPv4-адрес.');
    await waitFor(() => expect(focused()).toBe(address));

    program.commands.start_desktop_score_lan = () => (status = connected);
    await user.clear(address);
    await user.paste(' 10.0.0.1:47815');
    await user.keyboard('{Enter}');
    const stop = await screen.findByRole('button', { name: 'Остановить локальный обмен' });
    expect(program.named('start_desktop_score_lan')[1]!.args).toEqual({ mode: 'peer', address: '10.0.0.1' });
    expect(region('Локальная сеть').getByText('10.0.0.1')).toBeTruthy();
    await waitFor(() => expect(focused()).toBe(stop));

    await press('Результаты');
    const programs = screen.getByLabelText('Программа результатов');
    await user.selectOptions(programs, within(programs).getByText(/Маршрут 110 см/));
    expect(screen.queryByText(/Связь установлена/)).toBeNull(); // its protocols are not exchanged
    await press('Состав');
    const summary = region('Состояние обмена оценками');
    expect(summary.getByRole('status').textContent).toBe('Оценки · Локальная сеть — Связь установлена.');
    await user.click(summary.getByRole('button'));
    expect(focused()).toBe(screen.getByRole('region', { name: 'Обмен' }));
    expect(screen.queryByRole('region', { name: 'Состояние обмена оценками' })).toBeNull();

    await press('Остановить локальный обмен');
    await screen.findByLabelText('IPv4-адрес этого компьютера');
});

test('a code joins the web, and a new one takes the place of one whose access has ended', async () => {
    let status = stoppedWeb;
    const program = startProgram({
        desktop_score_sync_status: () => ({ operationCount: 0, cells: [] }),
        get_desktop_score_cloud: () => status,
        start_desktop_score_cloud: () => refuse('score_sync_invalid', 'Не код.'),
        stop_desktop_score_cloud: () => (status = stoppedWeb),
    });
    await openExchange();
    const web = region('Обмен с вебом');
    await web.findByText('Обмен с вебом выключен.');
    await user.click(web.getByRole('button', { name: 'Скопировать идентификатор выгрузки' }));
    await web.findByText('Идентификатор скопирован.');
    expect(await navigator.clipboard.readText()).toBe(roster.exportId);

    const token = () => web.getByLabelText<HTMLInputElement>('Код подключения из веб-кабинета');
    const address = web.getByLabelText('Адрес веб-кабинета HTTPS');
    await user.type(address, 'http://trevalon.invalid/');
    await user.type(token(), ' first {Enter}');
    expect((await web.findByRole('alert')).textContent).toBe(
        'Не удалось включить обмен. Проверьте адрес HTTPS и код подключения.',
    );
    expect(token().value).toBe('');

    program.commands.start_desktop_score_cloud = () => (status = { ...stoppedWeb, state: 'denied', received: 2 });
    await user.clear(address);
    await user.type(address, ' https://trevalon.invalid/competitions/7/?tab=exchange#code ');
    await user.type(token(), 'second{Enter}');
    await web.findByText('Доступ истёк или отозван. Получите новый код в веб-кабинете.');
    expect(program.named('start_desktop_score_cloud').map(({ args }) => args)).toEqual([
        { origin: 'http://trevalon.invalid/', token: 'first' },
        { origin: 'https://trevalon.invalid', token: 'second' },
    ]);
    program.commands.start_desktop_score_cloud = () => (status = { ...stoppedWeb, state: 'connected' });
    await user.type(token(), 'third{Enter}');
    await web.findByText('Обмен с вебом работает.');
    expect(web.queryByRole('textbox')).toBeNull();
    await press('Остановить обмен с вебом');
    await web.findByText('Обмен с вебом выключен.');
});

const cell = (elementId: string, more: Partial<ScoreCell> = {}): ScoreCell => ({
    programId: 'dressage',
    programLabel: 'Средний приз',
    performanceId: 'p1',
    pairLabel: 'Семёнова Анна · Алмаз',
    assignmentId: 'C',
    judgeLabel: 'Иванова',
    elementId,
    elementLabel: `Упражнение ${elementId}`,
    versions: ['7.500', '8.000'],
    conflicted: true,
    revision: `revision of ${elementId}`,
    ...more,
});

test('differing marks are settled with the keyboard alone while others arrive', async () => {
    let journal: ScoreSyncState = {
        operationCount: 9,
        cells: [cell('1'), cell('2', { versions: [null, '6.000'] }), cell('3', { localMark: null }), cell('4')],
    };
    const onlySeen = { performanceId: 'p0', pairLabel: 'Только сверить', versions: ['8.000'], conflicted: false };
    journal.cells.unshift(cell('1', onlySeen));
    let revision = 0;
    const program = startProgram({
        get_desktop_score_lan: () => ({ ...connected, revision }),
        desktop_score_sync_status: () => journal,
        resolve_desktop_score_sync: ({ command }) => {
            journal = { ...journal, cells: journal.cells.filter(({ elementId }) => elementId !== command.elementId) };
            return journal;
        },
    });
    await openExchange();
    const choices = await screen.findAllByLabelText<HTMLSelectElement>('Значение по листу');
    const [first, second, third, fourth] = choices;
    expect(screen.getAllByRole('table').map((pair) => pair.getAttribute('aria-label'))[1]).toBe('Только сверить');
    expect([...second!.options].map((option) => option.text)).toEqual(['Выберите значение', 'Оценка удалена', '6,000']);

    await user.selectOptions(fourth!, '8,000');
    first!.focus();
    await user.selectOptions(first!, '7,500');
    await user.tab();
    await user.keyboard('{Enter}');
    await screen.findByText('Решение сохранено в журнале.');
    expect(program.named('resolve_desktop_score_sync')[0]!.args.command).toEqual({
        programId: 'dressage',
        performanceId: 'p1',
        assignmentId: 'C',
        elementId: '1',
        revision: 'revision of 1',
        mark: '7.500',
    });
    await waitFor(() => expect(focused()).toBe(second));

    // What arrives renews only the mark that it concerns.
    await user.selectOptions(second!, 'Оценка удалена');
    const later = cell('2', { versions: [null, '5.000'], revision: 'later' });
    journal = { ...journal, cells: journal.cells.map((known) => (known.elementId === '2' ? later : known)) };
    revision++;
    await within(second!).findByText('5,000');
    expect([second!.value, fourth!.selectedOptions[0]!.text]).toEqual(['', '8,000']);
    expect(focused()).toBe(second);

    await user.selectOptions(second!, 'Оценка удалена');
    await user.tab();
    await user.keyboard('{Enter}');
    await waitFor(() => expect(focused()).toBe(third));
    // Whoever holds the key decides once, though the next decision has come under it.
    const next = screen.getByRole('button', { name: 'Оставить сохранённое значение' });
    expect(fireEvent.keyDown(next, { key: 'Enter', repeat: true })).toBe(false);
    expect(program.named('resolve_desktop_score_sync')[1]!.args.command).toMatchObject({
        mark: null,
        revision: 'later',
    });

    // Only the third is saved here, as deleted. A refusal leaves the list, and the journal is read again.
    program.commands.resolve_desktop_score_sync = () => refuse('score_sync_stale', 'Журнал изменился.');
    journal = { operationCount: 12, cells: [] };
    await press('Оставить сохранённое значение');
    expect((await screen.findByRole('alert')).textContent).toBe('Журнал изменился.');
    await screen.findByText('Операций в журнале — 12.');
});

test('the page leads once to the pair for which somebody came, though later marks for it arrive', async () => {
    const other = cell('1', { performanceId: 'p2', pairLabel: 'Орлов Пётр · Буран' });
    let cells = [cell('1'), other];
    startProgram({ desktop_score_sync_status: () => ({ operationCount: 9, cells }) });
    const page = (revision: number) => (
        <WorkspaceInvokerProvider epoch="now">
            <ScoreJournal revision={revision} performanceId="p1" />
        </WorkspaceInvokerProvider>
    );
    const { rerender } = render(page(0));
    const wanted = await screen.findByRole('table', { name: 'Семёнова Анна · Алмаз' });
    await waitFor(() => expect(focused()!.contains(wanted)).toBe(true));
    const choice = screen.getAllByLabelText('Значение по листу')[1]!;
    choice.focus();
    cells = [other];
    rerender(page(1));
    await waitFor(() => expect(screen.getAllByRole('table')).toHaveLength(1));
    cells = [cell('2'), other];
    rerender(page(2));
    await waitFor(() => expect(screen.getAllByRole('table')).toHaveLength(2));
    expect(focused()).toBe(choice);
});

test('marks travel in files', async () => {
    const state = { operationCount: 3, cells: [] };
    const program = startProgram({
        desktop_score_sync_status: () => state,
        export_desktop_score_sync: () => ({ fileName: 'marks.tvsync', path: '/data/marks.tvsync', operationCount: 3 }),
        import_desktop_score_sync: () => refuse('score_sync_invalid', 'Не тот состав.'),
    });
    await openExchange();
    await screen.findByText('Операций в журнале — 3.');
    await press('Сохранить файл обмена');
    await screen.findByText('Сохранён файл marks.tvsync. Операций — 3.');

    const picker = () => screen.getByLabelText<HTMLInputElement>('Файл обмена (.tvsync)');
    const large = Object.defineProperty(new File(['a'], 'a.tvsync'), 'size', { value: 16 * 1024 * 1024 + 1 });
    for (const [file, problem] of [
        [undefined, 'Выберите файл .tvsync.'],
        [new File(['a'], 'a.tvjump'), 'Выберите файл .tvsync.'],
        [new File([], 'a.tvsync'), 'Выбранный файл пуст.'],
        [large, 'Файл обмена превышает 16 МиБ.'],
    ] as const) {
        if (file) await user.upload(picker(), file);
        await press('Импортировать оценки');
        expect(screen.getByRole('alert').textContent).toBe(problem);
        expect(focused()).toBe(picker());
    }

    await user.upload(picker(), new File(['marks'], 'A.TVSYNC'));
    await press('Импортировать оценки');
    expect((await screen.findByRole('alert')).textContent).toBe('Не тот состав.');
    program.commands.import_desktop_score_sync = () => ({
        added: 2,
        duplicates: 1,
        state: { ...state, operationCount: 5 },
    });
    await press('Импортировать оценки');
    await screen.findByText('Добавлено операций — 2. Уже в журнале — 1.');
    await screen.findByText('Операций в журнале — 5.');
    expect(new TextDecoder().decode(program.named('import_desktop_score_sync')[1]!.args)).toBe('marks');
    expect(picker().files).toHaveLength(0);
});

const setup = {
    revision: 2,
    timing: 'electronic',
    timeAllowed: ['45.000'],
    timeLimits: ['90.000'],
    elapsedStep: '0.010',
} as const;
const jumping: ResultsView = {
    profile: {
        discipline: 'show_jumping',
        label: 'Конкур',
        elements: [],
        phaseCount: 1,
        assignments: [],
        decisionAssignmentId: 'jury',
    },
    jumpingSetup: { ...setup, timeAllowed: [...setup.timeAllowed], timeLimits: [...setup.timeLimits] },
    rows: ['p3', 'p5'].map((performanceId, i) => ({
        performanceId,
        entryIds: [performanceId],
        position: i + 1,
        startNumber: null,
        current: null,
    })),
    places: [],
};
const protocol = (performanceId: string): JumpingSyncRow => ({
    performanceId,
    token: `token of ${performanceId}`,
    conflicted: true,
    variants: ['own', 'foreign', null].map((operationId) => ({
        operationId,
        local: operationId === 'own',
        setup: jumping.jumpingSetup!,
        setupMatches: operationId !== 'foreign',
        input: { discipline: 'show_jumping', phases: [], decision: null },
    })),
});

test('a protocol is chosen among those of several computers, and what is typed for another one stays', async () => {
    let rows = [protocol('p3'), protocol('p5')];
    let results = jumping;
    const program = startProgram({
        get_desktop_results: () => results,
        desktop_jumping_sync_status: () => ({ rows }),
        import_desktop_jumping_sync: () => {
            rows = [protocol('p3'), { ...protocol('p5'), token: 'another token' }];
            return 1;
        },
        confirm_desktop_jumping_sync: ({ performanceId }) => {
            rows = rows.filter((row) => row.performanceId !== performanceId);
            return { ...jumping };
        },
    });
    await openExchange();
    await press('Маршрут 110 см');
    const panel = (await screen.findByText('Обмен протоколами конкура')).closest('details')!;
    expect(program.named('desktop_jumping_sync_status')).toHaveLength(0);
    panel.open = true;
    fireEvent(panel, new Event('toggle'));

    const form = (name: string) => within(screen.getByRole('group', { name: `${name} · Несколько редакций` }));
    const first = 'Редакция 1 · сохранена здесь';
    await screen.findAllByText(first);
    const choices = form('Лебедева Ольга · Вихрь').getAllByRole<HTMLInputElement>('radio');
    expect(choices.map(({ disabled, labels }) => [labels![0]!.textContent, disabled])).toEqual([
        [first, false],
        ['Редакция 2 · с другого компьютера', true],
        ['Редакция 3 · черновик, сохранён здесь', false],
    ]);
    const otherName = form('Пара').getByLabelText<HTMLInputElement>('Имя оператора');
    await user.type(otherName, 'Мария');
    await user.click(form('Пара').getAllByRole('radio')[0]!);
    await user.click(form('Пара').getByRole('checkbox'));

    const picker = screen.getByLabelText('Импортировать журнал конкура (.tvjump)');
    await user.upload(picker, new File([], 'a.tvjump'));
    expect(screen.getByRole('alert').textContent).toBe('Выберите непустой файл .tvjump размером до 16 МиБ.');
    await user.upload(picker, new File(['protocols'], 'a.tvjump'));
    await screen.findByText('Новых записей в журнале: 1. Сверьте полученные протоколы.');
    for (const role of ['radio', 'checkbox'])
        expect(form('Пара').getAllByRole<HTMLInputElement>(role)[0]!.checked, role).toBe(false);

    // Another window saves a draft.
    const input = { discipline: 'show_jumping' as const, phases: [], decision: null };
    const draft = { revision: 1, input, paperConfirmed: false, operatorName: null, reason: null, summary: null };
    results = { ...jumping, rows: jumping.rows.map((row) => ({ ...row, current: draft })) };
    await press('Обновить список для сверки');

    const chosen = form('Лебедева Ольга · Вихрь');
    await user.click(chosen.getAllByRole('radio')[2]!);
    await user.click(chosen.getByLabelText('Имя оператора'));
    await user.paste('Орлова\tАнна '); // from two cells
    await user.type(chosen.getByLabelText('Причина исправления'), 'Сверено');
    await user.click(chosen.getByRole('checkbox'));
    await user.click(chosen.getByRole('button'));
    await screen.findByText('Протокол сверён и сохранён.');
    expect(program.named('confirm_desktop_jumping_sync')[0]!.args).toEqual({
        programId: 'jumping',
        performanceId: 'p3',
        command: {
            token: 'token of p3',
            operationId: null,
            expectedRevision: 1,
            expectedSetupRevision: 2,
            operatorName: 'Орлова Анна',
            reason: 'Сверено',
        },
    });
    await waitFor(() => expect(screen.getAllByText(first)).toHaveLength(1));
    expect(otherName.isConnected && otherName.value).toBe('Мария');
    expect(form('Пара').getAllByRole('radio')[0]).toBe(focused());
});

test('protocols that the site has sent to a copy on loan are compared where its results are entered', async () => {
    let finish = () => {};
    const program = startProgram({
        get_desktop_results: () => ({ ...jumping }),
        desktop_score_sync_status: () => ({ operationCount: 0, cells: [] }),
        desktop_jumping_sync_status: () => ({ rows: [protocol('p3')] }),
        exchange_managed_jumping_scores: () =>
            new Promise((resolve) => (finish = () => resolve({ received: 1, completedAt: Date.now() }))),
    });
    render(
        <WorkspaceInvokerProvider epoch="now">
            <CompetitionWorkspacePage
                roster={roster}
                mode="working"
                deferExchange={false}
                onClose={() => {}}
                onManagedUpdated={() => {}}
            />
        </WorkspaceInvokerProvider>,
    );
    await press('Результаты');
    await user.selectOptions(screen.getByLabelText('Программа результатов'), 'jumping');
    const panel = (await screen.findByText('Сверка полученных протоколов')).closest('details')!;
    panel.open = true;
    fireEvent(panel, new Event('toggle'));
    const review = await screen.findByRole<HTMLFieldSetElement>('group', { name: /Несколько редакций/ });
    expect(within(panel).queryByLabelText('Импортировать журнал конкура (.tvjump)')).toBeNull();
    expect(program.calls.filter(({ name }) => /desktop.*(_lan|_cloud)/.test(name))).toEqual([]);

    await press('Обмен');
    await press('Сверить протоколы конкура с сайтом');
    expect(review.disabled).toBe(true);
    const before = program.named('desktop_jumping_sync_status').length;
    await act(async () => finish());
    await waitFor(() => expect(program.named('desktop_jumping_sync_status').length).toBeGreaterThan(before));
    expect(review.disabled).toBe(false);
});
