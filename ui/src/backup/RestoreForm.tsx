import { useRef, type FormEvent, type ReactNode } from 'react';
import { findFileProblem, MAX_UPLOAD_BYTES } from '../client/files';
import { useBusy } from '../client/busy';
import { ActionProblem, ActionStatus, type Action } from '../client/useAction';
import { CodeInput } from '../controls/CodeInput';
import { FilePicker } from '../controls/FilePicker';

// For problems that concern the file.
export const backupFileField = 'backup-file';
const codeField = 'backup-code';

interface Props {
    title: string;
    fileLabel: string;
    extension: string; // of the backup
    codeLabel: string;
    readCode: (typed: string) => string; // as it is sent
    isCode: (code: string) => boolean;
    wrongCode: string;
    autoCapitalize?: string; // of the code's input
    submitLabel: string;
    action: Action;
    onChange?: () => void; // another file or code
    onSubmit: (file: File, code: string, codeInput: HTMLInputElement) => void; // which empties the input in its time
    onCancel: () => void;
    children?: ReactNode; // above the fields
    outcome?: ReactNode; // below them
}

// Takes a backup and the code that opens it. Both are looked at before the program is asked.
export function RestoreForm(props: Props) {
    const { extension, readCode, action, onChange, onSubmit, onCancel } = props;
    const file = useRef<HTMLInputElement>(null);
    const code = useRef<HTMLInputElement>(null);
    const busy = useBusy() || action.busy;

    function change() {
        action.setProblem(null);
        onChange?.();
    }

    function submit(event: FormEvent) {
        event.preventDefault();
        if (busy) return;
        const backup = file.current?.files?.[0];
        const fileProblem = findFileProblem(backup, {
            extension,
            maxBytes: MAX_UPLOAD_BYTES,
            wrongType: `Выберите файл ${extension}.`,
            empty: 'Выбранный файл пуст.',
            tooLarge: 'Резервная копия превышает 64 МиБ.',
        });
        if (fileProblem) return action.setProblem({ text: fileProblem, field: backupFileField });
        const given = readCode(code.current!.value);
        if (!props.isCode(given)) return action.setProblem({ text: props.wrongCode, field: codeField });
        onSubmit(backup!, given, code.current!);
    }

    return (
        <form className="card roster-form" noValidate onSubmit={submit}>
            <h3>{props.title}</h3>
            {props.children}
            <label htmlFor={backupFileField}>{props.fileLabel}</label>
            <FilePicker
                {...action.field(backupFileField)}
                ref={file}
                accept={extension}
                disabled={busy}
                onChange={change}
            />
            <label htmlFor={codeField}>{props.codeLabel}</label>
            <CodeInput
                {...action.field(codeField)}
                ref={code}
                autoCapitalize={props.autoCapitalize}
                disabled={busy}
                onChange={change}
            />
            {props.outcome}
            <ActionStatus action={action} />
            <ActionProblem action={action} />
            <div className="draw-actions">
                <button type="submit" disabled={busy}>
                    {props.submitLabel}
                </button>
                <button type="button" className="button-secondary" disabled={busy} onClick={onCancel}>
                    Вернуться
                </button>
            </div>
        </form>
    );
}
