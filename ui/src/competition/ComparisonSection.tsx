import { RosterUpdatePanel } from '../roster/RosterUpdatePanel';
import type { PageProps } from './pages';

export const ComparisonSection = ({ mode, saving, onOpen, onClose, onManagedUpdated }: PageProps) => (
    <>
        <button
            type="button"
            className="button-secondary desktop-event-back"
            disabled={saving}
            onClick={() => onOpen('roster')}
        >
            К составу
        </button>
        <RosterUpdatePanel
            isManaged={mode !== 'local'}
            saving={saving}
            onClose={onClose}
            onManagedUpdated={onManagedUpdated}
        />
    </>
);
