import type { Action, Problem } from '../client/useAction';
import { useWorkspaceAction } from '../client/workspace';
import { useOffice } from './Office';

type Texts = [status: string, failure: string | ((rejection: unknown) => string | Problem)];

// Does what the user asks. The steps answer what to tell the user then.
type Run = (texts: Texts, steps: () => Promise<string | void>) => Promise<boolean>;

export interface Coordination {
    action: Action;
    run: Run;
    change: Run; // steps that change the roles, as far as they get
}

// The one action at a time that goes on about the start orders of the office.
export function useCoordination(): Coordination {
    const { check } = useOffice();
    const action = useWorkspaceAction();

    const run: Run = ([status, failure], steps) =>
        action.run({ status, failure }, async () => action.setNotice((await steps()) ?? null));
    const change: Run = (texts, steps) => run(texts, () => steps().finally(check));
    return { action, run, change };
}
