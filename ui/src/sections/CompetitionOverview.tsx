import { useCallback } from 'react';
import { formatDay } from '../base/times';
import { Alert } from '../base/Alert';
import { describeLastEntry } from '../catalog/copies';
import { useBusy } from '../client/busy';
import type { ProgramReadiness, RosterProgram } from '../client/records';
import { useLoad } from '../client/useLoad';
import { useWorkspaceInvoker } from '../client/workspace';
import { disciplineLabels, programsWithStarts } from '../competition/programs';
import type { PageProps } from '../competition/pages';

// The programs by day, with what each still lacks and the way to its starts and results.
export function CompetitionOverview(props: PageProps) {
    const { roster, onOpen } = props;
    const busy = useBusy();
    if (roster.programs.length > 0) return <ProgramsByDay {...props} />;
    return (
        <div className="desktop-overview">
            <h2 id="desktop-overview-title">Программы соревнования</h2>
            <p>В сохранённом составе пока нет программ.</p>
            <button type="button" className="button-secondary" disabled={busy} onClick={() => onOpen('roster')}>
                Открыть состав
            </button>
        </div>
    );
}

function ProgramsByDay({ roster, mode, onOpen }: PageProps) {
    const busy = useBusy();
    const invoke = useWorkspaceInvoker();
    const read = useCallback(async () => {
        const [readiness, lastEntryAt] = await Promise.all([invoke('get_desktop_readiness'), invoke('get_last_entry')]);
        return { ...readiness, lastEntryAt };
    }, [invoke]);
    const readiness = useLoad(read, 'Не удалось получить состояние программ.');
    const known = readiness.failure ? undefined : readiness.value;
    const statuses = new Map(known?.programs.map((status) => [status.programId, status]));
    const withStarts = new Set(programsWithStarts(roster));
    const days = [...new Set(roster.programs.map((program) => program.day))].sort();

    const renderActions = (program: RosterProgram) => (
        <div className="desktop-overview-actions">
            <button
                type="button"
                className={
                    mode !== 'handoff' && statuses.get(program.id)?.hasStartList === false
                        ? undefined
                        : 'button-secondary'
                }
                aria-label={`Старты — ${program.name}`}
                disabled={busy}
                onClick={() => onOpen('draw', program.id)}
            >
                Старты
            </button>
            <button
                type="button"
                className="button-secondary"
                aria-label={`Результаты — ${program.name}`}
                disabled={busy}
                onClick={() => onOpen('results', program.id)}
            >
                {mode === 'handoff' ? 'Просмотр результатов' : 'Результаты'}
            </button>
        </div>
    );

    return (
        <div className="desktop-overview">
            <div className="desktop-overview-programs-heading">
                <div>
                    <h2 id="desktop-overview-title">Программы соревнования</h2>
                    <p>Число записанных протоколов включает черновики.</p>
                    <p>{known ? describeLastEntry(known.lastEntryAt) : '\u00a0'}</p>
                </div>
                {(readiness.value || readiness.failure) && (
                    <button type="button" className="button-secondary" disabled={busy} onClick={readiness.reload}>
                        {readiness.failure ? 'Повторить проверку' : 'Обновить состояние'}
                    </button>
                )}
            </div>
            {readiness.loading && <p role="status">Проверяем состояние программ…</p>}
            {readiness.failure && <Alert>{readiness.failure.text}</Alert>}
            {days.map((day) => (
                <section key={day} className="desktop-overview-day" aria-label={`Программы на ${formatDay(day)}`}>
                    <h3>
                        <time dateTime={day}>{formatDay(day)}</time>
                    </h3>
                    <ul className="desktop-overview-program-list">
                        {roster.programs
                            .filter((program) => program.day === day)
                            .map((program) => (
                                <li key={program.id} className="desktop-overview-program">
                                    <div className="desktop-overview-row-heading">
                                        <div>
                                            <h4>{program.name}</h4>
                                            <p>
                                                {disciplineLabels[program.discipline]}
                                                {program.arena && ` · ${program.arena}`}
                                            </p>
                                        </div>
                                        {withStarts.has(program) && renderActions(program)}
                                    </div>
                                    {known && (
                                        <ProgramMetrics
                                            discipline={program.discipline}
                                            status={statuses.get(program.id)}
                                        />
                                    )}
                                </li>
                            ))}
                    </ul>
                </section>
            ))}
        </div>
    );
}

function ProgramMetrics({
    discipline,
    status,
}: {
    discipline: RosterProgram['discipline'];
    status?: ProgramReadiness;
}) {
    if (!status) return <p className="desktop-overview-empty">Состояние программы не получено.</p>;
    const timing = discipline === 'dressage' ? 'Время стартов' : 'Нормы времени';
    return (
        <dl className="desktop-overview-metrics">
            <Metric term="Допущено заявок" value={status.admittedCount} />
            <Metric term="Стартовый лист" value={status.hasStartList ? 'Есть' : 'Нет'} ready={status.hasStartList} />
            <Metric
                term="Судейство"
                value={status.judgingReady ? 'Настроено' : 'Не настроено'}
                ready={status.judgingReady}
            />
            {status.timingReady !== null && (
                <Metric term={timing} value={status.timingReady ? 'Заданы' : 'Не заданы'} ready={status.timingReady} />
            )}
            <Metric term="Записано протоколов" value={status.savedResultCount} />
        </dl>
    );
}

const Metric = ({ term, value, ready }: { term: string; value: string | number; ready?: boolean }) => (
    <div>
        <dt>{term}</dt>
        <dd data-ready={ready}>{value}</dd>
    </div>
);
