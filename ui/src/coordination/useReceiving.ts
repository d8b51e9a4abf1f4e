import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { asksToReplaceOrders, readErrorCode, readErrorMessage } from '../client/errors';
import { askForNews, mayAskForNews, useNews } from '../client/news';
import { askPatiently } from '../client/patience';
import type { DrawLanAccess, DrawLanConfirmed, Roster } from '../client/records';
import { useWorkspaceInvoker } from '../client/workspace';
import { hasRules } from '../competition/programs';
import { describeChanges } from './orderState';
import { useKeptConnection } from './useKeptConnection';
import type { OfficeRole } from './useOfficeRole';

export type ReceivingStatus =
    'off' | 'connecting' | 'online' | 'waiting' | 'misaddressed' | 'refused' | 'conflict' | 'denied';

export interface Receiving {
    // The confirmed orders that hold, by program, as the program answered last. Whoever shows or uses a start order asks the program
    // for it anew when this is another map: something may have changed that bears on it.
    confirmed: ReadonlyMap<string, DrawLanConfirmed>;
    supported: boolean; // the competition has programs with start lists
    status: ReceivingStatus; // after the last attempt
    link: ReceivingStatus; // the same for whoever reads what it means: one failed attempt alone means nothing
    isBehind: boolean; // what is known of the orders and of the link doesn't belong together yet
    reason: string | null; // of the last failure, in the program's words
    replaceOrders: (() => void) | null; // those of another coordinator are in the way, and a person may let them go
    consequence: string | null; // of that, for the start orders
    costsOrders: boolean; // some of them become others by it
    cacheFailed: boolean; // what was received earlier could not be read
    connection: DrawLanAccess | null; // to another computer, as a person typed it
    connect: (coordinator: DrawLanAccess) => void;
    stop: () => void;
    askNow: () => void; // there may be news
}

const pause = 3000;

// With these a copy on loan has lost its right to ask.
const denials = new Set(['managed_access_denied', 'managed_grant_expired', 'workspace_changed']);

// No waiting mends these: the address is none, and the code or the roster is another than the coordinator's.
const refusals: Partial<Record<string, ReceivingStatus>> = {
    draw_input_invalid: 'misaddressed',
    invalid_transfer_code: 'refused',
    draw_lan_conflict: 'conflict',
};

