import { createContext, useCallback, useContext, useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { readErrorCode } from '../client/errors';
import { askForNews, mayAskForNews } from '../client/news';
import { askPatiently } from '../client/patience';
import type { DrawLanConfirmed, Roster } from '../client/records';
import { useWorkspaceInvoker } from '../client/workspace';
import { hasRules } from '../competition/programs';
import type { OfficeRole } from './useOfficeRole';

// How another computer of the office is reached.
export interface Coordinator {
    address: string;
    code: string;
}

type ReceivingStatus = 'off' | 'connecting' | 'online' | 'waiting' | 'conflict' | 'denied';

interface Receiving {
    role: OfficeRole | null;
    confirmed: ReadonlyMap<string, DrawLanConfirmed>; // the newest start lists that are known, by program
    supported: boolean; // the competition has programs with start lists
    status: ReceivingStatus;
    cacheFailed: boolean; // what was received earlier could not be read
    connection: Coordinator | null;
    connect: (coordinator: Coordinator) => void;
    stop: () => void;
}

const pause = 3000;

// With these a copy on loan has lost its right to ask.
const denials = new Set(['managed_access_denied', 'managed_grant_expired', 'workspace_changed']);

const ReceivingContext = createContext<Receiving | null>(null);

export function useConfirmedStarts(): Receiving {
    const receiving = useContext(ReceivingContext);
    if (!receiving) throw new Error('Состав не открыт.');
    return receiving;
}

interface Props {
    roster: Roster;
    role: OfficeRole | null;
    children: ReactNode;
}

// Keeps the start lists that the coordinator has confirmed, and asks it for newer ones for as long as the competition is
// open, whatever is shown of it. Without the coordinator the last ones stay.
export function ConfirmedStarts({ roster: { programs }, role, children }: Props) {
    const invoke = useWorkspaceInvoker();
    const commands = role?.commands;
    const mayFollow = role?.mayFollow ?? false;
    const programIds = useMemo(() => programs.filter(hasRules).map(({ id }) => id), [programs]);
    const [confirmed, setConfirmed] = useState<Receiving['confirmed']>(new Map());
    const [cacheFailed, setCacheFailed] = useState(false);
    const [connection, setConnection] = useState<Coordinator | null>(null);
    const [status, setStatus] = useState<ReceivingStatus>('off');
    const request = useRef<Promise<unknown>>(Promise.resolve()); // the last one; never rejects

    useEffect(() => {
        if (!commands || programIds.length === 0) return;
        let over = false;
        invoke(`list_${commands}_draw_lan_confirmed`).then(
            (lists) => !over && setConfirmed((known) => withNewer(known, lists)),
            () => !over && setCacheFailed(true),
        );
        return () => {
            over = true;
        };
    }, [invoke, commands, programIds]);

    useEffect(() => {
        if (!commands || !mayFollow || !connection) return;
        let timer: ReturnType<typeof setTimeout> | undefined;
        let over = false;
        async function askForAll() {
            for (const programId of programIds) {
                if (over || !mayAskForNews()) return;
                const ask = () => invoke(`poll_${commands!}_draw_lan_confirmed`, { ...connection!, programId });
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
                if (over) return;
                const code = readErrorCode(rejection) ?? '';
                if (commands === 'managed' && denials.has(code)) {
                    setConnection(null);
                    setStatus('denied');
                } else setStatus(code === 'draw_lan_conflict' ? 'conflict' : 'waiting');
            });
            if (!over) timer = setTimeout(goOn, pause);
        }
        void goOn();
        return () => {
            over = true;
            clearTimeout(timer);
        };
    }, [invoke, commands, mayFollow, programIds, connection]);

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
            role,
            confirmed,
            supported: programIds.length > 0,
            status,
            cacheFailed,
            connection,
            connect,
            stop,
        }),
        [role, confirmed, programIds, status, cacheFailed, connection, connect, stop],
    );
    return <ReceivingContext value={receiving}>{children}</ReceivingContext>;
}

function withNewer(known: Receiving['confirmed'], lists: DrawLanConfirmed[]) {
    const newer = lists.filter(({ programId, revision }) => revision > (known.get(programId)?.revision ?? 0));
    return newer.length > 0 ? new Map([...known, ...newer.map((list) => [list.programId, list] as const)]) : known;
}
