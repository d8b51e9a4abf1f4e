import { fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ResultRow, ResultSaveCommand, ResultsView, SavedResult } from '../src/client/records';
import { WorkspaceInvokerProvider } from '../src/client/workspace';
import type { EditorProps } from '../src/competition/pages';
import { describeLoss, mayClose } from '../src/controls/unsaved';
import { OfficeProvider } from '../src/coordination/Office';
import type { OfficeRole } from '../src/coordination/useOfficeRole';
import { DesktopApp } from '../src/frame/DesktopApp';
import { findWrongValue, readProtocolInput } from '../src/protocols/protocolInput';
import { ResultsEditor } from '../src/results/ResultsEditor';
import { emptyList, firstDraw, noReserve, refuse, roster, startProgram, transferCode } from './support/program';

const judges = (['H', 'C', 'B'] as const).map((position) => ({
    id: position,
    position,
    judgePersonId: position,
    judgeName: `Судья ${position}`,
}));
const element = (id: string) => ({
    id,
    sourceNumber: id,
    label: 'Шаг',
    maxMark: '10.000',
    markStep: '0.500',
    coefficient: '1.000',
});
const row = (performanceId: string, position: number): ResultRow => ({
    performanceId,
    entryIds: [performanceId],
    position,
    startNumber: null,
    current: null,
});
const dressage: ResultsView = {
    profile: {
        discipline: 'dressage',
        label: 'Средний приз',
        elements: [element('1'), element('2')],
        phaseCount: 0,
        assignments: judges,
        decisionAssignmentId: 'C',
    },
    jumpingSetup: null,
    rows: [row('p2', 1), row('p1', 2)],
    places: [],
};
const jumping: ResultsView = {
    profile: {
        discipline: 'show_jumping',
        label: 'Две фазы',
        elements: [],
        phaseCount: 2,
        assignments: [{ ...judges[0]!, id: 'jury', position: 'JURY' }],
        decisionAssignmentId: 'jury',
    },
    jumpingSetup: {
        revision: 1,
        timing: 'electronic',
        timeAllowed: ['45.000', '30.500'],
        timeLimits: ['90.000', '61.000'],
        elapsedStep: '0.010',
    },
    rows: [row('p3', 1)],
    places: [],
};

// A program that keeps what is saved, and refuses what follows an old revision.
function startResults(view: ResultsView) {
    const stored = structuredClone(view);
    const answer = () => structuredClone(stored);
    const saved: ResultSaveCommand[] = [];
    const save = (performanceId: string, { expectedRevision, ...command }: ResultSaveCommand) => {
        const row = stored.rows.find((row) => row.performanceId === performanceId)!;
        const isCurrent =
            expectedRevision === (row.current?.revision ?? 0) &&
            command.expectedSetupRevision === (stored.jumpingSetup?.revision ?? null);
        if (!isCurrent) refuse('results_stale', 'Открытая редакция устарела.');
        row.current = { ...command, revision: expectedRevision + 1, summary: null };
    };
    const program = startProgram({
        get_desktop_results: answer,
        save_desktop_result: ({ performanceId, command }) => {
            saved.push(command);
            save(performanceId, command);
            return answer();
        },
    });
    return { ...program, stored, saved, save };
}

function Editor({ id, role = null, ...more }: { id: string; role?: OfficeRole | null } & Partial<EditorProps>) {
    return (
        <WorkspaceInvokerProvider epoch="now">
            <OfficeProvider roster={roster} role={role}>
                <ResultsEditor
                    mode="local"
                    roster={roster}
                    program={roster.programs.find((program) => program.id === id)!}
                    visible
                    onOpen={() => {}}
                    {...more}
                />
            </OfficeProvider>
        </WorkspaceInvokerProvider>
    );
}

let user = userEvent.setup();
beforeEach(() => {
    user = userEvent.setup();
});
const press = async (name: string) => user.click(await screen.findByRole('button', { name }));
const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name);
const focused = () => document.activeElement?.getAttribute('name') ?? document.activeElement?.textContent;
const findProblem = async () =>
    (await within(screen.getByRole('form', { name: 'Ввод протокола' })).findByRole('alert')).textContent;
const marksOf = (command: ResultSaveCommand | undefined) =>
    command?.input.discipline === 'dressage' && command.input.sheets.map(({ marks }) => marks.map(({ mark }) => mark));

test('typed protocols are read with their gaps, or refused with what is wrong in them', () => {
    const read = (view: ResultsView, typed: Record<string, string>) => {
        const values = new FormData();
        for (const [name, text] of Object.entries(typed)) values.set(name, text);
        try {
            const { sheets, officialRecord, phases, decision } = readProtocolInput(values, view) as any;
            return JSON.stringify(sheets ? officialRecord : [phases[0], decision]);
        } catch (wrong) {
            return (wrong as Error).message;
        }
    };
    const noErrors = { schemeErrors: '0', technicalErrors: '0' };
    const zeroIfNone = 'Укажите число ошибок схемы и технических ошибок. Если ошибок не было, введите ноль.';
    for (const [typed, answer] of [
        [{}, 'null'],
        [{ ...noErrors }, 'null'],
        [{ 'mark:C:2': '7,5,0' }, 'Оценка судьи C, упражнение 2. Введите число до трёх знаков после запятой.'],
        [{ 'mark:C:2': '75' }, 'Оценка судьи C, упражнение 2. Оценка выходит за шкалу строки.'],
        [{ 'mark:C:2': '7,3' }, 'Оценка судьи C, упражнение 2. Оценка не соответствует допустимому шагу.'],
        [{ disposition: 'score' }, zeroIfNone],
        [{ disposition: 'score', schemeErrors: '1' }, zeroIfNone],
        [{ disposition: 'score', schemeErrors: '-' }, 'Ошибки схемы. Введите целое неотрицательное число.'],
        [{ disposition: 'draw', ...noErrors }, 'Выберите решение по выступлению.'],
        [{ disposition: 'eliminated', ...noErrors }, 'Выберите основание решения.'],
        [
            { disposition: 'withdrawn', decisionReason: 'other', schemeErrors: '03', technicalErrors: '0' },
            '{"disposition":"withdrawn","reason":"other","schemeErrors":3,"technicalErrors":0}',
        ],
    ] as [Record<string, string>, string][])
        expect(read(dressage, typed), JSON.stringify(typed)).toBe(answer);

    const gaps = '{"elapsed":null,"knockdowns":null,"waterFaults":null,"disobediences":null,"fallen":null}';
    for (const [typed, answer] of [
        [{}, `[${gaps},null]`],
        [
            { 'elapsed:0': '72,34', 'knockdowns:0': '0', 'fallen:0': 'false', disposition: 'retired' },
            '[{"elapsed":"72.340","knockdowns":0,"waterFaults":null,"disobediences":null,"fallen":false},{"disposition":"retired","reason":null}]',
        ],
        [{ 'elapsed:1': '1 0' }, 'Время в фазе 2. Введите число до трёх знаков после запятой.'],
        [{ 'elapsed:1': '31,005' }, 'Время в фазе 2. Точность времени не соответствует способу хронометража.'],
        [{ 'waterFaults:0': '4294967296' }, 'Ошибки на воде в фазе 1. Введите целое неотрицательное число.'],
        [{ disposition: 'eliminated' }, 'Для исключения нужна причина длиной от 1 до 1000 знаков.'],
    ] as [Record<string, string>, string][])
        expect(read(jumping, typed), JSON.stringify(typed)).toBe(answer);

    expect(findWrongValue('technicalErrors', 'две', dressage)?.message).toMatch(/^Технические ошибки\./);
    expect(findWrongValue('mark:C:1', '7,5', dressage)).toBeNull();
});

