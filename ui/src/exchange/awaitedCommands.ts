// Commands that the program does not have yet, as it will describe them. Once records.ts has one of these types, the page
// compiles only without it here.

declare module '../client/records' {
    interface Commands {
        desktop_score_sync_status: { args: Record<string, never>; answer: ScoreSyncState };
        export_desktop_jumping_sync: { args: Record<string, never>; answer: string };
        export_desktop_score_sync: { args: Record<string, never>; answer: ScoreSyncExport };
        get_desktop_jumping_lan: { args: Record<string, never>; answer: ScoreLanStatus };
        get_desktop_score_lan: { args: Record<string, never>; answer: ScoreLanStatus };
        import_desktop_jumping_sync: { args: Uint8Array; answer: number };
        import_desktop_score_sync: { args: Uint8Array; answer: ScoreSyncImport };
        open_desktop_jumping_sync_folder: { args: Record<string, never>; answer: null };
        open_desktop_score_sync_folder: { args: Record<string, never>; answer: null };
        resolve_desktop_score_sync: { args: { command: ScoreSyncResolution }; answer: ScoreSyncState };
        start_desktop_jumping_lan: { args: { mode: 'host' | 'peer'; address: string }; answer: ScoreLanStatus };
        start_desktop_score_lan: { args: { mode: 'host' | 'peer'; address: string }; answer: ScoreLanStatus };
        stop_desktop_jumping_lan: { args: Record<string, never>; answer: ScoreLanStatus };
        stop_desktop_score_lan: { args: Record<string, never>; answer: ScoreLanStatus };
    }

    type ScoreCell = {
        programId: string;
        programLabel: string;
        performanceId: string;
        pairLabel: string;
        assignmentId: string;
        judgeLabel: string;
        elementId: string;
        elementLabel: string;
        versions: (string | null)[];
        localMark?: string | null;
        conflicted: boolean;
        revision: string;
    };

    type ScoreLanStatus = {
        mode: 'host' | 'peer' | null;
        address: string | null;
        state: 'stopped' | 'waiting' | 'connecting' | 'connected' | 'unavailable';
        received: number;
        revision: number;
        lastSuccessfulAt: number | null;
        message: string | null;
    };

    type ScoreSyncExport = {
        fileName: string;
        path: string;
        operationCount: number;
    };

    type ScoreSyncImport = {
        added: number;
        duplicates: number;
        state: ScoreSyncState;
    };

    type ScoreSyncResolution = {
        programId: string;
        performanceId: string;
        assignmentId: string;
        elementId: string;
        revision: string;
        mark: string | null;
    };

    type ScoreSyncState = {
        operationCount: number;
        cells: ScoreCell[];
    };
}

export {};
