import { useCallback, useRef, useState } from 'react';
import { Alert } from '../base/Alert';
import { leadTo, useLaterFocus } from '../base/focus';
import { Busy, useBusy } from '../client/busy';
import type { ConfirmedDraw, ProgramDraw } from '../client/records';
import { ActionOutcome } from '../client/useAction';
import { useLoad, type Loaded } from '../client/useLoad';
import { useWorkspaceInvoker } from '../client/workspace';
import type { EditorProps } from '../competition/pages';
import { useOffice } from '../coordination/Office';
import { OfficeOrder } from '../coordination/OfficeOrder';
import { OrderSaying } from '../coordination/OrderSaying';
import { useSharedOrder } from '../coordination/useSharedOrder';
import { findMissingStarts } from '../lists/orderTexts';
import { StartListDocument } from '../lists/StartListDocument';
import { ReportsPage } from '../reports/ReportsPage';
import { LanDrawPanel } from './LanDrawPanel';
import { NextOrder } from './NextOrder';
import { TransferFileForm } from './TransferFileForm';
import { WebDrawPanel } from './WebDrawPanel';
import './draw.css';

// The start order of one program: the saved list, the preparation of the next one, and its way to the web site.
export function DrawPage(props: EditorProps) {
    const invoke = useWorkspaceInvoker();
    const { id } = props.program;
    const { confirmed } = useOffice();
    const read = useCallback(() => invoke('get_desktop_draw', { programId: id }), [invoke, id, confirmed]);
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

function SavedList({ roster, program, saved }: EditorProps & { saved: ProgramDraw }) {
    const { revision, list } = saved.office?.inForce ?? { revision: saved.revision, list: saved.current };
    if (!list) return <p>Стартовый лист ещё не сохранён.</p>;
    return <StartListDocument {...{ roster, program, revision, list }} rows={saved.rows} mode="readonly" />;
}

const LoadProblem = ({ draw: { failure, reload } }: { draw: Loaded<ProgramDraw> }) =>
    failure && (
        <div>
            <Alert>{failure.text}</Alert>
            <button type="button" onClick={reload}>
                Повторить
            </button>
        </div>
    );

// Two coordinators may give their orders the same number.
const identify = (order: ConfirmedDraw | null) => order && JSON.stringify([order.revision, order.list.items]);

interface Props extends EditorProps {
    draw: Loaded<ProgramDraw>;
    saved: ProgramDraw;
}

function DrawWorkspace({ roster, program, mode, visible, draw, saved }: Props) {
    const { role } = useOffice();
    const isSaving = useBusy();
    const [preparing, setPreparing] = useState(false);
    const busy = isSaving || preparing;
    const [exporting, setExporting] = useState(false); // the confirmed list
    const exportButton = useRef<HTMLButtonElement>(null);
    const focusLater = useLaterFocus();

    // The revision that may leave this computer. A list that lacks pairs stays here.
    const isComplete = saved.current !== null && findMissingStarts(saved.current, saved.rows).length === 0;
    const newest = isComplete ? saved.revision : 0;
    const readAnew = () => draw.refresh().catch(draw.reload);
    const shared = useSharedOrder(program.id, saved, newest, readAnew, !draw.loading);

    // Another order than the saved one may hold. A coordinator without a reserve makes what it confirms its own next revision, so that
    // what is saved there is never older.
    const { inForce = null, overrulesSaved = false } = saved.office ?? {};
    const isSaved = saved.current !== null && !overrulesSaved;
    const { isHost } = shared.state;

    // The last revision that was saved on this page, and the confirmed one that was known then.
    const [savedHere, setSavedHere] = useState({ revision: 0, confirmed: identify(null) });
    const [isSavedNoted, setSavedNoted] = useState(false); // until the next change, here or elsewhere
    const isOwnLatest = savedHere.revision === saved.revision && savedHere.confirmed === identify(inForce);
    if (isSavedNoted && !isOwnLatest) setSavedNoted(false); // for good, though that order may be the latest again
    const isJustSaved = isSavedNoted && isOwnLatest;
    const isBelowConfirmed = savedHere.confirmed !== null; // which is shown first

    function noteSaved(next: ProgramDraw) {
        draw.replace(next);
        setSavedHere({ revision: next.revision, confirmed: identify(next.office?.inForce ?? null) });
        setSavedNoted(true);
    }

    const savedNotice = isJustSaved && <p role="status">Стартовый лист сохранён. Редакция {saved.revision}.</p>;
    const titleId = `draw-${program.id}`;
    const known = { roster, program, rows: saved.rows };
    const lists = (
        <Busy value={isSaving}>
            {/* A new revision is what the secretary reads and prints next, also after the master list. */}
            <StartListDocument
                key={saved.revision}
                {...known}
                revision={saved.revision}
                list={saved.current}
                printTarget={!exporting}
                warning={overrulesSaved ? 'Не подтверждён координатором' : undefined}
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
                <OfficeOrder
                    {...known}
                    shared={shared}
                    confirmed={isHost && isSaved ? null : inForce}
                    exportRef={exportButton}
                    onExport={() => setExporting(true)}
                />
                {isBelowConfirmed && savedNotice && (
                    <div ref={leadTo} tabIndex={-1}>
                        {savedNotice}
                    </div>
                )}
                <OrderSaying
                    id={shared.state.inForce ? undefined : shared.orderId}
                    shared={shared}
                    saying={shared.state.saved}
                />
                {shared.outcome.place === 'order' && <ActionOutcome action={shared.outcome.action} />}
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
                        onRefresh={async () => (await draw.refresh()).revision}
                    />
                )}
                <NextOrder
                    {...known}
                    saved={saved}
                    confirmed={isSaved || isHost || isOwnLatest ? null : inForce}
                    isSentHere={isSaved && inForce !== null && shared.proposal.mayBeSent(inForce.revision)}
                    onBusyChange={setPreparing}
                    onChange={() => setSavedNoted(false)}
                    onBeforeSave={shared.proposal.letGo}
                    onSaved={noteSaved}
                    onStale={draw.reload}
                />
                {!saved.current && lists}
            </section>
        </Busy>
    );
}
