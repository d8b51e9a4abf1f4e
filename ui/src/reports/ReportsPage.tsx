import { useCallback, useEffect, useId, useRef, useState } from 'react';
import { Alert } from '../base/Alert';
import { formatDay } from '../base/times';
import { glideTo, intoView } from '../base/focus';
import { readBlobAsBase64 } from '../client/files';
import { useBusy } from '../client/busy';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type { ReportPreview, ReportSelection, Roster, SavedFileLocation } from '../client/records';
import { ActionProblem, ActionStatus } from '../client/useAction';
import { useLoad } from '../client/useLoad';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import { hasRules } from '../competition/programs';
import { Choice } from '../controls/Choice';
import { useLoss } from '../controls/unsaved';
import { useOffice } from '../coordination/Office';
import { useOrderState } from '../coordination/useOrderState';
import { buildReportXlsx } from './buildReportXlsx';
import { ReportDocumentView } from './ReportDocumentView';
import './reports.css';

interface Props {
    roster: Roster;
    // Given together, they fix the document to the confirmed start list of this program.
    coordinatorProgramId?: string;
    onBack?: () => void;
}

const documents: Record<ReportSelection['kind'], { label: string; ofProgram?: true; ofClass?: true }> = {
    master_list: { label: 'Мастер-лист' },
    start_list: { label: 'Стартовый лист', ofProgram: true },
    coordinator_start_list: { label: 'Подтверждённый стартовый лист', ofProgram: true },
    technical_results: { label: 'Технические результаты', ofProgram: true, ofClass: true },
    final_protocol: { label: 'Итоговый протокол' },
};

