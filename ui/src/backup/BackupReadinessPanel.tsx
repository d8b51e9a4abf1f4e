import { useCallback, useState } from 'react';
import { Alert } from '../base/Alert';
import { intoView } from '../base/focus';
import { useBusy } from '../client/busy';
import type { Readiness, SavedFileLocation } from '../client/records';
import { ActionProblem, ActionStatus } from '../client/useAction';
import { useLoad } from '../client/useLoad';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import type { PageProps } from '../competition/pages';
import './backup.css';

// Whether the competition can go on without the network, and the copies in case this computer cannot.
export function BackupReadinessPanel({ mode }: Pick<PageProps, 'mode'>) {
    const isManaged = mode !== 'local';
    const invoke = useWorkspaceInvoker();
    const read = useCallback(() => invoke('get_desktop_readiness'), [invoke]);
    const readiness = useLoad(read, 'Не удалось проверить готовность соревнования.');
    const busy = useBusy();
    const action = useWorkspaceAction();
    const [saved, setSaved] = useState<SavedFileLocation>();

    const save = () =>
        action.run(
            { status: 'Сохраняем резервную копию…', failure: 'Не удалось сохранить резервную копию.' },
            async () => setSaved(await invoke(isManaged ? 'save_managed_workspace_backup' : 'save_desktop_backup')),
        );
    const openFolder = () =>
        action.run({ status: 'Открываем папку…', failure: 'Не удалось открыть папку резервных копий.' }, () =>
            invoke('open_desktop_backup_folder'),
        );

    return (
        <>
            <section className="card roster-program" aria-labelledby="readiness-title">
                <div className="roster-title">
                    <h2 id="readiness-title">Готовность к работе без сети</h2>
                    <button
                        type="button"
                        className="button-secondary"
                        disabled={readiness.loading || busy}
                        onClick={readiness.reload}
                    >
                        Обновить проверку
                    </button>
                </div>
                {readiness.loading ? (
                    <p role="status">Проверяем программы…</p>
                ) : readiness.failure ? (
                    <Alert>{readiness.failure.text}</Alert>
                ) : (
                    <ReadinessTable readiness={readiness.value!} />
                )}
            </section>
            <section className="card roster-program draw-controls" aria-labelledby="backup-title">
                <h2 id="backup-title">{isManaged ? 'Защищённая резервная копия' : 'Резервные копии'}</h2>
                <p className="muted">
                    {isManaged
                        ? 'Архив содержит сохранённый состав, старты и результаты. Он защищён и привязан к этой установке Windows.'
                        : 'Копия содержит сохранённый состав, старты и результаты. Для восстановления на запасном компьютере понадобится исходный код переноса. Храните его отдельно от файла.'}
                </p>
                <div className="draw-actions">
                    <button type="button" disabled={busy} onClick={save}>
                        Создать резервную копию
                    </button>
                    {!isManaged && (
                        <button type="button" className="button-secondary" disabled={busy} onClick={openFolder}>
                            Открыть папку резервных копий
                        </button>
                    )}
                </div>
                <ActionStatus action={action} />
                {saved && (
                    <p key={saved.filename} role="status" ref={intoView}>
                        Сохранена копия {saved.filename}
                    </p>
                )}
                {saved && isManaged && <p role="status">Папка сохранения: {saved.directory}</p>}
                <ActionProblem action={action} />
            </section>
        </>
    );
}

function ReadinessTable({ readiness: { appVersion, schemaVersion, programs } }: { readiness: Readiness }) {
    return (
        <>
            <p className="muted">
                Версия приложения {appVersion} · Схема данных {schemaVersion}
            </p>
            {programs.length === 0 ? (
                <p>В составе нет программ.</p>
            ) : (
                <div className="roster-table-container">
                    <table className="backup-readiness" aria-label="Готовность программ">
                        <thead>
                            <tr>
                                <th scope="col">Программа</th>
                                <th scope="col">Допущено</th>
                                <th scope="col">Стартовый лист</th>
                                <th scope="col">Судейство</th>
                                <th scope="col">Время / нормы</th>
                                <th scope="col">Записано протоколов</th>
                            </tr>
                        </thead>
                        <tbody>
                            {programs.map((program) => (
                                <tr key={program.programId}>
                                    <th scope="row">{program.name}</th>
                                    <td>{program.admittedCount}</td>
                                    <td>{program.hasStartList ? 'Готов' : 'Не готов'}</td>
                                    <td>{program.judgingReady ? 'Готово' : 'Не готово'}</td>
                                    <td>{timingLabel(program.timingReady)}</td>
                                    <td>{program.savedResultCount}</td>
                                </tr>
                            ))}
                        </tbody>
                    </table>
                </div>
            )}
        </>
    );
}

function timingLabel(ready: boolean | null): string {
    if (ready === null) return 'Не применимо';
    return ready ? 'Подготовлены' : 'Не подготовлены';
}
