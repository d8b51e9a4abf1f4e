import { readBlobAsBase64 } from '../base/files';
import type { Invoke } from './invoke';
import type { ReportSelection } from './records';
import { useWorkspaceApi } from './workspace';

export type ReportKind = ReportSelection['kind'];

const reportsApi = (invoke: Invoke) => ({
    prepareDesktopReport: (selection: ReportSelection) => invoke('prepare_desktop_report', { selection }),
    saveDesktopReportXlsx: async (selection: ReportSelection, token: string, workbook: Blob) => {
        const bytesBase64 = await readBlobAsBase64(workbook);
        return invoke('save_desktop_report_xlsx', { selection, token, bytesBase64 });
    },
    saveDesktopReportPdf: (selection: ReportSelection, token: string) =>
        invoke('save_desktop_report_pdf', { selection, token }),
    openDesktopReportFolder: () => invoke('open_desktop_report_folder'),
});

export const useReportsApi = () => useWorkspaceApi(reportsApi);
