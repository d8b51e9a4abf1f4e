import { useEffect, useRef } from 'react';

type Find = () => Element | null | undefined;

// Gives the focus to an element that is not there yet, or is disabled while an action runs. The component looks for it
// whenever it has rendered.
export function useLaterFocus(): (find: Find) => void {
    const wanted = useRef<Find>(undefined);
    useEffect(() => {
        const element = wanted.current?.();
        if (!(element instanceof HTMLElement) || element.matches(':disabled')) return;
        wanted.current = undefined;
        element.focus();
        if (element instanceof HTMLInputElement) element.select(); // as the Tab key does
    });
    return (find) => {
        wanted.current = find;
    };
}