test('the keys lead through the sheets judge by judge, leave out no exercise, and save at the end', async () => {
    const { saved } = startResults(dressage);
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    expect(focused()).toBe('mark:H:1');

    await user.keyboard('7,5{Enter}{Enter}8{Enter}6.5{Tab}75{Enter}');
    expect(await findProblem()).toMatch(/^Оценка судьи C, упражнение 2\./);
    expect(focused()).toBe('mark:B:1');
    await press('Сохранить черновик');
    expect(focused()).toBe('mark:C:2');
    await user.keyboard('7,5');
    expect(screen.queryByText(/^Оценка судьи C/)).toBeNull();

    await user.keyboard('{Enter}{ArrowDown}9{ArrowUp}{Tab}{Enter}');
    expect(focused()).toBe('disposition');
    await user.keyboard('{Enter}Анна{Enter}');
    expect(focused()).toBe('transferred');
    expect(saved).toHaveLength(0);
    await user.keyboard('{Enter}');
    await screen.findByText('Черновик сохранён.');
    expect(saved).toMatchObject([{ expectedRevision: 0, paperConfirmed: false, operatorName: 'Анна', reason: null }]);
    expect(marksOf(saved[0])).toEqual([
        ['7.500', '8.000'],
        ['6.500', '7.500'],
        [null, '9.000'],
    ]);
    expect(field('Оценка C, 1 · Шаг').value).toBe('6.5');
    expect(focused()).toBe('transferred');
    await user.keyboard('{Enter}'); // there is nothing to save
    expect(saved).toHaveLength(1);
});

test('a pair without marks is one key away from its decision, and keeps what is entered there', async () => {
    startResults(dressage);
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    await user.keyboard('{Tab}');
    expect(focused()).toBe('disposition');
    const decide = (decision: string) => user.selectOptions(field('Решение по выступлению'), decision);
    await decide('withdrawn');
    await user.type(field('Ошибки схемы'), '2');
    await user.selectOptions(field('Основание решения'), 'other');
    await decide('');
    await decide('eliminated');
    expect([field('Ошибки схемы').value, field('Основание решения').value]).toEqual(['2', 'other']);
});

test('the decision stays when it is what the operator enters first', async () => {
    for (const [id, view, pair] of [
        ['dressage', dressage, 'Орлов Пётр · Буран'],
        ['jumping', jumping, 'Лебедева Ольга · Вихрь'],
    ] as const) {
        startResults(view);
        const { unmount } = render(<Editor id={id} />);
        await press(pair);
        await user.selectOptions(screen.getByLabelText('Решение по выступлению'), 'score');
        expect(field('Решение по выступлению').value).toBe('score');
        unmount();
    }
});

test('only a confirmed transfer from paper is saved as such, and its correction needs a reason', async () => {
    const { saved } = startResults(dressage);
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    const confirm = 'Сохранить подтверждённый протокол и рассчитать';
    const tick = () => user.click(field('Подтверждаю перенос бумажного решения судьи C'));
    expect(screen.getByRole<HTMLButtonElement>('button', { name: confirm }).disabled).toBe(true);
    await tick();
    await press(confirm);
    expect(await findProblem()).toBe('Укажите имя оператора и подтвердите перенос бумажного решения.');
    expect(focused()).toBe('operatorName');
    await user.keyboard(' Анна ');
    await press(confirm);
    await waitFor(() => expect(focused()).toBe('Семёнова Анна · Алмаз')); // the next pair
    expect(saved[0]).toMatchObject({ paperConfirmed: true, operatorName: 'Анна' });

    await press('Орлов Пётр · Буран');
    await user.keyboard('7{Enter}');
    await press('Сохранить черновик');
    expect(await findProblem()).toBe('Укажите причину исправления подтверждённой редакции.');
    expect(focused()).toBe('reason');
    await user.keyboard('Описка{Enter}{Enter}');
    expect(focused()).toBe('transferred');
    expect(saved).toHaveLength(1); // a draft would take the result away
    await user.keyboard(' {Enter}{Enter}');
    await screen.findByText('Причина исправления · Описка');
    expect(saved[1]).toMatchObject({ expectedRevision: 1, paperConfirmed: true, reason: 'Описка' });

    await press('Орлов Пётр · Буран');
    await user.keyboard('8');
    await user.type(field('Причина исправления'), 'Спор');
    await press('Сохранить черновик');
    await screen.findByText('Черновик сохранён. Результат вернётся в зачёт, когда протокол будет подтверждён.');
});

test('what is typed while a protocol is saved belongs to the next save', async () => {
    const { saved, commands } = startResults(dressage);
    const answer = commands.save_desktop_result!;
    let finish = () => {};
    commands.save_desktop_result = async (...call) => {
        await new Promise<void>((resolve) => (finish = resolve));
        return answer(...call);
    };
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    await user.keyboard('7{Enter}8');
    await press('Сохранить черновик');
    await user.clear(field('Оценка H, 2 · Шаг'));
    await user.type(field('Оценка C, 1 · Шаг'), '6{Enter}');
    finish();
    await screen.findByText('Черновик сохранён.');
    expect(focused()).toBe('mark:C:2');
    expect(['H, 1', 'H, 2', 'C, 1'].map((mark) => field(`Оценка ${mark} · Шаг`).value)).toEqual(['7', '', '6']);

    // Whoever comes back to a value puts another digit behind it, whenever it has been saved.
    await press('Сохранить черновик');
    await user.click(field('Оценка H, 1 · Шаг'));
    finish();
    await waitFor(() => expect(saved).toHaveLength(2));
    await user.keyboard(',5');
    expect(field('Оценка H, 1 · Шаг').value).toBe('7,5');
    expect(saved.map(({ expectedRevision }) => expectedRevision)).toEqual([0, 1]);
    expect(saved.map(marksOf)).toEqual([
        [
            ['7.000', '8.000'],
            [null, null],
            [null, null],
        ],
        [
            ['7.000', null],
            ['6.000', null],
            [null, null],
        ],
    ]);

    await user.type(field('Причина исправления'), 'Описка');
    await press('Сохранить черновик');
    await user.type(field('Причина исправления'), ' ');
    finish();
    await waitFor(() => expect(saved).toHaveLength(3));
    await user.keyboard('судьи');
    expect(field('Причина исправления').value).toBe('Описка судьи');
});

