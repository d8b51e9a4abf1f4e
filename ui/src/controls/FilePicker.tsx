import { useState, type ComponentProps } from 'react';

// A file input in the program's own look. It takes every property of an `input`.
export function FilePicker({ onChange, ...input }: ComponentProps<'input'>) {
    const [name, setName] = useState<string>();
    return (
        <span className="desktop-file-picker" data-disabled={input.disabled} data-invalid={input['aria-invalid']}>
            <input
                {...input}
                className="desktop-file-input"
                type="file"
                onChange={(event) => {
                    onChange?.(event);
                    setName(event.target.files?.[0]?.name); // nothing when it was taken out
                }}
            />
            <span className="desktop-file-action" aria-hidden="true">
                Выбрать файл
            </span>
            <span className="desktop-file-name" aria-hidden="true">
                {name ?? 'Файл не выбран'}
            </span>
        </span>
    );
}
