import { render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import type { DrawList, ManagedWebDraw, WebDrawReview } from '../src/client/records';
import { WorkspaceInvokerProvider } from '../src/client/workspace';
import type { AccessMode } from '../src/competition/pages';
import { mayClose } from '../src/controls/unsaved';
import { OfficeProvider } from '../src/coordination/Office';
import { DrawPage } from '../src/draw/DrawPage';
import { StartListDocument } from '../src/lists/StartListDocument';
import { refuse, roster, startProgram } from './support/program';

const user = userEvent.setup();
const press = (name: string) => user.click(screen.getByRole('button', { name }));
const type = async (label: string, text: string) => {
    await user.clear(screen.getByLabelText(label));
    await user.type(screen.getByLabelText(label), text);
};
const valueOf = (label: string) => screen.getByLabelText<HTMLInputElement>(label).value;
const cells = (row: HTMLElement) => [...row.children].map((cell) => cell.textContent).join(' | ');

async function openDraw(programId: string, mode: AccessMode = 'local', entries = roster.entries) {
    const program = roster.programs.find((program) => program.id === programId)!;
    render(
        <WorkspaceInvokerProvider epoch="now">
            <OfficeProvider roster={roster} role={{ commands: 'desktop', mayCoordinate: true, mayFollow: true }}>
                <DrawPage mode={mode} roster={{ ...roster, entries }} program={program} visible onOpen={() => {}} />
            </OfficeProvider>
        </WorkspaceInvokerProvider>,
    );
    await screen.findByRole('heading', { name: program.name });
}

const onlyTimes = 'Жеребьёвка составит новый порядок пар. Чтобы изменить только время, нажмите «Ручная перестановка».';

test('a start order is drawn, drawn again, saved, and corrected by hand with a reason', async () => {
    const program = startProgram();
    await openDraw('dressage');
    expect(valueOf('Время первого старта')).toBe('09:30:00');
    await type('Длительность одного выступления, с', '420');
    await press('Предпросмотр жеребьёвки');
    await screen.findByRole('region', { name: 'Предпросмотр' });

    await type('Для одной лошади', '1');
    expect(screen.queryByRole('region', { name: 'Предпросмотр' })).toBeNull();
    await press('Добавить перерыв');
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Добавить перерыв' }).disabled).toBe(true);
    await type('Перерыв 1 после старта', '1');
    await type('Длительность перерыва 1, с', '600');
    await press('Предпросмотр жеребьёвки');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    await press('Сохранить редакцию');
    expect((await screen.findByRole('status')).textContent).toBe('Стартовый лист сохранён. Редакция 1.');
    expect(screen.queryByText(onlyTimes)).toBeNull();
    const schedule = {
        startTime: '09:30:00',
        durationSeconds: 420,
        breaks: [{ afterPosition: 1, durationSeconds: 600 }],
    };
    const proposal = { expectedRevision: 0, minRiderGap: 0, minHorseGap: 1, schedule, order: null, seed: null };
    expect(program.named('save_desktop_draw')[0]!.args).toEqual({
        programId: 'dressage',
        proposal,
        token: JSON.stringify(proposal),
        reason: null,
        replaceConfirmed: false,
    });

    // The order set by hand keeps the saved gaps, and the typed one is there again when the program draws.
    await type('Для одной лошади', '5');
    await press('Ручная перестановка');
    expect(valueOf('Для одной лошади')).toBe('1');
    await type('Длительность одного выступления, с', '360');
    expect(screen.queryByText(onlyTimes)).toBeNull();
    await press('Вернуться к жеребьёвке');
    screen.getByText(onlyTimes);
    expect(valueOf('Для одной лошади')).toBe('5');
    await press('Ручная перестановка');
    await press('Старт 2 выше');
    await press('Проверить ручной порядок');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Сохранить редакцию' });
    await type('Причина новой редакции', '  ');
    await user.click(screen.getByRole('checkbox'));
    expect(save.disabled).toBe(true);
    await type('Причина новой редакции', ' Просьба тренера ');
    await user.click(save);
    expect((await screen.findByRole('status')).textContent).toBe('Стартовый лист сохранён. Редакция 2.');
    expect(program.named('save_desktop_draw')[1]!.args).toMatchObject({
        proposal: {
            ...proposal,
            expectedRevision: 1,
            schedule: { ...schedule, durationSeconds: 360 },
            order: ['p2', 'p1'],
        },
        reason: 'Просьба тренера',
        replaceConfirmed: true,
    });
});

test('what was typed survives a save by someone else, and the next preview is made against it', async () => {
    const program = startProgram();
    await openDraw('jumping');
    expect(screen.queryByLabelText('Время первого старта')).toBeNull();
    await type('Для одного всадника', '2');
    await press('Предпросмотр жеребьёвки');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false);
    expect(mayClose()).toBe(false);
    expect(confirm).toHaveBeenLastCalledWith('Порядок стартов из предпросмотра не сохранён. Закрыть без сохранения?');
    program.saveDraw('jumping');

    await press('Сохранить редакцию');
    expect((await screen.findByRole('alert')).textContent).toBe('Предпросмотр устарел.');
    await screen.findByRole('heading', { name: 'Стартовый лист' });
    expect(valueOf('Для одного всадника')).toBe('2');
    await press('Предпросмотр жеребьёвки');
    await type('Причина новой редакции', 'Новая жеребьёвка');

    // A changed gap needs a new preview, and that a reason and a confirmation of its own.
    await type('Для одного всадника', '1');
    await press('Предпросмотр жеребьёвки');
    expect(valueOf('Причина новой редакции')).toBe('');
    await type('Причина новой редакции', 'Снялась пара');
    await user.click(screen.getByRole('checkbox'));
    await press('Сохранить редакцию');
    expect((await screen.findByRole('status')).textContent).toBe('Стартовый лист сохранён. Редакция 2.');
});