test('a value that is changed back while drafts are saved is the one that is left to save', async () => {
    const { saved, commands } = startResults(dressage);
    const answer = commands.save_desktop_result!;
    let start = () => {};
    const started = new Promise<void>((resolve) => (start = resolve));
    commands.save_desktop_result = (...call) => started.then(() => answer(...call));
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    for (const keys of ['1', '0']) {
        await user.type(field('Оценка H, 1 · Шаг'), keys);
        await press('Сохранить черновик');
    }
    await user.type(field('Оценка H, 1 · Шаг'), '{Backspace}');
    start();
    await waitFor(() => expect(saved).toHaveLength(2));
    await press('Сохранить черновик');
    await waitFor(() => expect(saved).toHaveLength(3));
    expect(saved.map((command) => (marksOf(command) || [])[0]?.[0])).toEqual(['1.000', '10.000', '1.000']);

    // It waits also for whoever goes on to another pair before the save ends.
    let finish = () => {};
    commands.save_desktop_result = async (...call) => {
        await new Promise<void>((resolve) => (finish = resolve));
        return answer(...call);
    };
    await user.type(field('Оценка H, 1 · Шаг'), '0');
    await press('Сохранить черновик');
    await user.type(field('Оценка H, 1 · Шаг'), '{Backspace}');
    await press('Семёнова Анна · Алмаз');
    finish();
    await screen.findByText('Черновик сохранён.');
    await press('Орлов Пётр · Буран');
    expect(field('Оценка H, 1 · Шаг').value).toBe('1');
});

// A whole protocol of three judges. Quick typists press Enter before the space bar has come up.
async function enter(mark: string, confirm = () => user.keyboard('{Enter}')) {
    await user.keyboard(`${mark}{Enter}`.repeat(6));
    await user.selectOptions(document.activeElement!, 'score');
    await user.keyboard('{Enter}0{Enter}0{Enter}Анна{Enter}[Space>][Enter][/Space]');
    await confirm();
}
const confirmByMouse = () => press('Сохранить подтверждённый протокол и рассчитать');

test('protocols are entered and confirmed while others are saved, each in its turn', async () => {
    const { commands, saved } = startResults(dressage);
    const answer = commands.save_desktop_result!;
    const waiting: (() => void)[] = [];
    commands.save_desktop_result = async (...call) => {
        await new Promise<void>((resolve) => waiting.push(resolve));
        return answer(...call);
    };
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    await user.keyboard('7');
    await press('Сохранить черновик');
    await user.clear(field('Оценка H, 1 · Шаг'));
    await enter('7');
    expect(focused()).toBe('Семёнова Анна · Алмаз');
    await user.keyboard('{Enter}');
    await enter('8');
    await screen.findByText('Сохраняем протоколы по очереди. Осталось — 3.');
    await user.keyboard('{Home}{Enter}');
    for (const count of [1, 2, 3]) {
        await waitFor(() => expect(waiting).toHaveLength(count));
        waiting.at(-1)!();
    }
    await waitFor(() => expect(saved).toHaveLength(3));
    expect(saved.map(({ expectedRevision, paperConfirmed }) => [expectedRevision, paperConfirmed])).toEqual([
        [0, false],
        [1, true],
        [0, true],
    ]);
    await screen.findByText('Подтверждённый протокол сохранён, результат рассчитан.');
    expect(screen.queryByText(/^Протокол/)).toBeNull();
});

test.each([
    ['results_stale', '7', 'compare'],
    ['score_sync_pending', '7', 'review'],
    ['results_incomplete', '', 'mark:H:1'],
    ['storage_unavailable', '7', 'paper'],
    [null, '75', 'mark:H:1'],
] as const)(
    'who confirms by the keys goes on, and finds a protocol that was refused (%s) at what is in its way',
    async (code, mark, found) => {
        const { commands } = startResults(dressage);
        commands.save_desktop_result = () => refuse(code!, 'Не сохранён.');
        render(<Editor id="dressage" />);
        await press('Орлов Пётр · Буран');
        if (mark) await enter(mark);
        else await user.type(field('Имя оператора'), 'Анна{Enter} {Enter}{Enter}');
        const message = 'Протокол не сохранён: Орлов Пётр · Буран. Откройте его снова.';
        await screen.findByText(message);
        expect(focused()).toBe('Семёнова Анна · Алмаз');
        await user.keyboard('{Enter}8');
        expect(focused()).toBe('mark:H:1');
        screen.getByText(message);
        await user.keyboard('{Escape}{ArrowUp}{Enter}');
        expect(focused()).toBe(found);
        expect(screen.queryByText(message)).toBeNull();

        if (found !== 'paper') return;
        commands.save_desktop_result = () => new Promise(() => {});
        await user.keyboard('{Enter}');
        expect(focused()).toBe('Семёнова Анна · Алмаз');
        expect(screen.queryByText(message)).toBeNull();
    },
);

// Somebody has confirmed the protocols of these pairs.
function startConfirmed(...pairs: string[]) {
    const { save } = startResults(dressage);
    const decision: Record<string, string> = { disposition: 'score', schemeErrors: '0', technicalErrors: '0' };
    const input = readProtocolInput({ get: (field) => decision[field] ?? '7' }, dressage);
    const command = { expectedRevision: 0, expectedSetupRevision: null, paperConfirmed: true };
    for (const pair of pairs) save(pair, { ...command, input, operatorName: 'Вера', reason: null });
}

test('whoever types one protocol after the other is stopped at one that is confirmed already', async () => {
    startConfirmed('p1');
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    await enter('7');
    await screen.findByText('Подтверждённый протокол сохранён, результат рассчитан.');
    await user.keyboard('{Enter}8');
    await screen.findByText(/^Ввод остановлен/);

    await user.keyboard('{Escape}{Enter}'); // to correct it
    expect(focused()).toBe('mark:H:1');
});

test.each([
    ['saved', 'mark:H:2', '8'],
    ['saved only then', 'mark:H:2', '8'],
    ['typed', 'mark:H:2', '{Tab}С'], // past the marks, for «Снятие»
    ['refused', 'mark:H:1', '8'],
])(
    'whoever types one protocol after the other is stopped at one that was begun (%s), and goes on there once he has looked',
    async (begun, found, key) => {
        const { commands, saved, save } = startResults(dressage);
        const answer = commands.save_desktop_result!;
        const input = readProtocolInput({ get: (field) => (field === 'mark:H:1' ? '6' : null) }, dressage);
        const command = { expectedRevision: 0, expectedSetupRevision: null, paperConfirmed: false, reason: null };
        const saveDraft = () => save('p1', { ...command, input, operatorName: null });
        if (begun === 'saved') saveDraft();
        render(<Editor id="dressage" />);
        await press('Семёнова Анна · Алмаз');
        if (begun === 'typed') await user.keyboard('6');
        if (begun === 'refused') await user.keyboard('75');
        if (begun === 'refused') await press('Сохранить черновик');
        if (!begun.startsWith('saved')) await user.click(field('Подтверждаю перенос бумажного решения судьи C'));

        await press('Орлов Пётр · Буран');
        let finish = () => {};
        commands.save_desktop_result = async (...call) => {
            await new Promise<void>((resolve) => (finish = resolve));
            return answer(...call);
        };
        await enter('7');
        await user.keyboard('{Enter}');
        if (begun === 'saved only then') saveDraft();
        finish();
        await screen.findByText('Подтверждённый протокол сохранён, результат рассчитан.');
        await user.keyboard('{Enter}{Enter}');
        expect([focused(), saved.length]).toEqual(['transferred', 1]);
        await user.keyboard(key);
        await screen.findByText(/^Ввод остановлен/);
        await user.keyboard('{Escape}{Enter}');
        expect(focused()).toBe(found);
    },
);

