import { memo } from 'react';
import { formatDay } from '../base/times';
import { useBusy } from '../client/busy';
import type { DrawItem, DrawLanConfirmed, RosterEntry, RosterProgram, RosterStart } from '../client/records';
import { hasRules } from '../competition/programs';
import type { PageProps } from '../competition/pages';

interface Props extends Pick<PageProps, 'mode' | 'onOpen'> {
    program: RosterProgram;
    entries: RosterEntry[];
    confirmed?: DrawLanConfirmed; // by the coordinator
    confirmedStarts?: DrawItem[]; // of it, when they can be shown with these entries
    formatTime: (instant: string) => string;
}

export const RosterProgramCard = memo(function RosterProgramCard(props: Props) {
    const { program, entries, confirmed, confirmedStarts, formatTime, mode, onOpen } = props;
    const busy = useBusy();
    const titleId = `program-${program.id}`;
    const classNames = new Map(program.classes.map(({ id, name }) => [id, name]));
    const starts = new Map((confirmedStarts ?? program.draw?.items)?.map((start) => [start.performanceId, start]));
    const startOf = (entry: RosterEntry) => starts.get(entry.performanceId ?? '');
    const positionOf = (entry: RosterEntry) => startOf(entry)?.position ?? Number.MAX_VALUE;
    const ordered = [...entries].sort((a, b) => positionOf(a) - positionOf(b));

    return (
        <section className="card roster-program" aria-labelledby={titleId}>
            <div className="roster-title">
                <div>
                    <h3 id={titleId}>{program.name}</h3>
                    <p className="muted">
                        {[formatDay(program.day), program.startsAt && formatTime(program.startsAt), program.arena]
                            .filter(Boolean)
                            .join(' · ')}
                    </p>
                    {confirmed && (
                        <p className="muted">Подтверждённый лист координатора · редакция {confirmed.revision}</p>
                    )}
                </div>
                {hasRules(program) && entries.length > 0 && (
                    <div className="draw-actions">
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={busy}
                            onClick={() => onOpen('draw', program.id)}
                        >
                            {mode === 'handoff' ? 'Стартовые листы' : 'Жеребьёвка и стартовые листы'}
                        </button>
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={busy}
                            onClick={() => onOpen('results', program.id)}
                        >
                            {mode === 'handoff' ? 'Сохранённые результаты' : 'Ввод результатов'}
                        </button>
                    </div>
                )}
            </div>
            {!hasRules(program) && <p className="muted">Локальная жеребьёвка доступна для выездки и конкура.</p>}
            {entries.length === 0 ? (
                <p>Допущенных заявок нет.</p>
            ) : (
                <div className="roster-table-container">
                    <table>
                        <thead>
                            <tr>
                                <th scope="col">Всадник</th>
                                <th scope="col">Лошадь</th>
                                <th scope="col">Зачёт</th>
                                {starts.size > 0 && (
                                    <th scope="col">{confirmedStarts ? 'Подтверждённый старт' : 'Старт из пакета'}</th>
                                )}
                            </tr>
                        </thead>
                        <tbody>
                            {ordered.map((entry) => (
                                <tr key={entry.id}>
                                    <td>{entry.athleteName}</td>
                                    <td>{entry.horseName}</td>
                                    <td>{classNames.get(entry.classId)}</td>
                                    {starts.size > 0 && <td>{formatStartCell(startOf(entry), formatTime)}</td>}
                                </tr>
                            ))}
                        </tbody>
                    </table>
                </div>
            )}
        </section>
    );
});

function formatStartCell(start: RosterStart | undefined, formatTime: (instant: string) => string): string {
    if (!start) return '—';
    const parts = [start.startNumber && `№ ${start.startNumber}`, start.startsAt && formatTime(start.startsAt)];
    return parts.filter(Boolean).join(' · ') || `Позиция ${start.position}`;
}
