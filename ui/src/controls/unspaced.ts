import type { ClipboardEvent, KeyboardEvent } from 'react';

type Field = HTMLInputElement | HTMLTextAreaElement;

// For a field of a given length: what is pasted is cleaned first, since the engine would count its blanks and cut off its end.
export const cleanPaste = (clean: (text: string) => string) => (event: ClipboardEvent<Field>) => {
    const text = event.clipboardData.getData('text');
    if (clean(text) === text) return;
    event.preventDefault();
    insertText(event.currentTarget, clean(text));
};

// As if it had been typed, in place of what is selected.
export function insertText(input: Field, text: string) {
    const { value, maxLength, selectionStart, selectionEnd } = input;
    const [start, end] = [selectionStart ?? value.length, selectionEnd ?? value.length];
    const room = maxLength < 0 ? Infinity : maxLength - value.length + end - start;
    input.setRangeText(text.slice(0, room), start, end, 'end');
    input.dispatchEvent(new Event('input', { bubbles: true }));
}

// The properties of a field for a code, which has no blanks however it was copied or read out.
export const unspaced = {
    onPaste: cleanPaste((text) => text.replace(/\s/g, '')),
    onKeyDown: (event: KeyboardEvent) => event.key === ' ' && event.preventDefault(),
};
