import { useId, useState } from 'react';
import { findFileProblem, MAX_UPLOAD_BYTES } from '../client/files';
import { useBusy } from '../client/busy';
import { ActionProblem, useAction } from '../client/useAction';
import { FilePicker } from '../controls/FilePicker';

interface Props {
    label: string;
    extension: string;
    confirmation?: string; // to be ticked for each file anew
    button: string;
    onSubmit: (file: File) => void;
}

// A file that was carried here from another computer, and what is done with it.
export function FileStep({ label, extension, confirmation, button, onSubmit }: Props) {
    const busy = useBusy();
    const [file, setFile] = useState<File>();
    const check = useAction();
    const [confirmed, setConfirmed] = useState(false);
    const id = useId();

    function submit() {
        const problem = findFileProblem(file, {
            extension,
            maxBytes: MAX_UPLOAD_BYTES,
            wrongType: `Выберите файл ${extension}.`,
            empty: 'Выбранный файл пуст.',
            tooLarge: 'Размер файла превышает 64 МиБ.',
        });
        if (problem) check.setProblem({ text: problem, field: id });
        else onSubmit(file!);
    }

    return (
        <form
            className="draw-controls"
            noValidate
            onSubmit={(event) => {
                event.preventDefault();
                submit();
            }}
        >
            <div>
                <label htmlFor={id}>
                    {label} ({extension})
                </label>
                <FilePicker
                    {...check.field(id)}
                    accept={extension}
                    required
                    disabled={busy}
                    onChange={(event) => {
                        setFile(event.target.files?.[0]);
                        check.setProblem(null);
                        setConfirmed(false);
                    }}
                />
                <ActionProblem action={check} />
            </div>
            {confirmation && (
                <label className="draw-confirmation">
                    <input
                        type="checkbox"
                        checked={confirmed}
                        onChange={(event) => setConfirmed(event.target.checked)}
                    />
                    {confirmation}
                </label>
            )}
            <button disabled={busy || (confirmation !== undefined && !confirmed)}>{button}</button>
        </form>
    );
}
