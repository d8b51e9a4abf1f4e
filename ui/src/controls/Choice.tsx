import type { ComponentProps } from 'react';

interface Props extends ComponentProps<'select'> {
    label: string;
    empty: string; // the text of the choice that is none
    options: Record<string, string>; // by value
}

export const Choice = ({ label, empty, options, ...select }: Props) => (
    <label>
        {label}
        <select {...select}>
            <option value="">{empty}</option>
            {Object.entries(options).map(([value, text]) => (
                <option key={value} value={value}>
                    {text}
                </option>
            ))}
        </select>
    </label>
);
