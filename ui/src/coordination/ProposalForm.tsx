import { useId } from 'react';
import { isAccessCode } from '../base/codes';
import type { Action } from '../client/useAction';
import { AddressInput } from '../controls/AddressInput';
import { CodeInput } from '../controls/CodeInput';
import { readRevision, RevisionInput } from '../controls/RevisionInput';
import type { Coordinator } from './ConfirmedStarts';
import type { Proposal } from './useProposal';

interface Props {
    id: string;
    proposal: Proposal;
    newest: number; // the latest start list saved on this computer
    own: Coordinator | null; // the one on this computer, when it takes orders
    action: Action;
    disabled: boolean;
}

// Chooses a saved start list, and the coordinator to which it is offered.
export function ProposalForm({ id, proposal, newest, own, action, disabled }: Props) {
    const { target, setTarget, chosen, setChosen, compare } = proposal;
    const choice = { id: useId(), action, newest, typed: chosen };
    if (newest === 0) return <p>Сохраните стартовый лист, чтобы предложить его координатору.</p>;

    const { address, code } = own ?? { address: target.address.trim(), code: target.code.trim() };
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
            <fieldset className="draw-controls" id={id} disabled={disabled}>
                <legend>Передать локальную редакцию</legend>
                {!own && (
                    <>
                        <label>
                            IPv4-адрес координатора
                            <AddressInput
                                placeholder="192.168.1.20"
                                required
                                value={target.address}
                                onChange={(event) => setTarget({ ...target, address: event.target.value })}
                            />
                        </label>
                        <label>
                            Код допуска
                            <CodeInput
                                minLength={22}
                                maxLength={22}
                                value={target.code}
                                onChange={(event) => setTarget({ ...target, code: event.target.value })}
                            />
                        </label>
                    </>
                )}
                <label>
                    Локальная редакция
                    <RevisionInput {...choice} onType={setChosen} />
                </label>
                <button disabled={address === '' || !isAccessCode(code)}>Сверить стартовый лист с координатором</button>
            </fieldset>
        </form>
    );
}
