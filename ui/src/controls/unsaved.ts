// What is typed and not saved. Closing the competition or the window asks before it drops that.

import { useEffect } from 'react';
import { setClosingQuestion } from '../client/invoke';

const held = new Map<symbol, string>();

// Says what a component holds that isn't saved, in a sentence for the user, or that there is nothing.
export function useUnsaved(sentence: string | false) {
    useEffect(() => {
        if (!sentence) return;
        const holder = Symbol();
        held.set(holder, sentence);
        setClosingQuestion(describeClosing());
        return () => {
            held.delete(holder);
            setClosingQuestion(describeClosing());
        };
    }, [sentence]);
}

const describeClosing = () => [...new Set(held.values()), 'Закрыть без сохранения?'].join(' ');

export const mayClose = () => held.size === 0 || window.confirm(describeClosing());

window.addEventListener('beforeunload', (event) => {
    if (held.size === 0) return;
    event.preventDefault();
    event.returnValue = true; // the window's engine heeds only this
});
