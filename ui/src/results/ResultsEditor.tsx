import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { readErrorCode } from '../client/errors';
import type { ResultRow, ResultSaveCommand } from '../client/records';
import { useResultsApi, type JumpingTiming } from '../client/results';
import { useLoad } from '../client/useLoad';
import type { EditorProps } from '../competition/sections';
import { useLaterFocus } from '../controls/focus';
import { JumpingExchangePanel } from '../exchange/JumpingExchangePanel';
import { ClassPlacesPanel } from './ClassPlacesPanel';
import { JumpingTimeNormsForm } from './JumpingTimeNormsForm';
import { PerformanceTable } from './PerformanceTable';
import { ProtocolEntryForm } from './ProtocolEntryForm';
import { listFields } from './protocolInput';
import { useEntryForms } from './useEntryForms';
import './results.css';

interface Props extends EditorProps {
    // Given for a managed working copy: rises when results arrive from the web service. They do not wipe what is typed.
    cloudScoreRevision?: number;
}

// The results of one program: entered pair by pair, with the places that follow from them.
export function ResultsEditor(props: Props) {
    const { roster, program, visible, saving, onSavingChange, readOnly = false, cloudScoreRevision } = props;
    const api = useResultsApi();
    const read = useCallback(() => api.getDesktopResults(program.id), [api, program.id, cloudScoreRevision]);
    const results = useLoad(read, 'Не удалось открыть ввод результатов.');
    const { value: state, failure } = results;
    const [selected, setSelected] = useState<string>();
    const forms = useEntryForms(cloudScoreRevision === undefined);
    const [status, setStatus] = useState<string | null>(null);
    const section = useRef<HTMLElement>(null);
    const focusLater = useLaterFocus();

    const entries = useMemo(() => new Map(roster.entries.map((entry) => [entry.id, entry])), [roster]);
    const entryLabel = (id: string | undefined) => {
        const entry = entries.get(id ?? '');
        return entry ? `${entry.athleteName} · ${entry.horseName}` : 'Пара';
    };
    const classNames = ({ entryIds }: ResultRow) =>
        entryIds
            .map((id) => program.classes.find(({ id: classId }) => classId === entries.get(id)?.classId)?.name)
            .filter(Boolean)
            .join(', ');

    const focusPair = (row: ResultRow | undefined) =>
        focusLater(() => section.current?.querySelector(`button[value="${row?.performanceId}"]`));
    const findField = (name: string) =>
        section.current?.querySelector<HTMLInputElement>(`section.results-form:not([hidden]) [name="${name}"]`);

    function select(performanceId: string) {
        setSelected(performanceId);
        setStatus(null);
        // A protocol that is typed in part goes on at its first gap.
        focusLater(() => {
            const fields = state ? listFields(state.profile).map(findField) : [];
            return fields.find((field) => field?.value === '') ?? fields[0];
        });
    }

    async function configure(timing: JumpingTiming, timeAllowed: string[]) {
        setStatus(null);
        const revision = state?.jumpingSetup?.revision ?? 0;
        results.replace(await api.configureDesktopJumping(program.id, revision, timing, timeAllowed));
        setStatus('Нормы времени сохранены.');
        focusPair(state?.rows[0]);
    }

    async function submit(row: ResultRow, command: ResultSaveCommand, nextField: string) {
        setStatus(null);
        const { performanceId } = row;
        const saved = await api.saveDesktopResult(program.id, performanceId, command).catch((rejection: unknown) => {
            if (readErrorCode(rejection) === 'results_stale') forms.keep(row);
            throw rejection;
        });
        results.replace(saved);
        forms.renew(performanceId);
        if (command.paperConfirmed) {
            setStatus('Подтверждённый протокол сохранён, результат рассчитан.');
            const at = saved.rows.findIndex((row) => row.performanceId === performanceId);
            focusPair(saved.rows[at + 1] ?? saved.rows[at]);
        } else {
            setStatus('Черновик сохранён.');
            focusLater(() => findField(nextField));
        }
    }

    const refresh = async () => results.replace(await api.getDesktopResults(program.id));

    // Another section may have changed the order of the starts meanwhile.
    const { reload } = results;
    const wasHidden = useRef(false);
    useEffect(() => {
        if (visible && wasHidden.current) reload();
        wasHidden.current = !visible;
    }, [visible, reload]);

    // The chosen pair is what the operator works on: its form comes to the top of the window.
    useEffect(() => {
        if (selected) document.getElementById(`protocol-${selected}`)?.scrollIntoView();
    }, [selected]);

    const isJumping = state?.profile.discipline === 'show_jumping';
    const canEnter = !isJumping || state.jumpingSetup !== null;
    // What is typed for a pair stays in its form, hidden, while another pair is chosen.
    const isOpen = (row: ResultRow) => row.performanceId === selected || forms.isTyped(row);
    const renderForm = (row: ResultRow) => (
        <ProtocolEntryForm
            key={forms.keyOf(row)}
            state={state!}
            row={row}
            label={entryLabel(row.entryIds[0])}
            hidden={row.performanceId !== selected}
            busy={saving}
            onBusyChange={onSavingChange}
            onTyped={(typed) => forms.noteTyped(row, typed)}
            submit={(command, nextField) => submit(row, command, nextField)}
            history={() => api.getDesktopResultHistory(program.id, row.performanceId)}
            latest={async () => {
                const { rows, jumpingSetup } = await api.getDesktopResults(program.id);
                const latest = rows.find(({ performanceId }) => performanceId === row.performanceId);
                return { current: latest?.current ?? null, setup: jumpingSetup };
            }}
            acceptSetup={(jumpingSetup) => results.replace({ ...state!, jumpingSetup })}
            refresh={async () => {
                await refresh();
                forms.renew(row.performanceId);
            }}
        />
    );
    const titleId = `results-${program.id}`;
    return (
        <section className="results-workspace" aria-labelledby={titleId} aria-busy={!state && !failure} ref={section}>
            <header>
                <h2 id={titleId}>{readOnly ? 'Сохранённые результаты' : 'Ввод результатов'}</h2>
                <p className="muted">
                    {program.name}
                    {state && state.profile.label !== program.name && ` · ${state.profile.label}`}
                </p>
                {status && (
                    <p role="status" className="results-saved" onAnimationEnd={() => setStatus(null)}>
                        {status}
                    </p>
                )}
            </header>
            {failure && (
                <div className="card">
                    <p className="error" role="alert">
                        {failure.text}
                    </p>
                    <button type="button" onClick={results.reload}>
                        Повторить загрузку
                    </button>
                </div>
            )}
            {!state && !failure && <p role="status">Открываем результаты…</p>}
            {state && (
                <div className="results-workspace" hidden={failure !== null && failure.code !== 'workspace_busy'}>
                    {isJumping && !readOnly && (
                        <JumpingTimeNormsForm
                            key={`${state.jumpingSetup?.revision} ${state.rows.some(({ current }) => current)}`}
                            state={state}
                            busy={saving}
                            onBusyChange={onSavingChange}
                            configure={configure}
                            refresh={refresh}
                        />
                    )}
                    {isJumping && !readOnly && (
                        <JumpingExchangePanel
                            programId={program.id}
                            timezone={roster.competition.timezone}
                            results={state}
                            visible={visible}
                            saving={saving}
                            onSavingChange={onSavingChange}
                            entryLabel={entryLabel}
                            onResults={results.replace}
                        />
                    )}
                    <PerformanceTable
                        state={state}
                        entryLabel={entryLabel}
                        classNames={classNames}
                        selected={selected}
                        isTyped={forms.isTyped}
                        disabled={saving || !canEnter}
                        onSelect={readOnly ? undefined : select}
                    />
                    {canEnter && !readOnly && state.rows.filter(isOpen).map(renderForm)}
                    <ClassPlacesPanel state={state} program={program} entryLabel={entryLabel} />
                </div>
            )}
        </section>
    );
}
