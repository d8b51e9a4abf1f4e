import { useEffect, useRef, useState } from 'react';
import { readAccountCode, readErrorCode } from '../client/errors';
import { invokeCommand, watchRefusals } from '../client/invoke';
import type { AccountAccess, AccountPackage, AccountStatus } from '../client/records';
import { useAction } from '../client/useAction';
import type { OpenCompetition } from '../competition/useCompetitions';
import { explain, explainImport } from './failures';

export type Channel = Extract<AccountStatus, { kind: 'offline' }>['channel'];

export const channelNames: Record<Channel, string> = { production: 'Основной сайт', test: 'Тестовый стенд' };

// What the program says of the account, or what the page knows better: that nothing was heard yet, that the access has to be
// checked again, or that the session ended without the user's doing.
type AccountView =
    | AccountStatus
    | { kind: 'loading' }
    | { kind: 'needsRefresh'; channel: Channel }
    | { kind: 'signedOut'; logoutConfirmed: null; isOver: true };

// How far the roster of a competition has come on its way to this computer.
export type Preparation = { competitionId: string } & (
    { kind: 'checking' } | { kind: 'access'; access: AccountAccess } | { kind: 'package'; payload: AccountPackage }
);

// What is done for the account, one at a time.
type Step = 'login' | 'factor' | 'logout' | 'refresh' | 'access' | 'download' | 'import';

export type Account = ReturnType<typeof useAccount>;

const signedOut: AccountView = { kind: 'signedOut', logoutConfirmed: null };
const over: AccountView = { ...signedOut, isOver: true };

export const channelOf = (view: AccountView) => ('channel' in view ? view.channel : null);

