import { answerLater } from '../base/presses';
import { readErrorCode } from './errors';
import type { ErrorCode } from './records';

// Asks again for a moment while the answer is that someone else is being served, for as long as anybody wants to know.
export async function askPatiently<T>(busy: ErrorCode, ask: () => Promise<T>, wanted = () => true): Promise<T> {
    for (const delay of [100, 250, 500]) {
        try {
            return await ask();
        } catch (rejection) {
            if (readErrorCode(rejection) !== busy) throw rejection;
            await answerLater(new Promise((resolve) => setTimeout(resolve, delay)));
            if (!wanted()) throw rejection;
        }
    }
    return ask();
}
