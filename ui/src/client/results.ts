// Marks, jumping protocols and the results computed from them. Marks, faults and times are decimal texts.

import type { Invoke } from './invoke';
import { useWorkspaceApi } from './workspace';

export interface ResultsView {
    profile: ResultProfile;
    jumpingSetup: JumpingSetup | null;
    rows: ResultRow[];
    places: ResultPlace[];
}

export interface ResultProfile {
    discipline: 'dressage' | 'show_jumping';
    label: string;
    elements: ResultElement[];
    phaseCount: number;
    assignments: JudgeAssignment[];
    decisionAssignmentId: string;
}

export interface ResultElement {
    id: string;
    label: string;
    sourceNumber: string;
    maxMark: string;
    markStep: string;
    coefficient: string;
}

export interface JudgeAssignment {
    id: string;
    position: string;
    judgePersonId: string;
    judgeName: string;
}

export type JumpingTiming = 'electronic' | 'hand';

export interface JumpingSetup {
    revision: number;
    timing: JumpingTiming;
    timeAllowed: string[]; // one per phase, as are the limits
    timeLimits: string[];
    elapsedStep: string;
}

export interface ResultRow {
    performanceId: string;
    entryIds: string[];
    position: number | null;
    startNumber: string | null;
    current: SavedResult | null;
}

export interface ResultPlace {
    classId: string;
    entryId: string;
    place: number | null;
    shared: boolean;
}

export interface SavedResult {
    revision: number;
    input: ResultInput;
    paperConfirmed: boolean;
    operatorName: string | null;
    reason: string | null;
    summary: ResultSummary | null; // null: a draft
}

export interface ResultSummary {
    status: 'finished' | 'eliminated' | 'withdrawn';
    finalPercentage: string | null;
    medianPercentage: string | null;
    meanScore: string | null;
    maxMeanScore: string | null;
    totalFaults: string | null;
    rankingTime: string | null;
}

// What an operator took over from paper. Null is a value not entered yet, never a zero.
export type ResultInput = DressageInput | JumpingInput;

export interface DressageInput {
    discipline: 'dressage';
    sheets: { assignmentId: string; marks: { elementId: string; mark: string | null }[] }[];
    officialRecord: DressageRecord | null;
}

export interface DressageRecord {
    disposition: 'score' | 'eliminated' | 'withdrawn';
    reason: 'retired' | 'veterinary_rejection' | 'other' | null;
    schemeErrors: number;
    technicalErrors: number;
}

export interface JumpingInput {
    discipline: 'show_jumping';
    phases: JumpingPhase[];
    decision: { disposition: 'score' | 'eliminated' | 'retired'; reason: string | null } | null;
}

export interface JumpingPhase {
    elapsed: string | null;
    knockdowns: number | null;
    waterFaults: number | null;
    disobediences: number | null;
    fallen: boolean | null;
}

export interface ResultSaveCommand {
    expectedRevision: number;
    expectedSetupRevision: number | null;
    input: ResultInput;
    paperConfirmed: boolean;
    operatorName: string | null;
    reason: string | null;
}

const resultsApi = (invoke: Invoke) => ({
    getDesktopResults: (programId: string) => invoke<ResultsView>('get_desktop_results', { programId }),
    configureDesktopJumping: (
        programId: string,
        expectedRevision: number,
        timing: JumpingTiming,
        timeAllowed: string[],
    ) => invoke<ResultsView>('configure_desktop_jumping', { programId, expectedRevision, timing, timeAllowed }),
    saveDesktopResult: (programId: string, performanceId: string, command: ResultSaveCommand) =>
        invoke<ResultsView>('save_desktop_result', { programId, performanceId, command }),
    getDesktopResultHistory: (programId: string, performanceId: string) =>
        invoke<SavedResult[]>('get_desktop_result_history', { programId, performanceId }),
});

export const useResultsApi = () => useWorkspaceApi(resultsApi);
