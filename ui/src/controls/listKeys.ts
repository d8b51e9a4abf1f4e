import { useRef, useState, type FocusEvent, type KeyboardEvent } from 'react';
import { takeFocus } from '../base/focus';

// A long list is one stop of the Tab key. Within it the arrows lead from item to item, and typing leads to the one that `find`
// answers. `onKeyDown` and `onFocus` are for the element whose children are the items, each with a button or input first.
export function useListKeys(ids: string[], find: (typed: string) => number) {
    const [focused, setFocused] = useState<string>();
    const search = useRef({ text: '', endsAt: 0 });
    const findItem = ({ currentTarget, target }: { currentTarget: Element; target: EventTarget }) =>
        [...currentTarget.children].findIndex((item) => item.contains(target as Node));

    function onKeyDown(event: KeyboardEvent<HTMLElement>) {
        const { key, timeStamp, ctrlKey, altKey, metaKey } = event;
        if (key === 'Shift' || ctrlKey || altKey || metaKey) return; // a capital letter comes, or it is none of this
        const at = findItem(event);
        const text = (timeStamp < search.current.endsAt ? search.current.text : '') + key;
        const steps: Record<string, number> = { ArrowUp: at - 1, ArrowDown: at + 1, Home: 0, End: ids.length - 1 };
        let next = steps[key];
        search.current.endsAt = 0;
        if (key.length === 1 && text !== ' ') {
            search.current = { text, endsAt: timeStamp + 1000 };
            const found = find(text);
            next = found < 0 ? at : found;
        }
        if (next === undefined) return;
        event.preventDefault();
        const control = event.currentTarget.children[next]?.querySelector<HTMLElement>('button, input');
        if (control) takeFocus(control);
    }

    return {
        tabStop: focused !== undefined && ids.includes(focused) ? focused : ids[0],
        onKeyDown,
        onFocus: (event: FocusEvent<HTMLElement>) => setFocused(ids[findItem(event)]),
    };
}
