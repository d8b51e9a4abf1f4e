import { useState } from 'react';
import type { Action, Problem } from '../client/useAction';
import { useWorkspaceAction } from '../client/workspace';
import { useOffice } from './Office';

type Texts = [status: string, failure: string | ((rejection: unknown) => string | Problem)];

// Where the user has asked for something, and looks for what comes of it.
type Place = 'order' | 'panel';

// Does what the user asks. The steps answer what to tell the user then.
type Run = (texts: Texts, steps: () => Promise<string | void>, place?: Place) => Promise<boolean>;

export interface Coordination {
    action: Action;
    run: Run;
    change: Run; // steps that change the roles, as far as they get
    place: Place; // of the last action
}

// The one action at a time that goes on about the start orders of the office.
export function useCoordination(): Coordination {
    const { changeRoles } = useOffice();
    const action = useWorkspaceAction();

    const [place, setPlace] = useState<Place>('panel');

    const run: Run = ([status, failure], steps, place = 'panel') => {
        setPlace(place);
        return action.run({ status, failure }, async () => action.setNotice((await steps()) ?? null));
    };
    const change: Run = (texts, steps, place) => run(texts, () => changeRoles(steps), place);
    return { action, run, change, place };
}
