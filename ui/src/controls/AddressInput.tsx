import type { ComponentProps } from 'react';

// An input for the IPv4 address of a computer of the office. A port that is pasted with it is left out.
export const AddressInput = ({ onChange, ...input }: ComponentProps<'input'>) => (
    <input
        inputMode="decimal"
        maxLength={15}
        autoComplete="off"
        spellCheck={false}
        {...input}
        onChange={(event) => {
            const { target, nativeEvent } = event;
            if ((nativeEvent as InputEvent).inputType === 'insertFromPaste')
                target.value = target.value.replace(/:.*/, '');
            onChange?.(event);
        }}
    />
);