// The account of the organiser's site, for as long as the window is open. It does one thing at a time, and what is asked of it
// meanwhile is ignored. `mayChangeUser` is asked before another user, or nobody, is signed in.
export function useAccount(mayChangeUser: () => boolean) {
    const action = useAction();
    const [view, setView] = useState<AccountView>({ kind: 'loading' });
    const [preparation, setPreparation] = useState<Preparation | null>(null);
    const [lastStep, setLastStep] = useState<Step | null>(null);
    const [isOnlineAgain, setOnlineAgain] = useState(false);
    const pending = action.busy ? lastStep : null;
    const channel = channelOf(view);

    // Whoever asked before the latest of these comes too late with the answer.
    const generation = useRef(0);
    function begin() {
        const own = ++generation.current;
        return () => own === generation.current;
    }

    const show = (status: AccountStatus) =>
        setView('channel' in status && !navigator.onLine ? { kind: 'offline', channel: status.channel } : status);

    function showFailure(rejection: unknown) {
        const code = readAccountCode(rejection);
        if (code === 'sign_in_required') setView(signedOut);
        else if (channel && code === 'unavailable') setView({ kind: 'offline', channel });
        else if (channel && (code === 'access_denied' || code === 'invalid_response'))
            setView({ kind: 'needsRefresh', channel });
    }

    const run = (name: Step, steps: (isWanted: () => boolean) => Promise<void>) =>
        action.run({ failure: explain }, async () => {
            setLastStep(name);
            const isWanted = begin();
            try {
                await steps(isWanted);
            } catch (rejection) {
                if (isWanted()) throw rejection;
            }
        });

    const change = (name: Step, call: () => Promise<AccountStatus>) =>
        run(name, async (isWanted) => {
            setPreparation(null);
            if (name === 'refresh' && channel) setView({ kind: 'needsRefresh', channel });
            try {
                const status = await call();
                if (isWanted()) show(status);
            } catch (rejection) {
                const status = await invokeCommand('get_desktop_account').catch(() => null);
                if (isWanted()) {
                    if (status) show(status);
                    else if (name === 'refresh' && readAccountCode(rejection) === 'busy') setView(view);
                    else if (name !== 'logout') showFailure(rejection);
                    else if (channel) setView({ kind: 'needsRefresh', channel });
                }
                // There is nothing to refresh yet, only the way on.
                if (name === 'refresh' && status?.kind === 'secondFactor') return;
                throw rejection;
            }
        });

    // The secret is taken from its field when it is sent, and stays there when it isn't.
    const changeUser = (name: Step, call: () => Promise<AccountStatus>) => void (mayChangeUser() && change(name, call));

    const refresh = () => change('refresh', () => invokeCommand('refresh_desktop_account'));

    // For a user who only looks at the competitions: they stay as they are while the account is in use for something else.
    const revisit = () =>
        change('refresh', () =>
            invokeCommand('refresh_desktop_account').catch((rejection: unknown) => {
                if (view.kind === 'connected' && readAccountCode(rejection) === 'busy') return view;
                throw rejection;
            }),
        );

    const prepare = (name: Step, call: () => Promise<Preparation>) =>
        run(name, async (isWanted) => {
            try {
                const next = await call();
                if (isWanted()) setPreparation(next);
            } catch (rejection) {
                if (isWanted()) {
                    setPreparation(null);
                    showFailure(rejection);
                }
                throw rejection;
            }
        });

    async function checkAccess(competitionId: string) {
        if (view.kind !== 'connected' || !view.competitions.some(({ id }) => id === competitionId)) return;
        await prepare('access', async () => {
            setPreparation({ kind: 'checking', competitionId });
            const access = await invokeCommand('get_desktop_account_competition_access', { competitionId });
            return { kind: 'access', competitionId, access };
        });
    }

    async function download() {
        if (view.kind !== 'connected' || preparation?.kind !== 'access') return;
        const { competitionId, access } = preparation;
        if (!access.export || access.secondFactorRequired) return;
        await prepare('download', async () => {
            const payload = await invokeCommand('download_desktop_account_package', { competitionId });
            return { kind: 'package', competitionId, payload };
        });
    }

    // Whatever happens to the account meanwhile, this comes to its end.
    async function importPackage(open: OpenCompetition) {
        if (view.kind !== 'connected' || preparation?.kind !== 'package') return;
        const { payload } = preparation;
        await action.run({ failure: explainImport }, async () => {
            setLastStep('import');
            await open(() => invokeCommand('import_workspace_slot', payload)).finally(() => setPreparation(null));
        });
    }

    function clearPreparation() {
        if (pending === 'import') return;
        if (pending === 'access' || pending === 'download') begin();
        setPreparation(null);
        if (!pending && view.kind === 'connected') action.setProblem(null);
    }

    const { setProblem } = action;
    useEffect(() => {
        const isWanted = begin();
        invokeCommand('get_desktop_account').then(
            (status) => isWanted() && show(status),
            (rejection: unknown) => {
                if (!isWanted()) return;
                setView(signedOut);
                setProblem(explain(rejection));
            },
        );
        return () => void begin();
    }, [setProblem]);

    // Whatever is exchanged with the site in the name of the account may find that the session there is over.
    useEffect(() => {
        if (!channel) return;
        return watchRefusals(async (rejection) => {
            const code = readErrorCode(rejection);
            if (code !== 'managed_access_denied' && code !== 'managed_access_unavailable') return;
            const asked = generation.current;
            const status = await invokeCommand('get_desktop_account').catch(() => null);
            if (status?.kind !== 'signedOut' || generation.current !== asked) return;
            setView(over);
            setProblem(explain('sign_in_required'));
        });
    }, [channel, setProblem]);

    useEffect(() => {
        const goOffline = () => {
            setOnlineAgain(false);
            setPreparation(null);
            if (!channel) return;
            begin();
            setView({ kind: 'offline', channel });
            setProblem(null);
        };
        const goOnline = () => setOnlineAgain(true);
        window.addEventListener('offline', goOffline);
        window.addEventListener('online', goOnline);
        return () => {
            window.removeEventListener('offline', goOffline);
            window.removeEventListener('online', goOnline);
        };
    }, [channel, setProblem]);

    useEffect(() => {
        if (!isOnlineAgain || pending) return;
        setOnlineAgain(false);
        if (view.kind === 'offline') void refresh();
    });

    return {
        view,
        pending,
        action,
        preparation,
        login: (channel: Channel, email: string, takePassword: () => string) =>
            changeUser('login', () =>
                invokeCommand('login_desktop_account', { channel, email, password: takePassword() }),
            ),
        confirmFactor: (takeCode: () => string, recovery: boolean) =>
            changeUser('factor', () =>
                invokeCommand('complete_desktop_account_second_factor', { code: takeCode(), recovery }),
            ),
        logout: () => changeUser('logout', () => invokeCommand('logout_desktop_account')),
        refresh,
        revisit,
        checkAccess,
        download,
        importPackage,
        clearPreparation,
    };
}
