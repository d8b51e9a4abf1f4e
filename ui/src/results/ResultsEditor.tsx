import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { Alert } from '../base/Alert';
import { makeWay } from '../base/focus';
import { Busy, useBusy } from '../client/busy';
import type { JumpingSetup, ResultRow, ResultSaveCommand } from '../client/records';
import { useLoad } from '../client/useLoad';
import { useWorkspaceInvoker } from '../client/workspace';
import type { EditorProps } from '../competition/pages';
import { useUnsaved } from '../controls/unsaved';
import { JumpingExchangePanel, type WantedReview } from '../exchange/JumpingExchangePanel';
import { ClassPlacesPanel } from './ClassPlacesPanel';
import { JumpingTimeNormsForm, OverruledNorms, showNorms, UnsavedNorms } from './JumpingTimeNormsForm';
import { PerformanceTable } from './PerformanceTable';
import { ProtocolEntryForm } from './ProtocolEntryForm';
import { useLostDigits } from './useLostDigits';
import { useSaveTurns } from './useSaveTurns';
import { useShownOrder } from './useShownOrder';
import { useFormTexts } from './useFormTexts';
import { useWayThroughPairs } from './useWayThroughPairs';
import './results.css';

// The results of one program: entered pair by pair, with the places that follow from them.
export function ResultsEditor(props: EditorProps) {
    const { roster, program, visible, onOpen, mode, cloudScoreRevision, reconciling = false } = props;
    const busy = useBusy();
    const readOnly = mode === 'handoff';
    const programId = program.id;
    const invoke = useWorkspaceInvoker();
    const load = useCallback(() => invoke('get_desktop_results', { programId }), [invoke, programId]);
    const read = useCallback(() => load(), [load, cloudScoreRevision]);
    const results = useLoad(read, 'Не удалось открыть ввод результатов.');
    const { failure } = results;
    const { state, hasNewer, showNewest, doubt } = useShownOrder(programId, results, visible);
    const [selected, setSelected] = useState<string>();
    const [typed, setTyped] = useState<string[]>([]); // the performances whose forms hold what is not saved
    const [status, setStatus] = useState<string | null>(null);
    const [refused, setRefused] = useState<string[]>([]); // the performances whose protocols could not be saved
    const [hasForm, setHasForm] = useState(false); // the operator works in the form of the selected one
    if (hasForm && !visible) setHasForm(false); // what is hidden loses the focus unheard
    const [wantedReview, setWantedReview] = useState<WantedReview | null>(null);
    const section = useRef<HTMLElement>(null);
    const isStopped = useLostDigits(section, readOnly);
    const turns = useSaveTurns();
    const way = useWayThroughPairs(section, state, isStopped);
    const norms = useFormTexts(state?.jumpingSetup ?? null, showNorms);
    const areNormsFixed = state?.rows.some(({ current }) => current) ?? false;
    const hasUnsavedNorms = norms.isTyped && !areNormsFixed;
    useUnsaved(
        hasUnsavedNorms && 'Есть несохранённые нормы времени.',
        `Не сохранены нормы времени программы «${program.name}».`,
    );

    const entries = useMemo(() => new Map(roster.entries.map((entry) => [entry.id, entry])), [roster]);
    const entryLabel = (id: string | undefined) => {
        const entry = entries.get(id ?? '');
        return entry ? `${entry.athleteName} · ${entry.horseName}` : 'Пара';
    };
    const namePairs = (performanceIds: string[]) =>
        (state?.rows ?? [])
            .filter(({ performanceId }) => performanceIds.includes(performanceId))
            .map(({ entryIds }) => entryLabel(entryIds[0]))
            .join('; ');
    useUnsaved(
        typed.length > 0 && 'Есть несохранённые протоколы.',
        `Не сохранены протоколы программы «${program.name}»: ${namePairs(typed)}.`,
    );
    const classNames = ({ entryIds }: ResultRow) =>
        entryIds
            .map((id) => program.classes.find(({ id: classId }) => classId === entries.get(id)?.classId)?.name)
            .filter(Boolean)
            .join(', ');

    function select(row: ResultRow) {
        setSelected(row.performanceId);
        setStatus(null);
        way.open(row, refused.includes(row.performanceId));
    }

    async function configure(expectedRevision: number, timing: JumpingSetup['timing'], timeAllowed: string[]) {
        setStatus(null);
        const configured = await invoke('configure_desktop_jumping', {
            programId,
            expectedRevision,
            timing,
            timeAllowed,
        });
        results.replace(configured);
        setStatus('Нормы времени сохранены.');
        way.leadTo(configured.rows.find(({ performanceId }) => performanceId === selected) ?? configured.rows[0]);
        return configured.jumpingSetup;
    }

    async function submit({ performanceId, current }: ResultRow, command: ResultSaveCommand) {
        setStatus(null);
        const saved = await invoke('save_desktop_result', { programId, performanceId, command });
        results.replace(saved);
        const draft = current?.paperConfirmed
            ? 'Черновик сохранён. Результат вернётся в зачёт, когда протокол будет подтверждён.'
            : 'Черновик сохранён.';
        setStatus(command.paperConfirmed ? 'Подтверждённый протокол сохранён, результат рассчитан.' : draft);
        return saved.rows.find((row) => row.performanceId === performanceId)!.current!;
    }

    const refresh = async () => results.replace(await load());
    const noteFocus = (element: Element | null) => setHasForm(Boolean(element?.closest('section.results-form')));
    const toOpen = refused.filter((id) => id !== selected || !hasForm);

    // The chosen pair is what the operator works on: its form comes to the top of the window, unless its next field lies too far
    // below that.
    useEffect(() => {
        const title = selected && document.getElementById(`protocol-${selected}`);
        if (!title) return;
        title.scrollIntoView();
        title.parentElement!.querySelector(':focus')?.scrollIntoView({ block: 'nearest' });
    }, [selected]);

    const isJumping = state?.profile.discipline === 'show_jumping';
    const canEnter = !isJumping || state.jumpingSetup !== null;
    const unsavedNorms = hasUnsavedNorms && (
        <UnsavedNorms onShow={() => section.current!.querySelector<HTMLElement>('button[name="norms"]')!.focus()} />
    );
    // What is typed for a pair stays in its form, hidden, while another pair is chosen.
    const isOpen = ({ performanceId: id }: ResultRow) => id === selected || typed.includes(id) || refused.includes(id);
    const note =
        (change: typeof setTyped, { performanceId }: ResultRow) =>
        (isNoted: boolean) =>
            change((noted) => (isNoted ? [...noted, performanceId] : noted.filter((id) => id !== performanceId)));
    const renderForm = (row: ResultRow) => (
        <ProtocolEntryForm
            key={row.performanceId}
            state={state!}
            row={row}
            label={entryLabel(row.entryIds[0])}
            hidden={row.performanceId !== selected}
            maySave={!hasUnsavedNorms && (!busy || turns.count > 0)}
            onTyped={note(setTyped, row)}
            onRefused={note(setRefused, row)}
            onLeave={() => way.leadTo(row)}
            onNext={(wasCorrected) => way.leadOnFrom(row, wasCorrected)}
            inTurn={turns.inTurn}
            submit={(command) => submit(row, command)}
            history={() => invoke('get_desktop_result_history', { programId, performanceId: row.performanceId })}
            latest={async () => {
                const { rows, jumpingSetup } = await load();
                const latest = rows.find(({ performanceId }) => performanceId === row.performanceId);
                return { current: latest?.current ?? null, setup: jumpingSetup };
            }}
            acceptSetup={(jumpingSetup) => results.replace({ ...results.value!, jumpingSetup })}
            refresh={refresh}
            onReview={() =>
                isJumping
                    ? setWantedReview({ performanceId: row.performanceId })
                    : onOpen('exchange', row.performanceId)
            }
            notice={unsavedNorms || (norms.isTyped && <OverruledNorms norms={norms} />)}
        />
    );
    const titleId = `results-${program.id}`;
    return (
        <section
            className="results-workspace"
            aria-labelledby={titleId}
            aria-busy={!state && !failure}
            ref={section}
            onKeyDownCapture={way.checkKey}
            onFocusCapture={way.checkFocus}
            onFocus={({ target }) => noteFocus(target)}
            onBlur={({ relatedTarget }) => noteFocus(relatedTarget)}
        >
            <header>
                <h2 id={titleId}>{readOnly ? 'Сохранённые результаты' : 'Ввод результатов'}</h2>
                <p className="muted">
                    {program.name}
                    {state && state.profile.label !== program.name && ` · ${state.profile.label}`}
                </p>
                {/* Whatever comes or goes there makes way anew. */}
                <div className="results-messages" ref={(messages) => makeWay(messages, isStopped)}>
                    {isStopped && (
                        <p role="alert" className="results-stopped">
                            Ввод остановлен: здесь ничего не вводится. Проверьте последние протоколы, затем нажмите Esc.
                            Начатый протокол откроется на первом пропуске.
                        </p>
                    )}
                    {toOpen.length > 0 && (
                        <p role="alert" className="results-refused">
                            {toOpen.length === 1
                                ? `Протокол не сохранён: ${namePairs(toOpen)}. Откройте его снова.`
                                : `Протоколы не сохранены: ${namePairs(toOpen)}. Откройте их снова.`}
                        </p>
                    )}
                    {turns.isLong && <p role="status">Сохраняем протоколы по очереди. Осталось — {turns.count}.</p>}
                    {status && (
                        <p
                            role="status"
                            className="results-saved"
                            style={{ animationDuration: `${Math.max(4, status.length / 12)}s` }} // time to read it
                            onAnimationEnd={() => setStatus(null)}
                        >
                            {status}
                        </p>
                    )}
                    {hasNewer && visible && (
                        <div className="results-newer">
                            <p role="status">Порядок стартов изменился. На странице — прежний.</p>
                            <button type="button" className="button-secondary" disabled={busy} onClick={showNewest}>
                                Показать новый порядок
                            </button>
                        </div>
                    )}
                </div>
            </header>
            {failure && (
                <div className="card">
                    <Alert>{failure.text}</Alert>
                    <button type="button" onClick={results.reload}>
                        Повторить загрузку
                    </button>
                </div>
            )}
            {!state && !failure && <p role="status">Открываем результаты…</p>}
            {doubt && <Alert>{doubt}</Alert>}
            {state && (
                <div className="results-workspace" hidden={failure !== null && failure.code !== 'workspace_busy'}>
                    {isJumping && !readOnly && (
                        <JumpingTimeNormsForm
                            state={state}
                            norms={norms}
                            fixed={areNormsFixed}
                            configure={configure}
                            refresh={refresh}
                        />
                    )}
                    {isJumping && !readOnly && (
                        <Busy value={busy || reconciling}>
                            <JumpingExchangePanel
                                programId={program.id}
                                roster={roster}
                                results={state}
                                isManaged={mode !== 'local'}
                                visible={visible}
                                wanted={wantedReview}
                                entryLabel={entryLabel}
                                onResults={results.replace}
                                hindrance={unsavedNorms}
                            />
                        </Busy>
                    )}
                    <PerformanceTable
                        state={state}
                        entryLabel={entryLabel}
                        classNames={classNames}
                        selected={selected}
                        typed={typed}
                        disabled={!canEnter}
                        onSelect={readOnly ? undefined : select}
                    />
                    {canEnter && !readOnly && (
                        <Busy value={busy || hasUnsavedNorms}>{state.rows.filter(isOpen).map(renderForm)}</Busy>
                    )}
                    <ClassPlacesPanel state={state} program={program} entryLabel={entryLabel} />
                </div>
            )}
        </section>
    );
}
