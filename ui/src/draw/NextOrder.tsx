import { useMemo, useState } from 'react';
import { Alert } from '../base/Alert';
import { leadTo, makeWay } from '../base/focus';
import { useBusy } from '../client/busy';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type { ConfirmedDraw, DrawPreview, DrawRow, ProgramDraw, Roster, RosterProgram } from '../client/records';
import { ActionProblem, useAction } from '../client/useAction';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import { useUnsaved } from '../controls/unsaved';
import {
    beginManualOrder,
    haveSameTimes,
    makeProposal,
    textsOfGaps,
    textsOfKnownOrder,
    type KnownOrder,
    type OrderTexts,
} from '../lists/orderTexts';
import { StartListDocument } from '../lists/StartListDocument';
import { OrderForm } from './OrderForm';
import { SaveForm } from './SaveForm';

interface Props {
    roster: Roster;
    program: RosterProgram;
    rows: DrawRow[];
    saved: ProgramDraw;
    // The next order begins at this one in place of the saved one: what a colleague has confirmed would otherwise be undone unseen.
    confirmed: ConfirmedDraw | null;
    isSentHere: boolean; // the coordinator has confirmed the saved order, which was sent from this page
    onBusyChange: (busy: boolean) => void; // while a preview is made
    onChange: () => void; // to the order that is prepared
    onBeforeSave: () => Promise<void>;
    onSaved: (next: ProgramDraw) => void;
    onStale: () => void; // another order was saved in between
}

interface ManualChange {
    begun: string[];
    order: string[];
    follows: string; // the order that was the latest then
    since: number; // the revision that was saved then
}

// The gaps belong to the draw: a pair that came late may fit nowhere in its order. That can't be printed without the pair, and the
// next draw takes its place on the page.
const wayOutOfGaps =
    'Переставьте пары. Если места не находится, запишите прежний порядок, проведите и сохраните жеребьёвку с другими интервалами, а затем верните пары на места вручную.';