test.each([
    ['the mouse', confirmByMouse],
    ['the keys, and presses others before the next pair', () => user.keyboard('{Enter}{Escape}{F1}')],
])('whoever confirms one protocol after the other by %s is stopped as well', async (_, confirm) => {
    startResults(dressage);
    render(<Editor id="dressage" />);
    await press('Семёнова Анна · Алмаз');
    await user.click(field('Подтверждаю перенос бумажного решения судьи C'));
    await press('Орлов Пётр · Буран');
    await enter('7', confirm);
    await user.keyboard('{Enter}');
    expect(focused()).toBe('transferred');
    fireEvent.keyDown(document.activeElement!, { key: '\0' }); // so the engine calls the key that switches the layout
    await user.keyboard('{Enter}');
    expect(focused()).toBe('transferred');
});

test('whoever types a name where it finds no pair comes to the list by one Escape, and into no mark', async () => {
    startResults(dressage);
    const stop = /^Ввод остановлен/;
    render(
        <>
            <button>Результаты</button>
            <Editor id="dressage" />
        </>,
    );
    await press('Результаты');
    await user.keyboard('О');
    expect(screen.queryByText(stop)).toBeNull();

    await press('Орлов Пётр · Буран');
    await user.type(field('Имя оператора'), 'Анна{Enter}{Enter}');
    await screen.findByText('Черновик сохранён.');
    await user.keyboard('С');
    screen.getByText(stop);
    await user.keyboard('{Escape}С');
    expect(focused()).toBe('Семёнова Анна · Алмаз');
});

test('whoever looks for a pair by the keys after a protocol was confirmed opens it to correct it', async () => {
    startConfirmed('p1');
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    await enter('7');
    await user.keyboard('{ArrowUp}{ArrowDown}{Enter}');
    expect(focused()).toBe('mark:H:1');
});

test('whoever holds Enter has pressed it once, and every other key repeats', async () => {
    const { saved } = startResults(dressage);
    render(<Editor id="dressage" />);
    (await screen.findByRole('button', { name: 'Орлов Пётр · Буран' })).focus();
    await user.keyboard('{Enter>3/}');
    expect(focused()).toBe('mark:H:1');
    await user.keyboard('7{Enter>3/}');
    expect(focused()).toBe('mark:H:2');
    await user.keyboard('{ArrowDown>3/}');
    expect(focused()).toBe('mark:B:1');
    await user.click(field('Подтверждаю перенос бумажного решения судьи C'));
    await user.keyboard('{Enter>3/}');
    expect([focused(), saved.length]).toEqual(['paper', 0]);
    await user.type(field('Имя оператора'), 'Анна');
    screen.getByRole('button', { name: /^Сохранить подтверждённый/ }).focus();
    await user.keyboard('{Enter>9/}');
    expect([focused(), saved.length]).toEqual(['Семёнова Анна · Алмаз', 1]);

    await user.keyboard('{Enter}');
    await enter('8', confirmByMouse);
    await user.keyboard('{Enter>3/}'); // to read it once more
    expect([focused(), saved.length]).toEqual(['mark:H:1', 2]);
    expect(screen.queryByText(/^Ввод остановлен/)).toBeNull();
});

test.each([
    ['the keys', () => user.keyboard('{Enter}')],
    ['the mouse', confirmByMouse],
])('confirmed protocols are corrected one after the other, and confirmed by %s', async (_, confirm) => {
    startConfirmed('p1', 'p2');
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    await press('Сохранить черновик');
    expect(focused()).toBe('reason');
    await user.keyboard('Описка{Escape}');
    expect(screen.queryByText(/^Протокол не сохранён/)).toBeNull(); // there was nothing to save
    await user.type(field('Причина исправления'), '{Enter} {Enter}');
    await confirm();
    expect(focused()).toBe('Семёнова Анна · Алмаз');
    await user.keyboard('{Enter}');
    expect(focused()).toBe('mark:H:1');
});

test('a digit or a letter that meets no field stops the keys until somebody has looked', async () => {
    const { saved } = startResults(dressage);
    const { rerender } = render(<Editor id="dressage" />);
    const stop = /^Ввод остановлен: здесь ничего не вводится\./;
    await press('Орлов Пётр · Буран');
    await user.selectOptions(field('Решение по выступлению'), 'score');
    await user.keyboard('0');
    expect(screen.queryByText(stop)).toBeNull();
    await user.keyboard('7');
    screen.getByText(stop);

    await user.type(field('Имя оператора'), 'Анна{Enter}7,5{Enter} {Enter}{Enter}');
    screen.getByText(stop);
    expect(focused()).toBe('transferred');
    await user.tab();
    await user.keyboard('{Enter}{Escape}');
    expect([focused(), saved.length]).toEqual(['Орлов Пётр · Буран', 0]);
    expect(screen.queryByText(stop)).toBeNull();

    await user.keyboard('2{Enter}');
    screen.getByText(stop);
    await user.keyboard('{Escape}');
    (document.activeElement as HTMLElement).blur();
    await user.keyboard('А');
    screen.getByText(stop);
    await user.type(field('Оценка H, 1 · Шаг'), '8');
    expect(screen.queryByText(stop)).toBeNull();
    expect(field('Оценка H, 1 · Шаг').value).toBe('8');

    await user.keyboard('{Escape}7');
    screen.getByText(stop);
    fireEvent.click(field('Оценка H, 1 · Шаг')); // as assistive tools do, without a press of the mouse
    expect(screen.queryByText(stop)).toBeNull();

    await user.keyboard('{Escape}7');
    screen.getByText(stop);
    rerender(<Editor id="dressage" mode="handoff" />); // where nothing is entered any more
    expect(screen.queryByText(stop)).toBeNull();
});

