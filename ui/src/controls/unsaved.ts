// What is typed and not saved. Closing the competition or the window asks before it drops that.

import { useEffect, useSyncExternalStore } from 'react';
import { setClosingQuestion } from '../client/invoke';

const held = new Map<symbol, { sentence: string; loss: string }>();
const listeners = new Set<() => void>();

function announce() {
    setClosingQuestion(describeClosing());
    for (const listener of listeners) listener();
}

// Says what a component holds that isn't saved, in a sentence for the user, or that there is nothing. `loss` says afterwards
// what it was, where the competition had to be closed without a question.
export function useUnsaved(sentence: string | false, loss = sentence) {
    useEffect(() => {
        if (!sentence) return;
        const holder = Symbol();
        held.set(holder, { sentence, loss: loss || sentence });
        announce();
        return () => {
            held.delete(holder);
            announce();
        };
    }, [sentence, loss]);
}

const join = (sentences: string[]) => [...new Set(sentences)].join(' ');
const describeClosing = () => join([...[...held.values()].map(({ sentence }) => sentence), 'Закрыть без сохранения?']);

// Ask for it before the competition goes.
export const describeLoss = () => join([...held.values()].map(({ loss }) => loss));

function listen(listener: () => void) {
    listeners.add(listener);
    return () => listeners.delete(listener);
}
// The same, for a page that shows it.
export const useLoss = () => useSyncExternalStore(listen, describeLoss);

export const mayClose = () => held.size === 0 || window.confirm(describeClosing());

window.addEventListener('beforeunload', (event) => {
    if (held.size === 0) return;
    event.preventDefault();
    event.returnValue = true; // the window's engine heeds only this
});
