import { useRef, useState, type FormEvent } from 'react';
import { findFileProblem, readFileBytes, type FileRule } from '../base/files';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type { ScoreSyncState } from '../client/records';
import { ActionProblem, ActionStatus } from '../client/useAction';
import type { Loaded } from '../client/useLoad';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import { FilePicker } from '../controls/FilePicker';
import { intoView } from '../controls/focus';

interface Props {
    journal: Loaded<ScoreSyncState>;
    disabled: boolean;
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
export function ScoreFiles({ journal, disabled }: Props) {
    const invoke = useWorkspaceInvoker();
    const action = useWorkspaceAction();
    const [notice, setNotice] = useState<string>();
    const [imports, setImports] = useState(0);
    const input = useRef<HTMLInputElement>(null);

    function run(status: string, failure: Parameters<typeof action.run>[0]['failure'], steps: () => Promise<unknown>) {
        setNotice(undefined);
        void action.run({ status, failure }, steps);
    }

    const save = () =>
        run('Сохраняем файл обмена…', 'Не удалось сохранить файл обмена.', async () => {
            const { fileName, operationCount } = await invoke('export_desktop_score_sync');
            setNotice(`Сохранён файл ${fileName}. Операций — ${operationCount}.`);
        });

    const openFolder = () =>
        run('Открываем папку…', 'Не удалось открыть папку обмена.', () => invoke('open_desktop_score_sync_folder'));

    function load(event: FormEvent) {
        event.preventDefault();
        const file = input.current?.files?.[0];
        const problem = findFileProblem(file, exchangeFile);
        if (problem) {
            setNotice(undefined);
            return action.setProblem({ text: problem, field: 'score-sync-file' });
        }
        run('Проверяем и загружаем оценки…', explainImport, async () => {
            const answer = await invoke('import_desktop_score_sync', await readFileBytes(file!));
            journal.replace(answer.state);
            setNotice(`Добавлено операций — ${answer.added}. Уже в журнале — ${answer.duplicates}.`);
            setImports(imports + 1);
        });
    }

    return (
        <section className="card roster-program" aria-labelledby="score-files">
            <h3 id="score-files">Файл обмена</h3>
            <p className="muted">
                Переносите зашифрованные файлы оценок выездки между компьютерами, на которых открыт один и тот же файл
                состава.
            </p>
            <div className="draw-actions score-files">
                <button type="button" disabled={disabled || !journal.value?.operationCount} onClick={save}>
                    Сохранить файл обмена
                </button>
                <button type="button" className="button-secondary" disabled={disabled} onClick={openFolder}>
                    Открыть папку обмена
                </button>
            </div>
            <form className="roster-form" noValidate onSubmit={load}>
                <label htmlFor="score-sync-file">Файл обмена (.tvsync)</label>
                <FilePicker
                    {...action.field('score-sync-file')}
                    key={imports}
                    ref={input}
                    accept=".tvsync"
                    disabled={disabled}
                    onChange={() => {
                        setNotice(undefined);
                        action.setProblem(null);
                    }}
                />
                <button disabled={disabled}>Импортировать оценки</button>
            </form>
            <ActionStatus action={action} />
            {notice && (
                <p role="status" ref={intoView}>
                    {notice}
                </p>
            )}
            <ActionProblem action={action} />
        </section>
    );
}
