import { useState } from 'react';
import { asLine } from '../base/lines';
import { codedError, readErrorCode, readErrorMessage } from '../client/errors';
import { askPatiently } from '../client/patience';
import type { DrawLanAccess, LanDrawResponse } from '../client/records';
import { useWorkspaceInvoker } from '../client/workspace';
import { useOffice } from './Office';
import type { Coordination } from './useCoordination';

export interface Review {
    revision: number; // of the start lists saved on this computer
    lists: Extract<LanDrawResponse, { kind: 'preview' }>;
    deadline: number; // by the page's own clock
}

const nowhere: DrawLanAccess = { address: '', code: '' };

// With these the coordinator has not taken the order, nor will it when the same is sent again.
const refusals = new Set([
    'draw_lan_lease_expired',
    'draw_lan_conflict',
    'draw_stale',
    'draw_input_invalid',
    'draw_confirmation_required',
]);

export type Proposal = ReturnType<typeof useProposal>;

// Offers a start list of this computer to the coordinator: first both lists are compared, under a lease of the coordinator,
// and then the transfer is confirmed. A confirmation without an answer is kept until the coordinator tells what became of it.
// `onSaved` is waited for once the coordinator has an order, and `onEnd` hears when somebody has come to the end of a comparison.
export function useProposal(
    programId: string,
    { run }: Coordination,
    { onSaved, onEnd }: { onSaved: () => Promise<unknown>; onEnd: () => void },
) {
    const invoke = useWorkspaceInvoker();
    const { role, own, connection, connect } = useOffice();
    const commands = role?.commands ?? 'desktop';
    const coordinator = own ?? connection;
    // A coordinator with a reserve serves one computer at a time and sends the others away.
    const ask = (call: () => Promise<LanDrawResponse>) => askPatiently('draw_lan_busy', call);
    const [chosen, setChosen] = useState<string | null>(null); // the start list, as typed; else the newest
    const [review, setReview] = useState<Review | null>(null);
    const [reason, setReason] = useState('');
    const [agreed, setAgreed] = useState(false);
    const [sentReason, setSentReason] = useState<string | null>(null);
    // What the coordinator has last saved from here, and what was said of it.
    const [saved, setSaved] = useState<{ revision: number; notice: string } | null>(null);
    const [renewed, setRenewed] = useState(nowhere); // the coordinator may have moved, or begun anew, since it was asked

    const newAddressId = `lan-new-address-${programId}`;

    // A new address goes with a new code, since each start of a coordinator has its own.
    const newAddress = renewed.address.trim();
    const newCode = renewed.code.trim();
    const recipient = {
        address: newAddress || coordinator?.address || '',
        code: newAddress || newCode ? newCode : (coordinator?.code ?? ''),
    };

    function forgetAnswer() {
        setSentReason(null);
        setRenewed(nowhere);
        setAgreed(false);
    }

    function close() {
        setReview(null);
        setReason('');
        forgetAnswer();
    }

    function end() {
        close();
        onEnd();
    }

    async function finish(revision: number) {
        if (review) end();
        setChosen(null);
        const notice = `Координатор сохранил стартовый лист. Редакция ${revision}.`;
        setSaved({ revision, notice });
        await onSaved();
        return notice;
    }

    const askToRelease = ({ lists: { leaseId } }: Review) =>
        ask(() => invoke(`release_${commands}_draw_lan`, { ...recipient, programId, leaseId }));

    // The coordinator keeps the program for the compared order, also from its own computer. Whoever goes on to another order lets go
    // of it, unless its confirmation may have arrived. Without an answer, the comparison runs out by itself.
    async function letGo() {
        if (!review || sentReason !== null) return;
        await askToRelease(review).catch(() => {});
        close();
    }

    const compare = (revision: number, place?: 'order') => {
        const texts = ['Запрашиваем сверку…', 'Не удалось получить стартовые листы для сверки.'] as const;
        return run(
            [...texts],
            async () => {
                if (review && review.revision !== revision) await letGo();
                const askedAt = performance.now();
                const lists = await ask(() =>
                    invoke(`preview_${commands}_draw_lan`, { ...recipient, programId, revision }),
                );
                if (lists.kind === 'saved') return finish(lists.revision);
                if (lists.kind !== 'preview')
                    throw codedError('unexpected_answer', 'Координатор не предоставил листы для сверки.');
                setReview({ revision, lists, deadline: askedAt + lists.validForSeconds * 1000 });
                forgetAnswer();
            },
            place,
        );
    };

    function confirm() {
        if (!review) return;
        const sent = sentReason ?? asLine(reason);
        setSentReason(sent);
        const explain = (rejection: unknown) => {
            const code = readErrorCode(rejection) ?? '';
            const text = readErrorMessage(rejection, 'Ответ о сохранении не получен.');
            // A mistyped address says nothing about the confirmation that may have arrived earlier.
            if (code === 'draw_input_invalid' && newAddress) return { text, field: newAddressId };
            if (refusals.has(code)) {
                if (newCode) connect(recipient);
                forgetAnswer();
            }
            return text;
        };
        return run(['Отправляем подтверждение…', explain], async () => {
            const { revision, lists } = review;
            const order = { programId, revision, leaseId: lists.leaseId, reason: sent };
            const answer = await ask(() => invoke(`confirm_${commands}_draw_lan`, { ...recipient, ...order }));
            if (answer.kind !== 'saved')
                throw codedError('unexpected_answer', 'Координатор не подтвердил сохранение стартового листа.');
            if (newCode) connect(recipient);
            return finish(answer.revision);
        });
    }

    const release = (review: Review) =>
        run(['Освобождаем сверку…', 'Не удалось освободить сверку.'], async () => {
            const answer = await askToRelease(review);
            if (answer.kind === 'saved') return finish(answer.revision);
            if (answer.kind !== 'released')
                throw codedError('unexpected_answer', 'Координатор не подтвердил освобождение сверки.');
            end();
            return 'Сверка освобождена. Локальная редакция доступна.';
        });

    // This computer has another part from now on. What may have been confirmed is still asked for, at the next coordinator.
    function leaveCoordinator() {
        if (sentReason === null) close();
        else setRenewed(nowhere);
    }

    return {
        coordinator, // that is asked: the one on this computer, or the one to which it is connected
        chosen,
        setChosen,
        review,
        reason,
        setReason,
        agreed,
        setAgreed,
        sentReason, // of the confirmation whose answer is awaited, or was lost
        saved,
        // Whether the coordinator's revision is what was sent from here, as far as that is known.
        mayBeSent: (revision: number) => sentReason !== null || saved?.revision === revision,
        renewed,
        setRenewed,
        newAddressId, // of its input
        recipient,
        compare,
        confirm,
        release,
        letGo,
        giveUp: end,
        leaveCoordinator,
    };
}
