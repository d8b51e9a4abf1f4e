import { useCallback, useEffect, useId, useState } from 'react';
import { Alert } from '../base/Alert';
import { useLaterFocus } from '../base/focus';
import { useBusy } from '../client/busy';
import type { DrawRow, ManagedWebDraw, Roster, WebDrawAttempt } from '../client/records';
import { ActionNotice, ActionProblem } from '../client/useAction';
import { useLoad, useReloadWhenShown } from '../client/useLoad';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import { readRevision, RevisionInput } from '../controls/RevisionInput';
import { pairLabel, usePairs } from '../lists/usePairs';
import { WebReviewForm } from './WebReviewForm';
import { WebStartList } from './WebStartList';

interface Props {
    roster: Roster;
    programId: string;
    rows: DrawRow[];
    newest: number; // the latest saved revision, or 0 when there is none to send
    visible: boolean;
}

const actions = {
    refresh: { status: 'Получаем список…', failure: 'Не удалось получить стартовый лист с сайта.' },
    preview: { status: 'Готовим сравнение…', failure: 'Не удалось подготовить сравнение стартовых листов.' },
    confirm: {
        status: 'Отправляем решение…',
        failure: 'Не удалось получить результат отправки. Проверьте подключение и повторите попытку.',
    },
    release: { status: 'Отменяем…', failure: 'Не удалось отменить предпросмотр.' },
};

type Step = keyof typeof actions;

// The start order of a program as the organiser's site has it, and the way of a saved order there.
export function WebDrawPanel({ roster, programId, rows, newest, visible }: Props) {
    const invoke = useWorkspaceInvoker();
    const read = useCallback(() => invoke('get_managed_web_draw_cache', { programId }), [invoke, programId]);
    const stored = useLoad(read, 'Не удалось прочитать сохранённый веб-список.');
    useReloadWhenShown(visible, stored.reload);
    const action = useWorkspaceAction();
    const [lastStep, setLastStep] = useState<Step>();
    const [typedRevision, setTypedRevision] = useState<string | null>(null);
    const entriesOf = usePairs(roster.entries, rows);
    const titleId = useId();
    const choice = { id: useId(), action, newest, typed: typedRevision };
    const reviewId = useId();
    const focusLater = useLaterFocus();
    // Where the user goes on: much may have come or gone above it.
    const leadTo = (id: string) => focusLater(() => document.getElementById(id) ?? document.getElementById(titleId));

    // What was said was about the order before.
    const { setProblem } = action;
    useEffect(() => setProblem(null), [newest, setProblem]);

    const busy = useBusy();
    const statusOf = (name: Step) => (name === lastStep ? action.status : undefined);
    const list = {
        labelOf: (performanceId: string) => pairLabel(entriesOf(performanceId)),
        timezone: roster.competition.timezone,
    };

    // A refusal may have changed what is stored, too.
    function run(name: Step, step: () => Promise<ManagedWebDraw>) {
        return action.run(actions[name], async () => {
            setLastStep(name);
            try {
                stored.replace(await step());
            } catch (rejection) {
                await read().then(stored.replace, () => {});
                throw rejection;
            }
        });
    }

    async function preview() {
        const localRevision = readRevision(choice);
        if (!localRevision) return;
        if (await run('preview', () => invoke('preview_managed_web_draw', { programId, localRevision })))
            leadTo(reviewId);
    }

    async function confirm(view: ManagedWebDraw, attempt: WebDrawAttempt) {
        // Until the program tells otherwise, the site may have the decision.
        stored.replace({ ...view, review: view.review && { ...view.review, attempt } });
        const confirmed = await run('confirm', () => invoke('confirm_managed_web_draw', { programId, ...attempt }));
        if (!confirmed) return;
        setTypedRevision(null);
        action.setNotice('Решение принято сайтом. Локальные редакции сохранены.');
        leadTo(choice.id);
    }

    async function release() {
        if (await run('release', () => invoke('release_managed_web_draw', { programId }))) leadTo(choice.id);
    }

    const view = stored.value;
    return (
        <section className="card roster-program draw-controls" aria-labelledby={titleId} tabIndex={-1}>
            <h4 id={titleId}>Обмен стартами с сайтом</h4>
            {!view && stored.loading && <p role="status">Читаем сохранённый список…</p>}
            {stored.failure && (
                <>
                    <Alert>{stored.failure.text}</Alert>
                    <button type="button" className="button-secondary" disabled={busy} onClick={stored.reload}>
                        Повторить чтение сохранённого списка
                    </button>
                </>
            )}
            {view && (
                <>
                    {view.current ? (
                        <WebStartList
                            title={`Сохранённый веб-список · редакция ${view.current.revision}`}
                            items={view.current.items}
                            {...list}
                        />
                    ) : (
                        <p>Сохранённого веб-списка пока нет.</p>
                    )}
                    {view.webStale && <p role="status">Сайт отметил веб-список устаревшим после изменения состава.</p>}
                    <button
                        type="button"
                        className="button-secondary"
                        disabled={busy || view.review !== null}
                        onClick={() => void run('refresh', () => invoke('refresh_managed_web_draw', { programId }))}
                    >
                        {statusOf('refresh') ?? 'Получить стартовый лист с сайта'}
                    </button>
                    {!view.review && newest > 0 && (
                        <form
                            className="draw-controls"
                            noValidate
                            onSubmit={(event) => {
                                event.preventDefault();
                                void preview();
                            }}
                        >
                            <p>Сохранённая локальная редакция {newest}</p>
                            <label>
                                Сохранённая редакция
                                <RevisionInput {...choice} onType={setTypedRevision} />
                            </label>
                            <button disabled={busy}>{statusOf('preview') ?? 'Проверить отправку стартов'}</button>
                        </form>
                    )}
                    {view.review && (
                        <WebReviewForm
                            id={reviewId}
                            review={view.review}
                            {...list}
                            confirming={statusOf('confirm')}
                            releasing={statusOf('release')}
                            onConfirm={(attempt) => void confirm(view, attempt)}
                            onRelease={() => void release()}
                        />
                    )}
                </>
            )}
            <ActionNotice action={action} />
            <ActionProblem action={action} />
        </section>
    );
}
