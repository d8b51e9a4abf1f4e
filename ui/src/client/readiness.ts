// What each program still lacks, and the backups of the open competition.

import type { SavedFile } from '../base/files';
import type { Invoke } from './invoke';
import { useWorkspaceApi } from './workspace';

export interface Readiness {
    appVersion: string;
    schemaVersion: number;
    programs: ProgramReadiness[];
}

export interface ProgramReadiness {
    programId: string;
    name: string;
    admittedCount: number;
    hasStartList: boolean;
    judgingReady: boolean;
    timingReady: boolean | null; // null: the discipline has no such setting
    savedResultCount: number;
}

const readinessApi = (invoke: Invoke) => ({
    getDesktopReadiness: () => invoke<Readiness>('get_desktop_readiness'),
    saveDesktopBackup: () => invoke<SavedFile>('save_desktop_backup'),
    openDesktopBackupFolder: () => invoke<null>('open_desktop_backup_folder'),
});

export const useReadinessApi = () => useWorkspaceApi(readinessApi);
