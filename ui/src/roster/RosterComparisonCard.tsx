import { Fragment, type ReactNode } from 'react';
import { instantFormatter } from '../base/times';
import type { RosterChange, RosterComparison } from '../client/records';

const kindLabels = { added: 'Добавлено', removed: 'Удалено', changed: 'Изменено' };

export const hasChanges = ({ competition, programs, entries, starts }: RosterComparison) =>
    competition !== null || programs.length + entries.length + starts.length > 0;

// Both exports and all that differs between them. What can be done about it stands below, as the children.
export function RosterComparisonCard({ comparison, children }: { comparison: RosterComparison; children: ReactNode }) {
    const { competition, programs, entries, starts } = comparison;
    return (
        <section className="card roster-program" aria-labelledby="comparison-title">
            <h2 id="comparison-title">Результат сравнения</h2>
            <dl className="roster-versions">
                <dt>Исходная выгрузка</dt>
                <dd>{describeVersion(comparison.currentVersion, comparison.currentExportedAt)}</dd>
                <dt>Выбранная выгрузка</dt>
                <dd>{describeVersion(comparison.incomingVersion, comparison.incomingExportedAt)}</dd>
            </dl>
            <ChangeTable title="Соревнование" changes={competition ? [competition] : []} />
            <ChangeTable title="Программы" changes={programs} />
            <ChangeTable title="Допущенные заявки" changes={entries} />
            <ChangeTable title="Старты из выгрузок" changes={starts} />
            {children}
        </section>
    );
}

const formatExportTime = instantFormatter('UTC', { dateStyle: 'medium', timeStyle: 'medium' });

function describeVersion(version: string, exportedAt: string): string {
    const time = formatExportTime(exportedAt);
    return `Версия допуска ${version} · ${time === null ? exportedAt : `${time} UTC`}`;
}

function ChangeTable({ title, changes }: { title: string; changes: RosterChange[] }) {
    if (changes.length === 0) return null;
    return (
        <div className="roster-table-container">
            <table className="roster-changes">
                <caption>
                    {title} ({changes.length})
                </caption>
                <thead>
                    <tr>
                        <th scope="col">Изменение</th>
                        <th scope="col">Исходная выгрузка</th>
                        <th scope="col">Выбранная выгрузка</th>
                    </tr>
                </thead>
                <tbody>
                    {changes.map(({ id, kind, fields, previous, incoming }) => (
                        <tr key={id}>
                            <td>
                                {kindLabels[kind]}
                                {fields.length > 0 && <p className="muted">{fields.join(', ')}</p>}
                            </td>
                            <td>{inPieces(previous ?? '—')}</td>
                            <td>{inPieces(incoming ?? '—')}</td>
                        </tr>
                    ))}
                </tbody>
            </table>
        </div>
    );
}

// The text as it is, which breaks its lines between what it lists before it breaks them elsewhere.
const inPieces = (text: string) =>
    text.split(/(?<= ·) /).map((piece, i) => (
        <Fragment key={i}>
            {i > 0 && ' '}
            <span>{piece.replace(/ ·$/, '\u00a0·')}</span>
        </Fragment>
    ));
