import type { ComponentProps } from 'react';

// An input for the IPv4 address of a computer of the office.
export const AddressInput = (input: ComponentProps<'input'>) => (
    <input inputMode="decimal" maxLength={15} autoComplete="off" spellCheck={false} {...input} />
);
