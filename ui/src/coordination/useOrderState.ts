import { useRef } from 'react';
import type { OfficeDraw } from '../client/records';
import { useOffice } from './Office';
import { describeOrder, type OrderState } from './orderState';

// What the shown start order means for the people here. That comes and goes with the order: while the program is asked for it anew,
// nothing new is said of the one before. `shown` is the program's answer, and `isRead` is false while the next one is under way.
// `isHost` tells whether this computer coordinated without a reserve when the answer was given. `doubt` is for whoever judges or prints by
// the order: why another one may hold by now.
export function useOrderState<T extends { office?: OfficeDraw }>(
    shown: T | undefined,
    hasSaved: boolean,
    isRead: boolean,
) {
    const office = useOffice();
    const isOutdated = !isRead || office.isBehind;
    const said = useRef<{ shown?: T; state: OrderState; isHost: boolean }>(undefined);
    if (!said.current || !isOutdated || said.current.shown !== shown)
        said.current = {
            shown,
            state: describeOrder(shown?.office, hasSaved, office),
            isHost: office.own?.mode === 'normal',
        };
    const { state, isHost } = said.current;
    return { ...state, doubt: state.inForce?.isUrgent ? state.inForce.text : undefined, isHost, isOutdated };
}
