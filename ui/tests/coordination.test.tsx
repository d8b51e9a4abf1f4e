import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, test, vi } from 'vitest';
import type {
    DrawLanAccess,
    DrawLanConfirmed,
    DrawLanEndpoint,
    DrawLanFailoverState,
    DrawList,
} from '../src/client/records';
import { withoutNews } from '../src/client/news';
import { WorkspaceInvokerProvider } from '../src/client/workspace';
import { CompetitionWorkspacePage } from '../src/sections/CompetitionWorkspacePage';
import { firstDraw, noReserve, refuse, roster, startProgram } from './support/program';

const user = userEvent.setup({ applyAccept: false });
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
const press = (name: string) => user.click(button(name));
const type = async (label: string, text: string) => {
    await user.clear(screen.getByLabelText(label));
    await user.type(screen.getByLabelText(label), text);
};
const code = 'abcdefghijklmnopqrst_-';
const newCode = code.toUpperCase();

const renderPage = () =>
    render(
        <WorkspaceInvokerProvider epoch="now">
            <CompetitionWorkspacePage
                mode="local"
                deferExchange={false}
                roster={roster}
                onClose={() => {}}
                onManagedUpdated={() => {}}
            />
        </WorkspaceInvokerProvider>,
    );

async function openPanel() {
    renderPage();
    await press('Старты — Маршрут 110 см');
    fireEvent.click(await screen.findByText('Передача стартов по локальной сети'));
    await screen.findByText('Координатор стартов на этом компьютере');
}

async function connect(address: string) {
    await type('IPv4-адрес координатора стартов', address);
    await user.clear(screen.getByLabelText('Код допуска координатора'));
    await user.paste(` ${code}`);
    await user.keyboard('{Enter}');
}

const list: DrawList = {
    source: 'manual',
    items: [{ performanceId: 'p3', position: 1, startNumber: null, startsAt: null }],
    importedRevision: null,
    seed: null,
    uniform: null,
    finishesAt: null,
    coreVersion: null,
};

const order = { list, settings: firstDraw };

const preview = { kind: 'preview', leaseId: 'lease', validForSeconds: 300, current: null, proposed: list } as const;

afterEach(() => void vi.useRealTimers());

test('a confirmation whose answer was lost is kept until the coordinator tells what became of it', async () => {
    const program = startProgram({
        preview_desktop_draw_lan: () => preview,
        confirm_desktop_draw_lan: () => refuse('draw_unavailable', 'Координатор не отвечает.'),
        poll_desktop_draw_lan_confirmed: () => null,
    });
    program.saveDraw('jumping');
    await openPanel();
    await type('IPv4-адрес координатора стартов', ' 10.0.0.1 ');
    await type('Код допуска координатора', code.slice(1));
    expect(button('Подключить получение').disabled).toBe(true);
    await connect(' 10.0.0.1 ');
    await press('Сверить стартовый лист с координатором');
    const review = await screen.findByRole('group', { name: 'Сверка стартовых листов' });
    await waitFor(() => expect(document.activeElement).toBe(review));
    await type('Причина изменения порядка на координаторе', ' Снялась пара ');
    expect(button('Подтвердить передачу').disabled).toBe(true);
    await user.click(screen.getByLabelText(/^Подтверждаю перенос/));
    await press('Подтвердить передачу');

    await screen.findByText('Координатор не отвечает.');
    await screen.findByText(/^Координатор мог сохранить эту редакцию/);
    screen.getByText('Причина подтверждения · Снялась пара');
    expect(screen.queryByRole('button', { name: 'Освободить сверку' })).toBeNull();

    // Nothing is known of the earlier confirmation when a mistyped address leads nowhere.
    const repeat = () => button('Повторить подтверждение');
    await type('Новый IPv4-адрес при смене координатора', '8.8.8.8');
    expect(repeat().disabled).toBe(true);
    await type('Новый код допуска, если координатор перезапущен', newCode);
    program.commands.confirm_desktop_draw_lan = () => refuse('draw_input_invalid', 'Укажите локальный IPv4-адрес.');
    await user.click(repeat());
    await screen.findByText('Укажите локальный IPv4-адрес.');
    const address = screen.getByLabelText('Новый IPv4-адрес при смене координатора');
    await waitFor(() => expect(document.activeElement).toBe(address));

    // It stays while other work goes on.
    await press('Состав');
    await press('Старты');
    program.commands.confirm_desktop_draw_lan = () => ({ kind: 'saved', revision: 4 });
    await type('Новый IPv4-адрес при смене координатора', '10.0.0.2');
    await user.click(repeat());
    await screen.findByText('Координатор сохранил стартовый лист. Редакция 4.');
    const order = { programId: 'jumping', revision: 1, leaseId: 'lease', reason: 'Снялась пара' };
    expect(program.named('confirm_desktop_draw_lan').map(({ args }) => args)).toEqual([
        { ...order, address: '10.0.0.1', code },
        { ...order, address: '8.8.8.8', code: newCode },
        { ...order, address: '10.0.0.2', code: newCode },
    ]);
    // From now on this is the coordinator, for all programs.
    expect(screen.getByLabelText<HTMLInputElement>('IPv4-адрес координатора стартов').value).toBe('10.0.0.2');
    await waitFor(() =>
        expect(program.named('poll_desktop_draw_lan_confirmed').at(-1)?.args).toMatchObject({
            address: '10.0.0.2',
            code: newCode,
        }),
    );
});

