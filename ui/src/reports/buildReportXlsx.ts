// The workbook of a report: a sheet for each of its sections, and one that tells what the rows were made from.

import writeExcelFile, { type CellObject, type Feature, type Row, type Sheet } from 'write-excel-file/browser';
import { codedError } from '../client/errors';
import type { ReportDocument, ReportSection } from '../client/records';
import { marksOf } from './ReportDocumentView';

type Style = Pick<CellObject, 'fontSize' | 'fontWeight' | 'textColor' | 'backgroundColor'>;

const plain: Style = {};
const titleStyle: Style = { fontWeight: 'bold', fontSize: 16 };
const markStyle: Style = { fontWeight: 'bold', textColor: '#86172A' };
const sectionStyle: Style = { fontWeight: 'bold' };
const headerStyle: Style = { fontWeight: 'bold', backgroundColor: '#EDF0F4' };

// What the format allows, in UTF-16 code units and in points. Of a longer text, such a row shows the beginning.
const longestCell = 32767;
const tallestRow = 409;

const usualFontSize = 10;
const narrowestColumn = 10;
const widthWithoutColumns = 75;

// Fails, with a message for the user, when a cell can't hold its text: no workbook lacks a part of the report.
export async function buildReportXlsx(model: ReportDocument): Promise<Blob> {
    const { sections } = model;
    const sheets =
        sections.length > 1
            ? sections.map((section, i) => buildSectionSheet(`Раздел ${i + 1}`, model, section))
            : [buildSectionSheet('Протокол', model, sections[0])];
    return writeExcelFile([...sheets, buildSourcesSheet(model)], {
        fontFamily: 'Segoe UI',
        fontSize: usualFontSize,
        features: [fitToPaperWidth],
    }).toBlob();
}

// Printed, a table keeps its columns together, and takes as many pages as it needs.
const fitToPaperWidth: Feature<File | Blob | ArrayBuffer> = {
    files: {
        transform: {
            'xl/worksheets/sheet{id}.xml': {
                transform: (sheet) =>
                    sheet.replace('<sheetViews>', '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr><sheetViews>'),
                transformElementAttributes: (tag, attributes) =>
                    tag === 'pageSetup' ? { ...attributes, fitToHeight: 0 } : attributes,
            },
        },
    },
};

function buildSectionSheet(name: string, model: ReportDocument, section?: ReportSection): Sheet<Blob> {
    const columns = section?.columns ?? [];
    const widths = columns.map((column) => Math.max(narrowestColumn, column.width));
    if (!section || columns.length === 0) widths.push(widthWithoutColumns);

    const rows = buildDocumentHead(model, widths);
    if (!section) return describeSheet(name, widths, rows, 0);
    rows.push(buildMergedRow(section.heading, widths, sectionStyle));
    let frozenRows = 0;
    if (columns.length > 0) {
        const headings = columns.map(({ group, heading }) => (group === null ? heading : `${group}\n${heading}`));
        frozenRows = rows.push(buildReportRow(headings, widths, headerStyle));
        rows.push(...section.rows.map((row) => buildReportRow(row.cells, widths)));
    }
    rows.push(...section.notes.map((note) => buildMergedRow(note, widths)));
    return describeSheet(name, widths, rows, frozenRows);
}

type SourceColumn = [
    heading: string,
    width: number,
    read: (section: ReportSection, row: ReportSection['rows'][number], i: number) => string,
];
const sourceColumns: SourceColumn[] = [
    ['Раздел', 30, (section) => section.heading],
    ['ID программы', 39, (section) => section.programId],
    ['ID зачёта', 39, (section) => section.classId ?? ''],
    ['Строка', 9, (_section, _row, i) => String(i + 1)],
    ['ID заявок', 39, (_section, row) => row.entryIds.join('\n')],
    ['ID выступления', 39, (_section, row) => row.performanceId ?? ''],
    ['Редакция результата', 14, (_section, row) => String(row.resultRevision ?? '')],
];
const judgingColumn: SourceColumn = ['ID редакции судейства', 39, (section) => section.judgingRevisionId ?? ''];

function buildSourcesSheet(model: ReportDocument): Sheet<Blob> {
    const columns = model.kind === 'technical_results' ? [...sourceColumns, judgingColumn] : sourceColumns;
    const headings = columns.map(([heading]) => heading);
    const widths = columns.map(([, width]) => width);

    const rows = buildDocumentHead(model, widths);
    const frozenRows = rows.push(buildReportRow(headings, widths, headerStyle));
    for (const section of model.sections) {
        section.rows.forEach((row, i) => {
            const values = columns.map(([, , read]) => read(section, row, i));
            rows.push(buildReportRow(values, widths));
        });
    }
    return describeSheet('Источники', widths, rows, frozenRows);
}

const describeSheet = (name: string, widths: number[], data: Row[], frozenRows: number): Sheet<Blob> => ({
    sheet: name,
    data,
    columns: widths.map((width) => ({ width })),
    orientation: 'landscape',
    showGridLines: false,
    stickyRowsCount: frozenRows,
});

function buildDocumentHead(model: ReportDocument, widths: number[]): Row[] {
    const { title, headings, warnings } = model;
    return [
        buildMergedRow(title, widths, titleStyle),
        ...headings.map((heading) => buildMergedRow(heading, widths)),
        ...marksOf(model).map((mark) => buildMergedRow(mark, widths, markStyle)),
        ...warnings.map((warning) => buildMergedRow(warning, widths)),
    ];
}

// A text across the whole sheet.
function buildMergedRow(text: string, widths: number[], style?: Style): Row {
    const width = widths.reduce((sum, width) => sum + width, 0);
    const cells = buildReportRow([text], [width], style).map((cell) => ({ ...cell, columnSpan: widths.length }));
    return [...cells, ...widths.slice(1).map(() => null)];
}

// Programs that show workbooks don't fit a row to its texts by themselves, so its height comes from their lengths.
function buildReportRow(values: string[], widths: number[], style = plain): CellObject[] {
    if (values.length !== widths.length) {
        throw new Error('Число значений в строке не совпадает с колонками протокола.');
    }
    const lineCount = Math.max(1, ...values.map((value, i) => countLines(value, widths[i]!)));
    const height = Math.min(tallestRow, Math.max(21, lineCount * ((style.fontSize ?? usualFontSize) + 3) + 6));
    return values.map((value) => ({
        value,
        type: String,
        format: '@',
        wrap: true,
        alignVertical: 'top',
        height,
        ...style,
    }));
}

function countLines(text: string, width: number): number {
    if (text.length > longestCell) throw codedError('report_writing_failed', 'Значение не помещается в ячейку XLSX.');
    const lineLength = Math.max(1, 0.8 * width);
    return text.split(/\r\n|\r|\n/).reduce((count, line) => count + countWrappedLines(line, lineLength), 0);
}

// A word that doesn't fit behind the others begins a line, and only one that is longer than that is broken.
function countWrappedLines(line: string, lineLength: number): number {
    let count = 1;
    let used = 0; // of the last line
    for (const { length } of line.split(' ')) {
        if (used > 0 && used + length > lineLength) {
            count++;
            used = 0;
        }
        const breaks = Math.max(0, Math.ceil(length / lineLength) - 1);
        count += breaks;
        used += length - breaks * lineLength + 1;
    }
    return count;
}
