import { useCallback, useMemo, useRef, useState } from 'react';
import { Busy, useBusy } from '../client/busy';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type { DrawList, DrawPreview, ProgramDraw } from '../client/records';
import { ActionProblem, useAction } from '../client/useAction';
import { useLoad, type Loaded } from '../client/useLoad';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import type { EditorProps } from '../competition/pages';
import { Alert } from '../controls/Alert';
import { LanDrawPanel } from '../coordination/LanDrawPanel';
import { useOffice } from '../coordination/Office';
import { ConfirmedOrderState, isSameOrder, SavedOrderState } from '../coordination/OrderStates';
import { useSharedOrder } from '../coordination/useSharedOrder';
import { leadTo, useLaterFocus } from '../controls/focus';
import { useUnsaved } from '../controls/unsaved';
import { ReportsPage } from '../reports/ReportsPage';
import { OrderForm } from './OrderForm';
import {
    findMissingStarts,
    makeProposal,
    textsOfGaps,
    textsOfKnownOrder,
    type KnownOrder,
    type OrderTexts,
} from './orderTexts';
import { SaveForm } from './SaveForm';
import { StartListDocument } from './StartListDocument';
import { TransferFileForm } from './TransferFileForm';
import { WebDrawPanel } from './WebDrawPanel';
import './draw.css';

// The start order of one program: the saved list, the preparation of the next one, and its way to the web site.
export function DrawPage(props: EditorProps) {
    const invoke = useWorkspaceInvoker();
    const { id } = props.program;
    const read = useCallback(() => invoke('get_desktop_draw', { programId: id }), [invoke, id]);
    const draw = useLoad(read, 'Не удалось открыть стартовые листы.');
    if (draw.value && props.mode === 'handoff') return <SavedList {...props} saved={draw.value} />;
    if (draw.value) return <DrawWorkspace {...props} draw={draw} saved={draw.value} />;
    return (
        <section className="card roster-program" aria-label="Жеребьёвка" aria-busy={draw.loading}>
            {draw.loading && <p role="status">Загружаем стартовые листы…</p>}
            <LoadProblem draw={draw} />
        </section>
    );
}

const SavedList = ({ roster, program, saved: { rows, revision, current } }: EditorProps & { saved: ProgramDraw }) =>
    current ? (
        <StartListDocument {...{ roster, program, rows, revision }} list={current} mode="readonly" />
    ) : (
        <p>Стартовый лист ещё не сохранён.</p>
    );

const LoadProblem = ({ draw: { failure, reload } }: { draw: Loaded<ProgramDraw> }) =>
    failure && (
        <div>
            <Alert>{failure.text}</Alert>
            <button type="button" onClick={reload}>
                Повторить
            </button>
        </div>
    );

interface Props extends EditorProps {
    draw: Loaded<ProgramDraw>;
    saved: ProgramDraw;
}