test('whoever was connected to the coordinator once is connected again, also from another address', async () => {
    let kept: DrawLanAccess | null = { address: '10.0.0.1', code };
    const program = startProgram({
        get_desktop_draw_lan_coordinator: () => kept,
        keep_desktop_draw_lan_coordinator: ({ coordinator }) => ((kept = coordinator ?? null), null),
        poll_desktop_draw_lan_confirmed: () => refuse('draw_unavailable'),
    });
    await openPanel();
    await screen.findByText(/Нет связи с координатором 10.0.0.1/);

    program.commands.poll_desktop_draw_lan_confirmed = ({ address }) =>
        refuse(address === '10.0.0.2' ? 'invalid_transfer_code' : 'draw_unavailable', 'Код допуска не подошёл.');
    await type('IPv4-адрес координатора стартов', '10.0.0.2');
    await press('Обновить подключение');
    await screen.findAllByText('Код допуска не подошёл.');
    expect(button('Обновить подключение').disabled).toBe(true);
    expect(kept.address).toBe('10.0.0.1');

    program.commands.poll_desktop_draw_lan_confirmed = () => null;
    await type('Код допуска координатора', newCode);
    await press('Обновить подключение');
    await screen.findByText('Связь с координатором установлена.');
    await waitFor(() => expect(kept).toEqual({ address: '10.0.0.2', code: newCode }));
    expect(document.activeElement!.textContent).toMatch(/^Координатор ещё не подтвердил порядок/);

    // Whoever has gone on to something else meanwhile stays there.
    let answer = () => {};
    program.commands.poll_desktop_draw_lan_confirmed = () => new Promise((resolve) => (answer = () => resolve(null)));
    await press('Обновить подключение');
    await type('IPv4-адрес этого компьютера', '10.0');
    program.commands.poll_desktop_draw_lan_confirmed = () => null;
    answer();
    await screen.findByText('Связь с координатором установлена.');
    await user.keyboard('.0.3');
    expect(screen.getByLabelText<HTMLInputElement>('IPv4-адрес этого компьютера').value).toBe('10.0.0.3');
    await press('Остановить получение');
    await waitFor(() => expect(kept).toBeNull());
});

test('the orders of another coordinator go only when somebody agrees', async () => {
    const changes = { adopting: ['jumping'], replacing: ['jumping', 'dressage'], vanishing: ['dressage'] };
    const ask = (args: { replaceOrders?: boolean | null; adoptOrders?: boolean | null }) => {
        if (!args.replaceOrders && !args.adoptOrders)
            throw { code: 'draw_lan_conflict', message: 'Другой координатор.', replaceOrders: true, changes };
    };
    const opposed = new Set(['jumping', 'dressage']);
    let revision = 7;
    const program = startProgram({
        list_desktop_draw_lan_confirmed: () => [{ programId: 'jumping', revision, ...order }],
        poll_desktop_draw_lan_confirmed: ({ programId, replaceOrders }) => {
            const replacing = programId === 'dressage' ? [programId] : [];
            if (opposed.has(programId) && !replaceOrders)
                throw { code: 'draw_lan_conflict', replaceOrders: true, changes: { adopting: [], replacing } };
            opposed.delete(programId);
            revision = 1;
            return programId === 'jumping' ? { programId, revision, ...order } : null;
        },
        start_desktop_draw_lan: (args) => {
            ask(args);
            program.commands.list_desktop_draw_lan_confirmed = () => [];
            program.commands.poll_desktop_draw_lan_confirmed = () => null;
            program.commands.get_desktop_draw_lan_status = () => ({ address: '10.0.0.3:47652', code, mode: 'normal' });
            return { address: '10.0.0.3:47652', code, mode: 'normal' };
        },
    });
    await openPanel();
    screen.getByText(/^Редакция 7 · Координатор/);
    const shown = vi.spyOn(Element.prototype, 'scrollIntoView');
    await connect('10.0.0.1');
    const replace = await screen.findByRole('button', { name: 'Взять порядки этого координатора' });
    await waitFor(() =>
        expect(shown.mock.contexts.some((element) => (element as Element).contains(replace))).toBe(true),
    );
    shown.mockRestore();
    const named = document.getElementById(replace.getAttribute('aria-describedby')!)!;
    expect(named.textContent).toBe('Сменится порядок: «Средний приз».');
    screen.getByText(/^Порядки на этом компьютере подтвердил .* Если здесь они новее, /);
    // At no moment is the order of the one said to be that of the other.
    const seen = new Set<string>();
    const look = () => {
        const isFollowed = screen.queryByText(/^Порядок ниже подтверждён координатором/) !== null;
        seen.add(`${screen.getByText(/^Редакция . · Координатор/).textContent}, ${isFollowed}`);
    };
    look();
    const observer = new MutationObserver(look);
    observer.observe(document.body, { subtree: true, childList: true, characterData: true });
    await user.click(replace);
    await screen.findByText(/^Редакция 1 · Координатор/);
    observer.disconnect();
    expect([...seen]).toEqual(['Редакция 7 · Координатор, false', 'Редакция 1 · Координатор, true']);
    const asked = () => program.named('poll_desktop_draw_lan_confirmed').map(({ args }) => args);
    await waitFor(() => expect(asked().at(-1)!.replaceOrders).toBeUndefined(), { timeout: 9000 });
    const replaced = asked().filter((args) => args.replaceOrders);
    expect(replaced.map(({ programId }) => programId)).toEqual(['jumping', 'dressage', 'empty']);

    await type('IPv4-адрес этого компьютера', '10.0.0.3');
    await press('Запустить координатор');
    const agreement = await screen.findByLabelText(/^Другой координатор остановлен/);
    const adopt = button('Продолжить с подтверждёнными порядками');
    expect(adopt.disabled).toBe(true);
    await user.click(agreement);
    const consequence = (name: string) => document.getElementById(button(name).getAttribute('aria-describedby')!);
    expect(consequence(adopt.textContent)!.textContent).toBe('Сменится порядок: «Маршрут 110 см».');
    const others = 'Сменится порядок: «Маршрут 110 см». Исчезнет порядок: «Средний приз».';
    expect(consequence('Вернуть порядки этого компьютера')!.textContent).toBe(others);
    await user.click(adopt);
    await waitFor(() => expect(screen.queryByText(/ · Координатор/)).toBeNull());
    expect(program.named('start_desktop_draw_lan').map(({ args }) => args.adoptOrders)).toEqual([undefined, true]);
});

