import { useCallback, useEffect, useId, useRef, useState, type RefObject } from 'react';
import { Alert } from '../base/Alert';
import { giveBackFocus, intoView, makeWay, takeFocus } from '../base/focus';
import { answerLater, currentPress, isLastPress } from '../base/presses';
import { readErrorCode, readErrorMessage } from './errors';

// What the user must know or mend. A problem of one form field names that field's id, and the field takes the focus.
export interface Problem {
    text: string;
    field?: string;
    code?: ReturnType<typeof readErrorCode>; // of the error behind it, for whoever offers a way on
}

interface ActionTexts {
    status?: string; // for `ActionStatus` while the action runs, unless that is over in a blink
    // Shown when it fails and the program gives no message of its own; or a function that explains the failure.
    failure: string | ((rejection: unknown) => string | Problem);
}

export interface Action {
    busy: boolean;
    status?: string;
    problem: Problem | null;
    problemId: string;
    setProblem: (problem: Problem | null) => void; // also takes the notice away
    notice: string | null; // what came of the last action
    setNotice: (notice: string | null) => void;
    // Runs the steps, unless another action must come to its end first. Answers whether they came to their end.
    run: (texts: ActionTexts, steps: () => Promise<unknown>) => Promise<boolean>;
    // The properties that tie an input to its hint and to its problem.
    field: (id: string, hintId?: string) => { id: string; 'aria-invalid'?: true; 'aria-describedby'?: string };
}

interface Options {
    running?: RefObject<boolean>; // of the actions that share it, one runs at a time
    onBusyChange?: (busy: boolean) => void; // hears when an action begins and ends
    problemId?: string;
}

// The one way in which a component does something through the program: one action at a time, with its status and its
// failure for the user.
export function useAction({ running: shared, onBusyChange, problemId: givenId }: Options = {}): Action {
    const own = useRef(false);
    const running = shared ?? own;
    const [busy, setBusy] = useState(false);
    const [status, setStatus] = useState<string>();
    const [problem, showProblem] = useState<Problem | null>(null);
    const [notice, setNotice] = useState<string | null>(null);
    const ownId = useId();
    const problemId = givenId ?? ownId;

    // What is disabled while an action runs loses the focus and cannot take it. Afterwards the field to mend takes it, unless
    // somebody has pressed something else by then, or else the element that had it, wherever the page is scrolled by then.
    const focused = useRef<Element | null>(null);
    const asked = useRef(currentPress());
    useEffect(() => {
        if (busy) {
            if (!focused.current?.matches(':disabled')) focused.current = null; // whoever leaves it has gone on
            return;
        }
        const before = focused.current;
        focused.current = null;
        const toMend = problem?.field && isLastPress(asked.current) && document.getElementById(problem.field);
        if (toMend) takeFocus(toMend);
        else if (before instanceof HTMLElement) giveBackFocus(before);
    }, [problem, busy]);

    const setProblem = useCallback((problem: Problem | null) => {
        asked.current = currentPress();
        showProblem(problem);
        setNotice(null);
    }, []);

    async function run({ status, failure }: ActionTexts, steps: () => Promise<unknown>) {
        if (running.current) return false;
        running.current = true;
        setBusy(true);
        const statusTimer = setTimeout(setStatus, 200, status);
        focused.current = document.activeElement;
        setProblem(null);
        onBusyChange?.(true);
        try {
            await answerLater(steps());
            return true;
        } catch (rejection) {
            const explained = typeof failure === 'string' ? readErrorMessage(rejection, failure) : failure(rejection);
            const told = typeof explained === 'string' ? { text: explained } : explained;
            setProblem({ ...told, code: readErrorCode(rejection) });
            return false;
        } finally {
            running.current = false;
            clearTimeout(statusTimer);
            setStatus(undefined);
            setBusy(false);
            onBusyChange?.(false);
        }
    }

    function field(id: string, hintId?: string) {
        if (problem?.field !== id) return { id, 'aria-describedby': hintId };
        return {
            id,
            'aria-invalid': true as const,
            'aria-describedby': hintId ? `${hintId} ${problemId}` : problemId,
        };
    }

    return { busy, status, problem, problemId, setProblem, notice, setNotice, run, field };
}

export const ActionStatus = ({ action }: { action: Action }) => action.status && <p role="status">{action.status}</p>;

export const ActionProblem = ({ action }: { action: Action }) =>
    action.problem && (
        <Alert id={action.problemId} ref={intoView}>
            {action.problem.text}
        </Alert>
    );

export const ActionNotice = ({ action }: { action: Action }) =>
    action.notice && (
        <p role="status" ref={intoView}>
            {action.notice}
        </p>
    );

// All that there is to say of an action. It stays in sight below a long page.
export const ActionOutcome = ({ action }: { action: Action }) =>
    (action.status || action.notice || action.problem) && (
        <div className="action-outcome" ref={makeWay}>
            <ActionStatus action={action} />
            <ActionNotice action={action} />
            <ActionProblem action={action} />
        </div>
    );
