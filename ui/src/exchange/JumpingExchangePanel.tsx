import { useCallback, useEffect, useRef, useState, type ChangeEvent, type ReactNode } from 'react';
import { Alert } from '../base/Alert';
import { leadTo, once, useLaterFocus } from '../base/focus';
import { findFileProblem, readFileBytes, type FileRule } from '../client/files';
import { Busy, useBusy } from '../client/busy';
import type { JumpingSyncConfirm, ResultsView, Roster } from '../client/records';
import { ActionOutcome } from '../client/useAction';
import { useLoad } from '../client/useLoad';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import { FilePicker } from '../controls/FilePicker';
import { JumpingReviewForm } from '../protocols/JumpingReviewForm';
import { ExchangePanels } from './ExchangePanels';
import { useExchanges } from './useExchanges';

// Another one each time that the operator asks to compare the protocols of a performance.
export interface WantedReview {
    performanceId: string;
}

interface Props {
    programId: string;
    roster: Roster;
    results: ResultsView;
    isManaged: boolean; // a copy on loan gets its protocols from the site, and they are only compared here
    visible: boolean;
    wanted: WantedReview | null;
    entryLabel: (entryId: string | undefined) => string;
    onResults: (results: ResultsView) => void;
    hindrance: ReactNode; // why no protocol can be confirmed, or nothing
}

// The protocols of show jumping go from computer to computer for the whole competition, and are compared program by program.
export function JumpingExchangePanel(props: Props) {
    const [open, setOpen] = useState(false);
    useEffect(() => {
        if (props.wanted) setOpen(true);
    }, [props.wanted]);
    return (
        <details className="card roster-program" open={open} onToggle={(event) => setOpen(event.currentTarget.open)}>
            <summary>{props.isManaged ? 'Сверка полученных протоколов' : 'Обмен протоколами конкура'}</summary>
            {open && <JumpingExchange {...props} />}
        </details>
    );
}

const wrongFile = 'Выберите непустой файл .tvjump размером до 16 МиБ.';
const exchangeFile: FileRule = {
    extension: '',
    maxBytes: 16 * 1024 * 1024,
    wrongType: wrongFile,
    empty: wrongFile,
    tooLarge: wrongFile,
};

function JumpingExchange(props: Props) {
    const { programId, roster, results, isManaged, visible, wanted, entryLabel, onResults, hindrance } = props;
    const busy = useBusy();
    const invoke = useWorkspaceInvoker();
    const exchanges = useExchanges('jumping', visible && !isManaged);
    const arrived = exchanges.revision;
    const readList = useCallback(() => invoke('desktop_jumping_sync_status', { programId }), [invoke, programId]);
    // Another list: protocols have arrived, or results were saved.
    const read = useCallback(() => readList(), [readList, arrived, results]);
    const list = useLoad(read, 'Не удалось открыть журнал обмена.');
    const action = useWorkspaceAction();
    const [savedFile, setSavedFile] = useState<string>();
    const section = useRef<HTMLDivElement>(null);
    const refreshButton = useRef<HTMLButtonElement>(null);
    const focusLater = useLaterFocus();
    const isLoaded = list.value !== undefined;
    useEffect(() => {
        if (wanted && isLoaded) once(wanted, leadTo)(document.getElementById(`review ${wanted.performanceId}`));
    }, [wanted, isLoaded]);

    const run = (status: string, failure: string, steps: () => Promise<unknown>) =>
        action.run({ status, failure }, steps);

    const save = () =>
        run('Сохраняем файл обмена…', 'Не удалось сохранить файл обмена.', async () =>
            setSavedFile(await invoke('export_desktop_jumping_sync')),
        );

    const openFolder = () =>
        run('Открываем папку…', 'Не удалось открыть папку обмена.', () => invoke('open_desktop_jumping_sync_folder'));

    function load(event: ChangeEvent<HTMLInputElement>) {
        const file = event.target.files?.[0];
        event.target.value = ''; // the same file may be chosen again
        const problem = findFileProblem(file, exchangeFile);
        if (problem) return action.setProblem({ text: problem });
        void run('Принимаем протоколы…', 'Не удалось принять файл обмена.', async () => {
            const added = await invoke('import_desktop_jumping_sync', await readFileBytes(file!));
            list.replace(await readList());
            action.setNotice(
                added === 0
                    ? 'Все редакции файла уже приняты.'
                    : `Новых записей в журнале: ${added}. Сверьте полученные протоколы.`,
            );
        });
    }

    // A draft of another window belongs to what is compared, and is not announced here.
    const refresh = () =>
        run('Обновляем список…', 'Не удалось обновить журнал обмена.', async () => {
            onResults(await invoke('get_desktop_results', { programId }));
            list.replace(await readList());
        });

    async function confirm(performanceId: string, command: JumpingSyncConfirm, form: HTMLFormElement) {
        const forms = [...section.current!.querySelectorAll('form.jumping-review')];
        const next = forms[forms.indexOf(form) + 1] ?? forms.find((other) => other !== form);
        const failure = 'Не удалось подтвердить протокол. Обновите список для сверки.';
        const confirmed = await run('Сохраняем протокол…', failure, async () =>
            onResults(await invoke('confirm_desktop_jumping_sync', { programId, performanceId, command })),
        );
        if (!confirmed) return;
        form.reset(); // it stays when yet another protocol has arrived
        action.setNotice('Протокол сверён и сохранён.');
        focusLater(() => (next?.isConnected ? next.querySelector('input:enabled') : refreshButton.current));
    }

    return (
        <div className="draw-controls" ref={section}>
            {!isManaged && (
                <>
                    <ExchangePanels kind="jumping" exchanges={exchanges} roster={roster} />
                    <p>
                        Откройте один и тот же пакет состава на обоих компьютерах. Передайте зашифрованный файл, затем
                        сверяйте протоколы по программам.
                    </p>
                    <div className="draw-actions">
                        <button type="button" className="button-secondary" disabled={busy} onClick={save}>
                            Сохранить файл обмена
                        </button>
                        {savedFile && (
                            <button type="button" className="button-secondary" disabled={busy} onClick={openFolder}>
                                Открыть папку обмена
                            </button>
                        )}
                    </div>
                    {savedFile && <p role="status">Сохранён файл {savedFile}.</p>}
                    <div>
                        <label htmlFor={`${programId} protocols`}>Импортировать журнал конкура (.tvjump)</label>
                        <FilePicker id={`${programId} protocols`} accept=".tvjump" disabled={busy} onChange={load} />
                    </div>
                </>
            )}
            <div className="draw-actions">
                <button
                    type="button"
                    className="button-secondary"
                    disabled={busy}
                    onClick={refresh}
                    ref={refreshButton}
                >
                    Обновить список для сверки
                </button>
            </div>
            {list.failure && <Alert>{list.failure.text}</Alert>}
            {list.value?.rows.length === 0 && <p>В этой программе нет протоколов для сверки.</p>}
            {hindrance}
            <Busy value={busy || Boolean(hindrance)}>
                {list.value?.rows.map((row) => {
                    const performance = results.rows.find(({ performanceId }) => performanceId === row.performanceId);
                    const current = performance?.current;
                    return (
                        <JumpingReviewForm
                            key={row.performanceId}
                            row={row}
                            label={performance ? entryLabel(performance.entryIds[0]) : 'Выступление'}
                            results={results}
                            current={current ?? null}
                            onConfirm={(command, form) => confirm(row.performanceId, command, form)}
                        />
                    );
                })}
            </Busy>
            <ActionOutcome action={action} />
        </div>
    );
}
