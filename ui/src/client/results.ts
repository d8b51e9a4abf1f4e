import type { Invoke } from './invoke';
import type { JumpingSetup, ResultInput, ResultSaveCommand } from './records';
import { useWorkspaceApi } from './workspace';

export type JumpingTiming = JumpingSetup['timing'];
export type DressageInput = Extract<ResultInput, { discipline: 'dressage' }>;
export type JumpingInput = Extract<ResultInput, { discipline: 'show_jumping' }>;

const resultsApi = (invoke: Invoke) => ({
    getDesktopResults: (programId: string) => invoke('get_desktop_results', { programId }),
    configureDesktopJumping: (
        programId: string,
        expectedRevision: number,
        timing: JumpingTiming,
        timeAllowed: string[],
    ) => invoke('configure_desktop_jumping', { programId, expectedRevision, timing, timeAllowed }),
    saveDesktopResult: (programId: string, performanceId: string, command: ResultSaveCommand) =>
        invoke('save_desktop_result', { programId, performanceId, command }),
    getDesktopResultHistory: (programId: string, performanceId: string) =>
        invoke('get_desktop_result_history', { programId, performanceId }),
});

export const useResultsApi = () => useWorkspaceApi(resultsApi);
