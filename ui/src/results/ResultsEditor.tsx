import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { Busy, useBusy } from '../client/busy';
import type { JumpingSetup, ResultRow, ResultSaveCommand } from '../client/records';
import { useLoad } from '../client/useLoad';
import { useWorkspaceInvoker } from '../client/workspace';
import type { EditorProps } from '../competition/pages';
import { Alert } from '../controls/Alert';
import { makeWay, useLaterFocus } from '../controls/focus';
import { useUnsaved } from '../controls/unsaved';
import { JumpingExchangePanel, type WantedReview } from '../exchange/JumpingExchangePanel';
import { ClassPlacesPanel } from './ClassPlacesPanel';
import { JumpingTimeNormsForm, OverruledNorms, showNorms, UnsavedNorms } from './JumpingTimeNormsForm';
import { PerformanceTable } from './PerformanceTable';
import { ProtocolEntryForm } from './ProtocolEntryForm';
import { findGap, listFields } from './protocolFields';
import { useShownOrder } from './useShownOrder';
import { useFormTexts } from './useFormTexts';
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
    const [refused, setRefused] = useState<ResultRow | null>(null); // when the operator had left its form
    const [wantedReview, setWantedReview] = useState<WantedReview | null>(null);
    const shown = useRef(selected);
    shown.current = selected;
    const section = useRef<HTMLElement>(null);
    const focusLater = useLaterFocus();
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
    const typedRows = state?.rows.filter(({ performanceId }) => typed.includes(performanceId)) ?? [];
    const typedPairs = typedRows.map(({ entryIds }) => entryLabel(entryIds[0])).join('; ');
    useUnsaved(
        typed.length > 0 && 'Есть несохранённые протоколы.',
        `Не сохранены протоколы программы «${program.name}»: ${typedPairs}.`,
    );
    const classNames = ({ entryIds }: ResultRow) =>
        entryIds
            .map((id) => program.classes.find(({ id: classId }) => classId === entries.get(id)?.classId)?.name)
            .filter(Boolean)
            .join(', ');

    const findForm = ({ performanceId }: ResultRow) =>
        document.getElementById(`protocol-${performanceId}`)?.parentElement;
    const focusPair = (row: ResultRow | undefined) =>
        focusLater(() => section.current?.querySelector(`button[value="${row?.performanceId}"]`));

    function select({ performanceId, current }: ResultRow) {
        setSelected(performanceId);
        setStatus(null);
        // A protocol that is typed in part goes on at its first gap. A confirmed one is opened to be corrected.
        focusLater(() => {
            const form = section.current?.querySelector<HTMLFormElement>('section.results-form:not([hidden]) > form');
            const fields = form ? listFields(form, state!.profile) : [];
            const gap = findGap(fields);
            return gap && !(current?.paperConfirmed && gap.name === 'transferred') ? gap : fields[0];
        });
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
        focusPair(configured.rows.find(({ performanceId }) => performanceId === selected) ?? configured.rows[0]);
        return configured.jumpingSetup;
    }

    // A protocol without gaps lets the operator go on to the next pair at once. Others may come back to be completed.
    async function submit(row: ResultRow, command: ResultSaveCommand, hasGaps: boolean) {
        setStatus(null);
        const { performanceId } = row;
        const at = state!.rows.findIndex((row) => row.performanceId === performanceId);
        const goOn = () => command.paperConfirmed && focusPair(state!.rows[at + 1] ?? row);
        if (!hasGaps) goOn();
        const focused = document.activeElement;
        try {
            const saved = await invoke('save_desktop_result', { programId, performanceId, command });
            results.replace(saved);
            setStatus(
                command.paperConfirmed
                    ? 'Подтверждённый протокол сохранён, результат рассчитан.'
                    : 'Черновик сохранён.',
            );
            if (hasGaps && [focused, document.body].includes(document.activeElement)) goOn();
            return saved.rows.find((row) => row.performanceId === performanceId)!.current!;
        } catch (rejection) {
            const { activeElement: now, body } = document;
            const isThere = now === body || findForm(row)?.contains(now);
            if (shown.current !== performanceId || !isThere) setRefused(row);
            throw rejection;
        }
    }

    const refresh = async () => results.replace(await load());

    // The chosen pair is what the operator works on: its form comes to the top of the window.
    useEffect(() => {
        if (selected) document.getElementById(`protocol-${selected}`)?.scrollIntoView();
    }, [selected]);

    const isJumping = state?.profile.discipline === 'show_jumping';
    const canEnter = !isJumping || state.jumpingSetup !== null;
    const unsavedNorms = hasUnsavedNorms && (
        <UnsavedNorms onShow={() => section.current!.querySelector<HTMLElement>('button[name="norms"]')!.focus()} />
    );
    // What is typed for a pair stays in its form, hidden, while another pair is chosen.
    const isOpen = ({ performanceId: id }: ResultRow) => id === selected || typed.includes(id);
    const renderForm = (row: ResultRow) => (
        <ProtocolEntryForm
            key={row.performanceId}
            state={state!}
            row={row}
            label={entryLabel(row.entryIds[0])}
            hidden={row.performanceId !== selected}
            onTyped={(isTyped) =>
                setTyped((typed) =>
                    isTyped ? [...typed, row.performanceId] : typed.filter((id) => id !== row.performanceId),
                )
            }
            onLeave={() => focusPair(row)}
            submit={(command, hasGaps) => submit(row, command, hasGaps)}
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
            onFocus={({ target }) => refused && findForm(refused)?.contains(target) && setRefused(null)}
        >
            <header>
                <h2 id={titleId}>{readOnly ? 'Сохранённые результаты' : 'Ввод результатов'}</h2>
                <p className="muted">
                    {program.name}
                    {state && state.profile.label !== program.name && ` · ${state.profile.label}`}
                </p>
                {status && (
                    <p role="status" className="results-saved" ref={makeWay} onAnimationEnd={() => setStatus(null)}>
                        {status}
                    </p>
                )}
                {hasNewer && visible && (
                    <div className="results-newer" ref={makeWay}>
                        <p role="status">Порядок стартов изменился. На странице — прежний.</p>
                        <button type="button" className="button-secondary" disabled={busy} onClick={showNewest}>
                            Показать новый порядок
                        </button>
                    </div>
                )}
                {refused && (
                    <p role="alert" className="results-refused" ref={makeWay}>
                        Протокол не сохранён: {entryLabel(refused.entryIds[0])}. Откройте его снова.
                    </p>
                )}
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