test('whoever agrees to another coordinator follows it from then on, also when the line breaks', async () => {
    let kept: DrawLanAccess | null = { address: '10.0.0.1', code };
    const keptBeforeChanges: (string | undefined)[] = [];
    startProgram({
        get_desktop_draw_lan_coordinator: () => kept,
        keep_desktop_draw_lan_coordinator: ({ coordinator }) => ((kept = coordinator ?? null), null),
        poll_desktop_draw_lan_confirmed: ({ address, replaceOrders }) => {
            if (address === '10.0.0.2' && !replaceOrders)
                throw { code: 'draw_lan_conflict', replaceOrders: true, changes: { adopting: [], replacing: [] } };
            if (replaceOrders) keptBeforeChanges.push(kept?.address);
            return keptBeforeChanges.length === 1 ? null : refuse('draw_unavailable');
        },
    });
    await openPanel();
    await connect('10.0.0.2');
    const replace = await screen.findByRole('button', { name: 'Взять порядки этого координатора' });
    const consequence = document.getElementById(replace.getAttribute('aria-describedby')!)!;
    expect(consequence.textContent).toBe('На этом компьютере порядок стартов не изменится.');
    expect(screen.queryByText(/они новее/)).toBeNull();
    expect(kept.address).toBe('10.0.0.1');
    await user.click(replace);
    await waitFor(() => expect(keptBeforeChanges).toEqual(['10.0.0.2', '10.0.0.2']));
    await press('Остановить получение');
    await waitFor(() => expect(kept).toBeNull());
});

test('an order that is saved here says on paper when the coordinator has confirmed another', async () => {
    const program = startProgram();
    program.saveDraw('jumping');
    const [start] = list.items;
    const printed = async (startsAt: string | null) => {
        const confirmed = { ...list, items: [{ ...start!, startsAt }] };
        program.commands.list_desktop_draw_lan_confirmed = () => [
            { programId: 'jumping', revision: 2, ...order, list: confirmed },
        ];
        const { container, unmount } = renderPage();
        await press('Старты — Маршрут 110 см');
        await screen.findByText('Редакция 2 · Координатор');
        const text = container.querySelector('[data-printable]')!.textContent;
        unmount();
        return text;
    };
    // On the first sheet, and in the head of the table, which is on every other one.
    expect(await printed('2026-05-31T09:00:00Z')).toMatch(/(Не подтверждён координатором.*){2}/);
    expect(await printed(null)).not.toContain('Не подтверждён');

    // A reserve that has taken over may have an old order of its own.
    program.commands.get_desktop_draw_lan_status = () => ({ address: '10.0.0.1:47652', code, mode: 'promoted' });
    program.commands.poll_desktop_draw_lan_confirmed = ({ programId }) =>
        programId === 'jumping' ? { programId, revision: 3, ...order, list: { ...list, items: [] } } : null;
    renderPage();
    await press('Старты — Маршрут 110 см');
    await screen.findByText(/^Порядок ниже сохранён только на этом компьютере/);
    expect(screen.queryByRole('button', { name: 'Отправить остальным' })).toBeNull();
});

test('a refused confirmation or an expired review leads to a new one', async () => {
    let validForSeconds = 300;
    const program = startProgram({
        preview_desktop_draw_lan: () => ({ ...preview, validForSeconds }),
        confirm_desktop_draw_lan: () => refuse('draw_lan_lease_expired', 'Срок сверки истёк на координаторе.'),
        poll_desktop_draw_lan_confirmed: () => null,
    });
    program.saveDraw('jumping');
    program.saveDraw('jumping', { expectedRevision: 1 });
    await openPanel();
    await connect('10.0.0.1');
    const revision = () => screen.getByLabelText<HTMLInputElement>('Локальная редакция').value;
    expect(revision()).toBe('2');
    await type('Локальная редакция', '1');
    await press('Сверить стартовый лист с координатором');
    await type('Причина изменения порядка на координаторе', 'Снялась пара');
    await user.click(screen.getByLabelText(/^Подтверждаю перенос/));
    await press('Подтвердить передачу');
    await screen.findByText('Срок сверки истёк на координаторе.');

    validForSeconds = 0;
    await press('Запросить новую сверку');
    await screen.findByText('Срок сверки истёк.');
    expect(screen.getByLabelText<HTMLTextAreaElement>(/^Причина изменения/).value).toBe('Снялась пара');
    expect(screen.getByLabelText(/^Причина изменения/).matches(':disabled')).toBe(true);
    await press('Вернуться к выбору редакции');
    await screen.findByText(/^Локальная редакция доступна/);
    expect(revision()).toBe('1');

    // The coordinator already has this order, from a confirmation that the page knows nothing of.
    program.commands.preview_desktop_draw_lan = () => ({ kind: 'saved', revision: 2 });
    await press('Сверить стартовый лист с координатором');
    await screen.findByText('Координатор сохранил стартовый лист. Редакция 2.');
    expect(revision()).toBe('2');
    expect(screen.queryByRole('group', { name: 'Сверка стартовых листов' })).toBeNull();
});

