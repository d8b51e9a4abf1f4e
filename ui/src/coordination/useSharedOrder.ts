import { useEffect, useId, useState } from 'react';
import { useLaterFocus } from '../controls/focus';
import { useOffice } from './Office';
import { useCoordination } from './useCoordination';
import { useProposal } from './useProposal';

export type SharedOrder = ReturnType<typeof useSharedOrder>;

// The start order of a program in an office that shares it: the one that is in force, and the way of the one that is saved here
// to the others. `readSaved` reads the latter anew, and fails for nobody.
export function useSharedOrder(programId: string, savedRevision: number, readSaved: () => Promise<unknown>) {
    const { own, stopped, ownAddress, confirmed: all, askNow } = useOffice();
    const confirmed = all.get(programId);
    const confirmedRevision = confirmed?.revision ?? 0;
    // A coordinator without a reserve makes every order that it confirms the next revision of its own computer.
    const isHost = own?.mode === 'normal';
    const coordination = useCoordination();
    const proposal = useProposal(programId, coordination, async () => {
        askNow();
        if (isHost) await readSaved();
    });
    const [panelOpen, setPanelOpen] = useState(false);
    const [reserveOpen, setReserveOpen] = useState(false);
    const panelId = useId();
    const coordinatorId = useId();
    const reserveStartId = useId();
    const orderId = useId();
    const focusLater = useLaterFocus();

    useEffect(() => {
        if (isHost && confirmedRevision > savedRevision) void readSaved();
    }, [isHost, confirmedRevision, savedRevision]);

    const focusInput = (id: string) => focusLater(() => document.getElementById(id)?.querySelector('input'));

    // Leads to the start of a coordinator with a reserve. It begins with the address of this computer.
    function showReserveStart() {
        setPanelOpen(true);
        setReserveOpen(true);
        focusInput(ownAddress.trim() === '' ? coordinatorId : reserveStartId);
    }

    return {
        confirmed,
        isSaved: isHost && confirmedRevision === savedRevision, // the confirmed order is the one that is saved here
        isHost,
        coordination,
        proposal,
        orderId, // of what the page says first of the order
        panelId,
        panelOpen,
        setPanelOpen,
        coordinatorId, // of the coordinator on this computer
        reserveStartId, // of the form that starts it with a reserve
        reserveOpen,
        setReserveOpen,
        showReserveStart,

        showConnection() {
            if (stopped) return showReserveStart();
            setPanelOpen(true);
            focusInput(panelId);
        },

        offer() {
            setPanelOpen(true);
            if (!proposal.review) void proposal.compare(savedRevision);
        },
    };
}