test('whoever clicks and types on by habit is stopped where that would decide something', async () => {
    const { saved } = startResults(dressage);
    render(<Editor id="dressage" />);
    const stop = /^Ввод остановлен/;
    await press('Орлов Пётр · Буран');
    await enter('75', confirmByMouse);
    await findProblem();
    await user.keyboard('{Enter}8'); // for the next pair
    screen.getByText(stop);
    expect([focused(), field('Оценка H, 1 · Шаг').value, saved.length]).toEqual(['mark:H:1', '75', 0]);

    const decision = field('Решение по выступлению');
    await user.selectOptions(decision, 'score');
    expect(screen.queryByText(stop)).toBeNull();
    await user.keyboard('С'); // begins the operator's name, and «Снятие»
    screen.getByText(stop);
    expect(decision.value).toBe('score');

    await user.type(field('Имя оператора'), 'а');
    expect(screen.queryByText(stop)).toBeNull();
    await press('Сохранить подтверждённый протокол и рассчитать');
    await user.keyboard('7{Enter}');
    expect([focused(), screen.queryByText(stop)]).toEqual(['mark:H:2', null]);
});

test('a draft counts as saved again once what was refused is taken back', async () => {
    startResults(dressage);
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    await user.keyboard('7');
    await press('Сохранить черновик');
    await user.type(field('Оценка H, 2 · Шаг'), '75');
    await press('Сохранить черновик');
    const message = /^Протокол не сохранён/;
    await user.keyboard('{Escape}');
    screen.getByText(message);
    await user.clear(field('Оценка H, 2 · Шаг'));
    await user.keyboard('{Escape}');
    expect(screen.queryByText(message)).toBeNull();
});

test('whoever corrects a protocol while it is being confirmed is led to the reason that this takes', async () => {
    const { commands } = startResults(dressage);
    const answer = commands.save_desktop_result!;
    let finish = () => {};
    commands.save_desktop_result = async (args, ...more) => {
        if (args.command.expectedRevision > 0) refuse('results_correction_required', 'Укажите причину исправления.');
        await new Promise<void>((resolve) => (finish = resolve));
        return answer(args, ...more);
    };
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    await enter('7');
    await user.clear(field('Оценка H, 1 · Шаг'));
    await user.type(field('Оценка H, 1 · Шаг'), '8');
    await press('Сохранить подтверждённый протокол и рассчитать');
    finish();
    expect(await findProblem()).toBe('Укажите причину исправления.');
    expect(focused()).toBe('reason');
    await press('Орлов Пётр · Буран');
    expect(focused()).toBe('reason');
});

test('a save after that of another operator loses neither', async () => {
    const { saved, save } = startResults(dressage);
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    const other = readProtocolInput(new FormData(), dressage) as Extract<
        ResultSaveCommand['input'],
        { discipline: 'dressage' }
    >;
    other.sheets[0]!.marks[0]!.mark = '6.000';
    const command = { expectedSetupRevision: null, paperConfirmed: false, operatorName: 'Вера', reason: null };
    save('p2', { ...command, expectedRevision: 0, input: other });

    await user.keyboard('7');
    await press('Сохранить черновик');
    expect(await findProblem()).toBe('Открытая редакция устарела.');
    await waitFor(() => expect(focused()).toBe('compare'));
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Сохранить черновик' }).disabled).toBe(true);
    await user.keyboard('{Enter}');
    const latest = await screen.findByRole('region', { name: 'Актуальная редакция' });
    within(latest).getByText('Оператор Вера');
    expect([...latest.querySelectorAll('mark')].map((mark) => mark.textContent)).toEqual(['6,000']);
    await user.keyboard('{Enter}');
    expect(screen.queryByRole('region', { name: 'Актуальная редакция' })).toBeNull();
    expect(field('Оценка H, 1 · Шаг').value).toBe('7');
    await press('Сохранить черновик');
    await screen.findByText('Черновик сохранён.');
    expect(saved.map(({ expectedRevision }) => expectedRevision)).toEqual([0, 1]);

    save('p2', { ...command, expectedRevision: 2, input: other });
    await user.type(field('Оценка H, 1 · Шаг'), '{Control>}a{/Control}9');
    await press('Сохранить черновик');
    await press('Загрузить редакцию для сверки');
    await press('Заменить мой ввод актуальной редакцией');
    await waitFor(() => expect(field('Оценка H, 1 · Шаг').value).toBe('6,000'));
});

test('an untouched protocol that waits for its turn replaces nothing that a colleague saves meanwhile', async () => {
    const { commands, saved, save } = startResults(dressage);
    const answer = commands.save_desktop_result!;
    let start = () => {};
    const started = new Promise<void>((resolve) => (start = resolve));
    commands.save_desktop_result = async (...call) => {
        await started;
        await new Promise((resolve) => setTimeout(resolve, 50)); // the page shows what the save before has brought
        return answer(...call);
    };
    const input = readProtocolInput(new FormData(), dressage);
    const command = { expectedSetupRevision: null, input, paperConfirmed: false, operatorName: null, reason: null };
    save('p1', { ...command, expectedRevision: 0 });
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    for (const keys of ['7', ',5']) {
        await user.keyboard(keys);
        await user.click(screen.getByRole('button', { name: 'Сохранить черновик' }));
        field('Оценка H, 1 · Шаг').focus();
    }
    await press('Семёнова Анна · Алмаз');
    await press('Сохранить черновик');
    save('p1', { ...command, expectedRevision: 1 });
    start();
    expect(await findProblem()).toBe('Открытая редакция устарела.');
    expect(saved.map(({ expectedRevision }) => expectedRevision)).toEqual([0, 1, 1]);
});

test('what is typed for a pair waits there while another pair is chosen, until it is saved', async () => {
    const { saved, save } = startResults(dressage);
    render(<Editor id="dressage" />);
    const marks = () =>
        screen.getAllByRole<HTMLInputElement>('textbox', { name: /^Оценка H/ }).map(({ value }) => value);
    await press('Орлов Пётр · Буран');
    await user.keyboard('7');
    await press('Семёнова Анна · Алмаз');
    expect(marks()).toEqual(['', '']);
    const unsaved = () => screen.getAllByRole('button').filter(({ dataset }) => dataset.typed === 'true').length;
    await user.keyboard('8');
    expect(unsaved()).toBe(2);
    await user.keyboard('{Backspace}');
    expect(unsaved()).toBe(1);
    await user.keyboard('8{Tab}8,5');
    await press('Орлов Пётр · Буран');
    expect(marks()).toEqual(['7', '']);
    expect(focused()).toBe('mark:H:2');
    await press('Орлов Пётр · Буран');
    expect(focused()).toBe('mark:H:2');

    // Refused for a revision that the operator has not seen, it still waits, also when that revision arrives.
    const input = readProtocolInput(new FormData(), dressage);
    const command = { expectedSetupRevision: null, paperConfirmed: false, operatorName: 'Вера', reason: null, input };
    save('p2', { ...command, expectedRevision: 0 });
    await user.keyboard('7,5');
    await press('Сохранить черновик');
    await screen.findByRole('button', { name: 'Загрузить редакцию для сверки' });
    await press('Семёнова Анна · Алмаз');
    expect(marks()).toEqual(['8', '8,5']);
    await press('Сохранить черновик');
    await screen.findByText('Черновик сохранён.');
    expect(marksOf(saved[1])).toEqual([
        ['8.000', '8.500'],
        [null, null],
        [null, null],
    ]);
    await press('Орлов Пётр · Буран');
    await press('Загрузить редакцию для сверки');
    await press('Продолжить после сверки, сохранив мой ввод');
    await press('Сохранить черновик');
    await screen.findByText('Черновик сохранён.');
    expect(saved[2]).toMatchObject({ expectedRevision: 1 });
    expect(marksOf(saved[2])).toEqual([
        ['7.000', '7.500'],
        [null, null],
        [null, null],
    ]);

    // Another window saves both pairs. Only the form in which nothing is typed shows it.
    await user.type(field('Оценка H, 1 · Шаг'), '{Control>}a{/Control}9');
    save('p2', { ...command, expectedRevision: 2 });
    await press('Семёнова Анна · Алмаз');
    save('p1', { ...command, expectedRevision: 1 });
    await press('Сохранить черновик');
    await press('Загрузить редакцию для сверки');
    await press('Заменить мой ввод актуальной редакцией');
    await waitFor(() => expect(marks()).toEqual(['', '']));
    await press('Орлов Пётр · Буран');
    expect(marks()).toEqual(['9', '7,5']);
    expect(unsaved()).toBe(1);
});

