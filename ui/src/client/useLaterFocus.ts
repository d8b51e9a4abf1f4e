import { useEffect, useReducer, useRef } from 'react';

// Gives the focus as the Tab key does: what is typed next replaces the field's text.
export function takeFocus(element: HTMLElement) {
    element.focus();
    if (element instanceof HTMLInputElement) element.select();
}

type Find = () => Element | null | undefined;

// Gives the focus to an element that is not there yet, or is disabled while an action runs. The component looks for it
// whenever it has rendered, and renders at once: a wish that waited longer would take the focus from what is typed then.
export function useLaterFocus(): (find: Find) => void {
    const wanted = useRef<Find>(undefined);
    const [, render] = useReducer((count: number) => count + 1, 0);
    useEffect(() => {
        const element = wanted.current?.();
        if (!(element instanceof HTMLElement) || element.matches(':disabled')) return;
        wanted.current = undefined;
        takeFocus(element);
    });
    return (find) => {
        wanted.current = find;
        render();
    };
}
