import type { ClipboardEvent, KeyboardEvent } from 'react';

// For an input of a given length: what is pasted is cleaned first, since the engine would count blanks around it and cut off
// its end.
export const cleanPaste = (clean: (text: string) => string) => (event: ClipboardEvent<HTMLInputElement>) => {
    const text = event.clipboardData.getData('text');
    if (clean(text) === text) return;
    event.preventDefault();
    const input = event.currentTarget;
    const { value, maxLength, selectionStart, selectionEnd } = input;
    const [start, end] = [selectionStart ?? value.length, selectionEnd ?? value.length];
    const room = maxLength < 0 ? Infinity : maxLength - value.length + end - start;
    input.setRangeText(clean(text).slice(0, room), start, end, 'end');
    input.dispatchEvent(new Event('input', { bubbles: true }));
};

// The properties of an input for a code, which has no blanks however it was copied or read out.
export const unspaced = {
    onPaste: cleanPaste((text) => text.replace(/\s/g, '')),
    onKeyDown: (event: KeyboardEvent) => event.key === ' ' && event.preventDefault(),
};
