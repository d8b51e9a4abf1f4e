import { memo, useId, type CSSProperties, type ReactNode } from 'react';
import type { ReportDocument, ReportSection } from '../client/records';
import './document.css';

// A document of the competition office, as it is looked at before it is saved and, printed, as its PDF file.
export const ReportDocumentView = memo(function ReportDocumentView({ model }: { model: ReportDocument }) {
    const { kind, title, headings, warnings, sections, sheetHeading } = model;
    const marks = marksOf(model);
    const tellSheet = ({ heading }: ReportSection) => [...marks, sheetHeading ?? heading].join(' · ');
    const titleId = useId();
    return (
        <article className="desktop-report-document" aria-labelledby={titleId} data-kind={kind} data-printable>
            <header className="desktop-report-heading">
                <h2 id={titleId}>{title}</h2>
                {headings.map((heading, i) => (
                    <p key={i}>{heading}</p>
                ))}
                {marks.map((mark) => (
                    <p key={mark} className="desktop-report-mark">
                        {mark}
                    </p>
                ))}
            </header>
            {warnings.length > 0 && (
                <div className="desktop-report-warnings">
                    <h3>Замечания к протоколу</h3>
                    <ul>
                        {warnings.map((warning, i) => (
                            <li key={i}>{warning}</li>
                        ))}
                    </ul>
                </div>
            )}
            {sections.map((section, i) => (
                <SectionTable key={i} section={section} sheetHeading={tellSheet(section)} />
            ))}
            <Provenance>
                {sections.map((section, i) => (
                    <SectionSources key={i} section={section} sheetHeading={tellSheet(section)} />
                ))}
            </Provenance>
        </article>
    );
});

// What every sheet of the document says of it.
export const marksOf = ({ preliminary, mark }: ReportDocument) => [
    ...(preliminary ? ['ПРЕДВАРИТЕЛЬНЫЙ'] : []),
    ...(mark ? [mark] : []),
];

interface SectionProps {
    section: ReportSection;
    sheetHeading: string; // for every sheet that the section takes
}

function SectionTable({ section: { heading, columns, rows, notes }, sheetHeading }: SectionProps) {
    const headingId = useId();
    const texts = notes.map((note, i) => (
        <p key={i} className="desktop-report-note">
            {note}
        </p>
    ));
    return (
        <section className="desktop-report-section" aria-labelledby={headingId}>
            <h3 id={headingId} className={columns.length > 0 ? 'desktop-report-table-heading' : undefined}>
                {heading}
            </h3>
            {columns.length === 0 ? (
                texts
            ) : (
                <div
                    className="table-with-text"
                    // Without rows the notes would cover the headings.
                    style={{ '--note-lines': rows.length > 0 ? countLines(notes) : 0 } as CSSProperties}
                >
                    <ReportTable
                        headingId={headingId}
                        sheetHeading={sheetHeading}
                        widths={columns.map((column) => column.width)}
                        headings={columns.map(({ group, heading }) =>
                            group === null ? (
                                heading
                            ) : (
                                <>
                                    <span className="desktop-report-group">{group}</span>
                                    {heading}
                                </>
                            ),
                        )}
                        rows={rows.map((row) => row.cells)}
                    />
                    <div>{texts}</div>
                </div>
            )}
        </section>
    );
}

// How many lines the notes take on paper at most, also in broad letters.
const countLines = (notes: string[]) => notes.reduce((lines, note) => lines + Math.ceil(note.length / 120), 0);

// What the document was made from, so that each line can be traced back to its entries and its protocol.
function Provenance({ children }: { children: ReactNode }) {
    const headingId = useId();
    return (
        <section className="desktop-report-provenance" aria-labelledby={headingId}>
            <h3 id={headingId}>Источники и редакции</h3>
            {children}
        </section>
    );
}

function SectionSources({ section: { heading, programId, classId, rows }, sheetHeading }: SectionProps) {
    const headingId = useId();
    return (
        <section className="desktop-report-source-section" aria-labelledby={headingId}>
            <h4 id={headingId}>{heading}</h4>
            <dl className="desktop-report-source-ids">
                <dt>ID программы</dt>
                <dd>{programId}</dd>
                {classId !== null && (
                    <>
                        <dt>ID зачёта</dt>
                        <dd>{classId}</dd>
                    </>
                )}
            </dl>
            {rows.length > 0 && (
                <ReportTable
                    headingId={headingId}
                    sheetHeading={sheetHeading}
                    widths={[10, 38, 38, 14]}
                    headings={['Строка', 'ID заявок', 'ID выступления', 'Редакция результата']}
                    rows={rows.map((row, i) => [i + 1, row.entryIds.join('\n'), row.performanceId, row.resultRevision])}
                />
            )}
        </section>
    );
}

interface TableProps {
    headingId: string;
    sheetHeading: string;
    widths: number[]; // in proportion to each other
    headings: ReactNode[];
    rows: (string | number | null)[][];
}

function ReportTable({ headingId, sheetHeading, widths, headings, rows }: TableProps) {
    const sum = widths.reduce((sum, width) => sum + width, 0);
    return (
        <div className="desktop-report-table" tabIndex={0}>
            <table aria-labelledby={headingId}>
                <colgroup>
                    {widths.map((width, i) => (
                        <col key={i} style={{ width: `${(100 * width) / sum}%` }} />
                    ))}
                </colgroup>
                <thead>
                    <tr className="desktop-report-print-mark">
                        <td colSpan={widths.length}>{sheetHeading}</td>
                    </tr>
                    <tr>
                        {headings.map((heading, i) => (
                            <th key={i} scope="col">
                                {heading}
                            </th>
                        ))}
                    </tr>
                </thead>
                <tbody>
                    {rows.map((cells, i) => (
                        <tr key={i}>
                            {cells.map((cell, i) => (
                                <td key={i}>{cell}</td>
                            ))}
                        </tr>
                    ))}
                </tbody>
            </table>
        </div>
    );
}