test('each role of a computer has its own steps', async () => {
    const steps = [
        'Запустить координатор',
        'Остановить координатор',
        'Остановить приём на резерве',
        'Обновить стартовый лист',
        'Подготовить резерв из копии',
        'Запустить координатор с резервом',
        'Запустить приём на резерве',
        'Активировать резервный координатор',
        'Запустить резервный координатор',
        'Запустить основной координатор',
        'Создать копию журнала резерва',
        'Восстановить журнал резерва',
        'Создать запрос возврата',
        'Принять журнал координатора',
        'Сохранить файл передачи',
        'Сохранить файл передачи повторно',
        'Создать файл повторной подготовки',
        'Сохранить файл подготовки повторно',
        'Подготовить резерв повторно',
        'Сверить стартовый лист с координатором',
    ];
    const program = startProgram();
    program.saveDraw('jumping');
    for (const [mode, state, expected] of [
        [null, {}, [0, 4, 5, 11]],
        ['normal', {}, [1, 3, 19]],
        [null, { reserve: 'prepared' }, [6]],
        ['relay', { reserve: 'prepared' }, [2]],
        ['relay', { reserve: 'paired' }, [2, 7, 10]],
        [null, { reserve: 'paired' }, [6, 7, 10]],
        ['promoted', { reserve: 'promoted' }, [1, 10, 19]],
        [null, { reserve: 'promoted' }, [8, 10, 14]],
        [null, { reserve: 'promoted', retired: true }, [15, 18]],
        ['protected', { protectedPrimary: true }, [1, 19]],
        [null, { protectedPrimary: true }, [5, 11, 12]],
        [null, { protectedPrimary: true, awaitingReturn: true }, [5, 12, 13]],
        [null, { protectedPrimary: true, reserve: 'promoted', returned: true }, [9, 10, 16]],
        [null, { protectedPrimary: true, rearming: true }, [5, 12, 17]],
        [null, { protectedPrimary: true, reserve: 'promoted', replacesPrimary: true }, [9, 10, 14]],
    ] as [DrawLanEndpoint['mode'] | null, Partial<DrawLanFailoverState>, number[]][]) {
        program.commands.get_desktop_draw_lan_status = () => mode && { address: '10.0.0.1:47652', code, mode };
        program.commands.get_desktop_draw_lan_failover_state = () => ({ ...noReserve, ...state });
        const { unmount } = renderPage();
        await press('Старты — Маршрут 110 см');
        const summary = await screen.findByText('Передача стартов по локальной сети');
        if (mode === null) fireEvent.click(summary);
        await screen.findByText('Резервный компьютер');
        const offered = [...summary.parentElement!.querySelectorAll('button')].map(({ textContent }) => textContent!);
        const names = expected.map((step) => steps[step]);
        expect(offered.filter((name) => steps.includes(name)).sort(), JSON.stringify([mode, state])).toEqual(
            names.sort(),
        );
        unmount();
    }
});

test('a computer with a role says above its steps what they may cost, and when its role may be asked for', async () => {
    for (const [mode, state, sentence] of [
        [null, { reserve: 'prepared', ordersAtStake: ['jumping'] }, /^Здесь действуют порядки другого координатора/],
        [null, { protectedPrimary: true, ordersAtStake: ['jumping'] }, / Листы другого координатора оно сменит\.$/],
        [null, { reserve: 'paired' }, /^Приём на этом компьютере остановлен/],
        ['promoted', { protectedPrimary: true, reserve: 'promoted', replacesPrimary: true }, /^Если прежний основной/],
    ] as [DrawLanEndpoint['mode'] | null, Partial<DrawLanFailoverState>, RegExp][]) {
        startProgram({
            get_desktop_draw_lan_status: () => mode && { address: '10.0.0.1:47652', code, mode },
            get_desktop_draw_lan_failover_state: () => ({ ...noReserve, ...state }),
        });
        const { unmount } = renderPage();
        await press('Старты — Маршрут 110 см');
        const summary = await screen.findByText('Передача стартов по локальной сети');
        if (mode === null) fireEvent.click(summary);
        await screen.findByText(sentence);
        unmount();
    }
});

test('a coordinator with a reserve says after a restart that it rests, and leads to its start', async () => {
    for (const [state, sentence, next] of [
        [{ protectedPrimary: true }, /координировал старты вместе с резервом/, 'IPv4-адрес резерва'],
        [{ reserve: 'promoted' }, /назначен резервным координатором. Сейчас/, /^Основной компьютер выключен/],
    ] as [Partial<DrawLanFailoverState>, RegExp, string | RegExp][]) {
        startProgram({
            get_desktop_draw_lan_failover_state: () => ({ ...noReserve, ...state }),
            list_desktop_draw_lan_confirmed: () => [{ programId: 'jumping', revision: 3, ...order }],
        });
        const { unmount } = renderPage();
        await press('Старты — Маршрут 110 см');
        await screen.findByText(sentence);
        await press('Перейти к запуску координатора');
        const address = screen.getByLabelText('IPv4-адрес этого компьютера');
        await waitFor(() => expect(document.activeElement).toBe(address));
        await user.keyboard('10.0.0.3{Enter}');
        await waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText(next)));
        const around = document.activeElement!.closest('details')!;
        expect(around.open).toBe(true);

        await user.click(around.querySelector('summary')!);
        expect(around.open).toBe(false);
        await press('Перейти к запуску координатора');
        await waitFor(() => expect(around.open).toBe(true));
        unmount();
    }
});

test('a computer with a role and the orders of another coordinator is led to that one, and past no warning', async () => {
    for (const state of [{ protectedPrimary: true }, { reserve: 'paired' }] as Partial<DrawLanFailoverState>[]) {
        startProgram({
            get_desktop_draw_lan_failover_state: () => ({ ...noReserve, ...state, ordersAtStake: ['jumping'] }),
            list_desktop_draw_lan_confirmed: () => [{ programId: 'jumping', revision: 3, ...order }],
        });
        const { unmount } = renderPage();
        await press('Старты — Маршрут 110 см');
        await screen.findByText(/Этот компьютер не подключён к координатору/);
        await press('Подключиться к координатору');
        expect(screen.queryByText(/запустите здесь приём/)).toBeNull();
        await user.type(screen.getByLabelText('IPv4-адрес этого компьютера'), '10.0.0.3{Enter}');
        await waitFor(() => expect(document.activeElement!.textContent).toMatch(/^Здесь действуют порядки другого/));
        unmount();
    }
});

