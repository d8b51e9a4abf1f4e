import type { ComponentProps } from 'react';
import { parseCount } from '../base/decimals';
import { useBusy } from '../client/busy';
import type { Action } from '../client/useAction';

interface Props extends Omit<ComponentProps<'input'>, 'id'> {
    id: string;
    action: Action;
    newest: number;
    typed: string | null; // nothing yet: the newest is offered
    onType: (typed: string) => void;
}

// An input for one of the saved revisions of a start list.
export const RevisionInput = ({ id, action, newest, typed, onType, ...input }: Props) => (
    <input
        {...action.field(id)}
        type="number"
        min={1}
        max={newest}
        step={1}
        required
        disabled={useBusy()}
        value={typed ?? newest}
        onChange={(event) => onType(event.target.value)}
        {...input}
    />
);

// The revision that was typed. When there is none such, the input says so, and the answer is null.
export function readRevision({ id, action, newest, typed }: Pick<Props, 'id' | 'action' | 'newest' | 'typed'>) {
    const revision = typed === null ? newest : parseCount(typed);
    if (revision && revision <= newest) return revision;
    action.setProblem({ text: 'Выберите сохранённую редакцию стартового листа.', field: id });
    return null;
}
