import { useCallback, useEffect, useState } from 'react';
import type { DrawLanAccess } from '../client/records';
import { useWorkspaceInvoker } from '../client/workspace';

interface Listener {
    onFound: (kept: DrawLanAccess) => void; // for the last time
    onKept: () => Promise<void>; // another one, or none: what this computer has received counts accordingly
}

// Keeps the connection to the coordinator for the next time that the competition is opened, once it has proven right: its code is
// long, and typed once. Answers false while another one is being kept. `keep` is for the one to which a person has agreed, and doesn't
// wait for that.
export function useKeptConnection(
    enabled: boolean,
    connection: DrawLanAccess | null,
    isProven: boolean,
    { onFound, onKept }: Listener,
): [isKept: boolean, keep: (connection: DrawLanAccess) => Promise<void>] {
    const invoke = useWorkspaceInvoker();
    const [kept, setKept] = useState<DrawLanAccess | null>(); // undefined until it is known

    useEffect(() => {
        if (!enabled) return;
        invoke('get_desktop_draw_lan_coordinator').then(
            (kept) => {
                setKept(kept);
                if (kept) onFound(kept);
            },
            () => setKept(null), // then it is typed again
        );
    }, [invoke, enabled]);

    const keep = useCallback(
        async (next: DrawLanAccess | null) => {
            await invoke('keep_desktop_draw_lan_coordinator', { coordinator: next });
            await onKept();
            setKept(next);
        },
        [invoke, onKept],
    );

    const wanted = connection && !isProven ? (kept ?? null) : connection;
    useEffect(() => {
        if (kept === undefined || wanted === kept) return;
        keep(wanted).catch(() => setKept(wanted));
    }, [keep, kept, wanted]);
    return [kept === undefined || wanted === kept, keep];
}
