import { useBusy } from '../client/busy';
import { RosterUpdatePanel } from '../roster/RosterUpdatePanel';
import type { PageProps } from './pages';

export const ComparisonSection = ({ mode, onOpen, onClose, onManagedUpdated }: PageProps) => (
    <>
        <button
            type="button"
            className="button-secondary desktop-event-back"
            disabled={useBusy()}
            onClick={() => onOpen('roster')}
        >
            К составу
        </button>
        <RosterUpdatePanel isManaged={mode !== 'local'} onClose={onClose} onManagedUpdated={onManagedUpdated} />
    </>
);
