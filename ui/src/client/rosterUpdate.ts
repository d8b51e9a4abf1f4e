// What another export of the open competition changes, and whether the work done so far can go over to it.

import type { SavedFile } from '../base/files';
import type { Invoke } from './invoke';
import { useWorkspaceApi } from './workspace';

export interface RosterUpdatePreview {
    comparison: RosterComparison;
    blockers: { kind: RosterUpdateBlocker; id: string | null }[]; // none: the update may go ahead
    addedEntries: number;
    addedClasses: number;
    token: string; // binds the update to this preview
}

export interface RosterComparison {
    currentVersion: string;
    incomingVersion: string;
    currentExportedAt: string;
    incomingExportedAt: string;
    competition: RosterChange | null;
    programs: RosterChange[];
    entries: RosterChange[];
    starts: RosterChange[];
}

export interface RosterChange {
    id: string;
    kind: 'added' | 'removed' | 'changed';
    previous: string | null;
    incoming: string | null;
    fields: string[]; // the names of those that differ
}

export type RosterUpdateBlocker =
    | 'competition'
    | 'older_export'
    | 'core_version'
    | 'programs'
    | 'program'
    | 'judging'
    | 'classes'
    | 'entry'
    | 'existing_performance'
    | 'incoming_start'
    | 'imported_starts'
    | 'pending_scores'
    | 'pending_jumping'
    | 'lan_draw'
    | 'no_additions';

const rosterUpdateApi = (invoke: Invoke) => ({
    previewDesktopRosterUpdate: (packageText: string, transferCode: string) =>
        invoke<RosterUpdatePreview>('preview_desktop_roster_update', { packageText, transferCode }),
    exportDesktopRosterUpdate: (packageText: string, transferCode: string, token: string) =>
        invoke<SavedFile>('export_desktop_roster_update', { packageText, transferCode, token }),
});

export const useRosterUpdateApi = () => useWorkspaceApi(rosterUpdateApi);
