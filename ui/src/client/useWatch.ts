import { useCallback, useEffect, useRef } from 'react';
import { askForNews, mayAskForNews, useNews } from './news';

export interface Watched<T> {
    value: T | undefined; // the last that is known
    failed: boolean; // the last question had no answer
    ask: () => Promise<void>; // at once, whatever has just been done to it
    // Does something to what is watched, such as starting or stopping it, and takes over the value that the step answers.
    change: (step: () => Promise<T>) => Promise<void>;
    // Runs a step that changes it without an answer of its own, and asks afterwards.
    changeAndAsk: <Result>(step: () => Promise<Result>) => Promise<Result>;
}

// Watches what the program does by itself: asks again and again, with a pause after each answer. `read` must be a stable
// function. While a change runs, nothing is asked, and the answer to an earlier question no longer counts.
export function useWatch<T>(read: () => Promise<T>, pause: number, enabled: boolean): Watched<T> {
    const latest = useRef(0);
    const changing = useRef(false);
    const [state, setState] = useNews<Pick<Watched<T>, 'value' | 'failed'>>({ value: undefined, failed: false });

    const ask = useCallback(async () => {
        const question = ++latest.current;
        const answer = await askForNews(read()).then(
            (value) => ({ value, failed: false }),
            () => ({ failed: true }),
        );
        if (latest.current === question) setState((known) => unlessSame(known, { ...known, ...answer }));
    }, [read]);

    useEffect(() => {
        if (!enabled) return;
        let timer: ReturnType<typeof setTimeout> | undefined;
        let over = false;
        async function goOn() {
            if (!changing.current && mayAskForNews()) await ask();
            if (!over) timer = setTimeout(goOn, pause);
        }
        void goOn();
        return () => {
            over = true;
            latest.current++;
            clearTimeout(timer);
        };
    }, [ask, pause, enabled]);

    const runAlone = useCallback(async <Result>(step: () => Promise<Result>) => {
        changing.current = true;
        latest.current++;
        try {
            return await step();
        } finally {
            changing.current = false;
        }
    }, []);
    const change = useCallback(
        (step: () => Promise<T>) => runAlone(async () => setState({ value: await step(), failed: false })),
        [],
    );
    const changeAndAsk = useCallback(
        <Result>(step: () => Promise<Result>) => runAlone(step).finally(ask),
        [runAlone, ask],
    );

    return { ...state, ask, change, changeAndAsk };
}

// Most answers bring nothing new, and then nothing is rendered.
const unlessSame = <T>(known: T, next: T) => (JSON.stringify(known) === JSON.stringify(next) ? known : next);
