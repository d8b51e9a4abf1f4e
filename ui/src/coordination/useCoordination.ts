import { useCallback } from 'react';
import { withoutPort } from '../base/addresses';
import type { DrawLanEndpoint, DrawLanFailoverState } from '../client/records';
import type { Action, Problem } from '../client/useAction';
import { useWatch } from '../client/useWatch';
import { useWorkspaceAction, useWorkspaceInvoker } from '../client/workspace';
import type { OfficeRole } from './useOfficeRole';

export interface Roles {
    coordinator: DrawLanEndpoint | null; // the one that runs on this computer
    failover: DrawLanFailoverState;
}

// A copy on loan has none.
const noReserve: DrawLanFailoverState = {
    protectedPrimary: false,
    reserve: 'none',
    awaitingReturn: false,
    retired: false,
    returned: false,
    rearming: false,
};

type Texts = [status: string, failure: string | ((rejection: unknown) => string | Problem)];

// Does what the user asks. The steps answer what to tell the user then.
export type Run = (texts: Texts, steps: () => Promise<string | void>) => Promise<boolean>;

export interface Coordination {
    role: OfficeRole;
    action: Action;
    roles?: Roles; // until they are known, nothing about them can be changed
    failed: boolean; // they could not be read
    check: () => Promise<void>; // reads them now
    run: Run;
    change: Run; // steps that change the roles, as far as they get
}

// What this computer is among those of the office that share one start order, and the one action at a time that goes on.
// The roles change by themselves too, as when the coordinator connects to this computer as its reserve.
export function useCoordination(role: OfficeRole, visible: boolean): Coordination {
    const invoke = useWorkspaceInvoker();
    const { commands, mayCoordinate } = role;
    const read = useCallback(async () => {
        const [coordinator, failover] = await Promise.all([
            invoke(`get_${commands}_draw_lan_status`),
            commands === 'desktop' ? invoke('get_desktop_draw_lan_failover_state') : noReserve,
        ]);
        return { coordinator: coordinator && withoutPort(coordinator), failover };
    }, [invoke, commands]);
    const { value: roles, failed, ask: check } = useWatch(read, 3000, visible && mayCoordinate);
    const action = useWorkspaceAction();

    const run: Run = ([status, failure], steps) =>
        action.run({ status, failure }, async () => action.setNotice((await steps()) ?? null));
    const change: Run = (texts, steps) => run(texts, () => steps().finally(check));
    return { role, action, roles, failed, check, run, change };
}
