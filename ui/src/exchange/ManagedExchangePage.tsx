import { useMemo, useState } from 'react';
import { Busy, useBusy } from '../client/busy';
import type { Roster } from '../client/records';
import { useOffice } from '../coordination/Office';
import { ReceivingPanel } from '../coordination/ReceivingPanel';
import type { LanAccess } from '../coordination/useOfficeRole';
import { LanAccessPanel } from '../managed/LanAccessPanel';
import { AutomaticReconciliationPanel } from './AutomaticReconciliationPanel';
import { ManualReconciliationPanel } from './ManualReconciliationPanel';
import type { ScoreDiscipline } from './reconciliation';
import { ScoreJournal } from './ScoreJournal';

interface Props {
    roster: Roster;
    access: LanAccess;
    visible: boolean;
    subject?: string; // the performance for which it was opened
    deferred: boolean; // something outside the competition must not be disturbed by an exchange
    pending: ScoreDiscipline | null; // what is exchanged by hand
    onPendingChange: (pending: ScoreDiscipline | null) => void;
    onReceived: (discipline: ScoreDiscipline) => void; // the results of its programs may have changed
}

// The exchange of a copy on loan, under the right with which it was lent. It stays, hidden, while another section is shown.
export function ManagedExchangePage(props: Props) {
    const { roster, access, visible, subject, deferred, pending, onPendingChange, onReceived } = props;
    const { timezone } = roster.competition;
    const { role, supported } = useOffice();
    const [revision, setRevision] = useState(0); // another one: marks have arrived
    const disciplines = useMemo(() => {
        const ridden = new Set(roster.programs.map((program) => program.discipline));
        const known: [ScoreDiscipline, boolean][] = [
            ['dressage', ridden.has('dressage')],
            ['jumping', ridden.has('show_jumping')],
        ];
        return known.filter(([, isRidden]) => isRidden).map(([discipline]) => discipline);
    }, [roster]);

    const busy = useBusy() || pending !== null;

    function receive(discipline: ScoreDiscipline) {
        if (discipline === 'dressage') setRevision((known) => known + 1);
        onReceived(discipline);
    }

    return (
        <>
            <Busy value={busy || deferred}>
                <LanAccessPanel access={access} visible={visible} />
            </Busy>
            {role?.mayFollow && supported && <ReceivingPanel />}
            <Busy value={busy || deferred}>
                <AutomaticReconciliationPanel disciplines={disciplines} timezone={timezone} onReceived={receive} />
            </Busy>
            {disciplines.map((discipline) => (
                <Busy key={discipline} value={busy}>
                    <ManualReconciliationPanel
                        discipline={discipline}
                        timezone={timezone}
                        onPendingChange={(isPending) => onPendingChange(isPending ? discipline : null)}
                        onCompleted={() => receive(discipline)}
                    />
                    {discipline === 'dressage' && visible && (
                        <ScoreJournal isManaged revision={revision} performanceId={subject} />
                    )}
                </Busy>
            ))}
        </>
    );
}
