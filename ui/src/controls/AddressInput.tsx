import type { ComponentProps, KeyboardEvent } from 'react';
import { cleanPaste, insertText, unspaced } from './unspaced';

const pasteAddress = cleanPaste((text) => text.replace(/\s|:.*/g, '').replaceAll(',', '.'));

// With the Russian layout, the point of the number pad is a comma.
function typePoint(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key !== ',') return unspaced.onKeyDown(event);
    event.preventDefault();
    insertText(event.currentTarget, '.');
}

// An input for the IPv4 address of a computer of the office. A port that is pasted with it is left out.
export const AddressInput = (input: ComponentProps<'input'>) => (
    <input
        inputMode="decimal"
        maxLength={15}
        autoComplete="off"
        spellCheck={false}
        onKeyDown={typePoint}
        onPaste={pasteAddress}
        {...input}
    />
);
