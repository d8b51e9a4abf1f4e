import { useRef, useState } from 'react';
import { readErrorMessage } from './errors';

// What the user must know or mend, and the form field that it concerns.
export interface Problem {
    text: string;
    field?: string;
}

export interface ActionTexts {
    status: string; // shown while the action runs
    // Shown when it fails and the program gives no message of its own; or a function that explains the failure.
    failure: string | ((rejection: unknown) => string | Problem);
}

export interface Action {
    busy: boolean;
    status: string | null;
    problem: Problem | null;
    setProblem: (problem: Problem | null) => void;
    // Runs the steps, unless an action of this component still runs. Answers whether they came to their end.
    run: (texts: ActionTexts, steps: () => Promise<unknown>) => Promise<boolean>;
}

// The one way in which a component does something through the program: one action at a time, with its status and its
// failure for the user. `onBusyChange` hears when an action begins and ends.
export function useAction(onBusyChange?: (busy: boolean) => void): Action {
    const running = useRef(false);
    const [status, setStatus] = useState<string | null>(null);
    const [problem, setProblem] = useState<Problem | null>(null);

    async function run({ status, failure }: ActionTexts, steps: () => Promise<unknown>) {
        if (running.current) return false;
        running.current = true;
        setStatus(status);
        setProblem(null);
        onBusyChange?.(true);
        try {
            await steps();
            return true;
        } catch (rejection) {
            const explained = typeof failure === 'string' ? readErrorMessage(rejection, failure) : failure(rejection);
            setProblem(typeof explained === 'string' ? { text: explained } : explained);
            return false;
        } finally {
            running.current = false;
            setStatus(null);
            onBusyChange?.(false);
        }
    }

    return { busy: status !== null, status, problem, setProblem, run };
}

// The status and the failure of an action. `id` lets a field name the failure as its description.
export function ActionMessages({ action, id }: { action: Action; id?: string }) {
    return (
        <>
            {action.status && <p role="status">{action.status}</p>}
            {action.problem && (
                <p className="error" role="alert" id={id}>
                    {action.problem.text}
                </p>
            )}
        </>
    );
}
