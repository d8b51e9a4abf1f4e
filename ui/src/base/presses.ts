// The presses of keys and of the mouse. What one asks for may come late, when its user is elsewhere already.

import type { KeyboardEvent } from 'react';

export interface Press {
    key?: string; // or it was one of the mouse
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

const modifiers = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock', 'NumLock', '\0']; // the last one switches the layout

// A held key, one that only changes the next and the second of two quick clicks are no presses of their own.
export function watchPresses() {
    const watch = <Name extends keyof DocumentEventMap>(name: Name, hear: (event: DocumentEventMap[Name]) => void) =>
        document.addEventListener(name, hear, true);
    watch('keydown', ({ key, repeat }) => {
        if (!repeat && !modifiers.includes(key)) last = { key, number: last.number + 1 };
    });
    watch('mousedown', ({ detail }) => {
        if (detail < 2) last = { number: last.number + 1 };
    });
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
