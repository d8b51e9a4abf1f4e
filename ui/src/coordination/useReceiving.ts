import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { asksToReplaceOrders, readErrorCode, readErrorMessage } from '../client/errors';
import { askForNews, mayAskForNews, useNews } from '../client/news';
import { askPatiently } from '../client/patience';
import type { DrawLanAccess, DrawLanConfirmed, Roster } from '../client/records';
import { useWorkspaceInvoker } from '../client/workspace';
import { hasRules } from '../competition/programs';
import { useKeptConnection } from './useKeptConnection';
import type { OfficeRole } from './useOfficeRole';

export type ReceivingStatus = 'off' | 'connecting' | 'online' | 'waiting' | 'refused' | 'conflict' | 'denied';

export interface Receiving {
    confirmed: ReadonlyMap<string, DrawLanConfirmed>; // the newest start lists that are known, by program
    supported: boolean; // the competition has programs with start lists
    status: ReceivingStatus;
    refusal: string | null; // why no waiting will help
    replaceOrders: (() => void) | null; // those of another coordinator are in the way, and a person may let them go
    cacheFailed: boolean; // what was received earlier could not be read
    connection: DrawLanAccess | null; // to another computer, as a person typed it
    connect: (coordinator: DrawLanAccess) => void;
    stop: () => void;
    askNow: () => void; // there may be news
    forgetConfirmed: () => void; // the program has
}

const pause = 3000;

// With these a copy on loan has lost its right to ask.
const denials = new Set(['managed_access_denied', 'managed_grant_expired', 'workspace_changed']);

// No waiting mends these: the code, the roster or the address is another than the coordinator's.
const refusals = new Set(['invalid_transfer_code', 'draw_input_invalid']);

// Keeps the start lists that the coordinator has confirmed, and asks it for newer ones, whatever is shown of the competition.
// Without the coordinator the last ones stay. The one on this computer goes before any other.
export function useReceiving({ programs }: Roster, role: OfficeRole | null, own: DrawLanAccess | null): Receiving {
    const invoke = useWorkspaceInvoker();
    const commands = role?.commands;
    const mayAsk = own !== null || role?.mayFollow === true;
    const programIds = useMemo(() => programs.filter(hasRules).map(({ id }) => id), [programs]);
    const [confirmed, setConfirmed] = useNews<Receiving['confirmed']>(new Map());
    const [cacheFailed, setCacheFailed] = useNews(false);
    const [connection, setConnection] = useState<DrawLanAccess | null>(null);
    const [status, setStatus] = useNews<ReceivingStatus>('off');
    const [refusal, setRefusal] = useNews<string | null>(null);
    const [round, setRound] = useState(0);
    const [opposed, setOpposed] = useNews<string | null>(null); // the program whose order those of another coordinator keep out
    const replaced = useRef<string | null>(null); // the same, once they may go
    const request = useRef<Promise<unknown>>(Promise.resolve()); // the last one; never rejects
    const { address, code } = own ?? connection ?? {};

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

    const isFollowing = role?.mayFollow === true;
    useKeptConnection(isFollowing, connection, status === 'online', (kept) => {
        setConnection((typed) => typed ?? kept);
        setStatus((status) => (status === 'off' ? 'connecting' : status));
    });

    // Whoever decides for the office follows nobody, nor afterwards.
    const decides = own !== null;
    useEffect(() => {
        if (!decides) return;
        setConnection(null);
        setStatus('connecting');
        return () => setStatus('off');
    }, [decides]);

    // What was agreed to holds for this coordinator alone.
    useEffect(
        () => () => {
            replaced.current = null;
            setOpposed(null);
        },
        [address, code],
    );

    useEffect(() => {
        if (!commands || !mayAsk || !address || !code) return;
        const partner = { address, code };
        let timer: ReturnType<typeof setTimeout> | undefined;
        let over = false;
        let asked = '';
        async function askForAll() {
            for (const programId of programIds) {
                if (over || !mayAskForNews()) return;
                asked = programId;
                const replaceOrders = replaced.current === programId;
                const ask = () =>
                    invoke(`poll_${commands!}_draw_lan_confirmed`, {
                        ...partner,
                        programId,
                        ...(replaceOrders && { replaceOrders }),
                    });
                const answer = askForNews(askPatiently('draw_lan_busy', ask, () => !over && mayAskForNews()));
                request.current = answer.catch(() => undefined);
                const list = await answer;
                if (replaceOrders) {
                    replaced.current = null;
                    setConfirmed(new Map());
                }
                if (over) return;
                setConfirmed((known) => (list ? withNewer(known, [list]) : without(known, programId)));
            }
            if (over) return;
            setOpposed(null);
            setCacheFailed(false);
            setStatus('online');
        }
        async function goOn() {
            await request.current; // it may be that of an earlier connection
            await askForAll().catch((rejection: unknown) => {
                if (over) return;
                replaced.current = null;
                const code = readErrorCode(rejection) ?? '';
                if (commands === 'managed' && denials.has(code)) {
                    setConnection(null);
                    setStatus('denied');
                } else if (refusals.has(code)) {
                    setRefusal(readErrorMessage(rejection, ''));
                    setStatus('refused');
                } else setStatus(code === 'draw_lan_conflict' ? 'conflict' : 'waiting');
                setOpposed(asksToReplaceOrders(rejection) ? asked : null);
            });
            if (!over) timer = setTimeout(goOn, pause);
        }
        void goOn();
        return () => {
            over = true;
            clearTimeout(timer);
        };
    }, [invoke, commands, mayAsk, programIds, address, code, round]);

    const askNow = useCallback(() => setRound((round) => round + 1), []);

    const connect = useCallback(
        ({ address, code }: DrawLanAccess) => {
            setStatus('connecting');
            setConnection({ address, code });
            askNow();
        },
        [askNow],
    );

    const forgetConfirmed = useCallback(() => setConfirmed(new Map()), []);

    const replaceOrders = useMemo(() => {
        if (opposed === null) return null;
        return () => {
            replaced.current = opposed;
            setStatus('connecting');
            askNow();
        };
    }, [opposed, askNow]);

    const stop = useCallback(() => {
        setStatus('off');
        setConnection(null);
    }, []);

    return useMemo(
        () => ({
            confirmed,
            supported: programIds.length > 0,
            status,
            refusal: status === 'refused' ? refusal : null,
            replaceOrders,
            cacheFailed,
            connection,
            connect,
            stop,
            askNow,
            forgetConfirmed,
        }),
        [
            confirmed,
            programIds,
            status,
            refusal,
            replaceOrders,
            cacheFailed,
            connection,
            connect,
            stop,
            askNow,
            forgetConfirmed,
        ],
    );
}

function withNewer(known: Receiving['confirmed'], lists: DrawLanConfirmed[]) {
    const newer = lists.filter(({ programId, revision }) => revision > (known.get(programId)?.revision ?? 0));
    return newer.length > 0 ? new Map([...known, ...newer.map((list) => [list.programId, list] as const)]) : known;
}

function without(known: Receiving['confirmed'], programId: string) {
    if (!known.has(programId)) return known;
    const others = new Map(known);
    others.delete(programId);
    return others;
}
