import { memo, useMemo } from 'react';
import { dayFormatter, formatDay, formatTimezone, hoursToSeconds, instantFormatter, unknownTime } from '../base/times';
import { Alert } from '../base/Alert';
import type { DrawList, DrawRow, Roster, RosterProgram } from '../client/records';
import { ListTable } from './ListTable';
import { findMissingStarts } from './orderTexts';
import { pairLabel, usePairs } from './usePairs';

export interface StartListProps {
    roster: Roster;
    program: RosterProgram;
    rows: DrawRow[];
    list: DrawList;
    revision: number;
    warning?: string; // that whoever reads the list must know, on every sheet of paper too
    // saved: the program's own list, with the master list beside it and a way to print either;
    // preview: not saved yet; confirmed: by the coordinator of several computers.
    mode?: 'saved' | 'preview' | 'confirmed' | 'readonly';
}

export const StartList = memo(function StartList({ titleId, ...props }: StartListProps & { titleId: string }) {
    const { roster, program, rows, list, warning } = props;
    const { timezone } = roster.competition;
    const formatTime = useMemo(() => startTimeFormatter(timezone, program.day), [timezone, program.day]);
    const entriesOf = usePairs(roster.entries, rows);
    const classNames = new Map(program.classes.map(({ id, name }) => [id, name]));
    const withTimes = program.discipline === 'dressage' || list.items.some((item) => item.startsAt);
    const columns = ['Позиция', 'Номер', ...(withTimes ? ['Время старта'] : []), 'Всадник', 'Лошадь', 'Зачёты'];
    const missing = findMissingStarts(list, rows).map(({ performanceId }) =>
        pairLabel(entriesOf(performanceId)).replace(' ·', '\u00a0·'),
    );

    const origin = describeOrigin(props);
    return (
        <>
            {warning && (
                <p>
                    <strong>{warning}</strong>
                </p>
            )}
            {missing.length > 0 && (
                <Alert>
                    В стартовый лист не вошли допущенные пары: {missing.join(', ')}.
                    {props.mode === 'saved' &&
                        !warning &&
                        ' Сохраните новый порядок, чтобы напечатать или выгрузить лист.'}
                </Alert>
            )}
            <p className="muted">
                {[formatDay(program.day), program.name, program.arena, withTimes && formatTimezone(timezone)]
                    .filter(Boolean)
                    .join(' · ')}
            </p>
            <p className="draw-list-metadata" role={props.mode === 'confirmed' ? 'status' : undefined}>
                {[origin, list.coreVersion && `Ядро ${list.coreVersion}`].filter(Boolean).join(' · ')}
            </p>
            {list.seed !== null && (
                <p className="draw-list-metadata">
                    Параметр жеребьёвки <code>{list.seed}</code>
                </p>
            )}
            {list.uniform === false && (
                <p className="draw-list-metadata">
                    Ядро проверило ограничения. Равномерность выбора порядка не подтверждена.
                </p>
            )}
            {list.items.length === 0 ? (
                <p>В стартовом листе нет выступлений.</p>
            ) : (
                <ListTable
                    aria-labelledby={titleId}
                    columns={columns}
                    sheetHeading={[warning, formatDay(program.day), program.name, origin].filter(Boolean).join(' · ')}
                    rowCount={list.items.length}
                    below={list.finishesAt !== null && <p>Плановое окончание {formatTime(list.finishesAt)}</p>}
                >
                    <tbody>
                        {[...list.items]
                            .sort((a, b) => a.position - b.position)
                            .map(({ performanceId, position, startNumber, startsAt }) => {
                                const own = entriesOf(performanceId);
                                return (
                                    <tr key={performanceId}>
                                        <td className="draw-list-position">{position}</td>
                                        <td className="draw-list-position">{startNumber ?? '—'}</td>
                                        {withTimes && (
                                            <td className="draw-list-time">
                                                {startsAt === null ? '—' : formatTime(startsAt)}
                                            </td>
                                        )}
                                        <td>{own[0]?.athleteName ?? '—'}</td>
                                        <td>{own[0]?.horseName ?? '—'}</td>
                                        <td>
                                            {own.flatMap((entry) => classNames.get(entry.classId) ?? []).join(', ') ||
                                                '—'}
                                        </td>
                                    </tr>
                                );
                            })}
                    </tbody>
                </ListTable>
            )}
        </>
    );
});

function describeOrigin({ list, revision, mode }: StartListProps): string {
    if (mode === 'preview') return 'Предпросмотр порядка';
    if (mode === 'confirmed') return `Редакция ${revision} · Координатор`;
    if (list.source === 'imported') {
        return list.importedRevision === null
            ? 'Импортированный порядок'
            : `Импортированная редакция ${list.importedRevision}`;
    }
    return `Редакция ${revision} · ${list.source === 'manual' ? 'Ручной порядок' : 'Жеребьёвка'}`;
}

// A start that falls on another day than the program's is shown with its date.
function startTimeFormatter(timezone: string, day: string) {
    const formatTime = instantFormatter(timezone, hoursToSeconds);
    const formatDate = dayFormatter(timezone);
    return (instant: string) => {
        const date = formatDate(instant);
        if (date === null) return unknownTime;
        return date === formatDay(day) ? formatTime(instant) : `${date} ${formatTime(instant)}`;
    };
}
