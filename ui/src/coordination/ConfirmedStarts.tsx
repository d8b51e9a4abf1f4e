import { createContext, useCallback, useContext, useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { readErrorCode } from '../client/errors';
import { askForNews, mayAskForNews } from '../client/news';
import { askPatiently } from '../client/patience';
import type { DrawLanConfirmed, Roster } from '../client/records';
import { useWorkspaceInvoker } from '../client/workspace';
import { hasRules } from '../competition/programs';

// How another computer of the office is reached.
export interface Coordinator {
    address: string;
    code: string;
}

type ReceivingStatus = 'off' | 'connecting' | 'online' | 'waiting' | 'conflict';

interface Receiving {
    confirmed: ReadonlyMap<string, DrawLanConfirmed>; // the newest start lists that are known, by program
    supported: boolean; // the competition has programs with start lists
    status: ReceivingStatus;
    cacheFailed: boolean; // what was received earlier could not be read
    connection: Coordinator | null;
    connect: (coordinator: Coordinator) => void;
    stop: () => void;
}

const pause = 3000;

const ReceivingContext = createContext<Receiving | null>(null);

export function useConfirmedStarts(): Receiving {
    const receiving = useContext(ReceivingContext);
    if (!receiving) throw new Error('Состав не открыт.');
    return receiving;
}

interface Props {
    roster: Roster;
    enabled: boolean; // the competition may be shared on the network of the office
    children: ReactNode;
}

// Keeps the start lists that the coordinator has confirmed, and asks it for newer ones for as long as the competition is
// open, whatever is shown of it. Without the coordinator the last ones stay.
export function ConfirmedStarts({ roster: { programs }, enabled, children }: Props) {
    const invoke = useWorkspaceInvoker();
    const programIds = useMemo(
        () => (enabled ? programs.filter(hasRules).map(({ id }) => id) : []),
        [programs, enabled],
    );
    const [confirmed, setConfirmed] = useState<Receiving['confirmed']>(new Map());
    const [cacheFailed, setCacheFailed] = useState(false);
    const [connection, setConnection] = useState<Coordinator | null>(null);
    const [status, setStatus] = useState<ReceivingStatus>('off');
    const request = useRef<Promise<unknown>>(Promise.resolve()); // the last one; never rejects

    useEffect(() => {
        if (programIds.length === 0) return;
        let over = false;
        invoke('list_desktop_draw_lan_confirmed').then(
            (lists) => !over && setConfirmed((known) => withNewer(known, lists)),
            () => !over && setCacheFailed(true),
        );
        return () => {
            over = true;
        };
    }, [invoke, programIds]);

    useEffect(() => {
        if (!connection) return;
        let timer: ReturnType<typeof setTimeout> | undefined;
        let over = false;
        async function askForAll() {
            for (const programId of programIds) {
                if (over || !mayAskForNews()) return;
                const ask = () => invoke('poll_desktop_draw_lan_confirmed', { ...connection!, programId });
                const answer = askForNews(askPatiently('draw_lan_busy', ask, () => !over && mayAskForNews()));
                request.current = answer.catch(() => undefined);
                const list = await answer;
                if (list && !over) setConfirmed((known) => withNewer(known, [list]));
            }
            if (over) return;
            setCacheFailed(false);
            setStatus('online');
        }
        async function goOn() {
            await request.current; // it may be that of an earlier connection
            await askForAll().catch((rejection: unknown) => {
                if (!over) setStatus(readErrorCode(rejection) === 'draw_lan_conflict' ? 'conflict' : 'waiting');
            });
            if (!over) timer = setTimeout(goOn, pause);
        }
        void goOn();
        return () => {
            over = true;
            clearTimeout(timer);
        };
    }, [invoke, programIds, connection]);

    const connect = useCallback(({ address, code }: Coordinator) => {
        setStatus('connecting');
        setConnection({ address, code });
    }, []);

    const stop = useCallback(() => {
        setStatus('off');
        setConnection(null);
    }, []);

    const receiving = useMemo(
        () => ({
            confirmed,
            supported: programIds.length > 0,
            status,
            cacheFailed,
            connection,
            connect,
            stop,
        }),
        [confirmed, programIds, status, cacheFailed, connection, connect, stop],
    );
    return <ReceivingContext value={receiving}>{children}</ReceivingContext>;
}

function withNewer(known: Receiving['confirmed'], lists: DrawLanConfirmed[]) {
    const newer = lists.filter(({ programId, revision }) => revision > (known.get(programId)?.revision ?? 0));
    return newer.length > 0 ? new Map([...known, ...newer.map((list) => [list.programId, list] as const)]) : known;
}