test('closing asks before it drops what is typed', async () => {
    const { named } = startResults(dressage);
    const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false);
    const holdsWindow = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
    render(<DesktopApp />);
    await user.click((await screen.findAllByRole('button', { name: 'Открыть по коду' }))[0]!);
    await user.type(screen.getByLabelText('Код переноса'), `${transferCode}{Enter}`);
    await press('Результаты — Средний приз');
    await press('Орлов Пётр · Буран');
    expect(holdsWindow()).toBe(false);
    await user.keyboard('7');
    expect(holdsWindow()).toBe(true);
    expect(describeLoss()).toBe('Не сохранены протоколы программы «Средний приз»: Орлов Пётр · Буран.');
    await press('Закрыть состав');
    expect(confirm).toHaveBeenCalledWith('Есть несохранённые протоколы. Закрыть без сохранения?');
    expect(named('lock_desktop_roster')).toEqual([]);

    confirm.mockReturnValue(true);
    await press('Закрыть состав');
    await screen.findByRole('heading', { name: 'Соревнования' });
    expect(holdsWindow()).toBe(false);
});

test('the keys find a pair by its place or name, and lead back to it', async () => {
    startResults(dressage);
    render(<Editor id="dressage" />);
    const [first, second] = ['Орлов Пётр · Буран', 'Семёнова Анна · Алмаз'];
    (await screen.findByRole('button', { name: first })).focus();
    for (const [keys, found] of [
        ['{ArrowDown}', second],
        ['{ArrowDown}', second],
        ['{Home}', first],
        ['семенова а', second],
        ['{ArrowUp}{End}', second],
        ['{ArrowUp}{ArrowDown}о', first],
    ] as const) {
        await user.keyboard(keys);
        expect(focused(), keys).toBe(found);
    }
    await user.keyboard('{Enter}7{Escape}');
    expect(focused()).toBe(first);
    await user.tab();
    expect(focused()).toBe('mark:H:1');
});

test.each([
    ['7', ',5', ['7,5', '']],
    ['', '8', ['8', '6,000']],
])(
    'results that arrive from elsewhere leave alone what is typed (%s), and give way to what is typed next',
    async (before, next, marks) => {
        const { save } = startResults(dressage);
        const { rerender } = render(<Editor id="dressage" cloudScoreRevision={1} />);
        await press('Орлов Пётр · Буран');
        if (before) await user.keyboard(before);
        const input = readProtocolInput(new FormData(), dressage);
        if (input.discipline === 'dressage') input.sheets[0]!.marks.forEach((mark) => (mark.mark = '6.000'));
        const command = { expectedSetupRevision: null, paperConfirmed: false, operatorName: null, reason: null };
        save('p2', { ...command, expectedRevision: 0, input });
        rerender(<Editor id="dressage" cloudScoreRevision={2} />);
        await screen.findByRole('cell', { name: 'Черновик' });
        await user.keyboard(next);
        expect(['1', '2'].map((number) => field(`Оценка H, ${number} · Шаг`).value)).toEqual(marks);
    },
);

test('the norms of time open the entry of jumping results, until the first of them is saved', async () => {
    const { commands, stored, named } = startResults({ ...jumping, jumpingSetup: null });
    commands.configure_desktop_jumping = ({ timing, timeAllowed }) => {
        stored.jumpingSetup = { ...jumping.jumpingSetup!, timing, timeAllowed };
        return structuredClone(stored);
    };
    render(<Editor id="jumping" />);
    const pair = await screen.findByRole<HTMLButtonElement>('button', { name: 'Лебедева Ольга · Вихрь' });
    expect(pair.disabled).toBe(true);
    await user.selectOptions(field('Способ хронометража'), 'Электронный');
    await user.type(field('Норма времени фазы 1, с'), '45{Enter}');
    expect(screen.getByRole('alert').textContent).toBe('Введите измеренную норму времени каждой фазы.');
    expect(document.activeElement).toBe(field('Норма времени фазы 2, с'));
    await user.keyboard('30,5{Enter}');
    await waitFor(() => expect(document.activeElement).toBe(pair));
    expect(named('configure_desktop_jumping')[0]!.args).toMatchObject({
        expectedRevision: 0,
        timing: 'electronic',
        timeAllowed: ['45.000', '30.500'],
    });

    await press('Лебедева Ольга · Вихрь');
    await waitFor(() => expect(focused()).toBe('elapsed:0'));
    await user.keyboard('44,1');
    await press('Сохранить черновик');
    await screen.findByText('Нормы закреплены первой сохранённой редакцией протокола.');
    expect(screen.queryByRole('button', { name: 'Сохранить нормы' })).toBeNull();
});

