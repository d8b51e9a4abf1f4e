import { useLayoutEffect, useRef, type FocusEvent, type KeyboardEvent, type RefObject } from 'react';
import { takeFocus, useLaterFocus } from '../base/focus';
import { currentPress, ignoreHeldPress, isLastPress, isNextPress, type Press } from '../base/presses';
import type { ResultRow, ResultsView } from '../client/records';
import { findGap, isBegun, listFields } from './protocolFields';

// How the operator comes from pair to pair, and where he begins in the protocol of each.
//
// Whoever chooses a pair looks at the page: a protocol that is typed in part goes on at its first gap, a confirmed one is opened to be
// corrected, and one that could not be saved at what is in its way. Whoever has confirmed a protocol, be it with the mouse, and opens the
// next one by the keys, may type that from its start without a look. Where it holds anything, he comes to the box at its end: that takes no
// digit, and the first one stops him (`useLostDigits`). But whoever has just corrected a confirmed protocol goes on to correct the next one.
export function useWayThroughPairs(
    section: RefObject<HTMLElement | null>,
    state: ResultsView | undefined,
    isStopped: boolean,
) {
    // The pair to which the page has led after a protocol was confirmed, or corrected, until its operator is stopped or goes elsewhere.
    const ledTo = useRef<{ id: string; corrects: boolean }>(undefined);
    if (isStopped) ledTo.current = undefined;
    const ledInto = useRef<Press>(undefined); // the last Enter of those that have led on into the chosen protocol
    const focusLater = useLaterFocus();

    const leadTo = (row: ResultRow | undefined) =>
        focusLater(() => section.current?.querySelector(`button[value="${row?.performanceId}"]`));
    function leadOnFrom(row: ResultRow, corrects = false) {
        if (!isLastPress(currentPress())) return; // its operator has gone on by himself
        const next = state!.rows[state!.rows.indexOf(row) + 1];
        ledTo.current = next && { id: next.performanceId, corrects };
        leadTo(next ?? row);
    }
    // The button of a pair has its id as the value.
    function checkFocus({ target }: FocusEvent) {
        if (target.getAttribute('value') !== ledTo.current?.id) ledTo.current = undefined;
    }

    function findFields() {
        const form = section.current?.querySelector<HTMLFormElement>('section.results-form:not([hidden]) > form');
        return form ? listFields(form, state!.profile) : [];
    }

    function open({ performanceId, current }: ResultRow, isRefused: boolean) {
        const [led, press] = [ledTo.current, currentPress()];
        const typesOn = led?.id === performanceId && press.key && !(led.corrects && current?.paperConfirmed);
        ledTo.current = undefined;
        ledInto.current = typesOn ? press : undefined;
        focusLater(() => {
            const fields = findFields();
            const form = fields[0]?.form;
            if (!form) return null;
            if (typesOn && isBegun(fields)) return fields.at(-1);
            const gap = findGap(fields);
            const wayOn =
                isRefused && form.querySelector('[aria-invalid], [name="compare"], [name="continue"], [name="review"]');
            if (wayOn) return wayOn;
            if (gap && !(current?.paperConfirmed && gap.name === 'transferred')) return gap;
            return isRefused && !gap ? form.querySelector('[name="paper"]') : fields[0];
        });
    }

    // A colleague's record may arrive there before his first key.
    useLayoutEffect(() => {
        if (!ledInto.current || !isLastPress(ledInto.current)) return;
        const fields = findFields();
        if (isBegun(fields)) takeFocus(fields.at(-1)!);
    }, [state]);
    // And an Enter too many decides nothing there.
    function checkKey(event: KeyboardEvent) {
        ignoreHeldPress(event);
        const press = currentPress();
        if (event.key !== 'Enter' || !ledInto.current || !isNextPress(press, ledInto.current)) return;
        ledInto.current = press;
        if (!isBegun(findFields())) return;
        event.preventDefault();
        event.stopPropagation();
    }

    return { leadTo, leadOnFrom, checkFocus, open, checkKey };
}