// Knows the start orders that the coordinator has confirmed, and asks it for newer ones, whatever is shown of the competition.
// Without the coordinator the last ones stay. The one on this computer goes before any other. Which orders hold also depends on the
// part of this computer in the office, `standing`: whenever that is another one, they are read anew.
export function useReceiving(
    { programs }: Roster,
    role: OfficeRole | null,
    own: DrawLanAccess | null,
    standing: unknown,
): Receiving {
    const invoke = useWorkspaceInvoker();
    const commands = role?.commands;
    const mayAsk = own !== null || role?.mayFollow === true;
    const programIds = useMemo(() => programs.filter(hasRules).map(({ id }) => id), [programs]);
    const [confirmed, setConfirmed] = useNews<Receiving['confirmed']>(new Map());
    const [cacheFailed, setCacheFailed] = useNews(false);
    const [connection, setConnection] = useState<DrawLanAccess | null>(null);
    const [status, setStatus] = useNews<ReceivingStatus>('off');
    const [link, setLink] = useNews<ReceivingStatus>('off');
    const [reason, setReason] = useNews<string | null>(null);
    const [round, setRound] = useState(0);
    const [consequence, setConsequence] = useNews<string | null>(null); // once those of another coordinator have to go
    const [costsOrders, setCostsOrders] = useNews(false);
    const mayReplace = useRef(false); // until all of them have, also after a break
    const isAwaited = useRef(false); // the first answer, by a person
    const request = useRef<Promise<unknown>>(Promise.resolve()); // the last one; never rejects
    const { address, code } = own ?? connection ?? {};

    const askNow = useCallback(() => setRound((round) => round + 1), []);

    const settle = useCallback((status: ReceivingStatus) => {
        setStatus(status);
        setLink(status);
    }, []);

    const readings = useRef(0);
    const readStored = useCallback(async () => {
        const reading = ++readings.current;
        if (!commands || programIds.length === 0) return;
        const answer = await invoke(`list_${commands}_draw_lan_confirmed`).catch(() => null);
        if (readings.current !== reading) return;
        if (answer) setConfirmed((known) => new Map(answer.map((order) => [order.programId, orKnown(known, order)])));
        setCacheFailed(answer === null);
    }, [invoke, commands, programIds]);
    const [readFor, setReadFor] = useState(standing);
    useEffect(() => {
        let over = false;
        void readStored().then(() => over || setReadFor(standing));
        return () => {
            over = true;
        };
    }, [readStored, standing]);

    const isFollowing = role?.mayFollow === true;
    const [isKept, keep] = useKeptConnection(isFollowing, connection, status === 'online', {
        onFound(kept) {
            setConnection((typed) => typed ?? kept);
            const begin = (status: ReceivingStatus) => (status === 'off' ? 'connecting' : status);
            setStatus(begin);
            setLink(begin);
        },
        onKept: readStored,
    });

    // Whoever decides for the office follows nobody, nor afterwards.
    const decides = own !== null;
    useEffect(() => {
        if (!decides) return;
        setConnection(null);
        settle('connecting');
        return () => settle('off');
    }, [decides, settle]);

    // What was agreed to holds for this coordinator alone.
    useEffect(
        () => () => {
            mayReplace.current = false;
            setConsequence(null);
        },
        [address, code],
    );

    useEffect(() => {
        if (!commands || !mayAsk || !address || !code) return;
        const partner = { address, code };
        let timer: ReturnType<typeof setTimeout> | undefined;
        let over = false;
        let isFollowed = false; // by agreement, also after a break
        let failures = isAwaited.current ? 1 : 0; // in a row; whoever has just connected hears of the first one
        isAwaited.current = false;

        function askFor(programId: string, replaceOrders: boolean) {
            const ask = () =>
                invoke(`poll_${commands!}_draw_lan_confirmed`, {
                    ...partner,
                    programId,
                    ...(replaceOrders && { replaceOrders }),
                });
            const answer = askForNews(askPatiently('draw_lan_busy', ask, () => !over && mayAskForNews()));
            request.current = answer.catch(() => undefined);
            return answer;
        }
        async function askForAll() {
            const replaceOrders = mayReplace.current;
            const answers: [string, DrawLanConfirmed | null][] = []; // that the page has not heard yet
            const hear = () => {
                for (const [programId, order] of answers.splice(0))
                    if (!over) setConfirmed((known) => withAnswer(known, programId, order));
            };
            const changed: string[] = [];
            const vanishing: string[] = [];
            let refusal: unknown;
            // Before the first order changes, or a break would lead back to the coordinator that was left.
            if (replaceOrders && connection && !isFollowed) {
                await keep(connection);
                isFollowed = true;
            }
            try {
                for (const programId of programIds) {
                    if (over || !mayAskForNews()) return;
                    try {
                        answers.push([programId, await askFor(programId, replaceOrders)]);
                    } catch (rejection) {
                        if (!asksToReplaceOrders(rejection)) throw rejection;
                        refusal = rejection;
                        changed.push(...(rejection.changes?.replacing ?? [programId]));
                        vanishing.push(...(rejection.changes?.vanishing ?? []));
                    }
                    if (!replaceOrders) hear();
                }
            } finally {
                hear(); // what replaces other orders comes together with the link, which speaks of them
            }
            if (over) return;
            if (refusal) {
                setConsequence(describeChanges(programs, changed, vanishing));
                setCostsOrders(changed.length > 0);
                throw refusal;
            }
            mayReplace.current = false;
            failures = 0;
            setCacheFailed(false);
            setConsequence(null);
            settle('online');
        }
        function explain(rejection: unknown) {
            if (over) return;
            const code = readErrorCode(rejection) ?? '';
            const isDenied = commands === 'managed' && denials.has(code);
            const isOpposed = asksToReplaceOrders(rejection);
            const status = isDenied ? 'denied' : (refusals[code] ?? 'waiting');
            // While the coordinator is busy with others, what was wrong before still is.
            if (code !== 'draw_lan_busy') {
                setReason(readErrorMessage(rejection, '') || null);
                if (!isOpposed) setConsequence(null);
            }
            if (isDenied) setConnection(null);
            if (isDenied || isOpposed || ++failures > 1) settle(status);
            else setStatus(status);
        }
        async function goOn() {
            await request.current; // it may be that of an earlier connection
            await askForAll().catch(explain);
            if (!over) timer = setTimeout(goOn, pause);
        }
        void goOn();
        return () => {
            over = true;
            clearTimeout(timer);
        };
    }, [invoke, commands, mayAsk, programs, programIds, address, code, settle, round]);

    const connect = useCallback(
        ({ address, code }: DrawLanAccess) => {
            isAwaited.current = true;
            setStatus('connecting'); // until there is an answer, the link is what it was
            setConnection({ address, code });
            askNow();
        },
        [askNow],
    );

    const isOpposed = consequence !== null;
    const replaceOrders = useMemo(() => {
        if (!isOpposed) return null;
        return () => {
            mayReplace.current = true;
            setStatus('connecting');
            askNow();
        };
    }, [isOpposed, askNow]);

    const stop = useCallback(() => {
        settle('off');
        setConnection(null);
    }, [settle]);

    const supported = programIds.length > 0;
    const isBehind = readFor !== standing || !isKept || (status === 'connecting' && link !== 'connecting');
    const receiving = {
        confirmed,
        supported,
        status,
        link,
        isBehind,
        reason,
        replaceOrders,
        consequence,
        costsOrders,
        cacheFailed,
        connection,
        connect,
        stop,
        askNow,
    };
    return useMemo(() => receiving, Object.values(receiving));
}

type Orders = Receiving['confirmed'];

// An order that is answered again stays the same object, so that only news is heard of.
function orKnown(known: Orders, order: DrawLanConfirmed) {
    const before = known.get(order.programId);
    return before && JSON.stringify(before) === JSON.stringify(order) ? before : order;
}

function withAnswer(known: Orders, programId: string, order: DrawLanConfirmed | null): Orders {
    const next = order ? orKnown(known, order) : undefined;
    if (next === known.get(programId)) return known;
    const changed = new Map(known);
    if (next) changed.set(programId, next);
    else changed.delete(programId);
    return changed;
}
