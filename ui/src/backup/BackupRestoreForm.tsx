import { isTransferCode, wrongTransferCode } from '../base/codes';
import { readFileBytes } from '../client/files';
import { readErrorCode, readErrorMessage } from '../client/errors';
import { invokeCommand } from '../client/invoke';
import { useAction, type Problem } from '../client/useAction';
import type { OpenCompetition } from '../competition/useCompetitions';
import { backupFileField, RestoreForm } from './RestoreForm';

interface Props {
    onRestore: OpenCompetition;
    onCancel: () => void;
}

const failures: Record<string, Problem> = {
    read_file: { text: 'Не удалось прочитать файл копии.', field: backupFileField },
    roster_conflict: {
        text: 'Для этого соревнования уже сохранён состав. Откройте его, чтобы продолжить работу или сравнить с новой выгрузкой.',
    },
};

const explain = (rejection: unknown) =>
    failures[readErrorCode(rejection) ?? ''] ?? readErrorMessage(rejection, 'Не удалось восстановить резервную копию.');

// Brings a competition back from a backup, as a further copy on this computer, and opens it.
export function BackupRestoreForm({ onRestore, onCancel }: Props) {
    const action = useAction();

    function restore(backup: File, transferCode: string, codeInput: HTMLInputElement) {
        codeInput.value = '';
        const headers = { 'x-trevalon-transfer-code': transferCode };
        void action.run({ failure: explain }, () =>
            onRestore(async () => invokeCommand('restore_workspace_slot', await readFileBytes(backup), { headers })),
        );
    }

    return (
        <RestoreForm
            title="Восстановить резервную копию"
            fileLabel="Файл копии (.trevalon-backup)"
            extension=".trevalon-backup"
            codeLabel="Исходный код переноса"
            readCode={(typed) => typed.trim()}
            isCode={isTransferCode}
            wrongCode={wrongTransferCode}
            submitLabel={action.busy ? 'Восстанавливаем…' : 'Восстановить копию'}
            action={action}
            onSubmit={restore}
            onCancel={onCancel}
        />
    );
}
