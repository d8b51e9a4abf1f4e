import { useId } from 'react';
import { useBusy } from '../client/busy';
import type { Action } from '../client/useAction';
import { readRevision, RevisionInput } from '../controls/RevisionInput';
import type { Coordinator } from './ConfirmedStarts';
import { CoordinatorInputs, isComplete, trimCoordinator } from './CoordinatorInputs';
import type { Proposal } from './useProposal';

interface Props {
    id: string;
    proposal: Proposal;
    newest: number; // the latest start list saved on this computer
    own: Coordinator | null; // the one on this computer, when it takes orders
    action: Action;
}

// Chooses a saved start list, and the coordinator to which it is offered.
export function ProposalForm({ id, proposal, newest, own, action }: Props) {
    const busy = useBusy();
    const { target, setTarget, chosen, setChosen, compare } = proposal;
    const choice = { id: useId(), action, newest, typed: chosen };
    if (newest === 0) return <p>Сохраните стартовый лист, чтобы предложить его координатору.</p>;

    const { address, code } = own ?? trimCoordinator(target);
    function submit() {
        const revision = readRevision(choice);
        if (revision) void compare({ address, code, revision });
    }

    return (
        <form
            noValidate
            onSubmit={(event) => {
                event.preventDefault();
                submit();
            }}
        >
            <fieldset className="draw-controls" id={id} disabled={busy}>
                <legend>Передать локальную редакцию</legend>
                {!own && (
                    <CoordinatorInputs
                        labels={{ address: 'IPv4-адрес координатора', code: 'Код допуска' }}
                        typed={target}
                        onType={setTarget}
                    />
                )}
                <label>
                    Локальная редакция
                    <RevisionInput {...choice} onType={setChosen} />
                </label>
                <button disabled={!isComplete({ address, code })}>Сверить стартовый лист с координатором</button>
            </fieldset>
        </form>
    );
}
