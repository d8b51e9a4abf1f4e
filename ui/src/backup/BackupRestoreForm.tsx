import { useRef, type FormEvent } from 'react';
import { isTransferCode, wrongTransferCode } from '../base/codes';
import { findFileProblem, MAX_UPLOAD_BYTES, readFileBytes, type FileRule } from '../base/files';
import { readErrorCode, readErrorMessage } from '../client/errors';
import { invokeCommand } from '../client/invoke';
import { ActionProblem, useAction, type Problem } from '../client/useAction';
import { CodeInput } from '../controls/CodeInput';
import { FilePicker } from '../controls/FilePicker';
import type { OpenCompetition } from '../frame/useCompetitions';
import './backup.css';

interface Props {
    locked: boolean;
    onRestore: OpenCompetition;
    onCancel: () => void;
}

const backupFile: FileRule = {
    extension: '.trevalon-backup',
    maxBytes: MAX_UPLOAD_BYTES,
    wrongType: 'Выберите файл .trevalon-backup.',
    empty: 'Выбранный файл пуст.',
    tooLarge: 'Резервная копия превышает 64 МиБ.',
};

const failures: Record<string, Problem> = {
    read_file: { text: 'Не удалось прочитать файл копии.', field: 'backup-file' },
    roster_conflict: {
        text: 'Для этого соревнования уже сохранён состав. Откройте его, чтобы продолжить работу или сравнить с новой выгрузкой.',
    },
};

const explain = (rejection: unknown) =>
    failures[readErrorCode(rejection) ?? ''] ?? readErrorMessage(rejection, 'Не удалось восстановить резервную копию.');

// Brings a competition back from a backup, as a further copy on this computer, and opens it.
export function BackupRestoreForm({ locked, onRestore, onCancel }: Props) {
    const action = useAction();
    const file = useRef<HTMLInputElement>(null);
    const code = useRef<HTMLInputElement>(null);
    const disabled = locked || action.busy;
    const forgetProblem = () => action.setProblem(null);

    function submit(event: FormEvent) {
        event.preventDefault();
        if (disabled) return;
        const backup = file.current?.files?.[0];
        const transferCode = code.current!.value.trim();
        const fileProblem = findFileProblem(backup, backupFile);
        if (fileProblem) return action.setProblem({ text: fileProblem, field: 'backup-file' });
        if (!isTransferCode(transferCode)) {
            return action.setProblem({ text: wrongTransferCode, field: 'backup-code' });
        }
        code.current!.value = '';
        const restore = async () =>
            invokeCommand('restore_workspace_slot', await readFileBytes(backup!), {
                headers: { 'x-trevalon-transfer-code': transferCode },
            });
        void action.run({ failure: explain }, () => onRestore(restore));
    }

    return (
        <form className="card roster-form" noValidate onSubmit={submit}>
            <h3>Восстановить резервную копию</h3>
            <label htmlFor="backup-file">Файл копии (.trevalon-backup)</label>
            <FilePicker
                {...action.field('backup-file')}
                ref={file}
                accept=".trevalon-backup"
                disabled={disabled}
                onChange={forgetProblem}
            />
            <label htmlFor="backup-code">Исходный код переноса</label>
            <CodeInput {...action.field('backup-code')} ref={code} disabled={disabled} onChange={forgetProblem} />
            <ActionProblem action={action} />
            <div className="draw-actions backup-actions">
                <button type="submit" disabled={disabled}>
                    {action.busy ? 'Восстанавливаем…' : 'Восстановить копию'}
                </button>
                <button type="button" className="button-secondary" disabled={disabled} onClick={onCancel}>
                    Вернуться
                </button>
            </div>
        </form>
    );
}
