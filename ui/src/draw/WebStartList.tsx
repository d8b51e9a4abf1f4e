import { useMemo } from 'react';
import { hoursToSeconds, instantFormatter, unknownTime } from '../base/times';
import type { WebDrawItem } from '../client/records';
import { ListTable } from '../lists/ListTable';

interface Props {
    title: string;
    items: WebDrawItem[];
    labelOf: (performanceId: string) => string;
    timezone: string;
}

// A start order as the organiser's site has it, or would have it.
export function WebStartList({ title, items, labelOf, timezone }: Props) {
    const formatTime = useWebTimes(timezone);
    return (
        <ListTable caption={title} columns={['Старт', 'Пара', 'Время старта']} rowCount={items.length}>
            <tbody>
                {[...items]
                    .sort((a, b) => a.position - b.position)
                    .map(({ performanceId, position, startsAt }) => (
                        <tr key={performanceId}>
                            <td className="draw-list-position">{position}</td>
                            <td>{labelOf(performanceId)}</td>
                            <td className="draw-list-time">{formatTime(startsAt)}</td>
                        </tr>
                    ))}
            </tbody>
        </ListTable>
    );
}

// Shows the times that the site has sent.
export function useWebTimes(timezone: string) {
    return useMemo(() => {
        const format = instantFormatter(timezone, { day: '2-digit', month: '2-digit', ...hoursToSeconds });
        return (instant: string | null) => (instant === null ? '—' : (format(instant) ?? unknownTime));
    }, [timezone]);
}
