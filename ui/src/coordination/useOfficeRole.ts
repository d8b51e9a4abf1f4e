import { useCallback, useMemo } from 'react';
import type { ManagedLanReadiness } from '../client/records';
import { useLoad, type Loaded } from '../client/useLoad';
import { useWorkspaceInvoker } from '../client/workspace';
import type { AccessMode } from '../competition/pages';

// What this computer may do about the start order that the computers of an office share.
export interface OfficeRole {
    commands: 'desktop' | 'managed'; // a copy on loan has commands of its own for it
    mayCoordinate: boolean;
    mayFollow: boolean; // the coordinator on another computer
}

// The permit with which a copy on loan takes part. Null for any other competition.
export type LanAccess = Loaded<ManagedLanReadiness | null>;

const ownRole: OfficeRole = { commands: 'desktop', mayCoordinate: true, mayFollow: true };

// The role is null where the competition may only be looked at, and until it is known. The permit is read anew whenever the section
// in which it is asked for is entered or left.
export function useOfficeRole(mode: AccessMode, isAskedFor: boolean): { access: LanAccess; role: OfficeRole | null } {
    const invoke = useWorkspaceInvoker();
    const read = useCallback(
        async () => (mode === 'working' ? invoke('get_managed_lan_state') : null),
        [invoke, mode, isAskedFor],
    );
    const access = useLoad(read, 'Не удалось проверить готовность к локальному обмену.');
    const permit = access.failure ? null : access.value;
    const mayCoordinate = permit?.ready === true && permit.canCoordinate;
    const mayFollow = permit?.ready === true && !permit.canCoordinate;
    const isKnown = mode === 'working' && permit !== undefined;
    const role = useMemo(() => {
        if (mode === 'local') return ownRole;
        return isKnown ? { commands: 'managed' as const, mayCoordinate, mayFollow } : null;
    }, [mode, isKnown, mayCoordinate, mayFollow]);
    return { access, role };
}
