import { useBusy } from '../client/busy';
import type { PageProps } from '../competition/pages';
import { RosterUpdatePanel } from '../roster/RosterUpdatePanel';

export const ComparisonSection = ({ roster, mode, onOpen, onClose, onManagedUpdated }: PageProps) => (
    <>
        <button
            type="button"
            className="button-secondary desktop-event-back"
            disabled={useBusy()}
            onClick={() => onOpen('roster')}
        >
            К составу
        </button>
        <RosterUpdatePanel
            roster={roster}
            isManaged={mode !== 'local'}
            onClose={onClose}
            onManagedUpdated={onManagedUpdated}
        />
    </>
);
