import type { ComponentProps } from 'react';
import { asTyped } from '../base/decimals';

interface Props<Value> extends ComponentProps<'input'> {
    stored: Value | null | undefined; // what the field begins with
}

// For a mark or a time. It takes the longest text that `parseDecimal` reads.
export const DecimalInput = ({ stored, ...input }: Props<string>) => (
    <input {...input} inputMode="decimal" autoComplete="off" maxLength={13} defaultValue={asTyped(stored)} />
);

// For a number of faults. It takes the longest text that `parseCount` reads.
export const CountInput = ({ stored, ...input }: Props<number>) => (
    <input {...input} inputMode="numeric" autoComplete="off" maxLength={10} defaultValue={stored ?? ''} />
);
