import { useEffect, useRef, useState } from 'react';
import { answerLater } from '../base/presses';

// Protocols are saved one after the other, in the order in which they were submitted. Their typist waits for none of them.
export function useSaveTurns() {
    const last = useRef<Promise<unknown>>(Promise.resolve());
    const [count, setCount] = useState(0); // of those that are not saved yet
    const [isLong, setLong] = useState(false);
    const isWaiting = count > 1;
    useEffect(() => {
        if (!isWaiting) return;
        const timer = setTimeout(setLong, 1000, true);
        return () => {
            clearTimeout(timer);
            setLong(false);
        };
    }, [isWaiting]);

    async function inTurn(save: () => Promise<boolean>): Promise<boolean> {
        setCount((count) => count + 1);
        const turn = answerLater(last.current).then(save);
        last.current = turn;
        const isSaved = await turn;
        setCount((count) => count - 1);
        return isSaved;
    }
    return { inTurn, count, isLong };
}
