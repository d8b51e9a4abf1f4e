import { useRef, useState, type FormEvent } from 'react';
import { isOperatorCode, normalizeOperatorCode } from '../base/codes';
import { findFileProblem, MAX_UPLOAD_BYTES, readFileBytes, type FileRule } from '../base/files';
import { readErrorCode } from '../client/errors';
import { invokeCommand } from '../client/invoke';
import type { ManagedOperatorCodeStatus, ManagedRestorePreview } from '../client/records';
import { ActionProblem, ActionStatus, useAction, type Problem } from '../client/useAction';
import { CodeInput } from '../controls/CodeInput';
import { FilePicker } from '../controls/FilePicker';
import { explainManaged } from './failures';

interface Props {
    slotId: string;
    locked: boolean;
    runOperation: (operation: () => Promise<void>) => Promise<void>;
    onRestored: (receipt: ManagedOperatorCodeStatus) => void;
    onCancel: () => void;
}

const backupFile: FileRule = {
    extension: '.trevalon-managed-backup',
    maxBytes: MAX_UPLOAD_BYTES,
    wrongType: 'Выберите файл .trevalon-managed-backup.',
    empty: 'Выбранный файл пуст.',
    tooLarge: 'Резервная копия превышает 64 МиБ.',
};

const previewTexts: Record<ManagedRestorePreview['currentCopy'], string> = {
    same: 'Данные в резервной и текущей копиях совпадают.',
    different: 'Данные в текущей копии отличаются. В резервном файле могут отсутствовать более новые записи.',
    unavailable: 'Текущая копия недоступна для сравнения. Проверьте данные в восстановленной копии перед работой.',
};

const failures: Record<string, Problem> = {
    read_file: { text: 'Не удалось прочитать файл копии.', field: 'managed-backup-file' },
    backup_invalid: {
        text: 'Не удалось проверить архив. Выберите управляемую копию, сохранённую для этого соревнования на этом компьютере.',
        field: 'managed-backup-file',
    },
    workspace_changed: { text: 'Состояние рабочей копии изменилось. Проверьте резервный файл ещё раз.' },
};

const explainOther = explainManaged('Не удалось восстановить управляемую копию. Повторите проверку файла.');

// Brings a copy prepared by the account back from its backup. The file is compared with the present copy first, and the
// operator confirms what was found.
export function ManagedRestoreForm({ slotId, locked, runOperation, onRestored, onCancel }: Props) {
    const action = useAction();
    const file = useRef<HTMLInputElement>(null);
    const code = useRef<HTMLInputElement>(null);
    const [preview, setPreview] = useState<ManagedRestorePreview | null>(null);
    const disabled = locked || action.busy;

    function forgetPreview() {
        setPreview(null);
        action.setProblem(null);
    }

    function explain(rejection: unknown) {
        setPreview(null);
        if (code.current) code.current.value = '';
        return failures[readErrorCode(rejection) ?? ''] ?? explainOther(rejection);
    }

    function submit(event: FormEvent) {
        event.preventDefault();
        if (disabled) return;
        const backup = file.current?.files?.[0];
        const operatorCode = normalizeOperatorCode(code.current!.value);
        const fileProblem = findFileProblem(backup, backupFile);
        if (fileProblem) return action.setProblem({ text: fileProblem, field: 'managed-backup-file' });
        if (!isOperatorCode(operatorCode)) {
            const text = 'Введите личный код оператора целиком, с дефисами или без них.';
            return action.setProblem({ text, field: 'managed-backup-code' });
        }
        const headers = { 'x-trevalon-slot-id': slotId, 'x-trevalon-operator-code': operatorCode };
        const check = async () =>
            setPreview(
                await invokeCommand('preview_managed_workspace_restore', await readFileBytes(backup!), { headers }),
            );
        const restore = async ({ confirmation }: ManagedRestorePreview) =>
            onRestored(
                await invokeCommand('restore_managed_workspace_backup', await readFileBytes(backup!), {
                    headers: { ...headers, 'x-trevalon-restore-confirmation': confirmation },
                }),
            );
        const status = preview ? 'Восстанавливаем копию…' : 'Проверяем резервный файл…';
        void action.run({ status, failure: explain }, () => runOperation(() => (preview ? restore(preview) : check())));
    }

    return (
        <form className="card roster-form" noValidate onSubmit={submit}>
            <h3>Восстановление управляемой копии</h3>
            <p>
                Выберите резервный файл, сохранённый в этой установке. В списке появится восстановленная копия. Файлы
                текущей копии сохранятся на компьютере.
            </p>
            <label htmlFor="managed-backup-file">Файл управляемой копии (.trevalon-managed-backup)</label>
            <FilePicker
                {...action.field('managed-backup-file')}
                ref={file}
                accept=".trevalon-managed-backup"
                disabled={disabled}
                onChange={forgetPreview}
            />
            <label htmlFor="managed-backup-code">Личный код оператора</label>
            <CodeInput
                {...action.field('managed-backup-code')}
                ref={code}
                autoCapitalize="characters"
                disabled={disabled}
                onChange={forgetPreview}
            />
            {preview && (
                <p role="status" id="managed-backup-preview">
                    {previewTexts[preview.currentCopy]}
                </p>
            )}
            <ActionStatus action={action} />
            <ActionProblem action={action} />
            <div className="draw-actions">
                <button
                    type="submit"
                    disabled={disabled}
                    aria-describedby={preview ? 'managed-backup-preview' : undefined}
                >
                    {preview ? 'Подтвердить и восстановить' : 'Проверить резервный файл'}
                </button>
                <button type="button" className="button-secondary" disabled={disabled} onClick={onCancel}>
                    Вернуться
                </button>
            </div>
        </form>
    );
}
