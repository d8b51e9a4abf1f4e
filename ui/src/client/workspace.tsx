import { createContext, useContext, useEffect, useMemo, useRef, useState, type ReactNode, type RefObject } from 'react';
import { Busy, useBusy } from './busy';
import { withWorkspaceEpoch, type Invoke } from './invoke';
import { useAction } from './useAction';

const WorkspaceInvoker = createContext<Invoke | null>(null);

interface Turn {
    running: RefObject<boolean>;
    onBusyChange: (busy: boolean) => void;
}
const WorkspaceTurn = createContext<Turn | undefined>(undefined);

interface Props {
    epoch: string;
    onBusyChange?: (busy: boolean) => void; // hears when something is done to the competition, which then stays open
    children: ReactNode;
}

// Binds everything below it to one opening of a competition, to which one thing is done at a time.
export function WorkspaceInvokerProvider({ epoch, onBusyChange, children }: Props) {
    const invoke = useMemo(() => withWorkspaceEpoch(epoch), [epoch]);
    const running = useRef(false);
    const [busy, setBusy] = useState(false);
    const turn = useMemo(() => ({ running, onBusyChange: setBusy }), []);
    useEffect(() => {
        if (!busy) return;
        onBusyChange?.(true);
        return () => onBusyChange?.(false);
    }, [busy, onBusyChange]);
    return (
        <WorkspaceInvoker value={invoke}>
            <WorkspaceTurn value={turn}>
                <Busy value={useBusy() || busy}>{children}</Busy>
            </WorkspaceTurn>
        </WorkspaceInvoker>
    );
}

export function useWorkspaceInvoker(): Invoke {
    const invoke = useContext(WorkspaceInvoker);
    if (!invoke) throw new Error('Состав не открыт.');
    return invoke;
}

// `useAction` for what must come to its end before the user does anything else to the competition, leaves the section or
// closes it. While it runs, `useBusy` tells so, and no other such action begins.
export const useWorkspaceAction = () => useAction(useContext(WorkspaceTurn));
