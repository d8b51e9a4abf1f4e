import type { ComponentProps } from 'react';
import { cleanPaste, unspaced } from './unspaced';

const pasteAddress = cleanPaste((text) => text.replace(/\s|:.*/g, ''));

// An input for the IPv4 address of a computer of the office. A port that is pasted with it is left out.
export const AddressInput = (input: ComponentProps<'input'>) => (
    <input
        inputMode="decimal"
        maxLength={15}
        autoComplete="off"
        spellCheck={false}
        {...unspaced}
        onPaste={pasteAddress}
        {...input}
    />
);
