import { useId, useState } from 'react';
import { useLaterFocus } from '../base/focus';
import type { ProgramDraw } from '../client/records';
import { useOffice } from './Office';
import type { Step } from './orderState';
import { useCoordination, type Coordination } from './useCoordination';
import { useOrderState } from './useOrderState';
import { useProposal, type Proposal } from './useProposal';

export type SharedOrder = ReturnType<typeof useSharedOrder>;

// The start order of a program in an office that shares it: what it means for the people here, and the way of the order that is
// saved here to the others. `newest` is the revision that may go there, or 0. `readAnew` asks the program for the order again, and
// `isRead` is false while an answer is under way.
export function useSharedOrder(
    programId: string,
    draw: ProgramDraw,
    newest: number,
    readAnew: () => Promise<unknown>,
    isRead: boolean,
) {
    const { own, connection, stopped, ownAddress, askNow } = useOffice();
    const state = useOrderState(draw, newest > 0, isRead);
    const coordination = useCoordination();
    const [panelOpen, setPanelOpen] = useState(false);
    const [reserveOpen, setReserveOpen] = useState(false);
    const panelId = useId();
    const coordinatorId = useId();
    const reserveStartId = useId();
    const reserveHelpId = useId();
    const stakesId = useId();
    const proposalId = useId();
    const reviewId = useId();
    const orderId = useId();
    const focusLater = useLaterFocus();

    // What can be done next begins with the coordinator of this computer.
    function findFirstField(id: string) {
        const place = document.getElementById(id);
        return (
            place?.querySelector('details[open] input') ?? place?.querySelector('[tabindex], input, button, summary')
        );
    }
    const leadToCoordinator = () => focusLater(() => findFirstField(coordinatorId));
    const focusInput = (id: string) => focusLater(() => unfold(document.getElementById(id)?.querySelector('input')));

    const proposal = useProposal(programId, coordination, {
        async onSaved() {
            askNow();
            await readAnew();
        },
        onEnd: () => focusLater(() => findFirstField(proposalId) ?? findFirstField(coordinatorId)),
    });
    const inForce = draw.office?.inForce?.revision;
    const outcome = useOutcome(coordination, proposal, newest, inForce, own?.address ?? connection?.address);

    // Leads to the start of a coordinator with a reserve. It begins with the address of this computer, and nobody passes what it may cost.
    function showReserveStart() {
        setPanelOpen(true);
        setReserveOpen(true);
        if (ownAddress.trim() === '') return focusInput(coordinatorId);
        const findStart = () => document.getElementById(reserveStartId)?.querySelector('input');
        focusLater(() => unfold(document.getElementById(stakesId) ?? findStart()));
    }

    function offer() {
        setPanelOpen(true);
        const { review, sentReason, compare } = proposal;
        const isOpen = review !== null && (sentReason !== null || review.revision === newest);
        if (isOpen) focusLater(() => document.getElementById(reviewId));
        else void compare(newest, 'order');
    }

    // Does what the button says that stands with a sentence about the order, or leads there.
    function take(step: Step) {
        if (step === 'send' || step === 'propose') return offer();
        if (step === 'coordinate' && stopped) return showReserveStart();
        setPanelOpen(true);
        if (step === 'checkReserve') {
            setReserveOpen(true);
            focusLater(() => unfold(document.getElementById(reserveHelpId)));
        } else focusInput(step === 'coordinate' ? coordinatorId : panelId);
    }

    return {
        state,
        take,
        coordination,
        outcome, // of the last action: for whoever has asked for it
        proposal,
        panelOpen,
        setPanelOpen,
        reserveOpen,
        setReserveOpen,
        showReserveStart,
        leadToCoordinator,
        orderId, // of what the page says first of the order
        panelId,
        coordinatorId, // of the coordinator on this computer
        reserveStartId, // of the form that starts it with a reserve
        reserveHelpId, // of what helps when that doesn't answer
        stakesId, // of what the steps of the role may cost
        proposalId,
        reviewId,
    };
}

// Whoever is led to a place has perhaps folded what is around it.
function unfold(place: Element | null | undefined) {
    for (let details = place?.closest('details'); details; details = details.parentElement!.closest('details'))
        details.open = true;
    return place;
}

// What is said of an order or of a coordinator goes when another one takes its place.
function useOutcome(
    { action, place }: Coordination,
    { saved }: Proposal,
    newest: number,
    inForce?: number, // the coordinator's revision
    decidedAt?: string,
) {
    const { notice, problem } = action;
    const now = { notice, problem, newest, inForce, decidedAt, isOutdated: false };
    const [said, setSaid] = useState(now);
    // The order that was sent from here holds a moment after that is said.
    const isReplaced = saved?.notice === notice && ![said.inForce, saved.revision].includes(inForce);
    if (said.notice !== notice || said.problem !== problem) {
        setSaid(now);
    } else if (
        !said.isOutdated &&
        (said.newest !== newest || isReplaced || (decidedAt && said.decidedAt !== decidedAt))
    ) {
        setSaid({ ...said, isOutdated: true });
    }
    return { place, action: said.isOutdated ? { ...action, notice: null, problem: null } : action };
}
