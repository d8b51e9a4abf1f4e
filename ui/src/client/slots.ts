import { invokeCommand, withWorkspaceEpoch } from './invoke';

export const listWorkspaceSlots = () => invokeCommand('list_workspace_slots');
export const listManagedWorkspaces = () => invokeCommand('list_managed_workspaces');
export const closeWorkspace = (epoch: string) => withWorkspaceEpoch(epoch)('lock_desktop_roster');
