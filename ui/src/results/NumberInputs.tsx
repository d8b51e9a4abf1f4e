import type { ComponentProps } from 'react';

// For a mark or a time. It takes the longest text that `parseDecimal` reads.
export const DecimalInput = (input: ComponentProps<'input'>) => (
    <input {...input} inputMode="decimal" autoComplete="off" maxLength={13} />
);

// For a number of faults. It takes the longest text that `parseCount` reads.
export const CountInput = (input: ComponentProps<'input'>) => (
    <input {...input} inputMode="numeric" autoComplete="off" maxLength={10} />
);
