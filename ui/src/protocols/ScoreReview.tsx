import { memo, useEffect, useRef, useState, type FormEvent } from 'react';
import { formatDecimal } from '../base/decimals';
import { Alert } from '../base/Alert';
import { leadTo, useLaterFocus } from '../base/focus';
import { ignoreHeldPress } from '../base/presses';
import { useBusy } from '../client/busy';
import type { ScoreCell, ScoreSyncState } from '../client/records';
import { ActionOutcome } from '../client/useAction';
import type { Loaded } from '../client/useLoad';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import { Choice } from '../controls/Choice';
import './review.css';

interface Props {
    journal: Loaded<ScoreSyncState>;
    performanceId?: string; // whose marks the operator came to compare
}

type Mark = string | null; // null: deleted

const formatMark = (mark: Mark) => (mark === null ? 'Оценка удалена' : formatDecimal(mark));

// The marks on which the computers, or the journal and the saved results, disagree. A person decides each by the judge's
// sheet.
export function ScoreReview({ journal, performanceId }: Props) {
    const busy = useBusy();
    const invoke = useWorkspaceInvoker();
    const action = useWorkspaceAction();
    const section = useRef<HTMLElement>(null);
    const focusLater = useLaterFocus();
    const undecided = useRef(new Set(performanceId ? [performanceId] : []));
    const { value, failure } = journal;
    const isLoaded = value !== undefined;

    // Only then: the pair may go, and come back while the operator decides on another one.
    useEffect(() => {
        if (performanceId && isLoaded) leadTo(document.getElementById(`review ${performanceId}`));
    }, [performanceId, isLoaded]);

    async function resolve(cell: ScoreCell, mark: Mark, row: Element) {
        const next = findNextDecision(row);
        const { programId, performanceId, assignmentId, elementId, revision } = cell;
        const command = { programId, performanceId, assignmentId, elementId, revision, mark };
        const texts = {
            status: 'Сохраняем решение…',
            failure: 'Не удалось сохранить решение. Обновите журнал и повторите.',
        };
        const resolved = await action.run(texts, async () =>
            journal.replace(await invoke('resolve_desktop_score_sync', { command })),
        );
        if (!resolved) return journal.reload();
        action.setNotice('Решение сохранено в журнале.');
        focusLater(() => (next?.isConnected ? next : section.current?.querySelector('button')));
    }

    function refresh() {
        action.setProblem(null);
        journal.reload();
    }

    return (
        <section className="card roster-program" aria-labelledby="score-review" ref={section}>
            <div className="roster-title">
                <h3 id="score-review">Сверка оценок</h3>
                <button type="button" className="button-secondary" disabled={busy} onClick={refresh}>
                    Обновить журнал
                </button>
            </div>
            {failure && <Alert>{failure.text}</Alert>}
            {!value && !failure && <p role="status">Читаем журнал…</p>}
            {value && (
                <>
                    <p>Операций в журнале — {value.operationCount}.</p>
                    {value.cells.length === 0 ? (
                        <p>Оценок для сверки нет.</p>
                    ) : (
                        <>
                            <p className="muted">
                                Сверьте значения с судейскими листами. При расхождении выберите верное значение. Если
                                оно отличается от сохранённого здесь, перенесите его через «Ввод результатов».
                            </p>
                            <fieldset className="score-sync-pairs" disabled={busy} onKeyDownCapture={ignoreHeldPress}>
                                {groupByPair(value.cells, undecided.current).map((cells) => (
                                    <PairTable key={cells[0]!.performanceId} cells={cells} onResolve={resolve} />
                                ))}
                            </fieldset>
                        </>
                    )}
                </>
            )}
            <ActionOutcome action={action} />
        </section>
    );
}

const canBeKept = ({ localMark, versions }: ScoreCell) =>
    localMark !== undefined && versions.some((mark) => mark !== localMark);
// Something to decide here. All other marks only ask for a look at the sheet.
const canBeDecided = (cell: ScoreCell) => cell.conflicted || canBeKept(cell);