test('no protocol is saved while a typed norm of time is not, until another one has fixed the norms', async () => {
    const { commands, stored, saved, save } = startResults({ ...jumping, rows: [row('p3', 1), row('p4', 2)] });
    commands.configure_desktop_jumping = ({ timeAllowed }) => {
        stored.jumpingSetup = { ...jumping.jumpingSetup!, revision: 2, timeAllowed };
        return structuredClone(stored);
    };
    commands.desktop_jumping_sync_status = () => ({
        rows: [{ performanceId: 'p3', token: '', conflicted: false, variants: [] }],
    });
    const { rerender } = render(<Editor id="jumping" />);
    await user.click(await screen.findByText('Обмен протоколами конкура'));
    const review = await screen.findByRole<HTMLFieldSetElement>('group', { name: /Сверка протокола/ });
    const draft = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Сохранить черновик' });
    const typeNorm = (norm: string) => user.type(field('Норма времени фазы 1, с'), `{Control>}a{/Control}${norm}`);
    await press('Лебедева Ольга · Вихрь');
    await user.keyboard('44,1');
    await typeNorm('45,0'); // the norm that is saved
    expect([draft().disabled, review.disabled]).toEqual([false, false]);

    await typeNorm('72');
    expect([draft().disabled, review.disabled]).toEqual([true, true]);
    await user.click(screen.getAllByRole('button', { name: 'Перейти к нормам времени' }).at(-1)!);
    await user.keyboard('{Enter}');
    await waitFor(() => expect(focused()).toBe('Лебедева Ольга · Вихрь'));
    expect([draft().disabled, review.disabled]).toEqual([false, false]);

    // Another window saves the first protocol.
    await typeNorm('80');
    const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false);
    expect(mayClose()).toBe(false);
    expect(confirm).toHaveBeenLastCalledWith(
        'Есть несохранённые протоколы. Есть несохранённые нормы времени. Закрыть без сохранения?',
    );
    const command = { paperConfirmed: false, operatorName: 'Вера', reason: null };
    const input = readProtocolInput(new FormData(), jumping);
    save('p4', { ...command, expectedRevision: 0, expectedSetupRevision: 2, input });
    rerender(<Editor id="jumping" visible={false} />);
    rerender(<Editor id="jumping" />);
    const [overruled] = await screen.findAllByText(/^Введённые вами нормы времени не сохранены\./);
    expect(field('Норма времени фазы 1, с').value).toBe('72,000');
    await press('Сохранить черновик');
    await screen.findByText('Черновик сохранён.');
    expect(saved).toMatchObject([{ expectedSetupRevision: 2, input: { phases: [{ elapsed: '44.100' }, {}] } }]);
    await user.click(screen.getAllByRole('button', { name: 'Понятно' })[0]!);
    expect(overruled!.isConnected).toBe(false);
    expect(mayClose()).toBe(true);
});

test('only another value counts as unsaved, however it is written', async () => {
    const { save } = startResults(dressage);
    const input = readProtocolInput(
        new Map([
            ['mark:H:1', '6,5'],
            ['mark:H:2', '0'],
        ]),
        dressage,
    );
    const command = { expectedSetupRevision: null, paperConfirmed: false, operatorName: null, reason: null };
    save('p2', { ...command, expectedRevision: 0, input });
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    for (const [exercise, typed, isUnsaved] of [
        [1, '6,5', false],
        [1, '65', true],
        [1, '06.50', false],
        [2, '{Backspace}', true],
        [2, '0', false],
    ] as const) {
        await user.type(field(`Оценка H, ${exercise} · Шаг`), `{Control>}a{/Control}${typed}`);
        expect(document.querySelector('[data-typed="true"]') !== null, typed).toBe(isUnsaved);
    }
});

test('a protocol that cannot be computed leads to what it lacks', async () => {
    const { commands } = startResults(jumping);
    commands.save_desktop_result = () => refuse('results_incomplete', 'Укажите данные бумажного протокола.');
    render(<Editor id="jumping" />);
    await press('Лебедева Ольга · Вихрь');
    await user.keyboard('44,1{Enter}0{Enter}0{Enter}1');
    const [first, second] = screen.getAllByLabelText('Падение') as [HTMLElement, HTMLElement];
    await user.selectOptions(first, 'Нет');
    await user.type(screen.getAllByLabelText('Повалы')[1]!, '1');
    await user.type(field('Имя оператора'), 'Анна{Enter} ');
    const confirm = async () => {
        await press('Сохранить подтверждённый протокол и рассчитать');
        await findProblem();
    };
    await confirm();
    await waitFor(() => expect(focused()).toBe('disposition'));
    await user.selectOptions(field('Решение по выступлению'), 'retired');
    await confirm();
    await waitFor(() => expect(focused()).toBe('waterFaults:1')); // there is no time of the second phase
    await user.selectOptions(field('Решение по выступлению'), 'score');
    await confirm();
    await waitFor(() => expect(focused()).toBe('elapsed:1'));
    await user.selectOptions(second, 'Да');
    await confirm();
    await waitFor(() => expect(focused()).toBe('waterFaults:1'));
});

test('a protocol that waits for a decision between computers is kept, and leads to it', async () => {
    const { commands, saved } = startResults(dressage);
    const answer = commands.save_desktop_result!;
    commands.save_desktop_result = (args, ...more) =>
        args.command.paperConfirmed ? refuse('score_sync_pending', 'Проверьте расхождения.') : answer(args, ...more);
    const onOpen = vi.fn();
    render(<Editor id="dressage" onOpen={onOpen} />);
    const confirm = async () => {
        await user.click(field('Подтверждаю перенос бумажного решения судьи C'));
        await press('Сохранить подтверждённый протокол и рассчитать');
        await screen.findByText('Проверьте расхождения.');
        await waitFor(() => expect(focused()).toBe('review'));
    };
    await press('Орлов Пётр · Буран');
    await user.keyboard('8');
    await user.type(field('Имя оператора'), 'Анна');
    await confirm();
    await user.keyboard('{Enter}');
    expect(onOpen).toHaveBeenCalledWith('exchange', 'p2');
    expect(saved).toMatchObject([{ expectedRevision: 0, paperConfirmed: false }]);
    expect(field('Оценка H, 1 · Шаг').value).toBe('8');

    // A confirmed result never becomes a draft by itself.
    commands.save_desktop_result = answer;
    await user.click(field('Подтверждаю перенос бумажного решения судьи C'));
    await press('Сохранить подтверждённый протокол и рассчитать');
    await waitFor(() => expect(saved).toHaveLength(2));
    commands.save_desktop_result = () => refuse('score_sync_pending', 'Проверьте расхождения.');
    await user.type(field('Оценка H, 2 · Шаг'), '7');
    await user.type(field('Причина исправления'), 'Описка');
    await confirm();
    expect([saved.length, field('Оценка H, 2 · Шаг').value]).toEqual([2, '7']);
});

test('norms that changed elsewhere are loaded without losing the protocol that is being typed', async () => {
    const { commands, stored, named } = startResults(jumping);
    const answer = commands.get_desktop_results!;
    commands.configure_desktop_jumping = () => refuse('results_stale', 'Открытая редакция устарела.');
    const { rerender } = render(<Editor id="jumping" />);
    await press('Лебедева Ольга · Вихрь');
    await user.keyboard('44,1');
    await user.type(field('Норма времени фазы 1, с'), '{Control>}a{/Control}47');
    stored.jumpingSetup = { ...jumping.jumpingSetup!, revision: 2, timeAllowed: ['46.000', '31.000'] };
    rerender(<Editor id="jumping" visible={false} />);
    rerender(<Editor id="jumping" />);
    await screen.findByText('Норма 46,000 с', { exact: false });
    expect(field('Норма времени фазы 1, с').value).toBe('47');

    const norms = within(screen.getByRole('form', { name: 'Нормы времени конкура' }));
    await press('Сохранить нормы');
    expect((await norms.findByRole('alert')).textContent).toBe('Открытая редакция устарела.');
    expect(named('configure_desktop_jumping')[0]!.args.expectedRevision).toBe(1);
    commands.get_desktop_results = () => refuse('storage_unavailable', 'Диск недоступен.');
    await press('Загрузить актуальные нормы');
    expect((await norms.findByRole('alert')).textContent).toBe('Не удалось обновить нормы времени.');
    commands.get_desktop_results = answer;
    await press('Загрузить актуальные нормы');
    await waitFor(() => expect(field('Норма времени фазы 1, с').value).toBe('46,000'));
    expect(screen.getAllByLabelText<HTMLInputElement>('Установленное время, с')[0]!.value).toBe('44,1');
});

