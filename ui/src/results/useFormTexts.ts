import { useMemo, useState } from 'react';
import { asTyped, parseDecimal } from '../base/decimals';

export type Texts = ReadonlyMap<string, string>; // by the names of the fields

interface Typing<Saved> {
    base: Saved | null; // the record over which it was typed
    typed: Texts;
}

// A decimal is shown with all its places, and may be typed with fewer.
const isSame = (typed: string, shown: string) => typed === shown || asTyped(parseDecimal(typed)) === shown;

export type FormTexts<Saved extends { revision: number }> = ReturnType<typeof useFormTexts<Saved>>;

// What the fields of a form hold: the saved record, as `show` writes it into them, and over it what is typed. While nothing
// is typed, the fields follow the record, whoever saves it. What is typed stays with the record that the operator saw.
export function useFormTexts<Saved extends { revision: number }>(
    current: Saved | null,
    show: (saved: Saved | null) => Texts,
) {
    const [state, setState] = useState<Typing<Saved>>({ base: current, typed: new Map() });

    function differs({ base, typed }: Typing<Saved>): boolean {
        const shown = show(base);
        return [...typed].some(([field, text]) => !isSame(text, shown.get(field) ?? ''));
    }
    function follow(typing: Typing<Saved>): Typing<Saved> {
        const isNewer = (current?.revision ?? 0) > (typing.base?.revision ?? 0);
        return isNewer && !differs(typing) ? { base: current, typed: new Map() } : typing;
    }

    const typing = useMemo(() => follow(state), [current, state]);
    const { base, typed } = typing;
    const texts: Texts = useMemo(() => new Map([...show(base), ...typed]), [base, typed]);
    return {
        base,
        typed,
        texts,
        isTyped: useMemo(() => differs(typing), [typing]), // there is something to save
        type: (field: string, text: string) =>
            setState((state) => {
                const { base, typed } = follow(state);
                return { base, typed: new Map([...typed, [field, text]]) };
            }),
        // The fields held `sent` when the record was sent. What was typed since then belongs to the next one.
        settle: (saved: Saved | null, sent: Texts) =>
            setState(({ typed }) => ({
                base: saved,
                typed: new Map([...typed].filter(([field, text]) => text !== sent.get(field))),
            })),
        // From now on all that the fields hold is to replace another record.
        rebase: (other: Saved | null) => setState({ base: other, typed: texts }),
        drop: () => setState({ base, typed: new Map() }),
    };
}