test('newer orders than those of the reserve go only when somebody agrees', async () => {
    const changes = { adopting: [], replacing: ['jumping', 'dressage'], vanishing: ['dressage'] };
    const program = startProgram({
        get_desktop_draw_lan_failover_state: () => ({ ...noReserve, protectedPrimary: true }),
        start_desktop_draw_lan_protected: ({ replaceOrders }) => {
            if (!replaceOrders)
                throw { code: 'draw_lan_conflict', message: 'Нет на резерве.', replaceOrders: true, changes };
            return { address: '10.0.0.3:47652', code, mode: 'protected' };
        },
    });
    await openPanel();
    await type('IPv4-адрес этого компьютера', '10.0.0.3');
    await type('IPv4-адрес резерва', '10.0.0.2');
    await type('Код резерва', code);
    await press('Запустить координатор с резервом');
    await screen.findByText('Сменится порядок: «Маршрут 110 см». Исчезнет порядок: «Средний приз».');
    await press('Запустить с порядками резерва');
    const asked = () => program.named('start_desktop_draw_lan_protected').map(({ args }) => args.replaceOrders);
    await waitFor(() => expect(asked()).toEqual([false, true]));
});

test('what was said of the coordinator on this computer goes once another one decides', async () => {
    let running: DrawLanEndpoint | null = { address: '10.0.0.3:47652', code, mode: 'normal' };
    startProgram({
        get_desktop_draw_lan_status: () => running,
        stop_desktop_draw_lan: () => (running = null),
        poll_desktop_draw_lan_confirmed: () => null,
    });
    renderPage();
    await press('Старты — Маршрут 110 см');
    await user.click(await screen.findByRole('button', { name: 'Остановить координатор' }));
    await screen.findByText('Координатор остановлен.');
    await connect('10.0.0.1');
    await screen.findByText('Связь с координатором установлена.');
    expect(screen.queryByText('Координатор остановлен.')).toBeNull();
    await press('Остановить получение');
    expect(screen.queryByText('Координатор остановлен.')).toBeNull();
});

test('a journal is restored from a checked file, once nobody else can coordinate', async () => {
    let state = noReserve;
    let running: DrawLanEndpoint | null = null;
    const program = startProgram({
        get_desktop_draw_lan_failover_state: () => state,
        restore_desktop_draw_lan_reserve_backup: () => (state = { ...noReserve, reserve: 'promoted' }),
        get_desktop_draw_lan_status: () => running,
        promote_desktop_draw_lan_reserve: ({ address }) =>
            (running = { address: `${address}:47652`, code, mode: 'promoted' }),
        poll_desktop_draw_lan_confirmed: () => null,
    });
    await openPanel();
    fireEvent.click(await screen.findByText('Резервный компьютер'));
    const picker = screen.getByLabelText('Файл копии журнала резерва (.trevalon-lan-backup)');
    const isolated = screen.getByLabelText<HTMLInputElement>(/^Прежний координатор и прежний резерв/);
    for (const [name, content, problem] of [
        ['journal.trevalon-backup', 'x', 'Выберите файл .trevalon-lan-backup.'],
        ['journal.trevalon-lan-backup', '', 'Выбранный файл пуст.'],
        ['journal.TREVALON-LAN-BACKUP', 'x', null],
    ] as const) {
        await user.upload(picker, new File([content], name));
        expect(button('Восстановить журнал резерва').disabled).toBe(true);
        await user.click(isolated);
        await press('Восстановить журнал резерва');
        if (problem) await screen.findByText(problem);
    }
    await screen.findByText('Журнал резерва восстановлен. Можно запустить резервный координатор.');
    const [restored, ...others] = program.named('restore_desktop_draw_lan_reserve_backup');
    expect([restored!.args, restored!.headers['x-trevalon-isolated'], others]).toEqual([
        new Uint8Array([120]),
        'yes',
        [],
    ]);

    // The way goes on at the address of this computer, and then its own lists are received.
    const address = screen.getByLabelText('IPv4-адрес этого компьютера');
    await waitFor(() => expect(document.activeElement).toBe(address));
    await user.keyboard('10.0.0.3');
    await user.click(screen.getByLabelText('Основной компьютер выключен или отключён от сети'));
    await press('Запустить резервный координатор');
    await waitFor(() => expect(program.named('poll_desktop_draw_lan_confirmed')[0]?.args.address).toBe('10.0.0.3'));
});

