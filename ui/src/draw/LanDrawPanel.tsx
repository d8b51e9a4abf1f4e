import { useEffect, useRef } from 'react';
import { Alert } from '../base/Alert';
import { Busy, useBusy } from '../client/busy';
import type { DrawRow, Roster, RosterProgram } from '../client/records';
import { ActionOutcome } from '../client/useAction';
import { ConnectionForm } from '../coordination/ConnectionForm';
import { CoordinatorFields } from '../coordination/CoordinatorFields';
import { ProposalForm } from '../coordination/ProposalForm';
import { ReviewForm } from '../coordination/ReviewForm';
import { useOffice } from '../coordination/Office';
import type { OfficeRole } from '../coordination/useOfficeRole';
import type { SharedOrder } from '../coordination/useSharedOrder';
import { ReservePanel } from '../reserve/ReservePanel';
import { mayRelay, useReserve } from '../reserve/useReserve';

interface Props {
    shared: SharedOrder;
    role: OfficeRole;
    roster: Roster;
    program: RosterProgram;
    rows: DrawRow[];
    newest: number; // the latest saved revision, or 0 when there is none to offer
    visible: boolean;
    onRefresh: () => Promise<number>; // reads the saved start list anew, and answers its revision
}

// One computer of the office decides the start order for all. Here it is started, and the others offer it their orders.
export function LanDrawPanel(props: Props) {
    const { shared, role, roster, program, rows, newest, visible, onRefresh } = props;
    const { coordination, outcome, proposal, panelOpen: open, setPanelOpen, leadToCoordinator } = shared;
    const isManaged = role.commands === 'managed';
    const office = useOffice();
    const { roles, failed, check, own, connection, ownAddress, setOwnAddress } = office;

    const coordinator = roles?.coordinator ?? null;
    const runningAt = coordinator?.address;
    const announced = useRef<string>(undefined);
    useEffect(() => {
        if (runningAt && runningAt !== announced.current) setPanelOpen(true);
        announced.current = runningAt;
    }, [runningAt, setPanelOpen]);

    const reserve = useReserve(coordination, {
        address: runningAt ?? ownAddress.trim(),
        onLeave: () => {
            office.stop();
            setOwnAddress('');
            proposal.leaveCoordinator();
        },
        leadToCoordinator,
    });

    function continueWithReserve() {
        if (reserve.address === '') return;
        if (mayRelay(roles!) && !roles!.failover.ordersAtStake) void reserve.startRelay();
        else shared.showReserveStart();
    }

    const busy = useBusy();
    return (
        <details
            id={shared.panelId}
            className="card roster-program"
            open={open}
            onToggle={(event) => event.target === event.currentTarget && setPanelOpen(event.currentTarget.open)}
        >
            <summary>Передача стартов по локальной сети</summary>
            {open && (
                <div className="draw-controls">
                    <p className="muted">
                        {isManaged
                            ? 'Подготовьте общий состав по приглашению из раздела «Обмен». Ведущий выдаёт адрес и код координатора.'
                            : 'Откройте одинаковый пакет состава на обоих компьютерах. Ведущий выдаёт адрес и код. На втором компьютере выберите сохранённую редакцию и сверьте её с порядком ведущего.'}
                    </p>
                    {role.mayFollow && !own && (
                        <fieldset className="draw-controls">
                            <legend>Подключение к координатору</legend>
                            <ConnectionForm orderId={shared.orderId} />
                        </fieldset>
                    )}
                    <Busy value={busy || !roles || failed}>
                        {role.mayCoordinate && (
                            <CoordinatorFields
                                id={shared.coordinatorId}
                                programs={roster.programs}
                                hasCoordinated={shared.state.situation === 'rests'}
                                coordination={coordination}
                                startDisabled={proposal.review !== null && proposal.sentReason === null}
                                onRefresh={onRefresh}
                                leadToCoordinator={leadToCoordinator}
                                onContinue={continueWithReserve}
                            />
                        )}
                        {roles && !isManaged && (
                            <ReservePanel {...{ roles, reserve, shared }} programs={roster.programs} />
                        )}
                    </Busy>
                    {role.mayCoordinate && !roles && !failed && <p role="status">Проверяем координатор…</p>}
                    {failed && (
                        <div>
                            <Alert>Не удалось проверить координатор.</Alert>
                            <button type="button" className="button-secondary" onClick={check}>
                                Повторить проверку
                            </button>
                        </div>
                    )}
                    {!proposal.review && (own || connection) && (
                        <ProposalForm
                            id={shared.proposalId}
                            proposal={proposal}
                            newest={newest}
                            action={coordination.action}
                        />
                    )}
                    {proposal.review && (
                        <ReviewForm
                            id={shared.reviewId}
                            {...{ roster, program, rows, proposal, coordination, visible }}
                            review={proposal.review}
                        />
                    )}
                </div>
            )}
            {outcome.place === 'panel' && <ActionOutcome action={outcome.action} />}
        </details>
    );
}
