import { createContext, useCallback, useContext, useEffect, useMemo, useState, type ReactNode } from 'react';
import { withoutPort } from '../base/addresses';
import type { DrawLanEndpoint, DrawLanFailoverState, Roster } from '../client/records';
import { useWatch, type Watched } from '../client/useWatch';
import { useWorkspaceInvoker } from '../client/workspace';
import type { OfficeRole } from './useOfficeRole';
import { useReceiving, type Receiving } from './useReceiving';

export interface Roles {
    coordinator: DrawLanEndpoint | null; // the one that runs on this computer
    failover: DrawLanFailoverState;
}

export interface Office extends Receiving {
    role: OfficeRole | null;
    roles?: Roles; // until they are known, nothing about them can be changed
    failed: boolean; // they could not be read
    check: () => Promise<void>; // reads them now
    // Runs a step that changes them, and reads them once it has ended: the program's orders are only then those of the new role.
    changeRoles: Watched<Roles>['changeAndAsk'];
    own: DrawLanEndpoint | null; // the coordinator of this computer, unless it only waits as a reserve
    // What this computer is, when it coordinated with a reserve and does not run now. The main one may have the role again.
    stopped: 'main' | 'mainWithRole' | 'reserve' | null;
    ownAddress: string; // of this computer, as far as it is known
    setOwnAddress: (address: string) => void;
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

// The program remembers the role of a computer only where there is a reserve. With the orders of another coordinator it is a station of
// that one: its role would cost them.
function findStopped({ coordinator, failover }: Roles): Office['stopped'] {
    if (coordinator || failover.retired || failover.ordersAtStake) return null;
    if (failover.reserve === 'promoted') return failover.protectedPrimary ? 'mainWithRole' : 'reserve';
    return failover.protectedPrimary ? 'main' : null;
}

const OfficeContext = createContext<Office | null>(null);

export function useOffice(): Office {
    const office = useContext(OfficeContext);
    if (!office) throw new Error('Состав не открыт.');
    return office;
}

interface Props {
    roster: Roster;
    role: OfficeRole | null;
    children: ReactNode;
}

// What this computer is among those of the office that share one start order, and what it hears from them. The roles change by
// themselves too, as when the coordinator connects to this computer as its reserve.
export function OfficeProvider({ roster, role, children }: Props) {
    const invoke = useWorkspaceInvoker();
    const commands = role?.commands;
    const read = useCallback(async () => {
        const [coordinator, failover] = await Promise.all([
            invoke(`get_${commands!}_draw_lan_status`),
            commands === 'desktop' ? invoke('get_desktop_draw_lan_failover_state') : noReserve,
        ]);
        return { coordinator: coordinator && withoutPort(coordinator), failover };
    }, [invoke, commands]);
    const watched = useWatch(read, 3000, role?.mayCoordinate === true);
    const { value: roles, failed, ask: check, changeAndAsk: changeRoles } = watched;
    const coordinator = roles?.coordinator ?? null;
    const own = coordinator?.mode === 'relay' ? null : coordinator;
    const [ownAddress, setOwnAddress] = useState('');
    const runningAt = coordinator?.address;
    useEffect(() => {
        if (runningAt) setOwnAddress(runningAt);
    }, [runningAt]);
    const receiving = useReceiving(roster, role, own, roles);
    const stopped = roles && !receiving.connection ? findStopped(roles) : null;
    const office = useMemo(
        () => ({
            role,
            roles,
            failed,
            check,
            changeRoles,
            own,
            stopped,
            ownAddress,
            setOwnAddress,
            ...receiving,
        }),
        [role, roles, failed, check, changeRoles, own, stopped, ownAddress, receiving],
    );
    return <OfficeContext value={office}>{children}</OfficeContext>;
}
