import { useId } from 'react';
import { useBusy } from '../client/busy';
import type { Action } from '../client/useAction';
import { readRevision, RevisionInput } from '../controls/RevisionInput';
import type { Proposal } from './useProposal';

interface Props {
    id: string;
    proposal: Proposal;
    newest: number; // the latest start list saved on this computer
    action: Action;
}

// Chooses the saved start list that is offered to the coordinator.
export function ProposalForm({ id, proposal, newest, action }: Props) {
    const busy = useBusy();
    const { chosen, setChosen, compare } = proposal;
    const choice = { id: useId(), action, newest, typed: chosen };
    if (newest === 0) return <p>Сохраните стартовый лист, чтобы предложить его координатору.</p>;

    function submit() {
        const revision = readRevision(choice);
        if (revision) void compare(revision);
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
                <label>
                    Локальная редакция
                    <RevisionInput {...choice} onType={setChosen} />
                </label>
                <button>Сверить стартовый лист с координатором</button>
            </fieldset>
        </form>
    );
}
