import type { Invoke } from './invoke';
import type { DrawPreview, DrawProposal } from './records';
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
});

export const useDrawApi = () => useWorkspaceApi(drawApi);
