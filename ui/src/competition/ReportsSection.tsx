import { useOffice } from '../coordination/Office';
import { ReportsPage } from '../reports/ReportsPage';
import type { PageProps } from './pages';

export const ReportsSection = ({ roster }: PageProps) => (
    <ReportsPage roster={roster} coordinatorPrograms={useOffice().confirmed} />
);
