// The start orders of a program.

import type { Invoke } from './invoke';
import type { SavedFile } from '../base/files';
import type { RosterStart } from './roster';
import { useWorkspaceApi } from './workspace';

// A program's saved start order and what a new one must place.
export interface DrawView {
    revision: number; // 0: none is saved
    rows: DrawRow[];
    current: DrawList | null;
    settings: DrawProposal | null;
}

export interface DrawRow {
    performanceId: string;
    entryIds: string[];
    startNumber: string | null;
}

export interface DrawList {
    source: 'generated' | 'imported' | 'manual';
    items: RosterStart[];
    importedRevision: number | null;
    seed: string | null;
    uniform: boolean | null;
    finishesAt: string | null;
    coreVersion: string | null;
}

export interface DrawProposal {
    expectedRevision: number;
    minRiderGap: number;
    minHorseGap: number;
    schedule: DrawSchedule | null;
    order: string[] | null; // performance ids; null: the program draws
    seed: string | null;
}

export interface DrawSchedule {
    startTime: string; // HH:MM:SS in the competition's time zone
    durationSeconds: number;
    breaks: { afterPosition: number; durationSeconds: number }[];
}

export interface DrawPreview {
    proposal: DrawProposal;
    list: DrawList;
    token: string; // binds a save to exactly this preview
}

const drawApi = (invoke: Invoke) => ({
    getDesktopDraw: (programId: string) => invoke<DrawView>('get_desktop_draw', { programId }),
    previewDesktopDraw: (programId: string, proposal: DrawProposal) =>
        invoke<DrawPreview>('preview_desktop_draw', { programId, proposal }),
    saveDesktopDraw: (
        programId: string,
        { proposal, token }: DrawPreview,
        reason: string | null,
        replaceConfirmed: boolean,
    ) => invoke<DrawView>('save_desktop_draw', { programId, proposal, token, reason, replaceConfirmed }),
    exportDesktopDraw: (programId: string, revision: number) =>
        invoke<SavedFile>('export_desktop_draw', { programId, revision }),
});

export const useDrawApi = () => useWorkspaceApi(drawApi);
