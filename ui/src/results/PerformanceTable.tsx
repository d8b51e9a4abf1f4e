import type { ResultRow, ResultsView } from '../client/records';
import { findLabel } from '../competition/search';
import { useListKeys } from '../controls/listKeys';
import { resultStatusLabel, SavedResultSummary } from './SavedResultSummary';

interface Props {
    state: ResultsView;
    entryLabel: (entryId: string | undefined) => string;
    classNames: (row: ResultRow) => string;
    selected?: string;
    typed: string[]; // the performances for which there is something to save
    disabled: boolean;
    onSelect?: (row: ResultRow) => void; // without it the results are only to be read
}

export function PerformanceTable(props: Props) {
    const { state, entryLabel, classNames, selected, typed, disabled, onSelect } = props;
    const { rows } = state;
    const labels = rows.map((row) => entryLabel(row.entryIds[0]));
    const { tabStop, ...keys } = useListKeys(
        rows.map((row) => row.performanceId),
        (typed) => findLabel(labels, typed),
    );
    return (
        <section className="card roster-program" aria-label="Выступления">
            <h3>Выступления</h3>
            {onSelect && rows.length > 0 && (
                <p className="muted">
                    К паре ведут стрелки или фамилия. Enter открывает протокол, Esc возвращает к списку.
                </p>
            )}
            {rows.length === 0 ? (
                <p>В программе нет допущенных пар.</p>
            ) : (
                <div className="roster-table-container">
                    <table className="desktop-result-pairs-table">
                        <thead>
                            <tr>
                                <th scope="col">Позиция</th>
                                <th scope="col">Номер</th>
                                <th scope="col">Пара</th>
                                <th scope="col">Зачёты</th>
                                <th scope="col">Результат</th>
                            </tr>
                        </thead>
                        <tbody {...keys}>
                            {rows.map((row, i) => {
                                const { performanceId, current } = row;
                                return (
                                    <tr key={performanceId}>
                                        <td>{row.position ?? '—'}</td>
                                        <td>{row.startNumber ?? '—'}</td>
                                        <td>
                                            {onSelect ? (
                                                <button
                                                    type="button"
                                                    className="button-secondary"
                                                    value={performanceId}
                                                    tabIndex={performanceId === tabStop ? 0 : -1}
                                                    aria-pressed={performanceId === selected}
                                                    data-typed={typed.includes(performanceId)}
                                                    disabled={disabled}
                                                    onClick={() => onSelect(row)}
                                                >
                                                    {labels[i]}
                                                </button>
                                            ) : (
                                                labels[i]
                                            )}
                                        </td>
                                        <td>{classNames(row)}</td>
                                        <td>
                                            {current && !onSelect ? (
                                                <SavedResultSummary record={current} />
                                            ) : (
                                                resultStatusLabel(current)
                                            )}
                                        </td>
                                    </tr>
                                );
                            })}
                        </tbody>
                    </table>
                </div>
            )}
        </section>
    );
}
