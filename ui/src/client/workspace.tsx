import { createContext, useContext, useMemo, type ReactNode } from 'react';
import { withWorkspaceEpoch, type Invoke } from './invoke';
import { useAction } from './useAction';

type OnSavingChange = (saving: boolean) => void;

const WorkspaceInvoker = createContext<Invoke | null>(null);
const SavingListener = createContext<OnSavingChange | undefined>(undefined);

interface Props {
    epoch: string;
    onSavingChange?: OnSavingChange; // hears when something is done to the competition, which then stays open
    children: ReactNode;
}

// Binds everything below it to one opening of a competition.
export function WorkspaceInvokerProvider({ epoch, onSavingChange, children }: Props) {
    const invoke = useMemo(() => withWorkspaceEpoch(epoch), [epoch]);
    return (
        <WorkspaceInvoker value={invoke}>
            <SavingListener value={onSavingChange}>{children}</SavingListener>
        </WorkspaceInvoker>
    );
}

export function useWorkspaceInvoker(): Invoke {
    const invoke = useContext(WorkspaceInvoker);
    if (!invoke) throw new Error('Состав не открыт.');
    return invoke;
}

// `useAction` for what must come to its end before the user leaves the section or closes the competition.
export const useWorkspaceAction = () => useAction({ onBusyChange: useContext(SavingListener) });
