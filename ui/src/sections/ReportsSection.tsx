import type { PageProps } from '../competition/pages';
import { useOffice } from '../coordination/Office';
import { ReportsPage } from '../reports/ReportsPage';

export const ReportsSection = ({ roster }: PageProps) => (
    <ReportsPage roster={roster} coordinatorPrograms={useOffice().confirmed} />
);
