import { useConfirmedStarts } from '../coordination/ConfirmedStarts';
import { ReportsPage } from '../reports/ReportsPage';
import type { PageProps } from './pages';

export const ReportsSection = ({ roster }: PageProps) => (
    <ReportsPage roster={roster} coordinatorPrograms={useConfirmedStarts().confirmed} />
);