function DrawWorkspace({ roster, program, mode, visible, draw, saved }: Props) {
    const invoke = useWorkspaceInvoker();
    const programId = program.id;
    const { timezone } = roster.competition;
    const previewAction = useAction();
    const saveAction = useWorkspaceAction();
    const [typed, setTyped] = useState<Partial<OrderTexts>>({});
    const [manual, setManual] = useState<{ begun: string[]; order: string[] } | null>(null);
    const manualOrder = manual && manual.order;
    const unsaved =
        manual?.order.some((id, i) => id !== manual.begun[i]) && 'Порядок стартов изменён вручную и не сохранён.';
    useUnsaved(unsaved ?? false);
    const [preview, setPreview] = useState<(DrawPreview & { follows: DrawList | null }) | null>(null);
    const { role } = useOffice();
    const shared = useSharedOrder(programId, saved.revision, () => refresh().catch(draw.reload));
    const { confirmed } = shared;
    const confirmedRevision = confirmed?.revision ?? 0;
    // The last revision that was saved on this page, and the confirmed one that was known then.
    const [savedHere, setSavedHere] = useState({ revision: 0, confirmed: 0 });
    const [isSavedNoted, setSavedNoted] = useState(false); // until the next change
    const [exporting, setExporting] = useState(false); // the confirmed list
    const exportButton = useRef<HTMLButtonElement>(null);
    const focusLater = useLaterFocus();

    // Where the next order begins: not before what a colleague has confirmed, which would be undone unseen.
    const isOwnLatest = savedHere.revision === saved.revision && savedHere.confirmed === confirmedRevision;
    const inForce = shared.isHost || isOwnLatest ? undefined : confirmed;
    const latest = useMemo<KnownOrder>(
        () => (inForce ? { current: inForce.list, settings: inForce.settings } : saved),
        [inForce, saved],
    );
    const latestTexts = useMemo(() => textsOfKnownOrder(latest, program, timezone), [latest, program, timezone]);
    // The program takes an order set by hand only with the gaps under which the saved one was made.
    const gapsFixed = manualOrder !== null && saved.settings !== null;
    const texts = { ...latestTexts, ...typed, ...(gapsFixed && textsOfGaps(saved.settings)) };
    const isSaving = useBusy();
    const busy = isSaving || previewAction.busy || draw.loading;

    // Another computer may have replaced the order for which the preview was made.
    const isOutdated = preview !== null && preview.proposal.expectedRevision !== saved.revision;
    const isOvertaken = preview !== null && inForce !== undefined && !isSameOrder(preview.follows, inForce.list);
    const shownPreview = isOutdated || isOvertaken ? null : preview;
    useUnsaved(!unsaved && shownPreview !== null && 'Порядок стартов из предпросмотра не сохранён.');

    // A preview is exactly what is saved, so it ends with the first change.
    function discardPreview() {
        setPreview(null);
        setSavedNoted(false);
        previewAction.setProblem(null);
        saveAction.setProblem(null);
    }

    // When the order was saved elsewhere in between, the page shows that one and keeps what was typed.
    const explain = (fallback: string) => (rejection: unknown) => {
        if (readErrorCode(rejection) === 'draw_stale') {
            setPreview(null);
            draw.reload();
        }
        return readErrorMessage(rejection, fallback);
    };

    function prepare() {
        discardPreview();
        void previewAction.run(
            { status: 'Готовим предпросмотр…', failure: explain('Не удалось подготовить предпросмотр.') },
            async () => {
                const proposal = makeProposal(texts, saved, program, manualOrder);
                const prepared = await invoke('preview_desktop_draw', { programId, proposal });
                setPreview({ ...prepared, follows: latest.current });
            },
        );
    }

    function save({ proposal, token }: DrawPreview, reason: string | null, replaceConfirmed: boolean) {
        void saveAction.run(
            { status: 'Сохраняем…', failure: explain('Не удалось сохранить стартовый лист.') },
            async () => {
                const order = { programId, proposal, token, reason, replaceConfirmed };
                const replaced = await invoke('save_desktop_draw', order);
                draw.replace(replaced);
                setPreview(null);
                setTyped({});
                setManual(null);
                setSavedHere({ revision: replaced.revision, confirmed: confirmedRevision });
                setSavedNoted(true);
            },
        );
    }

    async function refresh() {
        const newest = await invoke('get_desktop_draw', { programId });
        draw.replace(newest);
        return newest.revision;
    }

    const isJustSaved = isSavedNoted && isOwnLatest;
    const isBelowConfirmed = savedHere.confirmed > 0; // which is shown first
    const savedNotice = isJustSaved && <p role="status">Стартовый лист сохранён. Редакция {saved.revision}.</p>;
    const titleId = `draw-${program.id}`;
    const prepareId = `draw-prepare-${program.id}`;
    // The revision that may leave this computer. A list that lacks pairs stays here.
    const isComplete = saved.current !== null && findMissingStarts(saved.current, saved.rows).length === 0;
    const newest = isComplete ? saved.revision : 0;
    const known = { roster, program, rows: saved.rows, revision: saved.revision };
    // Whoever prints the order that is saved here sees on paper that another one is in force.
    const isOverruled = saved.current && confirmed && !isSameOrder(saved.current, confirmed.list);
    const lists = (
        <Busy value={isSaving}>
            {/* A new revision is what the secretary reads and prints next, also after the master list. */}
            <StartListDocument
                key={saved.revision}
                {...known}
                list={saved.current}
                printTarget={!exporting}
                warning={isOverruled ? 'Не подтверждён координатором' : undefined}
            />
        </Busy>
    );
    return (
        <Busy value={busy}>
            {exporting && (
                <ReportsPage
                    roster={roster}
                    coordinatorProgramId={program.id}
                    onBack={() => {
                        setExporting(false);
                        focusLater(() => exportButton.current);
                    }}
                />
            )}
            <section className="draw-workspace" aria-labelledby={titleId} hidden={exporting}>
                <header className="draw-controls" ref={isJustSaved && !isBelowConfirmed ? leadTo : null} tabIndex={-1}>
                    <h3 id={titleId}>{program.name}</h3>
                    <LoadProblem draw={draw} />
                    {!isBelowConfirmed && savedNotice}
                </header>
                <ConfirmedOrderState id={shared.orderId} confirmed={confirmed} onConnect={shared.showConnection} />
                {confirmed && !shared.isSaved && (
                    <div className="draw-controls">
                        <StartListDocument
                            {...known}
                            list={confirmed.list}
                            revision={confirmed.revision}
                            mode="confirmed"
                        />
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={busy}
                            ref={exportButton}
                            onClick={() => setExporting(true)}
                        >
                            Выгрузить подтверждённый лист
                        </button>
                    </div>
                )}
                {isBelowConfirmed && savedNotice && (
                    <div ref={leadTo} tabIndex={-1}>
                        {savedNotice}
                    </div>
                )}
                {saved.current && newest > 0 && (
                    <SavedOrderState saved={saved.current} confirmed={confirmed} onSend={shared.offer} />
                )}
                {saved.current && lists}
                {mode === 'working' && (
                    <WebDrawPanel
                        roster={roster}
                        programId={program.id}
                        rows={saved.rows}
                        newest={newest}
                        visible={visible && !exporting}
                    />
                )}
                {mode !== 'working' && newest > 0 && (
                    <TransferFileForm key={newest} programId={program.id} newest={newest} />
                )}
                {role && (role.mayCoordinate || role.mayFollow) && (
                    <LanDrawPanel
                        shared={shared}
                        role={role}
                        roster={roster}
                        program={program}
                        rows={saved.rows}
                        newest={newest}
                        visible={visible && !exporting}
                        onRefresh={refresh}
                    />
                )}
                <OrderForm
                    roster={roster}
                    program={program}
                    rows={saved.rows}
                    texts={texts}
                    onType={(changed) => {
                        discardPreview();
                        setTyped({ ...typed, ...changed });
                    }}
                    gapsFixed={gapsFixed}
                    manualOrder={manualOrder}
                    onManualOrderChange={(order) => {
                        if (!order && unsaved && !window.confirm(`${unsaved} Вернуться к жеребьёвке?`)) return;
                        discardPreview();
                        setManual(order && { begun: manual?.begun ?? order, order });
                    }}
                    knownList={shownPreview?.list ?? latest.current}
                    submitId={prepareId}
                    status={previewAction.status}
                    onSubmit={prepare}
                >
                    <ActionProblem action={previewAction} />
                    {!shownPreview && <ActionProblem action={saveAction} />}
                    {isOutdated && (
                        <Alert>
                            Тем временем появилась редакция {saved.revision}. Подготовьте предпросмотр ещё раз.
                        </Alert>
                    )}
                    {isOvertaken && !isOutdated && (
                        <Alert>
                            Тем временем координатор подтвердил редакцию {inForce.revision}. Подготовьте предпросмотр
                            ещё раз.
                        </Alert>
                    )}
                </OrderForm>
                {shownPreview && (
                    <section className="draw-preview" aria-label="Предпросмотр" ref={leadTo} tabIndex={-1}>
                        <StartListDocument {...known} list={shownPreview.list} mode="preview" />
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
                {!saved.current && lists}
            </section>
        </Busy>
    );
}
