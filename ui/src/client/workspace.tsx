import { createContext, useContext, useMemo, type ReactNode } from 'react';
import { withWorkspaceEpoch, type Invoke } from './invoke';

const WorkspaceInvoker = createContext<Invoke | null>(null);

// Binds everything below it to one opening of a competition.
export function WorkspaceInvokerProvider({ epoch, children }: { epoch: string; children: ReactNode }) {
    const invoke = useMemo(() => withWorkspaceEpoch(epoch), [epoch]);
    return <WorkspaceInvoker value={invoke}>{children}</WorkspaceInvoker>;
}

export function useWorkspaceInvoker(): Invoke {
    const invoke = useContext(WorkspaceInvoker);
    if (!invoke) throw new Error('Состав не открыт.');
    return invoke;
}
