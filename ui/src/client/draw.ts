import type { Invoke } from './invoke';
import type { DrawPreview, DrawProposal, WebDrawAttempt } from './records';
import { useWorkspaceApi } from './workspace';

const drawApi = (invoke: Invoke) => ({
    getDesktopDraw: (programId: string) => invoke('get_desktop_draw', { programId }),
    previewDesktopDraw: (programId: string, proposal: DrawProposal) =>
        invoke('preview_desktop_draw', { programId, proposal }),
    saveDesktopDraw: (
        programId: string,
        { proposal, token }: DrawPreview,
        reason: string | null,
        replaceConfirmed: boolean,
    ) => invoke('save_desktop_draw', { programId, proposal, token, reason, replaceConfirmed }),
    exportDesktopDraw: (programId: string, revision: number) => invoke('export_desktop_draw', { programId, revision }),
    getManagedWebDrawCache: (programId: string) => invoke('get_managed_web_draw_cache', { programId }),
    refreshManagedWebDraw: (programId: string) => invoke('refresh_managed_web_draw', { programId }),
    previewManagedWebDraw: (programId: string, localRevision: number) =>
        invoke('preview_managed_web_draw', { programId, localRevision }),
    confirmManagedWebDraw: (programId: string, { decision, reason }: WebDrawAttempt) =>
        invoke('confirm_managed_web_draw', { programId, decision, reason }),
    releaseManagedWebDraw: (programId: string) => invoke('release_managed_web_draw', { programId }),
});

export const useDrawApi = () => useWorkspaceApi(drawApi);
