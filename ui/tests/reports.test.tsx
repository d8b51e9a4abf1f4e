import { cleanup, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { strFromU8, unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import type { ReportDocument, ReportSection, ReportSelection } from '../src/client/records';
import { WorkspaceInvokerProvider } from '../src/client/workspace';
import { useUnsaved } from '../src/controls/unsaved';
import { OfficeProvider } from '../src/coordination/Office';
import { buildReportXlsx } from '../src/reports/buildReportXlsx';
import { ReportDocumentView } from '../src/reports/ReportDocumentView';
import { ReportsPage } from '../src/reports/ReportsPage';
import { emptyList, firstDraw, refuse, roster, startProgram } from './support/program';

const user = userEvent.setup();
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
const press = (name: string) => user.click(button(name));
const choose = (label: string, option: string) => user.selectOptions(screen.getByLabelText(label), option);

const places: ReportSection = {
    heading: '30.05.2026 · Средний приз · Общий зачёт',
    programId: 'dressage',
    classId: 'open',
    judgingRevisionId: 'judging 3',
    columns: [
        { heading: 'Место', group: null, width: 4 },
        { heading: 'Спортсмен', group: null, width: 30 },
        { heading: 'Баллы / %', group: 'C', width: 16 },
    ],
    rows: [
        {
            cells: ['1', 'Семёнова Анна', '182,500\n68,125'],
            entryIds: ['p1', 'p9'],
            performanceId: 'p1',
            resultRevision: 2,
        },
        { cells: ['', 'Орлов Пётр', ''], entryIds: ['p2'], performanceId: null, resultRevision: null },
    ],
    notes: ['Профиль: Средний приз.'],
};
const notesAlone: ReportSection = { ...places, heading: 'Троеборье', classId: null, columns: [] };

const makeReport = (changes: Partial<ReportDocument> = {}): ReportDocument => ({
    kind: 'technical_results',
    title: 'Технические результаты',
    headings: ['Кубок Заречья'],
    preliminary: true,
    warnings: ['Нет подписей.'],
    sections: [places, notesAlone],
    ...changes,
});

const mark = 'Не подтверждён координатором';

const textsOf = (elements: Iterable<Element>) => [...elements].map((element) => element.textContent);
const rowsOf = (table: HTMLElement) =>
    within(table)
        .getAllByRole('row')
        .map((row) => textsOf(row.children).join(' | '));

test('a report shows its tables, and from what each line was made', () => {
    const { container, rerender } = render(<ReportDocumentView model={makeReport()} />);
    const report = screen.getByRole('article', { name: 'Технические результаты' });
    expect(textsOf(report.children[0]!.children)).toEqual([
        'Технические результаты',
        'Кубок Заречья',
        'ПРЕДВАРИТЕЛЬНЫЙ',
    ]);
    expect(textsOf(within(report).getAllByRole('listitem'))).toEqual(['Нет подписей.']);

    const [table, sources, sourcesOfNotes, ...others] = screen.getAllByRole('table', { name: /^(30|Тро)/ });
    expect(others).toEqual([]);
    expect(rowsOf(table!)).toEqual([
        `ПРЕДВАРИТЕЛЬНЫЙ · ${places.heading}`,
        'Место | Спортсмен | CБаллы / %',
        '1 | Семёнова Анна | 182,500\n68,125',
        ' | Орлов Пётр | ',
    ]);
    expect([...table!.querySelectorAll('col')].map((column) => column.style.width)).toEqual(['8%', '60%', '32%']);
    const tracesOf = ({ heading }: ReportSection) => [
        `ПРЕДВАРИТЕЛЬНЫЙ · ${heading}`,
        'Строка | ID заявок | ID выступления | Редакция результата',
        '1 | p1\np9 | p1 | 2',
        '2 | p2 |  | ',
    ];
    expect(rowsOf(sources!)).toEqual(tracesOf(places));
    expect(rowsOf(sourcesOfNotes!)).toEqual(tracesOf(notesAlone));
    expect(textsOf(container.querySelectorAll('dl'))).toEqual([
        'ID программыdressageID зачётаopen',
        'ID программыdressage',
    ]);

    rerender(<ReportDocumentView model={makeReport({ mark, sheetHeading: 'Шаг · Редакция 2' })} />);
    const marksOfSheets = [...container.querySelectorAll('thead')].map((head) => rowsOf(head)[0]);
    expect(marksOfSheets).toEqual(Array(3).fill(`ПРЕДВАРИТЕЛЬНЫЙ · ${mark} · Шаг · Редакция 2`));

    rerender(<ReportDocumentView model={makeReport({ preliminary: false, warnings: [], sections: [] })} />);
    expect(report.textContent).toBe('Технические результатыКубок ЗаречьяИсточники и редакции');
});

// Reads a workbook as a spreadsheet program does: through the names and the shared texts that its parts refer to.
async function readWorkbook(model: ReportDocument) {
    const files = unzipSync(new Uint8Array(await (await buildReportXlsx(model)).arrayBuffer()));
    const parse = (path: string) => new DOMParser().parseFromString(strFromU8(files[path]!), 'text/xml');
    const texts = textsOf(parse('xl/sharedStrings.xml').querySelectorAll('si'));
    const readCell = (cell: Element) => (cell.textContent ? texts[Number(cell.textContent)] : '');
    return [...parse('xl/workbook.xml').querySelectorAll('sheet')].map((sheet, i) => {
        const content = parse(`xl/worksheets/sheet${i + 1}.xml`);
        const numbers = (selector: string, name: string) =>
            [...content.querySelectorAll(selector)].map((element) => Number(element.getAttribute(name)));
        return {
            name: sheet.getAttribute('name'),
            rows: [...content.querySelectorAll('row')].map((row) => [...row.children].map(readCell).join(' | ')),
            heights: numbers('row', 'ht'),
            widths: numbers('col', 'width'),
            frozenRows: numbers('pane', 'ySplit')[0],
            merged: [...content.querySelectorAll('mergeCell')].map((cell) => cell.getAttribute('ref')),
            orientation: content.querySelector('pageSetup')?.getAttribute('orientation'),
            fitsWidth: content.querySelector('sheetPr:first-child > [fitToPage="1"]') !== null,
        };
    });
}

test('a workbook has a sheet for each section and one for what the lines were made from', async () => {
    const head = (merged: string) =>
        ['Технические результаты', 'Кубок Заречья', 'ПРЕДВАРИТЕЛЬНЫЙ', 'Нет подписей.'].map((text) => text + merged);
    const heading = places.heading;
    expect(await readWorkbook(makeReport())).toEqual([
        {
            name: 'Раздел 1',
            rows: [
                ...head(' |  | '),
                `${heading} |  | `,
                'Место | Спортсмен | C\nБаллы / %',
                '1 | Семёнова Анна | 182,500\n68,125',
                ' | Орлов Пётр | ',
                'Профиль: Средний приз. |  | ',
            ],
            heights: [25, 21, 21, 21, 21, 32, 32, 21, 21],
            widths: [10, 30, 16],
            frozenRows: 6,
            merged: ['A1:C1', 'A2:C2', 'A3:C3', 'A4:C4', 'A5:C5', 'A9:C9'],
            orientation: 'landscape',
            fitsWidth: true,
        },
        {
            name: 'Раздел 2',
            rows: [...head(''), 'Троеборье', 'Профиль: Средний приз.'],
            heights: [25, 21, 21, 21, 21, 21],
            widths: [75],
            frozenRows: undefined,
            merged: [],
            orientation: 'landscape',
            fitsWidth: true,
        },
        {
            name: 'Источники',
            rows: [
                ...head(' |  |  |  |  |  |  | '),
                'Раздел | ID программы | ID зачёта | Строка | ID заявок | ID выступления | Редакция результата | ID редакции судейства',
                `${heading} | dressage | open | 1 | p1\np9 | p1 | 2 | judging 3`,
                `${heading} | dressage | open | 2 | p2 |  |  | judging 3`,
                'Троеборье | dressage |  | 1 | p1\np9 | p1 | 2 | judging 3',
                'Троеборье | dressage |  | 2 | p2 |  |  | judging 3',
            ],
            heights: [25, 21, 21, 21, 32, 32, 32, 32, 21],
            widths: [30, 39, 39, 9, 39, 39, 14, 39],
            frozenRows: 5,
            merged: ['A1:H1', 'A2:H2', 'A3:H3', 'A4:H4'],
            orientation: 'landscape',
            fitsWidth: true,
        },
    ]);

    const kinds: [ReportSelection['kind'], ReportSection[], string[], number][] = [
        ['start_list', [places], ['Протокол', 'Источники'], 7],
        ['final_protocol', [], ['Протокол', 'Источники'], 7],
        ['technical_results', [places], ['Протокол', 'Источники'], 8],
    ];
    for (const [kind, sections, names, sourceColumns] of kinds) {
        const sheets = await readWorkbook(makeReport({ kind, sections, mark }));
        expect(sheets.map((sheet) => sheet.name)).toEqual(names);
        for (const { rows } of sheets) expect(rows[3]).toContain(mark);
        expect(sheets.at(-1)!.widths).toHaveLength(sourceColumns);
    }
});

test('a workbook holds its texts whole, or is not built', async () => {
    const withNote = (note: string) => makeReport({ sections: [{ ...notesAlone, notes: [note] }] });
    const longest = 'я'.repeat(32767);
    const [sheet] = await readWorkbook(withNote(longest));
    expect(sheet!.rows.at(-1)).toBe(longest);
    expect(sheet!.heights.at(-1)).toBe(409);
    const named = { ...places, rows: [{ ...places.rows[0]!, cells: ['1', 'Орлов', 'КСК Серебряный ручей'] }] };
    const [table] = await readWorkbook(makeReport({ sections: [named] }));
    expect(table!.heights.at(-2)).toBe(45); // three lines, since no two of the words fit in one
    await expect(buildReportXlsx(withNote(longest + 'я'))).rejects.toThrow('Значение не помещается в ячейку XLSX.');
    const [row] = places.rows;
    await expect(
        buildReportXlsx(makeReport({ sections: [{ ...places, rows: [{ ...row!, cells: ['1'] }] }] })),
    ).rejects.toThrow('Число значений в строке не совпадает с колонками протокола.');
});

function openReports(
    answers: Parameters<typeof startProgram>[0],
    props: Partial<Parameters<typeof ReportsPage>[0]> = {},
) {
    const saved: boolean[] = [];
    const program = startProgram({
        prepare_desktop_report: ({ selection }) => ({
            model: makeReport({ kind: selection.kind }),
            token: `token of ${selection.kind}`,
        }),
        save_desktop_report_xlsx: () => ({ filename: 'report.xlsx', directory: '/reports' }),
        save_desktop_report_pdf: () => ({ filename: 'report.pdf', directory: '/reports' }),
        ...answers,
    });
    render(
        <WorkspaceInvokerProvider epoch="now" onBusyChange={(busy) => saved.push(busy)}>
            <OfficeProvider roster={roster} role={{ commands: 'desktop', mayCoordinate: true, mayFollow: true }}>
                <ReportsPage roster={roster} {...props} />
            </OfficeProvider>
        </WorkspaceInvokerProvider>,
    );
    return { program, saved };
}

const optionsOf = (label: string) => textsOf(screen.getByLabelText<HTMLSelectElement>(label).options);

test('a document is chosen, looked at, and saved as both kinds of file', async () => {
    const { program, saved } = openReports({});
    const kinds = screen.getByLabelText<HTMLSelectElement>('Вид документа').options;
    expect(textsOf(kinds)[2]).toBe('Подтверждённый стартовый лист (лист ещё не получен)');
    expect(kinds[2]!.disabled).toBe(true);

    await choose('Вид документа', 'Технические результаты');
    expect(screen.getByLabelText<HTMLSelectElement>('Зачёт').disabled).toBe(true);
    expect(optionsOf('Программа').slice(0, 2)).toEqual(['Выберите программу', 'Маршрут 110 см · 31.05.2026']);
    await choose('Программа', 'Маршрут 110 см · 31.05.2026');
    await choose('Зачёт', 'Общий зачёт');
    await choose('Программа', 'Средний приз · 30.05.2026');
    expect(button('Предпросмотр').disabled).toBe(true);
    await choose('Зачёт', 'Общий зачёт');
    expect(button('Сохранить PDF').disabled).toBe(true);
    await press('Предпросмотр');
    await screen.findByRole('article');

    const selection = { kind: 'technical_results', programId: 'dressage', classId: 'open' };
    const token = 'token of technical_results';
    await press('Сохранить PDF');
    expect((await screen.findByRole('status')).textContent).toBe('Файл report.pdf сохранён.');
    expect(program.named('save_desktop_report_pdf')[0]!.args).toEqual({ selection, token });
    await press('Сохранить XLSX');
    await waitFor(() => expect(screen.getByRole('status').textContent).toBe('Файл report.xlsx сохранён.'));
    const { bytesBase64, ...others } = program.named('save_desktop_report_xlsx')[0]!.args;
    expect(others).toEqual({ selection, token });
    expect(atob(bytesBase64).slice(0, 4)).toBe('PK\x03\x04');
    await waitFor(() => expect(saved).toEqual([true, false, true, false, true, false]));

    await choose('Вид документа', 'Итоговый протокол');
    expect(screen.queryByRole('article')).toBeNull();
    expect(screen.queryByRole('status')).toBeNull();
    expect(button('Сохранить XLSX').disabled).toBe(true);
});

test('a preview is shown as long as it may be true', async () => {
    const { program } = openReports({});
    for (const [code, message, text, keepsPreview] of [
        ['report_stale', 'Сообщение.', 'Данные изменились. Подготовьте новый предпросмотр.', false],
        ['score_sync_pending', 'Есть оценки.', 'Есть оценки.', false],
        ['jumping_sync_pending', 'Есть протоколы.', 'Есть протоколы.', false],
        ['report_writing_failed', 'Диск полон.', 'Диск полон.', true],
        ['report_writing_failed', ' ', 'Не удалось сохранить файл. Повторите попытку.', true],
    ] as const) {
        program.commands.save_desktop_report_pdf = () => refuse(code, message);
        await press('Предпросмотр');
        await screen.findByRole('article');
        await press('Сохранить PDF');
        expect((await screen.findByRole('alert')).textContent).toBe(text);
        expect(screen.queryAllByRole('article')).toHaveLength(keepsPreview ? 1 : 0);
        const next = button(keepsPreview ? 'Сохранить PDF' : 'Предпросмотр');
        await waitFor(() => expect(document.activeElement).toBe(next));
    }

    const tooLong = makeReport({ warnings: ['я'.repeat(40000)] });
    program.commands.prepare_desktop_report = () => ({ model: tooLong, token: 'token' });
    await press('Предпросмотр');
    await screen.findByRole('article');
    await press('Сохранить XLSX');
    expect((await screen.findByRole('alert')).textContent).toBe('Значение не помещается в ячейку XLSX.');
    screen.getByRole('article');
    expect(program.named('save_desktop_report_xlsx')).toEqual([]);
});

const received = {
    list_desktop_draw_lan_confirmed: () => [
        { programId: 'jumping', revision: 3, list: emptyList, settings: firstDraw },
    ],
};

test('what is typed and not saved is named above the buttons, as long as no document has it', async () => {
    const loss = 'Не сохранены протоколы программы «Средний приз»: Орлов Пётр · Буран.';
    const Typing = ({ typed }: { typed: boolean }) => void useUnsaved(typed && 'Есть несохранённые протоколы.', loss);
    openReports({});
    const { rerender } = render(<Typing typed />);
    screen.getByText(`${loss} В документ войдёт только сохранённое.`);
    rerender(<Typing typed={false} />);
    expect(screen.queryByText(/В документ войдёт/)).toBeNull();
});

test('only start lists that the coordinator has confirmed are offered as such', async () => {
    openReports(received);
    await screen.findByRole('option', { name: 'Подтверждённый стартовый лист' });
    await choose('Вид документа', 'Подтверждённый стартовый лист');
    expect(optionsOf('Программа')).toEqual(['Выберите программу', 'Маршрут 110 см · 31.05.2026']);
});

test('whoever chooses a start list reads that another order may hold, unless the coordinator is heard', async () => {
    const alone = /^Возможно, уже действует другой порядок\. Этот компьютер не подключён/;
    openReports(received, { coordinatorProgramId: 'jumping', onBack: () => {} });
    expect((await screen.findByRole('alert')).textContent).toMatch(alone);
    cleanup();

    openReports(received);
    await screen.findByRole('option', { name: 'Подтверждённый стартовый лист' });
    for (const kind of ['Подтверждённый стартовый лист', 'Стартовый лист']) {
        await choose('Вид документа', kind);
        expect(screen.queryByRole('alert')).toBeNull();
        await choose('Программа', 'Маршрут 110 см · 31.05.2026');
        expect((await screen.findByRole('alert')).textContent).toMatch(alone);
    }
    screen.getByText(/Подтверждённый ранее порядок — в документе/);
    await choose('Вид документа', 'Технические результаты');
    await choose('Программа', 'Маршрут 110 см · 31.05.2026');
    expect(screen.queryByRole('alert')).toBeNull();
    cleanup();

    openReports({
        ...received,
        get_desktop_draw_lan_coordinator: () => ({ address: '10.0.0.1', code: 'code' }),
        poll_desktop_draw_lan_confirmed: ({ programId }) =>
            received.list_desktop_draw_lan_confirmed().find((order) => order.programId === programId) ?? null,
    });
    await screen.findByRole('option', { name: 'Подтверждённый стартовый лист' });
    await choose('Вид документа', 'Стартовый лист');
    await choose('Программа', 'Маршрут 110 см · 31.05.2026');
    await screen.findByText(/Порядок, который действует для всех, — в документе/);
    expect(screen.queryByRole('alert')).toBeNull();
});

test.each([
    ['a former coordinator', { hasCoordinated: true }],
    ['a restored copy', { hasCoordinated: false, isRestored: true }],
])('whoever prints a start list on %s reads that another computer may coordinate', async (_, part) => {
    const office = { inForce: null, overrulesSaved: false, ...part };
    const draw = { revision: 3, rows: [], current: emptyList, settings: firstDraw, office };
    for (const props of [{}, { coordinatorProgramId: 'jumping', onBack: () => {} }]) {
        openReports({ get_desktop_draw: () => draw }, props);
        if (!props.onBack) {
            await choose('Вид документа', 'Стартовый лист');
            await choose('Программа', 'Маршрут 110 см · 31.05.2026');
        }
        await screen.findByText(/Если старты координирует другой компьютер, подключитесь к нему\.$/);
        cleanup();
    }
});

test('whoever prints his own order is led to the confirmed one only where that is another', async () => {
    const hint = /Порядок, который действует для всех, — в документе/;
    const [inForce] = received.list_desktop_draw_lan_confirmed();
    let overrulesSaved = true;
    const { program } = openReports({
        ...received,
        get_desktop_draw: () => ({
            revision: 3,
            rows: [],
            current: emptyList,
            settings: firstDraw,
            office: { inForce: inForce!, overrulesSaved, hasCoordinated: true },
        }),
        get_desktop_draw_lan_status: () => ({ mode: 'normal', address: '10.0.0.1', code: 'code' }),
        poll_desktop_draw_lan_confirmed: ({ programId }) => (programId === 'jumping' ? inForce! : null),
    });
    await screen.findByRole('option', { name: 'Подтверждённый стартовый лист' });
    await choose('Вид документа', 'Стартовый лист');
    await choose('Программа', 'Маршрут 110 см · 31.05.2026');
    await screen.findByText(hint);

    overrulesSaved = false;
    await choose('Программа', 'Средний приз · 30.05.2026');
    await choose('Программа', 'Маршрут 110 см · 31.05.2026');
    await waitFor(() => expect(program.named('get_desktop_draw').length).toBeGreaterThan(2));
    expect(screen.queryByText(hint)).toBeNull();
});

test('the confirmed start list of one program is saved on the way from its starts and back', async () => {
    let backs = 0;
    const { program } = openReports({}, { coordinatorProgramId: 'dressage', onBack: () => backs++ });
    expect(document.activeElement).toBe(button('К стартовым листам'));
    expect(screen.queryByRole('combobox')).toBeNull();
    screen.getByText('Средний приз');
    await press('Предпросмотр');
    await screen.findByRole('article');
    expect(program.named('prepare_desktop_report')[0]!.args).toEqual({
        selection: { kind: 'coordinator_start_list', programId: 'dressage', classId: null },
    });
    await press('К стартовым листам');
    expect(backs).toBe(1);
});