test('a pair that came after the draw keeps the list from paper, and starts last until the secretary moves it', async () => {
    const program = startProgram();
    program.saveDraw('dressage', { order: ['p2'] });
    await openDraw('dressage');
    expect(screen.getByRole('alert').textContent).toContain('не вошли допущенные пары: Семёнова Анна\u00a0· Алмаз.');
    const print = screen.getByRole<HTMLButtonElement>('button', { name: 'Печать' });
    expect(print.disabled).toBe(true);
    expect(screen.queryByLabelText('Сохранённая редакция')).toBeNull();
    await press('Мастер-лист');
    expect(print.disabled).toBe(false);

    await press('Ручная перестановка');
    await type('Длительность одного выступления, с', '420');
    await press('Проверить ручной порядок');
    await press('Старт 2 выше');
    await press('Проверить ручной порядок');
    expect(program.named('preview_desktop_draw').map(({ args }) => args.proposal)).toMatchObject([
        { order: ['p2', 'p1'] },
        { order: ['p1', 'p2'] },
    ]);
    await type('Причина новой редакции', 'Дозаявка');
    await user.click(screen.getByLabelText('Подтверждаю замену действующего стартового листа'));
    await press('Сохранить редакцию');
    await screen.findByRole('heading', { name: 'Стартовый лист' });
    expect(screen.queryByRole('heading', { name: 'Мастер-лист' })).toBeNull();
});

test('whoever finds no place for a pair under the gaps of the saved order reads how they change', async () => {
    const program = startProgram({ preview_desktop_draw: () => refuse('draw_constraints_failed', 'Нет порядка.') });
    program.saveDraw('dressage');
    await openDraw('dressage');
    await type('Длительность одного выступления, с', '420');
    await press('Предпросмотр жеребьёвки');
    expect((await screen.findByRole('alert')).textContent).toBe('Нет порядка.');
    await press('Ручная перестановка');
    await press('Проверить ручной порядок');
    expect((await screen.findByRole('alert')).textContent).toMatch(
        /запишите прежний порядок.*жеребьёвку с другими интервалами.* вручную/,
    );
});