// Prepares the next start order of a program, drawn or set by hand, shows it, and saves it as it was shown.
export function NextOrder(props: Props) {
    const { roster, program, rows, saved, confirmed, isSentHere, onBusyChange, onChange } = props;
    const { onBeforeSave, onSaved, onStale } = props;
    const invoke = useWorkspaceInvoker();
    const programId = program.id;
    const { timezone } = roster.competition;
    const previewAction = useAction({ onBusyChange });
    const saveAction = useWorkspaceAction();
    const busy = useBusy();
    const [typed, setTyped] = useState<Partial<OrderTexts>>({});
    const [manual, setManual] = useState<ManualChange | null>(null);
    const manualOrder = manual && manual.order;
    const unsaved =
        manual?.order.some((id, i) => id !== manual.begun[i]) && 'Порядок стартов изменён вручную и не сохранён.';
    useUnsaved(unsaved ?? false);
    const [preview, setPreview] = useState<(DrawPreview & { follows: string; overtakenBy?: number }) | null>(null);

    const latest = useMemo<KnownOrder>(
        () => (confirmed ? { current: confirmed.list, settings: confirmed.settings } : saved),
        [confirmed, saved],
    );
    const latestTexts = useMemo(() => textsOfKnownOrder(latest, program, timezone), [latest, program, timezone]);
    const latestStarts = latest.current ? beginManualOrder(latest.current, rows) : [];
    // Whoever moves starts by hand keeps the gaps between them.
    const gapsFixed = manualOrder !== null && latest.settings !== null;
    const texts = { ...latestTexts, ...typed, ...(gapsFixed && textsOfGaps(latest.settings)) };

    // The revision of the order that was confirmed since that one was saved here. An earlier one of this computer is no news, though it
    // comes to hold again when a coordinator with a reserve starts here.
    function findNews(since: number) {
        const inForce = saved.office?.inForce;
        return inForce && !(inForce.isOwn && inForce.revision <= since) ? inForce.revision : undefined;
    }

    // Another computer may have replaced the order that the next one follows.
    const latestItems = useMemo(() => JSON.stringify(latest.current?.items ?? null), [latest]);
    const isReplaced = preview !== null && preview.follows !== latestItems;
    const isOutdated = isReplaced && preview.proposal.expectedRevision !== saved.revision;
    const overtakenBy = preview?.overtakenBy;
    const news = isReplaced && !isSentHere ? findNews(preview.proposal.expectedRevision) : undefined;
    // For good, though the earlier order may hold again.
    if (preview && news && news !== overtakenBy) setPreview({ ...preview, overtakenBy: news });
    const shownPreview = isOutdated || overtakenBy ? null : preview;
    useUnsaved(
        !unsaved && shownPreview !== null && 'Порядок стартов из предпросмотра не сохранён.',
        `Не сохранён порядок стартов программы «${program.name}».`, // beside the preview of a document, that one would seem meant
    );
    const movesTimes = latest.current !== null && rows.length > 0 && !haveSameTimes(texts, latestTexts);
    const undoes = manual !== null && manual.follows !== latestStarts.join() && findNews(manual.since) !== undefined;

    // A preview is exactly what is saved, so it ends with the first change.
    function discardPreview() {
        setPreview(null);
        onChange();
        previewAction.setProblem(null);
        saveAction.setProblem(null);
    }

    // When the order was saved elsewhere in between, the page shows that one and keeps what was typed.
    const explain = (fallback: string) => (rejection: unknown) => {
        if (readErrorCode(rejection) === 'draw_stale') {
            setPreview(null);
            onStale();
        }
        const message = readErrorMessage(rejection, fallback);
        const isStuck = gapsFixed && readErrorCode(rejection) === 'draw_constraints_failed';
        return isStuck ? `${message} ${wayOutOfGaps}` : message;
    };

    function prepare() {
        discardPreview();
        void previewAction.run(
            { status: 'Готовим предпросмотр…', failure: explain('Не удалось подготовить предпросмотр.') },
            async () => {
                const proposal = makeProposal(texts, saved, program, manualOrder);
                const prepared = await invoke('preview_desktop_draw', { programId, proposal });
                setPreview({ ...prepared, follows: latestItems });
            },
        );
    }

    // On the coordinator, the order that the previewed one follows gets a new number when it is sent to the others.
    async function followSaved(preview: DrawPreview) {
        const proposal = { ...preview.proposal, expectedRevision: saved.revision };
        if (preview.proposal.expectedRevision === saved.revision) return preview;
        return invoke('preview_desktop_draw', { programId, proposal });
    }

    function save(preview: DrawPreview, reason: string | null, replaceConfirmed: boolean) {
        void saveAction.run(
            { status: 'Сохраняем…', failure: explain('Не удалось сохранить стартовый лист.') },
            async () => {
                await onBeforeSave();
                const { proposal, token } = await followSaved(preview);
                const order = { programId, proposal, token, reason, replaceConfirmed };
                const next = await invoke('save_desktop_draw', order);
                setPreview(null);
                setTyped({});
                setManual(null);
                onSaved(next);
            },
        );
    }

    // What is moved by hand from now on follows the order that is the latest.
    const beginManually = (order: string[]): ManualChange => ({
        begun: order,
        order,
        follows: latestStarts.join(),
        since: saved.revision,
    });

    const mayDrop = (question: string) => !unsaved || window.confirm(`${unsaved} ${question}`);

    function changeManually(order: string[] | null) {
        if (!order && !mayDrop('Вернуться к жеребьёвке?')) return;
        discardPreview();
        setManual(order && { ...beginManually(order), ...manual, order });
    }

    function beginAnew() {
        if (!mayDrop('Начать с нового порядка?')) return;
        discardPreview();
        setManual(beginManually(latestStarts));
    }

    const prepareId = `draw-prepare-${programId}`;
    return (
        <div className="draw-workspace">
            <OrderForm
                roster={roster}
                program={program}
                rows={rows}
                texts={texts}
                onType={(changed) => {
                    discardPreview();
                    setTyped({ ...typed, ...changed });
                }}
                gapsFixed={gapsFixed}
                manualOrder={manualOrder}
                onManualOrderChange={changeManually}
                knownList={shownPreview?.list ?? latest.current}
                submitId={prepareId}
                status={previewAction.status}
                onSubmit={prepare}
            >
                <ActionProblem action={previewAction} />
                {!shownPreview && <ActionProblem action={saveAction} />}
                {isOutdated && (
                    <Alert>Тем временем появилась редакция {saved.revision}. Подготовьте предпросмотр ещё раз.</Alert>
                )}
                {overtakenBy && !isOutdated && (
                    <Alert>
                        Тем временем координатор подтвердил редакцию {overtakenBy}. Подготовьте предпросмотр ещё раз.
                    </Alert>
                )}
                {movesTimes && !manualOrder && !shownPreview && (
                    <p role="status">
                        Жеребьёвка составит новый порядок пар. Чтобы изменить только время, нажмите «Ручная
                        перестановка».
                    </p>
                )}
            </OrderForm>
            {shownPreview && (
                <section className="draw-preview" aria-label="Предпросмотр" ref={leadTo} tabIndex={-1}>
                    <StartListDocument
                        {...{ roster, program, rows }}
                        revision={saved.revision}
                        list={shownPreview.list}
                        mode="preview"
                    />
                    <SaveForm
                        replaces={saved.current !== null}
                        action={saveAction}
                        onSubmit={(reason, replaceConfirmed) => save(shownPreview, reason, replaceConfirmed)}
                        onCancel={() => {
                            discardPreview();
                            document.getElementById(prepareId)?.focus();
                        }}
                    />
                </section>
            )}
            {manualOrder && !shownPreview && <div className="draw-room" />}
            {undoes && (
                <div className="action-outcome draw-controls" ref={makeWay}>
                    <div className="draw-actions">
                        <Alert>
                            Тем временем подтверждён другой порядок. Ваши перестановки сделаны в прежнем и отменят его.
                        </Alert>
                        <button type="button" className="button-secondary" disabled={busy} onClick={beginAnew}>
                            Начать с нового порядка
                        </button>
                    </div>
                </div>
            )}
        </div>
    );
}
