// The documents of the competition office and the files made from them.

import { readBlobAsBase64, type SavedFile } from '../base/files';
import type { Invoke } from './invoke';
import { useWorkspaceApi } from './workspace';

export type ReportKind =
    'master_list' | 'start_list' | 'coordinator_start_list' | 'technical_results' | 'final_protocol';

export interface ReportSelection {
    kind: ReportKind;
    programId: string | null;
    classId: string | null;
}

export interface PreparedReport {
    model: ReportDocument;
    token: string; // binds a saved file to the data of this preview
}

export interface ReportDocument {
    kind: ReportKind;
    title: string;
    headings: string[];
    preliminary: boolean;
    warnings: string[];
    sections: ReportSection[];
}

export interface ReportSection {
    heading: string;
    programId: string;
    classId: string | null;
    judgingRevisionId: string | null;
    columns: { heading: string; group: string | null; width: number }[];
    rows: ReportRow[];
    notes: string[];
}

export interface ReportRow {
    cells: string[];
    entryIds: string[];
    performanceId: string | null;
    resultRevision: number | null;
}

const reportsApi = (invoke: Invoke) => ({
    prepareDesktopReport: (selection: ReportSelection) =>
        invoke<PreparedReport>('prepare_desktop_report', { selection }),
    saveDesktopReportXlsx: async (selection: ReportSelection, token: string, workbook: Blob) => {
        const bytesBase64 = await readBlobAsBase64(workbook);
        return invoke<SavedFile>('save_desktop_report_xlsx', { selection, token, bytesBase64 });
    },
    saveDesktopReportPdf: (selection: ReportSelection, token: string) =>
        invoke<SavedFile>('save_desktop_report_pdf', { selection, token }),
    openDesktopReportFolder: () => invoke<null>('open_desktop_report_folder'),
});

export const useReportsApi = () => useWorkspaceApi(reportsApi);