test('confirmed lists are received while the competition is open, and shown wherever starts are', async () => {
    const confirmed = (revision: number): DrawLanConfirmed => ({ programId: 'jumping', revision, ...order });
    const program = startProgram({
        list_desktop_draw_lan_confirmed: () => [confirmed(3)],
        poll_desktop_draw_lan_confirmed: ({ programId }) => (programId === 'jumping' ? confirmed(2) : null),
        desktop_score_sync_status: () => ({ operationCount: 0, cells: [] }),
    });
    renderPage();
    await press('Состав');
    const card = within(await screen.findByRole('region', { name: 'Маршрут 110 см' }));
    await card.findByText('Подтверждённый лист координатора · редакция 3');
    card.getByRole('columnheader', { name: 'Подтверждённый старт' });

    await press('Обмен');
    fireEvent.click(screen.getByText('Получение подтверждённых стартов'));
    await type('IPv4-адрес координатора стартов', '10.0.0.1');
    await type('Код допуска координатора', code);
    vi.useFakeTimers();
    fireEvent.click(button('Подключить получение'));
    await act(() => vi.advanceTimersByTimeAsync(0));
    screen.getByText('Связь с координатором установлена.');
    const asked = () => program.named('poll_desktop_draw_lan_confirmed').map(({ args }) => args.programId);
    expect(asked()).toEqual(['jumping', 'dressage', 'empty']);

    program.commands.poll_desktop_draw_lan_confirmed = () => refuse('draw_lan_conflict');
    await act(() => vi.advanceTimersByTimeAsync(3100));
    screen.getByText('История стартов координатора не совпадает с полученной ранее.');

    // Nothing is asked while the competition closes, and the last question is answered before.
    let answer = (_: DrawLanConfirmed) => {};
    program.commands.poll_desktop_draw_lan_confirmed = () => new Promise((resolve) => (answer = resolve));
    await act(() => vi.advanceTimersByTimeAsync(3100));
    const { length } = asked();
    const close = vi.fn(() => new Promise<void>((resolve) => setTimeout(resolve, 9000)));
    const closing = withoutNews(close);
    await act(() => vi.advanceTimersByTimeAsync(500));
    expect(close).not.toHaveBeenCalled();
    await act(async () => answer(confirmed(4)));
    expect(close).toHaveBeenCalled();
    await act(() => vi.advanceTimersByTimeAsync(8000));
    expect(asked()).toHaveLength(length);
    await act(() => vi.advanceTimersByTimeAsync(5000));
    await closing;
    expect(asked().length).toBeGreaterThan(length);
    vi.useRealTimers();

    await press('Старты');
    screen.getByText('Редакция 4 · Координатор');
    await press('Выгрузить подтверждённый лист');
    screen.getByRole('heading', { name: 'Выгрузка подтверждённого листа' });
    await press('К стартовым листам');
    await waitFor(() => expect(document.activeElement).toBe(button('Выгрузить подтверждённый лист')));
    await press('Выгрузки');
    await user.selectOptions(screen.getByLabelText('Вид документа'), 'Стартовый лист');
    await user.selectOptions(screen.getByLabelText('Программа'), 'jumping');
    await screen.findByText(/^На этом компьютере порядок не сохранён\. Порядок, который действует для всех,/);
    program.saveDraw('jumping', { order: ['another'] });
    await user.selectOptions(screen.getByLabelText('Программа'), 'dressage');
    await user.selectOptions(screen.getByLabelText('Программа'), 'jumping');
    await screen.findByText(/^Это порядок, сохранённый на этом компьютере/);
    await user.selectOptions(screen.getByLabelText('Вид документа'), 'Подтверждённый стартовый лист');
    expect(within(screen.getByLabelText('Программа')).getAllByRole('option')).toHaveLength(2);
});

test('what a colleague confirms takes the place of the order on the coordinator, and of all that was said of it', async () => {
    let revision = 0;
    let confirmed = order;
    const program = startProgram({
        get_desktop_draw_lan_status: () => ({ address: '10.0.0.1:47652', code, mode: 'normal' }),
        poll_desktop_draw_lan_confirmed: ({ programId }) =>
            programId === 'jumping' && revision > 0 ? { programId, revision, ...confirmed } : null,
        preview_desktop_draw_lan: ({ revision }) => ({ kind: 'saved', revision }),
    });
    const saveOrder = (ids?: string[]) => {
        const { current } = program.saveDraw('jumping', { expectedRevision: revision++, order: ids ?? null });
        confirmed = { ...order, list: current! };
    };
    renderPage();
    await press('Старты — Маршрут 110 см');
    await press('Предпросмотр жеребьёвки');
    await press('Сохранить редакцию');
    await screen.findByText('Стартовый лист сохранён. Редакция 1.');
    await screen.findByText('Остальные компьютеры этот порядок ещё не получили.');
    revision = 1;
    await press('Отправить остальным');
    await screen.findByText('Координатор сохранил стартовый лист. Редакция 1.');
    await screen.findByText('Этот порядок получают подключённые компьютеры.');
    revision = 0; // the coordinator has none any more
    await screen.findByText('Остальные компьютеры этот порядок ещё не получили.', {}, { timeout: 9000 });
    expect(screen.queryByText(/^Стартовый лист сохранён/)).toBeNull();
    revision = 1;

    // Whoever only sends the order that the next one follows goes on with that.
    await press('Предпросмотр жеребьёвки');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    saveOrder();
    await screen.findByText(/^Редакция 2 · Жер/, {}, { timeout: 9000 });
    screen.getByRole('region', { name: 'Предпросмотр' });
    await type('Причина новой редакции', 'Снялась пара');
    await user.click(screen.getByLabelText(/^Подтверждаю замену/));
    await press('Сохранить редакцию');
    await screen.findByText('Стартовый лист сохранён. Редакция 3.');
    revision = 3;

    await press('Предпросмотр жеребьёвки');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    saveOrder([]);
    await screen.findByText(
        'Тем временем появилась редакция 4. Подготовьте предпросмотр ещё раз.',
        {},
        { timeout: 9000 },
    );
    screen.getByText(/^Редакция 4 · /);
    expect(screen.queryByRole('region', { name: 'Предпросмотр' })).toBeNull();
    expect(screen.queryByText(/^Стартовый лист сохранён/)).toBeNull();
    expect(screen.queryByText(/^Координатор сохранил/)).toBeNull();
});

