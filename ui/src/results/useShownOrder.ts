import { useEffect, useMemo, useRef, useState } from 'react';
import type { ResultRow, ResultsView } from '../client/records';
import { useReloadWhenShown, type Loaded } from '../client/useLoad';
import { useOffice } from '../coordination/Office';
import { useOrderState } from '../coordination/useOrderState';

// Another order of the starts may come to hold while somebody works with the results. The pairs keep their places on the page until it
// is shown again, or the newer order is asked for: a number that was just read from the list must open the same rider.
export function useShownOrder(programId: string, results: Loaded<ResultsView>, visible: boolean) {
    const { value, loading, reload } = results;
    const [wanted, setWanted] = useState(0); // counts how often the newest order was asked for
    const shown = useRef<{ wanted: number; rows: ResultRow[] }>(undefined);
    if (value && !loading && shown.current?.wanted !== wanted) shown.current = { wanted, rows: value.rows };
    const rows = shown.current?.rows;

    const confirmed = useOffice().confirmed.get(programId);
    const { doubt } = useOrderState(value, false, !loading);
    const known = useRef(confirmed);
    useEffect(() => {
        if (visible && known.current !== confirmed) reload();
        known.current = confirmed;
    }, [visible, confirmed, reload]);

    function showNewest() {
        setWanted((wanted) => wanted + 1);
        reload();
    }
    useReloadWhenShown(visible, showNewest);

    const hasNewer =
        value !== undefined && rows !== undefined && rows.some((row, i) => !isSamePlace(row, value.rows[i]));
    const state = useMemo(
        () => (value && rows && hasNewer ? { ...value, rows: keepPlaces(value.rows, rows) } : value),
        [value, rows, hasNewer],
    );
    // Where nobody has confirmed an order, a silent coordinator is nothing to whoever enters results.
    return { state, hasNewer, showNewest, doubt: value?.office && doubt };
}

const isSamePlace = (one: ResultRow, other: ResultRow | undefined) =>
    one.performanceId === other?.performanceId && one.position === other.position;

function keepPlaces(rows: ResultRow[], places: ResultRow[]): ResultRow[] {
    const byId = new Map(rows.map((row) => [row.performanceId, row]));
    return places.map(({ performanceId, position }) => ({ ...byId.get(performanceId)!, position }));
}
