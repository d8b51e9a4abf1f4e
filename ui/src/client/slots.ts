// The competitions stored on this computer, each in a slot of its own. These calls work while none is open.

import { invokeCommand, withWorkspaceEpoch } from './invoke';
import type { Roster } from './roster';

export interface WorkspaceSlot {
    id: string; // 'legacy' for the copy that an earlier version kept
    rosterImported: boolean;
    unavailable?: boolean;
}

export interface FoundSlot {
    id: string;
    name: string;
    startsOn: string;
    endsOn: string;
}

export interface OpenedWorkspace {
    slotId: string;
    epoch: string;
    roster: Roster;
}

export const listWorkspaceSlots = () => invokeCommand<WorkspaceSlot[]>('list_workspace_slots');

export const findWorkspaceSlotsByCode = (transferCode: string) =>
    invokeCommand<FoundSlot[]>('find_workspace_slots_by_code', { transferCode });

export const openWorkspaceSlot = (slotId: string, transferCode: string) =>
    invokeCommand<OpenedWorkspace>('open_workspace_slot', { slotId, transferCode });

export const importWorkspaceSlot = (packageText: string, transferCode: string) =>
    invokeCommand<OpenedWorkspace>('import_workspace_slot', { packageText, transferCode });

export const restoreWorkspaceSlot = (backup: ArrayBuffer, transferCode: string) =>
    invokeCommand<OpenedWorkspace>('restore_workspace_slot', new Uint8Array(backup), {
        headers: { 'x-trevalon-transfer-code': transferCode },
    });

export const closeWorkspace = (epoch: string) => withWorkspaceEpoch(epoch)<null>('lock_desktop_roster');
