// Protocols that are typed and not saved. Closing the competition or the window asks before it drops them.

import { useEffect } from 'react';

const question = 'Есть несохранённые протоколы. Закрыть без сохранения?';

const holders = new Set<symbol>();

// Says whether a component holds such protocols.
export function useUnsaved(unsaved: boolean) {
    useEffect(() => {
        if (!unsaved) return;
        const holder = Symbol();
        holders.add(holder);
        return () => void holders.delete(holder);
    }, [unsaved]);
}

export const mayClose = () => holders.size === 0 || window.confirm(question);

window.addEventListener('beforeunload', (event) => {
    if (holders.size === 0) return;
    event.preventDefault();
    event.returnValue = question; // the window's engine heeds only this
});