test("a colleague's protocol is compared with all that is typed by now", async () => {
    const { save } = startResults(dressage);
    render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    await user.keyboard('7');
    const input = readProtocolInput({ get: (field) => (field === 'mark:H:1' ? '7' : null) }, dressage);
    const command = { expectedSetupRevision: null, paperConfirmed: false, operatorName: 'Вера', reason: null, input };
    save('p2', { ...command, expectedRevision: 0 });
    await press('Сохранить черновик');
    await press('Загрузить редакцию для сверки');
    const colleagues = await screen.findByRole('region', { name: 'Актуальная редакция' });
    const listDifferences = () => [...colleagues.querySelectorAll('mark')].map(({ textContent }) => textContent);
    expect(listDifferences()).toEqual([]);
    await user.type(field('Оценка H, 1 · Шаг'), '{Control>}a{/Control}8');
    expect(listDifferences()).toEqual(['7,000']);
});

test('a protocol typed under old norms is saved after a look at the new ones', async () => {
    const { stored, saved } = startResults(jumping);
    render(<Editor id="jumping" />);
    await press('Лебедева Ольга · Вихрь');
    stored.jumpingSetup = { ...jumping.jumpingSetup!, revision: 2, timing: 'hand', timeAllowed: ['46.000', '31.000'] };
    await user.keyboard('44,1');
    const transferred = screen.getByRole<HTMLInputElement>('checkbox', { name: /^Подтверждаю перенос/ });
    await user.click(transferred);
    await press('Сохранить черновик');
    await press('Загрузить редакцию для сверки');
    await screen.findByText('Нормы времени по фазам · 46,000 / 31,000 с · Хронометраж ручной');
    await press('Продолжить после сверки, сохранив мой ввод');
    expect(transferred.checked).toBe(false); // what was compared is confirmed anew
    await press('Сохранить черновик');
    await screen.findByText('Черновик сохранён.');
    expect(saved[1]).toMatchObject({ expectedSetupRevision: 2, input: { phases: [{ elapsed: '44.100' }, {}] } });
});

test('another start order moves no pair under the hands of the operator, but when he comes back or asks for it', async () => {
    const { stored } = startResults(dressage);
    const { rerender } = render(<Editor id="dressage" />);
    const pairs = () =>
        screen.getAllByRole('row').flatMap((row) => /\d.*(Орлов|Семёнова)/.exec(row.textContent!) ?? []);
    const changeOrder = () => {
        stored.rows.reverse();
        stored.rows.forEach((row, i) => (row.position = i + 1));
    };
    await press('Орлов Пётр · Буран');
    await user.keyboard('7');
    const before = pairs();
    changeOrder();
    await press('Сохранить черновик');
    await screen.findByText('Порядок стартов изменился. На странице — прежний.');
    expect(pairs()).toEqual(before);
    await press('Показать новый порядок');
    await waitFor(() => expect(pairs()).not.toEqual(before));

    await user.type(field('Оценка H, 2 · Шаг'), '6');
    rerender(<Editor id="dressage" visible={false} />);
    changeOrder();
    rerender(<Editor id="dressage" />);
    await waitFor(() => expect(pairs()).toEqual(before));
    expect(field('Оценка H, 2 · Шаг').value).toBe('6');
    expect(screen.queryByRole('button', { name: 'Показать новый порядок' })).toBeNull();
});

test('the main computer of a reserve says above the riders that another order may hold', async () => {
    const inForce = { revision: 3, list: emptyList, settings: firstDraw };
    const office = { inForce, overrulesSaved: false, hasCoordinated: false };
    const { commands } = startResults({ ...dressage, office });
    commands.list_desktop_draw_lan_confirmed = () => [{ programId: 'dressage', ...inForce }];
    commands.get_desktop_draw_lan_failover_state = () => ({ ...noReserve, protectedPrimary: true });
    const { rerender } = render(<Editor id="dressage" />);
    await press('Орлов Пётр · Буран');
    expect(screen.queryByText(/^Возможно/)).toBeNull();
    rerender(<Editor id="dressage" role={{ commands: 'desktop', mayCoordinate: true, mayFollow: true }} />);
    await screen.findByText(/^Возможно, уже действует другой порядок. Этот компьютер координировал старты/);
});

test('a former coordinator says above the riders that it has not taken the orders of the next one', async () => {
    const office = { inForce: null, overrulesSaved: false, hasCoordinated: true };
    const { commands } = startResults({ ...dressage, office });
    commands.get_desktop_draw_lan_coordinator = () => ({ address: '10.0.0.2', code: 'code' });
    commands.poll_desktop_draw_lan_confirmed = () => {
        throw { code: 'draw_lan_conflict', replaceOrders: true };
    };
    render(<Editor id="dressage" role={{ commands: 'desktop', mayCoordinate: true, mayFollow: true }} />);
    await screen.findByText('На этом компьютере порядки прежнего координатора, а не 10.0.0.2.');
});

test('places are shown as the program gives them, and a competition that is handed over is only read', async () => {
    const current: SavedResult = {
        revision: 2,
        input: readProtocolInput(new FormData(), dressage),
        paperConfirmed: true,
        operatorName: 'Анна',
        reason: 'Описка',
        summary: {
            status: 'finished',
            finalPercentage: '75.417',
            medianPercentage: '76.500',
            meanScore: '7.642',
            maxMeanScore: '10.000',
            totalFaults: null,
            rankingTime: null,
        },
    };
    const places = [
        { classId: 'open', entryId: 'p2', place: 3, shared: true },
        { classId: 'open', entryId: 'gone', place: null, shared: false },
    ];
    startResults({ ...dressage, places, rows: [{ ...row('p2', 1), current }] });
    render(<Editor id="dressage" mode="handoff" />);
    await screen.findByRole('heading', { name: 'Сохранённые результаты' });
    const rowsOf = async (name: string) =>
        within(await screen.findByRole('table', { name }))
            .getAllByRole('row')
            .map((row) => [...row.children].map((cell) => cell.textContent).join(' | '));
    expect(await rowsOf('Места · Общий зачёт')).toEqual([
        'Место | Пара',
        '3 (разделено) | Орлов Пётр · Буран',
        '— | Пара',
    ]);
    expect(screen.queryAllByRole('button')).toEqual([]);
    screen.getByText('Серединный результат 76,500 %');
    screen.getByText('Перенос бумажного решения отметил Анна');
});
