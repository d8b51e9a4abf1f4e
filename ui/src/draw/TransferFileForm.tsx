import { useId, useState } from 'react';
import { useBusy } from '../client/busy';
import type { SavedFileLocation } from '../client/records';
import { ActionProblem, ActionStatus } from '../client/useAction';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import { readRevision, RevisionInput } from '../controls/RevisionInput';

interface Props {
    programId: string;
    newest: number; // the latest saved revision
}

// Writes a saved revision to a file that the organiser's web site takes.
export function TransferFileForm({ programId, newest }: Props) {
    const busy = useBusy();
    const invoke = useWorkspaceInvoker();
    const action = useWorkspaceAction();
    const [typed, setTyped] = useState<string | null>(null);
    const [file, setFile] = useState<SavedFileLocation | null>(null);
    const headingId = useId();
    const choice = { id: useId(), action, newest, typed };

    function save() {
        const revision = readRevision(choice);
        if (!revision) return;
        setFile(null);
        void action.run(
            { status: 'Сохраняем файл передачи…', failure: 'Не удалось сохранить файл передачи.' },
            async () => setFile(await invoke('export_desktop_draw', { programId, revision })),
        );
    }

    return (
        <form
            className="card roster-program draw-controls"
            noValidate
            onSubmit={(event) => {
                event.preventDefault();
                save();
            }}
        >
            <h4 id={headingId}>Передача стартового листа на сайт</h4>
            <p>
                Загрузите файл в разделе жеребьёвки этой программы на сайте. Главный секретарь сможет сравнить листы и
                выбрать, какой оставить. Ваши локальные редакции сохранятся.
            </p>
            <label>
                Сохранённая редакция
                <RevisionInput
                    {...choice}
                    onType={(text) => {
                        setTyped(text);
                        setFile(null);
                    }}
                />
            </label>
            <ActionStatus action={action} />
            <ActionProblem action={action} />
            <div className="draw-actions">
                <button className="button-secondary" aria-describedby={headingId} disabled={busy}>
                    Сохранить файл передачи
                </button>
            </div>
            {file && (
                <>
                    <p role="status">Файл сохранён: {file.filename}.</p>
                    <div className="draw-actions">
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={busy}
                            onClick={() =>
                                void action.run(
                                    {
                                        status: 'Открываем папку выгрузок…',
                                        failure: 'Не удалось открыть папку выгрузок.',
                                    },
                                    () => invoke('open_desktop_report_folder'),
                                )
                            }
                        >
                            Открыть папку выгрузок
                        </button>
                    </div>
                </>
            )}
        </form>
    );
}
