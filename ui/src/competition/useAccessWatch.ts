import { useCallback, useEffect, useRef } from 'react';
import { readErrorCode } from '../client/errors';
import { watchRefusals, withWorkspaceEpoch } from '../client/invoke';
import { askForNews, mayAskForNews, useNews } from '../client/news';
import type { ManagedAccessStatus, ManagedWorkspaceState } from '../client/records';

interface Watched {
    epoch: string;
    access?: ManagedAccessStatus;
}

// What is heard of the access to an opened copy: what the program says, or why it refuses to. Either the access is over, or
// the copy was closed because another user, or nobody, was to be signed in.
export type AccessState = ManagedWorkspaceState | { kind: 'refused' | 'userChanged' };

type OnState = (epoch: string, state: AccessState) => void;

const minute = 60_000;
const longestDelay = 2 ** 31 - 1;

// Has the rights to an open copy that the account prepared checked again and again. The competition is concealed while
// another user may be signing in, and from the end of the access until it is renewed.
export function useAccessWatch(workspace: Watched | null, isAccountChanging: boolean, onState: OnState) {
    const access = workspace?.access;
    const epoch = access && workspace.epoch;
    const expiresAt = access?.mode === 'working' ? access.expiresAt * 1000 : Infinity;
    const [expired, setExpired] = useNews<string | undefined>(undefined); // the opening whose access is over
    const [unconfirmed, setUnconfirmed] = useNews<string | undefined>(undefined); // the opening that may now belong to another user
    const [unverified, setUnverified] = useNews(false); // the site could not be asked
    const concealed = epoch !== undefined && (isAccountChanging || expired === epoch || unconfirmed === epoch);

    const latest = useRef({ epoch, expiresAt, isAccountChanging, unconfirmed, onState });
    useEffect(() => {
        latest.current = { epoch, expiresAt, isAccountChanging, unconfirmed, onState };
    });
    const running = useRef(false);
    const again = useRef(false);

    // `repeat`: an answer to an earlier question is not enough.
    const refresh = useCallback(async (repeat = false) => {
        const { epoch, expiresAt } = latest.current;
        if (!epoch) return;
        if (Date.now() >= expiresAt) setExpired(epoch);
        if (running.current) {
            again.current ||= repeat;
            return;
        }
        if (!mayAskForNews()) return;
        running.current = true;
        const isWatched = () => latest.current.epoch === epoch;
        try {
            const state = await askForNews(withWorkspaceEpoch(epoch)('refresh_managed_workspace'));
            if (!isWatched()) return;
            if (state.kind === 'active') {
                const { mode, expiresAt } = state.access;
                setUnverified(state.verification === 'unavailable');
                if (mode === 'handoff' || expiresAt * 1000 > Date.now()) setExpired(undefined);
                if (!latest.current.isAccountChanging && !again.current) setUnconfirmed(undefined);
            }
            latest.current.onState(epoch, state);
        } catch (rejection) {
            if (!isWatched()) return;
            const code = readErrorCode(rejection);
            const { unconfirmed, onState } = latest.current;
            if (code === 'workspace_changed' && unconfirmed === epoch) onState(epoch, { kind: 'userChanged' });
            else if (code === 'workspace_changed' || code === 'managed_grant_expired')
                onState(epoch, { kind: 'refused' });
            else setUnverified(true);
        } finally {
            running.current = false;
            if (again.current) {
                again.current = false;
                void refresh();
            }
        }
    }, []);

    useEffect(() => {
        if (!epoch) return;
        if (isAccountChanging) {
            setUnconfirmed(epoch);
            return;
        }
        setUnverified(!navigator.onLine);
        void refresh(true);
        const refreshShown = () => void (document.visibilityState === 'visible' && refresh());
        const goOnline = () => void refresh(true);
        const goOffline = () => setUnverified(true);
        // The access is over, or the computer's clock was set back and the site has yet to confirm it.
        const stopWatching = watchRefusals(
            (rejection) => void (readErrorCode(rejection) === 'managed_grant_expired' && refresh()),
        );
        const timer = setInterval(refreshShown, minute);
        window.addEventListener('focus', refreshShown);
        document.addEventListener('visibilitychange', refreshShown);
        window.addEventListener('online', goOnline);
        window.addEventListener('offline', goOffline);
        return () => {
            stopWatching();
            clearInterval(timer);
            window.removeEventListener('focus', refreshShown);
            document.removeEventListener('visibilitychange', refreshShown);
            window.removeEventListener('online', goOnline);
            window.removeEventListener('offline', goOffline);
        };
    }, [epoch, isAccountChanging, refresh]);

    useEffect(() => {
        if (!epoch || expiresAt === Infinity) return;
        const delay = Math.min(Math.max(expiresAt - Date.now(), 0), longestDelay);
        const timer = setTimeout(refresh, delay);
        return () => clearTimeout(timer);
    }, [epoch, expiresAt, refresh]);

    useEffect(() => {
        if (!concealed || isAccountChanging) return;
        const timer = setInterval(refresh, 2000);
        return () => clearInterval(timer);
    }, [concealed, isAccountChanging, refresh]);

    return { concealed, unverified };
}
