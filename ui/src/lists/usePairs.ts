import { useMemo } from 'react';
import type { DrawRow, RosterEntry } from '../client/records';

// A function that finds the admitted entries of a start: none for one that the program does not have.
export function usePairs(entries: RosterEntry[], rows: DrawRow[]) {
    return useMemo(() => {
        const byId = new Map(entries.map((entry) => [entry.id, entry]));
        const byStart = new Map(
            rows.map((row) => [row.performanceId, row.entryIds.flatMap((id) => byId.get(id) ?? [])]),
        );
        return (performanceId: string) => byStart.get(performanceId) ?? [];
    }, [entries, rows]);
}

export const pairLabel = ([entry]: RosterEntry[]) =>
    entry ? `${entry.athleteName} · ${entry.horseName}` : 'Выступление';
