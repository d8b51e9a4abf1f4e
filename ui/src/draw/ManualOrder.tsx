import { flushSync } from 'react-dom';
import { useBusy } from '../client/busy';
import type { DrawRow, RosterEntry } from '../client/records';
import { pairLabel, usePairs } from './usePairs';

interface Props {
    order: string[]; // performance ids
    onChange: (order: string[]) => void;
    rows: DrawRow[];
    entries: RosterEntry[];
}

// A start order that the secretary sets by moving one start at a time.
export function ManualOrder({ order, onChange, rows, entries }: Props) {
    const entriesOf = usePairs(entries, rows);

    function swap(button: HTMLElement, place: number, other: number) {
        const moved = [...order];
        [moved[place], moved[other]] = [order[other]!, order[place]!];
        // The button stays under the pointer, so that pressing it again moves the same start further.
        const before = button.getBoundingClientRect().top;
        flushSync(() => onChange(moved));
        window.scrollBy(0, button.getBoundingClientRect().top - before);
        // At either end of the order the other one of the two buttons remains.
        if (button.matches(':disabled')) button.parentElement!.querySelector<HTMLElement>('button:enabled')?.focus();
    }

    return (
        <fieldset className="draw-reorder" disabled={useBusy()}>
            <legend>Ручной порядок</legend>
            <ol>
                {order.map((performanceId, i) => (
                    <li key={performanceId}>
                        <div>
                            <span>{pairLabel(entriesOf(performanceId))}</span>
                            <span className="draw-actions">
                                <button
                                    type="button"
                                    className="button-secondary"
                                    aria-label={`Старт ${i + 1} выше`}
                                    disabled={i === 0}
                                    onClick={(event) => swap(event.currentTarget, i, i - 1)}
                                >
                                    Выше
                                </button>
                                <button
                                    type="button"
                                    className="button-secondary"
                                    aria-label={`Старт ${i + 1} ниже`}
                                    disabled={i === order.length - 1}
                                    onClick={(event) => swap(event.currentTarget, i, i + 1)}
                                >
                                    Ниже
                                </button>
                            </span>
                        </div>
                    </li>
                ))}
            </ol>
        </fieldset>
    );
}
