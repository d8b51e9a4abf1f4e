// What the page asks the program again and again, while the user does something else. The program closes no competition
// while it answers a question about it.

import { useCallback, useRef, useState, type SetStateAction } from 'react';

const questions = new Set<Promise<unknown>>();
let paused = false;

// False while nothing may be asked.
export const mayAskForNews = () => !paused;

// Takes part in `withoutNews` with a question that has just been asked.
export function askForNews<T>(question: Promise<T>): Promise<T> {
    questions.add(question);
    const forget = () => void questions.delete(question);
    question.then(forget, forget);
    return question;
}

// An answer that waits for a silent computer is not waited for: the program breaks that off by itself.
const patience = 1000;

// Runs a step, such as closing the competition, once the last questions are answered, and lets nothing be asked meanwhile.
export async function withoutNews(step: () => Promise<unknown>) {
    paused = true;
    try {
        await Promise.race([Promise.allSettled(questions), new Promise((resolve) => setTimeout(resolve, patience))]);
        await step();
    } finally {
        paused = false;
    }
}

// State that follows the answers. React keeps every update until the component renders, also one that changes nothing, and so a
// page that nobody touches would grow for days. Of an answer without news it doesn't hear.
export function useNews<T>(initial: T): [T, (next: SetStateAction<T>) => void] {
    const [state, setState] = useState(initial);
    const latest = useRef(state);
    const hear = useCallback((next: SetStateAction<T>) => {
        const value = next instanceof Function ? next(latest.current) : next;
        if (Object.is(value, latest.current)) return;
        latest.current = value;
        setState(value);
    }, []);
    return [state, hear];
}
