import type { ResultRow, ResultsView } from '../client/records';
import { resultStatusLabel, SavedResultSummary } from './SavedResultSummary';

interface Props {
    state: ResultsView;
    entryLabel: (entryId: string | undefined) => string;
    classNames: (row: ResultRow) => string;
    selected?: string;
    isTyped: (row: ResultRow) => boolean; // there is something to save
    disabled: boolean;
    onSelect?: (performanceId: string) => void; // without it the results are only to be read
}

export const PerformanceTable = ({ state, entryLabel, classNames, selected, isTyped, disabled, onSelect }: Props) => (
    <section className="card roster-program" aria-label="Выступления">
        <h3>Выступления</h3>
        {state.rows.length === 0 ? (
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
                    <tbody>
                        {state.rows.map((row) => {
                            const { performanceId, current } = row;
                            const label = entryLabel(row.entryIds[0]);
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
                                                aria-pressed={performanceId === selected}
                                                data-typed={isTyped(row)}
                                                disabled={disabled}
                                                onClick={() => onSelect(performanceId)}
                                            >
                                                {label}
                                            </button>
                                        ) : (
                                            label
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