test('a start goes to the place that is typed for it, and an order set by hand is not dropped unasked', async () => {
    const names = ['Авдеева', 'Блинов', 'Власова', 'Громов Дима', 'Дёмина'];
    const entries = names.map((athleteName) => ({ ...roster.entries[0]!, id: athleteName, athleteName }));
    const rows = names.map((id) => ({ performanceId: id, entryIds: [id], startNumber: null }));
    const items = names.map((performanceId, i) => ({ ...list.items[0]!, performanceId, position: i + 1 }));
    const program = startProgram({
        get_desktop_draw: () => ({ revision: 1, rows, current: { ...list, items }, settings: null }),
    });
    const confirm = vi.spyOn(window, 'confirm').mockReturnValue(false);
    await openDraw('jumping', 'local', entries);
    const order = () =>
        screen
            .getAllByRole('textbox', { name: /^Место/ })
            .map((input) => input.getAttribute('aria-label')!.split(' ')[2]);
    const place = () => (document.activeElement as HTMLInputElement).value;

    await press('Ручная перестановка');
    await user.keyboard('4{Enter}');
    expect(order()).toEqual(['Блинов', 'Власова', 'Громов', 'Авдеева', 'Дёмина']);
    expect(place()).toBe('4');
    await user.keyboard('{ArrowDown}1{Enter}');
    expect(order()).toEqual(['Дёмина', 'Блинов', 'Власова', 'Громов', 'Авдеева']);
    await user.keyboard('громов {Shift>}Д{/Shift}'); // leads to the pair of that name
    expect(place()).toBe('4');
    await user.keyboard('99{Enter}2{Tab}');
    expect(order()).toEqual(['Дёмина', 'Громов', 'Блинов', 'Власова', 'Авдеева']);
    await user.keyboard('{Enter}'); // the key led on to «Выше» of the same pair
    expect(order()).toEqual(['Громов', 'Дёмина', 'Блинов', 'Власова', 'Авдеева']);
    expect(program.named('preview_desktop_draw')).toEqual([]);
    await type('Место · Громов Дима · Алмаз', '5');
    await user.keyboard('{ArrowDown}5'); // on to Дёмина, who is first by then
    await press('Проверить ручной порядок');
    expect(program.named('preview_desktop_draw').map(({ args }) => args.proposal)).toMatchObject([
        { order: ['Блинов', 'Власова', 'Авдеева', 'Громов Дима', 'Дёмина'] },
    ]);

    await press('Вернуться к жеребьёвке');
    const sentence = 'Порядок стартов изменён вручную и не сохранён.';
    expect(confirm).toHaveBeenLastCalledWith(`${sentence} Вернуться к жеребьёвке?`);
    expect(order()).toHaveLength(5);
    expect(mayClose()).toBe(false);
    expect(confirm).toHaveBeenLastCalledWith(`${sentence} Закрыть без сохранения?`);
    confirm.mockReturnValue(true);
    await press('Вернуться к жеребьёвке');
    await press('Ручная перестановка');
    await press('Вернуться к жеребьёвке'); // nothing was moved
    expect(confirm).toHaveBeenCalledTimes(3);
});

test('only a saved revision goes into the file for the web site', async () => {
    const filename = 'trevalon-draw-1.json';
    const program = startProgram({
        export_desktop_draw: () => ({ filename, directory: '/reports' }),
        open_desktop_report_folder: () => refuse('storage_unavailable'),
    });
    program.saveDraw('jumping');
    await openDraw('jumping');
    await type('Сохранённая редакция', '2');
    await press('Сохранить файл передачи');
    expect(screen.getByRole('alert').textContent).toBe('Выберите сохранённую редакцию стартового листа.');
    expect(document.activeElement).toBe(screen.getByLabelText('Сохранённая редакция'));
    await type('Сохранённая редакция', '1');
    await press('Сохранить файл передачи');
    expect((await screen.findByRole('status')).textContent).toBe(`Файл сохранён: ${filename}.`);
    expect(program.named('export_desktop_draw').map((call) => call.args)).toEqual([
        { programId: 'jumping', revision: 1 },
    ]);
    await press('Открыть папку выгрузок');
    await waitFor(() => expect(screen.getByRole('alert').textContent).toBe('Не удалось открыть папку выгрузок.'));
});

const never: ManagedWebDraw = { current: null, webStale: false, review: null };
const onSite: ManagedWebDraw = {
    current: {
        id: 'web',
        revision: 7,
        items: [
            { performanceId: 'gone', position: 2, startsAt: 'noon' },
            { performanceId: 'p2', position: 1, startsAt: '2026-05-30T06:30:00Z' },
        ],
    },
    webStale: true,
    review: null,
};
const review: WebDrawReview = {
    localRevision: 1,
    items: [{ performanceId: 'p1', position: 1, startsAt: null }],
    conflict: true,
    canSendDesktop: true,
    expiresAt: '2026-05-30T09:00:00Z',
    attempt: null,
};

