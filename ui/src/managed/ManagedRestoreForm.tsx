import { useState } from 'react';
import { backupFileField, RestoreForm } from '../backup/RestoreForm';
import { isOperatorCode, normalizeOperatorCode } from '../base/codes';
import { readFileBytes } from '../client/files';
import { readErrorCode } from '../client/errors';
import { invokeCommand } from '../client/invoke';
import type { ManagedOperatorCodeStatus, ManagedRestorePreview } from '../client/records';
import { useAction, type Problem } from '../client/useAction';
import { explainManaged } from './failures';

interface Props {
    slotId: string;
    runOperation: (operation: () => Promise<void>) => Promise<void>;
    onRestored: (receipt: ManagedOperatorCodeStatus) => void;
    onCancel: () => void;
}

const previewTexts: Record<ManagedRestorePreview['currentCopy'], string> = {
    same: 'Данные в резервной и текущей копиях совпадают.',
    different: 'Данные в текущей копии отличаются. В резервном файле могут отсутствовать более новые записи.',
    unavailable: 'Текущая копия недоступна для сравнения. Проверьте данные в восстановленной копии перед работой.',
};

const failures: Record<string, Problem> = {
    read_file: { text: 'Не удалось прочитать файл копии.', field: backupFileField },
    backup_invalid: {
        text: 'Не удалось проверить архив. Выберите управляемую копию, сохранённую для этого соревнования на этом компьютере.',
        field: backupFileField,
    },
    workspace_changed: { text: 'Состояние рабочей копии изменилось. Проверьте резервный файл ещё раз.' },
};

const explainOther = explainManaged('Не удалось восстановить управляемую копию. Повторите проверку файла.');

// Brings a copy prepared by the account back from its backup. The file is compared with the present copy first, and the
// operator confirms what was found.
export function ManagedRestoreForm({ slotId, runOperation, onRestored, onCancel }: Props) {
    const action = useAction();
    const [preview, setPreview] = useState<ManagedRestorePreview | null>(null);

    // The code stays in its input for the confirmation.
    function submit(backup: File, operatorCode: string, codeInput: HTMLInputElement) {
        const headers = { 'x-trevalon-slot-id': slotId, 'x-trevalon-operator-code': operatorCode };
        const explain = (rejection: unknown) => {
            setPreview(null);
            codeInput.value = '';
            return failures[readErrorCode(rejection) ?? ''] ?? explainOther(rejection);
        };
        const check = async () =>
            setPreview(
                await invokeCommand('preview_managed_workspace_restore', await readFileBytes(backup), { headers }),
            );
        const restore = async ({ confirmation }: ManagedRestorePreview) =>
            onRestored(
                await invokeCommand('restore_managed_workspace_backup', await readFileBytes(backup), {
                    headers: { ...headers, 'x-trevalon-restore-confirmation': confirmation },
                }),
            );
        const status = preview ? 'Восстанавливаем копию…' : 'Проверяем резервный файл…';
        void action.run({ status, failure: explain }, () => runOperation(() => (preview ? restore(preview) : check())));
    }

    return (
        <RestoreForm
            title="Восстановление управляемой копии"
            fileLabel="Файл управляемой копии (.trevalon-managed-backup)"
            extension=".trevalon-managed-backup"
            codeLabel="Личный код оператора"
            readCode={normalizeOperatorCode}
            isCode={isOperatorCode}
            autoCapitalize="characters"
            wrongCode="Введите личный код оператора целиком, с дефисами или без них."
            submitLabel={preview ? 'Подтвердить и восстановить' : 'Проверить резервный файл'}
            action={action}
            onChange={() => setPreview(null)}
            onSubmit={submit}
            onCancel={onCancel}
            outcome={preview && <p role="status">{previewTexts[preview.currentCopy]}</p>}
        >
            <p>
                Выберите резервный файл, сохранённый в этой установке. В списке появится восстановленная копия. Файлы
                текущей копии сохранятся на компьютере.
            </p>
        </RestoreForm>
    );
}
