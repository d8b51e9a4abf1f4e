import { useEffect, useId, useRef, useState } from 'react';
import type { ProgramDraw, Roster, RosterProgram } from '../client/records';
import { ActionProblem, ActionStatus } from '../client/useAction';
import { intoView, useLaterFocus } from '../controls/focus';
import { ReservePanel } from '../reserve/ReservePanel';
import { useReserve } from '../reserve/useReserve';
import { CoordinatorFields } from './CoordinatorFields';
import { ProposalForm } from './ProposalForm';
import { ReviewForm } from './ReviewForm';
import { useConfirmedStarts } from './ConfirmedStarts';
import { useCoordination } from './useCoordination';
import { useProposal } from './useProposal';
import './coordination.css';

interface Props {
    roster: Roster;
    program: RosterProgram;
    saved: ProgramDraw;
    visible: boolean;
    disabled: boolean;
    onBusyChange: (busy: boolean) => void;
    onRefresh: () => Promise<number>; // reads the saved start list anew, and answers its revision
}

// One computer of the office decides the start order for all. Here it is started, and the others offer it their orders.
export function LanDrawPanel({ roster, program, saved, visible, disabled, onBusyChange, onRefresh }: Props) {
    const receiving = useConfirmedStarts();
    const coordination = useCoordination(visible, onBusyChange);
    const { action, notice, roles, failed, check, run } = coordination;
    const proposal = useProposal(program.id, run);
    const [open, setOpen] = useState(false);
    const [ownAddress, setOwnAddress] = useState('');
    const coordinatorId = useId();
    const proposalId = useId();
    const focusLater = useLaterFocus();

    const coordinator = roles?.coordinator ?? null;
    const runningAt = coordinator?.address;
    const announced = useRef<string>(undefined);
    useEffect(() => {
        if (runningAt && runningAt !== announced.current) {
            setOpen(true);
            setOwnAddress((typed) => typed || runningAt);
        }
        announced.current = runningAt;
    }, [runningAt]);

    // What can be done next begins with the coordinator of this computer.
    const findFirstField = (id: string) => document.getElementById(id)?.querySelector('input, button');
    const leadToCoordinator = () => focusLater(() => findFirstField(coordinatorId));
    const isReviewing = proposal.review !== null;
    const wasReviewing = useRef(false);
    useEffect(() => {
        if (wasReviewing.current && !isReviewing) {
            focusLater(() => findFirstField(proposalId) ?? findFirstField(coordinatorId));
        }
        wasReviewing.current = isReviewing;
    });

    const reserve = useReserve(coordination, {
        address: runningAt ?? ownAddress.trim(),
        onFollow: receiving.connect,
        onLeave: () => {
            receiving.stop();
            setOwnAddress('');
            proposal.leaveCoordinator();
        },
        leadToCoordinator,
    });

    const busy = disabled || action.busy;
    const own = coordinator?.mode === 'protected' || coordinator?.mode === 'promoted' ? coordinator : null;
    return (
        <details
            className="card roster-program lan-details"
            open={open}
            onToggle={(event) => event.target === event.currentTarget && setOpen(event.currentTarget.open)}
        >
            <summary>Передача стартов по локальной сети</summary>
            {open && (
                <div className="draw-controls">
                    <p className="muted">
                        Откройте одинаковый пакет состава на обоих компьютерах. Ведущий выдаёт адрес и код. На втором
                        компьютере выберите сохранённую редакцию и сверьте её с порядком ведущего.
                    </p>
                    <CoordinatorFields
                        id={coordinatorId}
                        coordination={coordination}
                        ownAddress={ownAddress}
                        onTypeAddress={setOwnAddress}
                        disabled={busy || !roles || failed}
                        startDisabled={isReviewing && proposal.sentReason === null}
                        onRefresh={onRefresh}
                        leadToCoordinator={leadToCoordinator}
                    />
                    {roles && <ReservePanel roles={roles} reserve={reserve} disabled={busy || failed} />}
                    {!roles && !failed && <p role="status">Проверяем координатор…</p>}
                    {failed && (
                        <div>
                            <p className="error" role="alert">
                                Не удалось проверить координатор.
                            </p>
                            <button type="button" className="button-secondary" onClick={check}>
                                Повторить проверку
                            </button>
                        </div>
                    )}
                    {!proposal.review && (!coordinator || own) && (
                        <ProposalForm
                            id={proposalId}
                            proposal={proposal}
                            newest={saved.revision}
                            own={own}
                            action={action}
                            disabled={busy}
                        />
                    )}
                    {proposal.review && (
                        <ReviewForm
                            {...{ roster, program, proposal, coordination, visible }}
                            rows={saved.rows}
                            review={proposal.review}
                            disabled={busy}
                        />
                    )}
                </div>
            )}
            <div className="action-outcome">
                <ActionStatus action={action} />
                {notice && (
                    <p role="status" ref={intoView}>
                        {notice}
                    </p>
                )}
                <ActionProblem action={action} />
            </div>
        </details>
    );
}