test('a copy on loan shows the order of the site, and sends a saved revision once somebody has decided', async () => {
    const program = startProgram({
        get_managed_web_draw_cache: () => never,
        refresh_managed_web_draw: () => onSite,
        preview_managed_web_draw: () => ({ ...onSite, review }),
        confirm_managed_web_draw: () => refuse('managed_access_unavailable', 'Нет связи.'),
    });
    program.saveDraw('dressage');
    program.saveDraw('dressage', { expectedRevision: 1 });
    await openDraw('dressage', 'working');
    await screen.findByText('Сохранённого веб-списка пока нет.');
    expect(screen.queryByText('Передача стартового листа на сайт')).toBeNull();
    await press('Получить стартовый лист с сайта');
    const sent = await screen.findByRole('table', { name: 'Сохранённый веб-список · редакция 7' });
    expect(within(sent).getAllByRole('row').map(cells)).toEqual([
        'Старт | Пара | Время старта',
        '1 | Орлов Пётр · Буран | 30.05, 09:30:00',
        '2 | Выступление | Время недоступно',
    ]);
    screen.getByText('Сайт отметил веб-список устаревшим после изменения состава.');

    await type('Сохранённая редакция', '3');
    await press('Проверить отправку стартов');
    expect(document.activeElement).toBe(screen.getByLabelText('Сохранённая редакция'));
    await type('Сохранённая редакция', '1');
    await press('Проверить отправку стартов');
    await screen.findByRole('table', { name: 'Предпросмотр локальной редакции 1' });
    expect(program.named('preview_managed_web_draw').map(({ args }) => args.localRevision)).toEqual([1]);

    const confirm = screen.getByRole<HTMLButtonElement>('button', { name: 'Подтвердить решение на сайте' });
    await type('Причина решения', ' Порядок судей ');
    expect(confirm.disabled).toBe(true);
    await user.click(screen.getByLabelText('Оставить редакцию сайта'));
    await type('Причина решения', '  ');
    expect(confirm.disabled).toBe(true);
    await type('Причина решения', ' Порядок судей ');

    // Neither the site nor the store answers: the site may have the decision, which can only be repeated.
    program.commands.get_managed_web_draw_cache = () => refuse('storage_unavailable');
    await user.click(confirm);
    expect((await screen.findByRole('alert')).textContent).toBe('Нет связи.');
    expect(screen.getByLabelText<HTMLTextAreaElement>('Причина решения').disabled).toBe(true);
    expect(screen.queryByRole('button', { name: 'Отменить предпросмотр отправки' })).toBeNull();
    program.commands.confirm_managed_web_draw = () => onSite;
    await press('Повторить отправку решения');
    const notice = await screen.findByText('Решение принято сайтом. Локальные редакции сохранены.');
    expect(program.named('confirm_managed_web_draw').map(({ args }) => args)).toEqual(
        Array(2).fill({ programId: 'dressage', decision: 'web', reason: 'Порядок судей' }),
    );
    expect(valueOf('Сохранённая редакция')).toBe('2');

    // It says nothing of the next order, which was never sent.
    await type('Длительность одного выступления, с', '420');
    await press('Предпросмотр жеребьёвки');
    await screen.findByRole('region', { name: 'Предпросмотр' });
    await type('Причина новой редакции', 'Снялась пара');
    await user.click(screen.getByLabelText('Подтверждаю замену действующего стартового листа'));
    await press('Сохранить редакцию');
    await screen.findByText('Сохранённая локальная редакция 3');
    await waitFor(() => expect(notice.isConnected).toBe(false));
});

test('an order that the site refuses is not offered to it again', async () => {
    const refused = { ...onSite, review: { ...review, canSendDesktop: false } };
    const program = startProgram({
        get_managed_web_draw_cache: () => ({ ...onSite, review }),
        confirm_managed_web_draw: () => refuse('draw_stale', 'Предпросмотр устарел.'),
        release_managed_web_draw: () => onSite,
    });
    program.saveDraw('dressage');
    await openDraw('dressage', 'working');
    await user.click(await screen.findByLabelText('Отправить локальную редакцию'));
    await type('Причина решения', 'Порядок судей');
    program.commands.get_managed_web_draw_cache = () => refused;
    await press('Подтвердить решение на сайте');
    await screen.findByText('Эту локальную редакцию сейчас нельзя применить на сайте.');
    const confirm = screen.getByRole<HTMLButtonElement>('button', { name: 'Подтвердить решение на сайте' });
    expect(confirm.disabled).toBe(true);
    expect(screen.getByLabelText<HTMLInputElement>('Отправить локальную редакцию').disabled).toBe(true);
    await press('Отменить предпросмотр отправки');
    await screen.findByRole('button', { name: 'Проверить отправку стартов' });
});

