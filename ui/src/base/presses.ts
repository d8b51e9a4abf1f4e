// The presses of keys and of the mouse. What one asks for may come late, when its user is elsewhere already.

import type { KeyboardEvent } from 'react';

export interface Press {
    key?: string; // or it was one of the mouse
    on?: Element; // what that has hit
    after?: Element; // what the mouse had hit just before this key
    number: number; // counts them
}

let last: Press = { number: 0 };
let answered = last; // what the page does at the moment answers this one

export const currentPress = () => answered;
export const isLastPress = (press: Press) => press === last;
export const isNextPress = (press: Press, before: Press) => press.number === before.number + 1;

// Waits for something that a press has asked for. What follows still answers that press.
export async function answerLater<T>(awaited: Promise<T>): Promise<T> {
    const press = answered;
    try {
        return await awaited;
    } finally {
        answered = press;
    }
}

export const controls = 'a, button, input, label, select, summary, textarea';
export const textFields = 'textarea, input:not([type="checkbox"], [type="radio"], [type="file"])';

// What a click on an element is for.
export function findControl(element: Element): Element {
    const control = element.closest(controls);
    return (control instanceof HTMLLabelElement && control.control) || control || element;
}

let first: MouseEvent | undefined; // of the clicks of one hand, unless the wheel was turned since
let repeated: Element | undefined;
export const findRepeated = () => repeated; // what the first click has hit, if the current one is a further one

// Many people click twice where they mean it once, some slowly and with an unsteady hand. The second click is one of its own only if it
// hits something else, and what the first one has hit is still in its place. Another button of the mouse is never the second click.
function repeatsFirst({ button, detail, target, timeStamp, clientX, clientY }: MouseEvent): boolean {
    if (button !== 0 || !first || !last.on) return false;
    const isNear =
        timeStamp - first.timeStamp < 1000 && Math.hypot(clientX - first.clientX, clientY - first.clientY) <= 15;
    if (detail < 2 && !isNear) return false;
    const there = document.elementFromPoint(first.clientX, first.clientY);
    return findControl(target as Element) === last.on || (there !== null && findControl(there) !== last.on);
}

const modifiers = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock', 'NumLock', '\0']; // the last one switches the layout

// A held key, one that only changes the next and a further click of the same hand are no presses of their own.
export function watchPresses() {
    const watch = <Name extends keyof DocumentEventMap>(name: Name, hear: (event: DocumentEventMap[Name]) => void) =>
        document.addEventListener(name, hear, true);
    watch('keydown', ({ key, repeat }) => {
        if (!repeat && !modifiers.includes(key)) last = { key, after: last.on, number: last.number + 1 };
    });
    watch('mousedown', (event) => {
        repeated = repeatsFirst(event) ? last.on : undefined;
        if (repeated) return;
        last = { on: findControl(event.target as Element), number: last.number + 1 };
        first = event;
    });
    watch('wheel', () => (first = undefined));
    // An earlier press may have been answered between the parts of this one.
    for (const name of ['keydown', 'mousedown', 'click', 'change'] as const) watch(name, () => (answered = last));
}

// For the `onKeyDownCapture` of a place where a press leads on to the next thing to press: whoever holds the key there has pressed it
// once. Keys that only move or erase go on.
export function ignoreHeldPress(event: KeyboardEvent) {
    if (!event.repeat || !['Enter', ' '].includes(event.key)) return;
    event.preventDefault();
    event.stopPropagation();
}
