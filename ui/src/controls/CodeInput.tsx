import type { ComponentProps } from 'react';
import { unspaced } from './unspaced';

// An input for a transfer code, which nobody should read over the secretary's shoulder and no browser should keep.
export const CodeInput = (input: ComponentProps<'input'>) => (
    <input
        autoComplete="off"
        spellCheck={false}
        autoCapitalize="none"
        required
        {...unspaced}
        {...input}
        type="password"
    />
);