const list: DrawList = {
    source: 'generated',
    items: [
        { performanceId: 'unknown', position: 3, startNumber: null, startsAt: null },
        { performanceId: 'p1', position: 2, startNumber: '7', startsAt: '2026-05-30T21:00:00Z' },
        { performanceId: 'p2', position: 1, startNumber: null, startsAt: '2026-05-30T06:30:00Z' },
    ],
    importedRevision: null,
    seed: 'a1',
    uniform: false,
    finishesAt: '2026-05-30T21:07:00Z',
    coreVersion: '0.1.17',
};

test('a start list shows its times in the zone of the competition', () => {
    const rows = ['p1', 'p2'].map((id) => ({ performanceId: id, entryIds: [id], startNumber: null }));
    const program = roster.programs[1]!;
    const document = { program, rows, list, revision: 4 };
    const { container, rerender } = render(<StartListDocument {...document} roster={roster} />);
    expect(container.querySelector<HTMLElement>('[data-printable]')!.dataset.printable).toBe(
        'Стартовый лист — Средний приз',
    );
    screen.getByText('30.05.2026 · Средний приз · МСК');
    screen.getByText('Редакция 4 · Жеребьёвка · Ядро 0.1.17');
    screen.getByText(/Равномерность выбора порядка не подтверждена/);
    screen.getByText('Плановое окончание 31.05.2026 00:07:00');
    expect(screen.getAllByRole('row').map(cells)).toEqual([
        '30.05.2026 · Средний приз · Редакция 4 · Жеребьёвка', // on paper, on every sheet but the first
        'Позиция | Номер | Время старта | Всадник | Лошадь | Зачёты',
        '1 | — | 09:30:00 | Орлов Пётр | Буран | Общий зачёт',
        '2 | 7 | 31.05.2026 00:00:00 | Семёнова Анна | Алмаз | Общий зачёт',
        '3 | — | — | — | — | —',
    ]);

    const elsewhere = { ...roster, competition: { ...roster.competition, timezone: 'Луна/Море' } };
    rerender(<StartListDocument {...document} roster={elsewhere} />);
    expect(cells(screen.getAllByRole('row')[2]!)).toContain('Время недоступно');

    const jumping = { ...roster.programs[0]!, discipline: 'show_jumping' } as const;
    const withoutTimes = { ...list, items: [list.items[0]!], finishesAt: null };
    rerender(<StartListDocument {...document} program={jumping} list={withoutTimes} roster={roster} />);
    expect(within(screen.getByRole('table')).queryByText('Время старта')).toBeNull();
    screen.getByText('31.05.2026 · Маршрут 110 см · Конкурное поле');
});

test('a start list names where its order comes from', () => {
    const document = { roster, program: roster.programs[1]!, rows: [], revision: 4 };
    const { rerender, container } = render(<StartListDocument {...document} list={list} />);
    for (const [mode, changes, origin] of [
        ['readonly', { source: 'manual' }, 'Редакция 4 · Ручной порядок'],
        ['saved', { source: 'imported' }, 'Импортированный порядок'],
        ['saved', { source: 'imported', importedRevision: 2 }, 'Импортированная редакция 2'],
        ['preview', {}, 'Предпросмотр порядка'],
        ['confirmed', {}, 'Редакция 4 · Координатор'],
    ] as const) {
        rerender(<StartListDocument {...document} mode={mode} list={{ ...list, coreVersion: '', ...changes }} />);
        screen.getByText(origin);
        expect(screen.queryAllByRole('button', { name: 'Печать' })).toHaveLength(mode === 'saved' ? 1 : 0);
        rerender(<StartListDocument {...document} mode={mode} list={null} />);
        if (mode === 'saved') expect(screen.getAllByRole('row')).toHaveLength(2 + roster.entries.length);
        else expect(container.textContent).toBe('');
    }
});
