import type { ComponentProps } from 'react';

interface Props extends ComponentProps<'input'> {
    newest: number;
    typed: string | null; // nothing yet: the newest is offered
    onType: (typed: string) => void;
}

// An input for one of the saved revisions of a start list.
export const RevisionInput = ({ newest, typed, onType, ...input }: Props) => (
    <input
        type="number"
        min={1}
        max={newest}
        step={1}
        required
        value={typed ?? newest}
        onChange={(event) => onType(event.target.value)}
        {...input}
    />
);
