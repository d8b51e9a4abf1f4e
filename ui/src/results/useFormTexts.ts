import { useMemo, useState } from 'react';
import { parseDecimal } from '../base/decimals';
import { asLine } from '../base/lines';

export type Texts = ReadonlyMap<string, string>; // by the names of the fields

interface Typing<Saved> {
    base: Saved | null; // the record over which it was typed
    typed: Texts;
}

// A number is shown with all its places, and may be typed with fewer.
const meaningOf = (text: string) => parseDecimal(text) ?? asLine(text);
const isSame = (text = '', other = '') => text === other || meaningOf(text) === meaningOf(other);

export type FormTexts<Saved extends { revision: number }> = ReturnType<typeof useFormTexts<Saved>>;

// What the fields of a form hold: the saved record, as `show` writes it into them, and over it what is typed. While nothing
// is typed, the fields follow the record, whoever saves it. What is typed stays with the record that the operator saw. A text that
// means what is saved stays as well: its operator may be about to put another digit behind it, or to take one away.
export function useFormTexts<Saved extends { revision: number }>(
    current: Saved | null,
    show: (saved: Saved | null) => Texts,
) {
    const [state, setState] = useState<Typing<Saved>>({ base: current, typed: new Map() });

    const textsOf = ({ base, typed }: Typing<Saved>): Texts => new Map([...show(base), ...typed]);
    function differs({ base, typed }: Typing<Saved>): boolean {
        const shown = show(base);
        return [...typed].some(([field, text]) => !isSame(text, shown.get(field)));
    }
    // The fields over another record. Each keeps a text that means the same there, or differs from what was `sent`.
    function carryOver(typing: Typing<Saved>, other: Saved | null, sent = textsOf(typing)): Typing<Saved> {
        const shown = show(other);
        const kept = [...textsOf(typing)].filter(
            ([field, text]) => isSame(text, shown.get(field)) || text !== sent.get(field),
        );
        return { base: other, typed: new Map(kept) };
    }
    function follow(typing: Typing<Saved>): Typing<Saved> {
        const isNewer = (current?.revision ?? 0) > (typing.base?.revision ?? 0);
        return isNewer && !differs(typing) ? carryOver(typing, current) : typing;
    }

    const typing = useMemo(() => follow(state), [current, state]);
    const { base } = typing;
    const texts = useMemo(() => textsOf(typing), [typing]);
    return {
        base,
        texts,
        isTyped: useMemo(() => differs(typing), [typing]), // there is something to save
        type: (field: string, text: string) =>
            setState((state) => {
                const { base, typed } = follow(state);
                return { base, typed: new Map([...typed, [field, text]]) };
            }),
        // The fields held `sent` when the record was sent. What was typed since then belongs to the next one.
        settle: (saved: Saved | null, sent: Texts) => setState((state) => carryOver(follow(state), saved, sent)),
        // From now on all that the fields hold is to replace another record.
        rebase: (other: Saved | null) => setState({ base: other, typed: texts }),
        drop: () => setState({ base, typed: new Map() }),
    };
}
