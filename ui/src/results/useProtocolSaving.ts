// How a protocol is saved. Its fields stay usable meanwhile, and for its operator it is always one of these:
//
//     state        what the fields hold                   what leads on
//     saved        the saved values, whoever saves them   typing another one: typed
//     typed        values that are not saved              typing the saved ones again: saved
//                                                         pressing to save: being saved, or failed when a value is wrong
//     being saved  the values of that press, and what     the answer: saved, or typed when something was typed since;
//                  has been typed since                   failed or outdated when it is refused
//     failed       what was to be saved or confirmed,     as from typed
//                  and the page says that it isn't
//     outdated     the same, since a colleague has saved  comparing the two: failed, until the next press replaces the
//                  the protocol or new norms of time      colleague's; or saved, to take it
//
// A value that is typed while the protocol is being saved stays in its field, whatever becomes of that save, and is saved by the next
// press. Only whoever takes a colleague's protocol loses it. Nobody has to wait with that press: each has its turn, and then replaces
// what the one before has saved.

import { useRef, useState } from 'react';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type { ResultInput, ResultSaveCommand, SavedResult } from '../client/records';
import { useWorkspaceAction } from '../client/workspace';
import { showResult } from '../protocols/protocolInput';
import { useFormTexts, type Texts } from './useFormTexts';

interface Options {
    current: SavedResult | null; // as the page knows it
    inTurn: (save: () => Promise<boolean>) => Promise<boolean>; // runs it when all that was submitted before is saved
    submit: (command: ResultSaveCommand) => Promise<SavedResult>;
}

// As it was read from the fields. Which record it replaces is decided here.
export type EnteredProtocol = Omit<ResultSaveCommand, 'expectedRevision'>;

interface Press {
    looks: boolean; // its operator looks at the page
    onSaved: () => void;
    onRefused: (code: ReturnType<typeof readErrorCode>) => void;
}

// Other computers have entered something else, and somebody has to decide.
export const isUndecided = (code: unknown) => code === 'score_sync_pending' || code === 'jumping_sync_pending';

const findNewer = (one: SavedResult | null, other: SavedResult | null) =>
    (one?.revision ?? 0) > (other?.revision ?? 0) ? one : other;

export function useProtocolSaving({ current, inTurn, submit }: Options) {
    const action = useWorkspaceAction();
    const fields = useFormTexts(current, showResult);
    const { base, texts } = fields;
    const [waiting, setWaiting] = useState(0); // presses that are still to be answered
    const last = useRef<{ texts: Texts; confirms: boolean }>(undefined); // the last press, while it waits
    const [failed, setFailed] = useState<{ confirms: boolean } | null>(null); // the press that has not saved what it should
    const [outdated, setOutdated] = useState<ResultInput | null>(null);
    const own = useRef<SavedResult>(null); // the record that was last saved from here
    const found = useRef<SavedResult>(null); // the one that was there when the operator came to the form

    const isTyped = fields.isTyped || waiting > 0; // a value that was changed back differs from what is being saved
    // A draft is not enough where the protocol was to be confirmed.
    const hasFailed = failed !== null && (isTyped || (failed.confirms && base?.paperConfirmed === false));
    if (failed && !hasFailed) setFailed(null); // what is typed next was not refused

    async function save(protocol: EnteredProtocol, { looks, onSaved, onRefused }: Press) {
        const confirms = protocol.paperConfirmed;
        if (last.current?.texts === texts && last.current.confirms === confirms) return; // by the first of two clicks
        const press = (last.current = { texts, confirms });
        const explain = (rejection: unknown) => {
            const code = readErrorCode(rejection);
            if (code === 'results_stale') setOutdated(protocol.input);
            onRefused(code);
            return readErrorMessage(rejection, 'Не удалось сохранить протокол.');
        };
        setFailed(null);
        setWaiting((count) => count + 1);
        const isSaved = await inTurn(() =>
            action.run({ status: 'Сохраняем протокол…', failure: explain }, async () => {
                await store(protocol, looks);
                onSaved();
            }),
        );
        if (last.current === press) last.current = undefined;
        if (!isSaved && !last.current) setFailed(press); // or a later one tells whether there is something left to save
        setWaiting((count) => count - 1);
    }

    async function store(protocol: EnteredProtocol, looks: boolean) {
        // Each press replaces the record over which it was typed, or what the press before has saved, but nothing that a colleague has
        // saved since then. Whoever corrects without a look at the page has only seen what was there when he came.
        const replaced = findNewer(own.current, protocol.reason && !looks ? found.current : base);
        async function storeAs(paperConfirmed: boolean) {
            const expectedRevision = replaced?.revision ?? 0;
            own.current = await submit({ expectedRevision, ...protocol, paperConfirmed });
            fields.settle(own.current, texts);
        }
        try {
            await storeAs(protocol.paperConfirmed);
        } catch (rejection) {
            // Until it is decided, the protocol waits as a draft. A confirmed result never becomes one.
            const isKept = protocol.paperConfirmed && !replaced?.paperConfirmed;
            if (isKept && isUndecided(readErrorCode(rejection))) await storeAs(false);
            throw rejection;
        }
    }

    function leaveOutdated() {
        setOutdated(null);
        action.setProblem(null);
    }

    return {
        base, // the record over which the fields hold what is typed
        texts,
        type: fields.type,
        isTyped, // the fields hold values that are not saved yet
        hasFailed,
        outdated, // what was to be saved
        action,
        noteComing: () => void (found.current = base),
        save,
        // In place of `save`, when a value is wrong.
        fail: (confirms: boolean) => {
            last.current = undefined;
            setFailed({ confirms });
        },
        keepOwn: (colleagues: SavedResult | null) => {
            fields.rebase(colleagues);
            fields.type('transferred', '');
            leaveOutdated();
        },
        takeColleagues: () => {
            fields.drop();
            setFailed(null);
            leaveOutdated();
        },
    };
}
