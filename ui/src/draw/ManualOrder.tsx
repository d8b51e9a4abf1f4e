import { useEffect, useLayoutEffect, useRef, useState, type KeyboardEvent, type MouseEvent } from 'react';
import { flushSync } from 'react-dom';
import { takeFocus } from '../base/focus';
import { useBusy } from '../client/busy';
import type { DrawRow, RosterEntry } from '../client/records';
import { findLabel } from '../competition/search';
import { useListKeys } from '../controls/listKeys';
import { pairLabel, usePairs } from '../lists/usePairs';

interface Props {
    order: string[]; // performance ids
    onChange: (order: string[]) => void;
    rows: DrawRow[];
    entries: RosterEntry[];
}

// A start order that the secretary sets by moving one start at a time, to the next place or to any.
export function ManualOrder({ order, onChange, rows, entries }: Props) {
    const entriesOf = usePairs(entries, rows);
    const labels = order.map((performanceId) => pairLabel(entriesOf(performanceId)));
    const { tabStop, ...keys } = useListKeys(order, (typed) => findLabel(labels, typed));

    function move(control: Element, from: number, to: number) {
        const moved = order.filter((_, i) => i !== from);
        moved.splice(to, 0, order[from]!);
        // What was pressed or typed in stays where it is in the window, and is ready to move the same start further.
        const before = control.getBoundingClientRect().top;
        flushSync(() => onChange(moved));
        if (!control.isConnected) return; // it belonged to the preview of the old order
        window.scrollBy(0, control.getBoundingClientRect().top - before);
        // At either end of the order the other one of the two buttons remains.
        if (control.matches(':disabled')) control.parentElement!.querySelector<HTMLElement>('button:enabled')?.focus();
    }

    return (
        <fieldset className="draw-reorder" disabled={useBusy()}>
            <legend>Ручной порядок</legend>
            <p className="muted">
                Введите новое место пары вместо прежнего и нажмите Enter или перейдите дальше. К паре ведут стрелки или
                фамилия.
            </p>
            <ol onFocus={keys.onFocus} onKeyDown={(event) => /^\d$/.test(event.key) || keys.onKeyDown(event)}>
                {order.map((performanceId, i) => {
                    const tabIndex = performanceId === tabStop ? 0 : -1;
                    return (
                        <li key={performanceId}>
                            <PlaceInput
                                aria-label={`Место · ${labels[i]}`}
                                tabIndex={tabIndex}
                                place={i + 1}
                                last={order.length}
                                onMove={(place) => move(document.activeElement!, i, place - 1)}
                            />
                            <span>{labels[i]}</span>
                            <span className="draw-actions">
                                <button
                                    type="button"
                                    className="button-secondary"
                                    aria-label={`Старт ${i + 1} выше`}
                                    tabIndex={tabIndex}
                                    disabled={i === 0}
                                    onClick={(event) => move(event.currentTarget, i, i - 1)}
                                >
                                    Выше
                                </button>
                                <button
                                    type="button"
                                    className="button-secondary"
                                    aria-label={`Старт ${i + 1} ниже`}
                                    tabIndex={tabIndex}
                                    disabled={i === order.length - 1}
                                    onClick={(event) => move(event.currentTarget, i, i + 1)}
                                >
                                    Ниже
                                </button>
                            </span>
                        </li>
                    );
                })}
            </ol>
        </fieldset>
    );
}

interface PlaceProps {
    'aria-label': string;
    tabIndex: number;
    place: number;
    last: number;
    onMove: (place: number) => void;
}

// The start moves with Enter, or when the user has gone on. Then it waits until the key or the mouse is released: the list
// would otherwise move under what is being pressed. What is pressed learns of the new order before it acts.
function PlaceInput({ place, last, onMove, ...input }: PlaceProps) {
    const [typed, setTyped] = useState<string | null>(null);
    const field = useRef<HTMLInputElement>(null);

    function take() {
        setTyped(null);
        if (typed) onMove(Math.min(Math.max(Number(typed), 1), last));
    }

    useEffect(() => {
        if (typed === null) return;
        const takeIfLeft = () => document.activeElement !== field.current && take();
        document.addEventListener('keyup', takeIfLeft, true);
        document.addEventListener('click', takeIfLeft, true);
        return () => {
            document.removeEventListener('keyup', takeIfLeft, true);
            document.removeEventListener('click', takeIfLeft, true);
        };
    });

    // Another start's move changes the place in the field that the user has gone on to: typing still replaces it.
    useLayoutEffect(() => {
        if (typed === null && document.activeElement === field.current) field.current?.select();
    }, [place]);

    function takeByEnter(event: KeyboardEvent<HTMLInputElement>) {
        if (event.key !== 'Enter') return;
        event.preventDefault(); // it would submit the form
        take();
        takeFocus(event.currentTarget);
    }

    // The engine would put the cursor into a selected value, and only after the click.
    const keepSelected = (event: MouseEvent) => {
        if (event.button === 0 && event.currentTarget === document.activeElement) event.preventDefault();
    };

    return (
        <input
            {...input}
            ref={field}
            inputMode="numeric"
            autoComplete="off"
            maxLength={4}
            value={typed ?? place}
            onChange={(event) => setTyped(event.target.value.replace(/\D/g, ''))}
            onMouseDown={keepSelected}
            onClick={(event) => event.currentTarget.select()}
            onKeyDown={takeByEnter}
        />
    );
}
