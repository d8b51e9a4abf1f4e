import { useRef, useState, type KeyboardEvent } from 'react';
import type { ResultRow, ResultsView } from '../client/records';
import { normalizeSearchText } from '../competition/search';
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
    const keys = usePairKeys(rows, ({ entryIds }) => entryLabel(entryIds[0]));
    return (
        <section className="card roster-program" aria-label="Выступления">
            <h3>Выступления</h3>
            {onSelect && rows.length > 0 && (
                <p className="muted">
                    К паре ведут стрелки, её номер или фамилия. Enter открывает протокол, Esc возвращает к списку.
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
                        <tbody onKeyDown={keys.move} onFocus={keys.noteFocus}>
                            {rows.map((row) => {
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
                                                    tabIndex={performanceId === keys.tabStop ? 0 : -1}
                                                    aria-pressed={performanceId === selected}
                                                    data-typed={typed.includes(performanceId)}
                                                    disabled={disabled}
                                                    onClick={() => onSelect(row)}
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
}

// The pairs are one stop of the Tab key. Within it the arrows lead from pair to pair, and typing leads to the one with that
// number or name.
function usePairKeys(rows: ResultRow[], labelOf: (row: ResultRow) => string) {
    const [focused, setFocused] = useState<string>();
    const search = useRef({ text: '', endsAt: 0 });
    const indexOf = (id?: string) => rows.findIndex(({ performanceId }) => performanceId === id);

    const find = (text: string) =>
        [
            rows.findIndex(({ startNumber }) => startNumber === text),
            rows.findIndex(({ position }) => String(position) === text),
            rows.findIndex((row) => normalizeSearchText(labelOf(row)).startsWith(text)),
        ].find((at) => at >= 0);

    function move(event: KeyboardEvent<HTMLElement>) {
        const { key, timeStamp, ctrlKey, altKey, metaKey } = event;
        const at = indexOf((event.target as HTMLButtonElement).value);
        const text = (timeStamp < search.current.endsAt ? search.current.text : '') + key;
        const steps: Record<string, number> = { ArrowUp: at - 1, ArrowDown: at + 1, Home: 0, End: rows.length - 1 };
        let next = steps[key];
        search.current.endsAt = 0;
        if (key.length === 1 && text !== ' ') {
            search.current = { text, endsAt: timeStamp + 1000 };
            next = find(normalizeSearchText(text)) ?? at;
        }
        if (next === undefined || ctrlKey || altKey || metaKey) return;
        event.preventDefault();
        event.currentTarget.querySelectorAll('button')[next]?.focus();
    }

    return {
        tabStop: rows[Math.max(0, indexOf(focused))]?.performanceId,
        noteFocus: (event: { target: EventTarget }) => setFocused((event.target as HTMLButtonElement).value),
        move,
    };
}