test('on a station the next order begins at the confirmed one, and a preview gives way to a newer one', async () => {
    const settings = {
        ...firstDraw,
        minRiderGap: 1,
        schedule: { startTime: '10:30', durationSeconds: 420, breaks: [{ afterPosition: 1, durationSeconds: 600 }] },
    };
    const confirm = (revision: number, ...ids: string[]) => {
        const items = ids.map((performanceId, i) => ({ ...list.items[0]!, performanceId, position: i + 1 }));
        program.commands.poll_desktop_draw_lan_confirmed = ({ programId }) =>
            programId === 'dressage' ? { programId, revision, list: { ...list, items }, settings } : null;
    };
    const program = startProgram({ get_desktop_draw_lan_coordinator: () => ({ address: '10.0.0.1', code }) });
    confirm(4, 'p1', 'p2');
    renderPage();
    await press('Старты — Средний приз');
    await screen.findByText('Редакция 4 · Координатор');
    await press('Предпросмотр жеребьёвки');
    await press('Ручная перестановка');
    await press('Старт 2 выше');
    await press('Проверить ручной порядок');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    expect(program.named('preview_desktop_draw').map(({ args }) => args.proposal)).toEqual([
        settings,
        { ...settings, order: ['p2', 'p1'] },
    ]);

    const notice = 'Тем временем координатор подтвердил редакцию 5. Подготовьте предпросмотр ещё раз.';
    confirm(5, 'p2', 'p1');
    await screen.findByText(notice, {}, { timeout: 9000 });
    expect(screen.queryByRole('region', { name: 'Предпросмотр' })).toBeNull();
    await press('Проверить ручной порядок');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    expect(screen.queryByText(notice)).toBeNull();

    // It stays away, though the order that it follows holds again.
    await press('Сохранить редакцию');
    await screen.findByText('Стартовый лист сохранён. Редакция 1.');
    await press('Предпросмотр жеребьёвки');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    confirm(6, 'p1', 'p2');
    await screen.findByText(notice.replace('5', '6'), {}, { timeout: 9000 });
    confirm(7, 'p2', 'p1');
    await screen.findByText('Редакция 7 · Координатор', {}, { timeout: 9000 });
    expect(screen.queryByRole('region', { name: 'Предпросмотр' })).toBeNull();
    screen.getByText(notice.replace('5', '6'));

    // Another coordinator may give its order the same number, and a colleague may go back to the one that is saved here.
    for (const [revision, ...ids] of [
        [7, 'p1', 'p2'],
        [8, 'p2', 'p1'],
    ] as const) {
        await press('Предпросмотр жеребьёвки');
        await screen.findByRole('region', { name: 'Предпросмотр' });
        confirm(revision, ...ids);
        await screen.findByText(notice.replace('5', `${revision}`), {}, { timeout: 9000 });
        expect(screen.queryByRole('region', { name: 'Предпросмотр' })).toBeNull();
    }
});

test('whoever sends the saved order keeps the preview of the next one, and reads of it until another one holds', async () => {
    const confirm = (revision: number, ...ids: string[]) => {
        const items = ids.map((performanceId, i) => ({ ...list.items[0]!, performanceId, position: i + 1 }));
        program.commands.poll_desktop_draw_lan_confirmed = ({ programId }) =>
            programId === 'dressage' ? { programId, revision, ...order, list: { ...list, items } } : null;
    };
    const program = startProgram({
        get_desktop_draw_lan_coordinator: () => ({ address: '10.0.0.1', code }),
        preview_desktop_draw_lan: () => {
            confirm(5, 'p2', 'p1');
            return { kind: 'saved', revision: 5 };
        },
    });
    program.saveDraw('dressage', { order: ['p2', 'p1'] });
    confirm(4, 'p1', 'p2');
    renderPage();
    await press('Старты — Средний приз');
    await screen.findByText('Редакция 4 · Координатор');
    await type('Длительность одного выступления, с', '420');
    await press('Предпросмотр жеребьёвки');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    await press('Предложить координатору');
    const notice = await screen.findByText('Координатор сохранил стартовый лист. Редакция 5.');
    await screen.findByText('Редакция 5 · Координатор', {}, { timeout: 9000 });
    screen.getByRole('region', { name: 'Предпросмотр' });
    expect(notice.isConnected).toBe(true);

    confirm(6);
    await screen.findByText('Редакция 6 · Координатор', {}, { timeout: 9000 });
    expect(screen.queryByRole('region', { name: 'Предпросмотр' })).toBeNull();
    expect(notice.isConnected).toBe(false);
});

test('a preview outlasts the stop of the coordinator and its start with a reserve', async () => {
    const earlier = { revision: 1, list: { ...list, items: [] }, settings: firstDraw, isOwn: true };
    let running: DrawLanEndpoint | null = { address: '10.0.0.1:47652', code, mode: 'normal' };
    let decides = true;
    const program = startProgram({
        get_desktop_draw_lan_status: () => running,
        async stop_desktop_draw_lan() {
            running = null;
            await new Promise((saved) => setTimeout(saved, 3500)); // the page would ask again meanwhile
            decides = false;
            return null;
        },
        list_desktop_draw_lan_confirmed: () => (decides ? [{ programId: 'jumping', ...earlier }] : []),
        poll_desktop_draw_lan_confirmed: ({ programId }) =>
            decides && programId === 'jumping' ? { programId, ...earlier } : null,
        get_desktop_draw: () => ({
            ...saved,
            office: { inForce: decides ? earlier : null, overrulesSaved: decides, hasCoordinated: true },
        }),
    });
    program.saveDraw('jumping');
    const saved = program.saveDraw('jumping', { expectedRevision: 1 });
    renderPage();
    await press('Старты — Маршрут 110 см');
    await screen.findByText(/^Остальные компьютеры этот порядок ещё не получили. Подтверждён прежний/);
    await press('Предпросмотр жеребьёвки');
    await type('Причина новой редакции', 'Снялась пара');
    await press('Остановить координатор');
    await screen.findByText(/^Другие компьютеры получают порядок отсюда, только пока/, {}, { timeout: 9000 });
    expect(screen.getByLabelText<HTMLTextAreaElement>('Причина новой редакции').value).toBe('Снялась пара');

    running = { address: '10.0.0.1:47652', code, mode: 'protected' };
    decides = true;
    await screen.findByText(/Действует подтверждённый.$/, {}, { timeout: 9000 });
    expect(screen.getByLabelText<HTMLTextAreaElement>('Причина новой редакции').value).toBe('Снялась пара');
});