// The documents of the competition office: chosen, looked at, and saved as files exactly as they were looked at.
export function ReportsPage(props: Props) {
    const { roster, coordinatorProgramId, onBack } = props;
    const invoke = useWorkspaceInvoker();
    const { confirmed } = useOffice();
    const busy = useBusy();
    const loss = useLoss();
    const action = useWorkspaceAction();
    const [selection, setSelection] = useState<ReportSelection>(
        coordinatorProgramId === undefined
            ? { kind: 'master_list', programId: null, classId: null }
            : { kind: 'coordinator_start_list', programId: coordinatorProgramId, classId: null },
    );
    const [preview, setPreview] = useState<ReportPreview | null>(null);
    const [file, setFile] = useState<SavedFileLocation | null>(null);
    const titleId = useId();
    const prepareId = useId();
    const actions = useRef<HTMLDivElement>(null);

    // A new preview comes into sight, below the buttons that save it.
    useEffect(() => {
        if (preview) glideTo(actions.current!);
    }, [preview]);

    const { ofProgram, ofClass } = documents[selection.kind];
    const isConfirmed = selection.kind === 'coordinator_start_list';
    const onlyReceived = isConfirmed && coordinatorProgramId === undefined;
    const programs = onlyReceived ? roster.programs.filter(({ id }) => confirmed.has(id)) : roster.programs;
    const program = programs.find(({ id }) => id === selection.programId);
    const classes = program?.classes ?? [];
    const complete = (!ofProgram || program) && (!ofClass || classes.some(({ id }) => id === selection.classId));

    function select(selection: ReportSelection) {
        setSelection(selection);
        setPreview(null);
        setFile(null);
        action.setProblem(null);
    }

    // A preview that may no longer be true is taken away, so that nobody reads from it or saves it. The next one is a key
    // press away.
    const explain = (fallback: string) => (rejection: unknown) => {
        const code = readErrorCode(rejection);
        const text =
            code === 'report_stale'
                ? 'Данные изменились. Подготовьте новый предпросмотр.'
                : readErrorMessage(rejection, fallback);
        if (code !== 'report_stale' && code !== 'score_sync_pending' && code !== 'jumping_sync_pending') return text;
        setPreview(null);
        return { text, field: prepareId };
    };

    function prepare() {
        setPreview(null);
        setFile(null);
        void action.run(
            { status: 'Подготавливаем предпросмотр…', failure: explain('Не удалось подготовить предпросмотр.') },
            async () => setPreview(await invoke('prepare_desktop_report', { selection })),
        );
    }

    function save(status: string, write: (preview: ReportPreview) => Promise<SavedFileLocation>) {
        if (!preview) return;
        setFile(null);
        void action.run({ status, failure: explain('Не удалось сохранить файл. Повторите попытку.') }, async () =>
            setFile(await write(preview)),
        );
    }

    const saveXlsx = () =>
        save('Сохраняем XLSX…', async ({ model, token }) =>
            invoke('save_desktop_report_xlsx', {
                selection,
                token,
                bytesBase64: await readBlobAsBase64(await buildReportXlsx(model)),
            }),
        );

    // The program prints the preview from this page.
    const savePdf = () =>
        save('Сохраняем PDF…', ({ token }) => invoke('save_desktop_report_pdf', { selection, token }));

    const openFolder = () =>
        void action.run(
            { status: 'Открываем папку выгрузок…', failure: explain('Не удалось открыть папку выгрузок.') },
            () => invoke('open_desktop_report_folder'),
        );

    return (
        <section className="report-workspace" aria-labelledby={titleId}>
            <div className="card roster-program draw-controls">
                {onBack && (
                    <button type="button" className="button-secondary" autoFocus disabled={busy} onClick={onBack}>
                        К стартовым листам
                    </button>
                )}
                <h2 id={titleId}>{onBack ? 'Выгрузка подтверждённого листа' : 'Выгрузки'}</h2>
                {onBack && <p>{program?.name}</p>}
                <p className="muted">Файлы сохраняются в локальной папке выгрузок.</p>
                <form
                    className="draw-controls"
                    onSubmit={(event) => {
                        event.preventDefault();
                        if (complete) prepare();
                    }}
                >
                    {!onBack && (
                        <fieldset className="report-workspace-fields" disabled={busy}>
                            <legend className="report-workspace-legend">Параметры документа</legend>
                            <label>
                                Вид документа
                                <select
                                    value={selection.kind}
                                    onChange={(event) =>
                                        select({
                                            kind: event.target.value as ReportSelection['kind'],
                                            programId: null,
                                            classId: null,
                                        })
                                    }
                                >
                                    {Object.entries(documents).map(([kind, { label }]) => {
                                        const missing = kind === 'coordinator_start_list' && confirmed.size === 0;
                                        return (
                                            <option key={kind} value={kind} disabled={missing}>
                                                {label}
                                                {missing && ' (лист ещё не получен)'}
                                            </option>
                                        );
                                    })}
                                </select>
                            </label>
                            {ofProgram && (
                                <Choice
                                    label="Программа"
                                    empty="Выберите программу"
                                    required
                                    value={selection.programId ?? ''}
                                    options={Object.fromEntries(
                                        programs.map(({ id, name, day }) => [id, `${name} · ${formatDay(day)}`]),
                                    )}
                                    onChange={(event) =>
                                        select({ ...selection, programId: event.target.value || null, classId: null })
                                    }
                                />
                            )}
                            {ofClass && (
                                <Choice
                                    label="Зачёт"
                                    empty="Выберите зачёт"
                                    required
                                    disabled={!program}
                                    value={selection.classId ?? ''}
                                    options={Object.fromEntries(classes.map(({ id, name }) => [id, name]))}
                                    onChange={(event) => select({ ...selection, classId: event.target.value || null })}
                                />
                            )}
                        </fieldset>
                    )}
                    {(isConfirmed || selection.kind === 'start_list') && program && hasRules(program) && (
                        <OrderNotes key={program.id} programId={program.id} isConfirmed={isConfirmed} />
                    )}
                    {loss && !isConfirmed && <p role="status">{loss} В документ войдёт только сохранённое.</p>}
                    <div className="draw-actions" ref={actions}>
                        <button id={prepareId} disabled={!complete || busy}>
                            Предпросмотр
                        </button>
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={!preview || busy}
                            onClick={saveXlsx}
                        >
                            Сохранить XLSX
                        </button>
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={!preview || busy}
                            onClick={savePdf}
                        >
                            Сохранить PDF
                        </button>
                        <button type="button" className="button-secondary" disabled={busy} onClick={openFolder}>
                            Открыть папку выгрузок
                        </button>
                    </div>
                </form>
                <ActionStatus action={action} />
                <ActionProblem action={action} />
                {file && (
                    <div className="report-workspace-file" ref={intoView}>
                        <p role="status">
                            Файл <strong>{file.filename}</strong> сохранён.
                        </p>
                        <p className="muted">{file.directory}</p>
                    </div>
                )}
            </div>
            {preview && <ReportDocumentView model={preview.model} />}
        </section>
    );
}

// Tells whoever chose a start list whether another order may hold by now, and leads from the one of this computer to the one of all.
function OrderNotes({ programId, isConfirmed }: { programId: string; isConfirmed: boolean }) {
    const invoke = useWorkspaceInvoker();
    const { confirmed } = useOffice();
    const read = useCallback(() => invoke('get_desktop_draw', { programId }), [invoke, programId, confirmed]);
    const { value: draw, loading } = useLoad(read, '');
    const { inForce, doubt } = useOrderState(draw, false, !loading);
    if (!draw) return null;
    const isInForce = draw.current !== null && draw.office?.overrulesSaved === false;
    const own = draw.current
        ? 'Это порядок, сохранённый на этом компьютере.'
        : 'На этом компьютере порядок не сохранён.';
    const { label } = documents.coordinator_start_list;
    const another = doubt
        ? `Подтверждённый ранее порядок — в документе «${label}».`
        : `Порядок, который действует для всех, — в документе «${label}».`;
    return (
        <>
            {!isConfirmed && confirmed.has(programId) && !isInForce && (
                <p role="status">
                    {own} {another}
                </p>
            )}
            {doubt && <Alert>{doubt}</Alert>}
            {inForce?.mayBeOld && <p role="status">{inForce.text}</p>}
        </>
    );
}
