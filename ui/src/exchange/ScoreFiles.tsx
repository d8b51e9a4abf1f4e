import { useRef, useState, type FormEvent } from 'react';
import { findFileProblem, readFileBytes, type FileRule } from '../client/files';
import { useBusy } from '../client/busy';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type { ScoreSyncState } from '../client/records';
import { ActionOutcome } from '../client/useAction';
import type { Loaded } from '../client/useLoad';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import { FilePicker } from '../controls/FilePicker';

interface Props {
    journal: Loaded<ScoreSyncState>;
}

const exchangeFile: FileRule = {
    extension: '.tvsync',
    maxBytes: 16 * 1024 * 1024,
    wrongType: 'Выберите файл .tvsync.',
    empty: 'Выбранный файл пуст.',
    tooLarge: 'Файл обмена превышает 16 МиБ.',
};

const explainImport = (rejection: unknown) =>
    readErrorCode(rejection) === 'read_file'
        ? { text: 'Не удалось прочитать файл обмена.', field: 'score-sync-file' }
        : readErrorMessage(rejection, 'Не удалось импортировать оценки.');

// Carries the marks to a computer that no network reaches, and takes its marks over.
export function ScoreFiles({ journal }: Props) {
    const busy = useBusy();
    const invoke = useWorkspaceInvoker();
    const action = useWorkspaceAction();
    const [imports, setImports] = useState(0);
    const input = useRef<HTMLInputElement>(null);

    const save = () =>
        action.run({ status: 'Сохраняем файл обмена…', failure: 'Не удалось сохранить файл обмена.' }, async () => {
            const { fileName, operationCount } = await invoke('export_desktop_score_sync');
            action.setNotice(`Сохранён файл ${fileName}. Операций — ${operationCount}.`);
        });

    const openFolder = () =>
        action.run({ status: 'Открываем папку…', failure: 'Не удалось открыть папку обмена.' }, () =>
            invoke('open_desktop_score_sync_folder'),
        );

    function load(event: FormEvent) {
        event.preventDefault();
        const file = input.current?.files?.[0];
        const problem = findFileProblem(file, exchangeFile);
        if (problem) return action.setProblem({ text: problem, field: 'score-sync-file' });
        void action.run({ status: 'Проверяем и загружаем оценки…', failure: explainImport }, async () => {
            const answer = await invoke('import_desktop_score_sync', await readFileBytes(file!));
            journal.replace(answer.state);
            action.setNotice(`Добавлено операций — ${answer.added}. Уже в журнале — ${answer.duplicates}.`);
            setImports(imports + 1);
        });
    }

    return (
        <section className="card roster-program draw-controls" aria-labelledby="score-files">
            <h3 id="score-files">Файл обмена</h3>
            <p className="muted">
                Переносите зашифрованные файлы оценок выездки между компьютерами, на которых открыт один и тот же файл
                состава.
            </p>
            <div className="draw-actions">
                <button type="button" disabled={busy || !journal.value?.operationCount} onClick={save}>
                    Сохранить файл обмена
                </button>
                <button type="button" className="button-secondary" disabled={busy} onClick={openFolder}>
                    Открыть папку обмена
                </button>
            </div>
            <form className="draw-controls" noValidate onSubmit={load}>
                <div>
                    <label htmlFor="score-sync-file">Файл обмена (.tvsync)</label>
                    <FilePicker
                        {...action.field('score-sync-file')}
                        key={imports}
                        ref={input}
                        accept=".tvsync"
                        disabled={busy}
                        onChange={() => action.setProblem(null)}
                    />
                </div>
                <button disabled={busy}>Импортировать оценки</button>
            </form>
            <ActionOutcome action={action} />
        </section>
    );
}
