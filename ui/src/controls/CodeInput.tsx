import type { ComponentProps } from 'react';

// An input for a transfer code, which nobody should read over the secretary's shoulder and no browser should keep.
export function CodeInput(input: ComponentProps<'input'>) {
    return <input autoComplete="off" spellCheck={false} autoCapitalize="none" required {...input} type="password" />;
}