test('a saved order takes the place of the one that is compared, and a refusal stands beside its button', async () => {
    const program = startProgram({
        get_desktop_draw_lan_coordinator: () => ({ address: '10.0.0.1', code }),
        poll_desktop_draw_lan_confirmed: () => null,
        preview_desktop_draw_lan: () => preview,
        release_desktop_draw_lan: () => ({ kind: 'released' }),
        confirm_desktop_draw_lan: () => refuse('draw_unavailable', 'Координатор не отвечает.'),
    });
    const saveNext = async (reason: string) => {
        await press('Предпросмотр жеребьёвки');
        await type('Причина новой редакции', reason);
        await user.click(screen.getByLabelText(/^Подтверждаю замену/));
        await press('Сохранить редакцию');
    };
    program.saveDraw('jumping');
    renderPage();
    await press('Старты — Маршрут 110 см');
    await user.click(await screen.findByRole('button', { name: 'Предложить координатору' }));
    await screen.findByText('Предлагаемый порядок · локальная редакция 1');
    await saveNext('Опечатка');
    const notice = await screen.findByText('Стартовый лист сохранён. Редакция 2.');
    await waitFor(() => expect(document.activeElement!.contains(notice)).toBe(true));
    expect(screen.queryByRole('group', { name: 'Сверка стартовых листов' })).toBeNull();

    program.commands.preview_desktop_draw_lan = () => refuse('draw_lan_busy', 'Программу сверяет другой компьютер.');
    await press('Предложить координатору');
    const refusal = await screen.findByText('Программу сверяет другой компьютер.', {}, { timeout: 3000 });
    expect(refusal.closest('details')).toBeNull();
    program.commands.preview_desktop_draw_lan = () => preview;
    await press('Предложить координатору');
    await screen.findByText('Предлагаемый порядок · локальная редакция 2');
    expect(screen.queryByText(refusal.textContent!)).toBeNull();

    // What may have been confirmed is asked for again before anything else is sent.
    await type('Причина изменения порядка на координаторе', 'Снялась пара');
    await user.click(screen.getByLabelText(/^Подтверждаю перенос/));
    await press('Подтвердить передачу');
    await screen.findByText(/^Координатор мог сохранить эту редакцию/);
    await saveNext('Ещё опечатка');
    await screen.findByText('Стартовый лист сохранён. Редакция 3.');
    await press('Предложить координатору');
    const review = screen.getByRole('group', { name: 'Сверка стартовых листов' });
    await waitFor(() => expect(document.activeElement).toBe(review));
    expect(program.named('release_desktop_draw_lan')).toHaveLength(1);
    expect(
        program
            .named('preview_desktop_draw_lan')
            .map(({ args }) => args.revision)
            .at(-1),
    ).toBe(2);
});

test('whoever moves starts by hand learns at once that another order was confirmed, and may begin anew', async () => {
    const confirm = (revision: number, ...ids: string[]) => {
        const items = ids.map((performanceId, i) => ({ ...list.items[0]!, performanceId, position: i + 1 }));
        program.commands.poll_desktop_draw_lan_confirmed = ({ programId }) =>
            programId === 'dressage' ? { programId, revision, ...order, list: { ...list, items } } : null;
    };
    const program = startProgram({ get_desktop_draw_lan_coordinator: () => ({ address: '10.0.0.1', code }) });
    confirm(1, 'p1', 'p2');
    renderPage();
    await press('Старты — Средний приз');
    await screen.findByText('Редакция 1 · Координатор');
    await press('Ручная перестановка');
    const places = () => screen.getAllByRole('textbox', { name: /^Место/ }).map((input) => input.ariaLabel);
    const begun = places();

    confirm(2, 'p2', 'p1');
    await screen.findByText(/^Тем временем подтверждён другой порядок/, {}, { timeout: 9000 });
    expect(places()).toEqual(begun);
    await press('Начать с нового порядка');
    expect(places()).toEqual(begun.reverse());
    expect(screen.queryByText(/^Тем временем/)).toBeNull();
});

test('whoever types the next address while the first one is asked is not led away', async () => {
    const answers: ((order: null) => void)[] = [];
    startProgram({ poll_desktop_draw_lan_confirmed: () => new Promise((resolve) => answers.push(resolve)) });
    await openPanel();
    await connect('10.0.0.1');
    const address = screen.getByLabelText<HTMLInputElement>('IPv4-адрес координатора стартов');
    await user.click(address);
    while (screen.queryByText('Связь с координатором установлена.') === null)
        await act(async () => answers.splice(0).forEach((answer) => answer(null)));
    await screen.findByText(/^Координатор ещё не подтвердил порядок этой программы./);
    expect(document.activeElement).toBe(address);
});

test('a comma in an address is a point, and a wrong address costs no code', async () => {
    const program = startProgram({
        poll_desktop_draw_lan_confirmed: () => refuse('draw_input_invalid', 'Укажите локальный IPv4-адрес.'),
    });
    await openPanel();
    await connect('10,0,0,999');
    await screen.findAllByText('Укажите локальный IPv4-адрес.');
    program.commands.poll_desktop_draw_lan_confirmed = () => null;
    await type('IPv4-адрес координатора стартов', '10,0,0,9');
    await press('Обновить подключение');
    await screen.findByText('Связь с координатором установлена.');
    expect(program.named('poll_desktop_draw_lan_confirmed').at(-1)!.args).toMatchObject({ address: '10.0.0.9', code });
});