// The marks of a pair stand together in the journal. Every mark that was entered on another computer alone is listed, and
// that may be thousands: each pair has a table of its own, because only those near the window are laid out. Those with
// something to decide come first, in the order in which they were `seen`, so that none moves away under a press. The pair
// for which the operator came is the very first.
function groupByPair(cells: ScoreCell[], seen: Set<string>): ScoreCell[][] {
    const pairs = new Map<string, ScoreCell[]>();
    for (const cell of cells) {
        const known = pairs.get(cell.performanceId);
        if (known) known.push(cell);
        else pairs.set(cell.performanceId, [cell]);
        if (canBeDecided(cell)) seen.add(cell.performanceId);
    }
    return [...new Set([...seen, ...pairs.keys()])].flatMap((id) => (pairs.has(id) ? [pairs.get(id)!] : []));
}

// The list is worked through by keyboard: after a decision the next one has the focus.
function findNextDecision(row: Element) {
    const findOthers = (kind: string) =>
        [...row.closest('fieldset')!.querySelectorAll(kind)].filter((control) => !row.contains(control));
    const conflicts = findOthers('select');
    const controls = conflicts.length > 0 ? conflicts : findOthers('button');
    const isBelow = (other: Element) => row.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING;
    return controls.find(isBelow) ?? controls[0];
}

type Resolve = (cell: ScoreCell, mark: Mark, row: Element) => void;

const PairTable = ({ cells, onResolve }: { cells: ScoreCell[]; onResolve: Resolve }) => (
    <div className="score-sync-pair" id={`review ${cells[0]!.performanceId}`} tabIndex={-1}>
        <table className="score-sync-table" aria-label={cells[0]!.pairLabel}>
            <colgroup>
                <col />
                <col />
                <col />
                <col />
            </colgroup>
            <thead>
                <tr>
                    <th scope="col">Программа и пара</th>
                    <th scope="col">Судья и упражнение</th>
                    <th scope="col">Оценки</th>
                    <th scope="col">Действие</th>
                </tr>
            </thead>
            <tbody>
                {cells.map((cell) => (
                    <ReviewRow key={`${cell.assignmentId} ${cell.elementId}`} cell={cell} onResolve={onResolve} />
                ))}
            </tbody>
        </table>
    </div>
);

// Rendered again only when its revision is another one, which names all that it shows.
const ReviewRow = memo(
    function ReviewRow({ cell, onResolve }: { cell: ScoreCell; onResolve: Resolve }) {
        const { localMark, versions, revision } = cell;
        const row = useRef<HTMLTableRowElement>(null);
        // A choice was made among the values of one revision; another one may have others.
        const [chosen, setChosen] = useState({ revision, value: '' });
        const value = chosen.revision === revision ? chosen.value : '';
        const marks = new Map(versions.map((mark) => [String(mark), mark]));

        function submit(event: FormEvent) {
            event.preventDefault();
            if (marks.has(value)) onResolve(cell, marks.get(value)!, row.current!);
        }

        return (
            <tr ref={row}>
                <th scope="row">
                    {cell.programLabel}
                    <br />
                    {cell.pairLabel}
                </th>
                <td>
                    {cell.judgeLabel}
                    <br />
                    {cell.elementLabel}
                </td>
                <td>
                    {[...marks.values()].map(formatMark).join(' · ')}
                    {localMark !== undefined && <p className="muted">Сохранено здесь — {formatMark(localMark)}</p>}
                </td>
                <td>
                    {cell.conflicted ? (
                        <form className="score-sync-resolution" onSubmit={submit}>
                            <span className="error">Конфликт оценок</span>
                            <Choice
                                label="Значение по листу"
                                empty="Выберите значение"
                                options={Object.fromEntries([...marks].map(([key, mark]) => [key, formatMark(mark)]))}
                                value={value}
                                onChange={(event) => setChosen({ revision, value: event.target.value })}
                            />
                            <button disabled={!value}>Подтвердить значение</button>
                        </form>
                    ) : (
                        'Сверить с листом'
                    )}
                    {canBeKept(cell) && (
                        <button
                            type="button"
                            className="button-secondary"
                            onClick={() => onResolve(cell, localMark!, row.current!)}
                        >
                            Оставить сохранённое значение
                        </button>
                    )}
                </td>
            </tr>
        );
    },
    (before, now) => before.cell.revision === now.cell.revision,
);
