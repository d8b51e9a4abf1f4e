import {
    useEffect,
    useLayoutEffect,
    useRef,
    useState,
    type ChangeEvent,
    type FocusEvent,
    type FormEvent,
    type KeyboardEvent,
    type ReactNode,
} from 'react';
import { Alert } from '../base/Alert';
import { makeWay, useLaterFocus } from '../base/focus';
import { currentPress } from '../base/presses';
import { useBusy } from '../client/busy';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type {
    JumpingSetup,
    ResultInput,
    ResultRow,
    ResultSaveCommand,
    ResultsView,
    SavedResult,
} from '../client/records';
import { ActionStatus } from '../client/useAction';
import { useWorkspaceAction } from '../client/workspace';
import {
    findWrongValue,
    readProtocolInput,
    readText,
    showResult,
    WrongValue,
    type FieldOf,
} from '../protocols/protocolInput';
import { CurrentRevision, type LatestState } from './CurrentRevision';
import { DressageProtocolFields } from './DressageProtocolFields';
import { JumpingProtocolFields } from './JumpingProtocolFields';
import { PaperTransferFields } from './PaperTransferFields';
import { findGap, listFields, moveByKey } from './protocolFields';
import { ResultHistory } from './ResultHistory';
import { SavedResultSummary } from './SavedResultSummary';
import { useFormTexts, type Texts } from './useFormTexts';

interface Props {
    state: ResultsView;
    row: ResultRow;
    label: string;
    hidden: boolean;
    maySave: boolean; // also while another protocol is saved
    onTyped: (typed: boolean) => void; // hears whether the form holds what is not saved
    onRefused: (refused: boolean) => void; // hears whether that was to be saved already
    onLeave: () => void; // what is typed stays here
    onNext: (wasCorrected?: boolean) => void; // leads on to the next pair
    inTurn: (save: () => Promise<boolean>) => Promise<boolean>; // runs it when all that was submitted before is saved
    submit: (command: ResultSaveCommand) => Promise<SavedResult>;
    history: () => Promise<SavedResult[]>;
    latest: () => Promise<LatestState>;
    acceptSetup: (setup: JumpingSetup) => void;
    refresh: () => Promise<void>;
    onReview: () => void; // shows what has to be decided before this performance can be saved
    notice: ReactNode; // what there is to know before it is saved
}

const isUndecided = (code: unknown) => code === 'score_sync_pending' || code === 'jumping_sync_pending';

// Takes over the paper protocol of one performance: as drafts with gaps, and at last as the confirmed protocol, of which
// the program computes the result. Its fields stay usable while it is saved.
export function ProtocolEntryForm(props: Props) {
    const { state, row, label, hidden, maySave, onTyped, onRefused, onLeave, onNext, inTurn, submit } = props;
    const { history, latest, acceptSetup, refresh, onReview } = props;
    const busy = useBusy();
    const { profile, jumpingSetup } = state;
    const form = useRef<HTMLFormElement>(null);
    const focusLater = useLaterFocus();
    const action = useWorkspaceAction();
    const protocol = useFormTexts(row.current, showResult);
    const { base, texts } = protocol;
    const [saving, setSaving] = useState(0); // its saves that are still to be answered
    const isTyped = protocol.isTyped || saving > 0; // a value that was changed back differs from what is being saved
    const [wrong, setWrong] = useState<string[]>([]); // the fields that are shown as such
    const [refused, setRefused] = useState<ResultInput | null>(null); // because its base is outdated
    const [failed, setFailed] = useState<{ confirms: boolean } | null>(null); // to be saved as its operator wanted
    const newest = useRef(base); // known before the page shows it
    newest.current = base;
    const known = useRef(0); // the revision that was there when its operator came to the form, or that he has saved since
    const own = useRef(0); // the one that was last saved from here
    const sent = useRef<{ texts: Texts; confirms: boolean }>(undefined); // by the last press, and not saved yet

    useEffect(() => {
        if (!isTyped) return;
        onTyped(true);
        return () => onTyped(false);
    }, [isTyped]);

    // A draft is not enough where the protocol was to be confirmed.
    const isUnsaved = failed !== null && (isTyped || (failed.confirms && base?.paperConfirmed === false));
    if (failed && !isUnsaved) setFailed(null); // what is typed next was not refused
    useEffect(() => {
        if (!isUnsaved) return;
        onRefused(true);
        return () => onRefused(false);
    }, [isUnsaved]);

    // Where the operator is, what is typed next replaces a text that another record has just brought there, but never his own.
    const held = useRef(texts); // by the fields, up to the last key
    useLayoutEffect(() => {
        const field = document.activeElement;
        const isIn = field instanceof HTMLInputElement && form.current!.contains(field);
        if (isIn && field.value !== (held.current.get(field.name) ?? '')) field.select();
        held.current = texts;
    }, [texts]);

    const findField = (name: string) => form.current?.elements.namedItem(name) as HTMLInputElement | null;
    const fieldOf: FieldOf = (name) => ({
        name,
        value: texts.get(name) ?? '',
        'aria-invalid': wrong.includes(name) || undefined,
        onChange: type,
    });

    function type({ target }: ChangeEvent<HTMLInputElement | HTMLSelectElement>) {
        const { name, value } = target;
        const isUnticked = target.type === 'checkbox' && !(target as HTMLInputElement).checked;
        held.current = new Map([...held.current, [name, value]]);
        protocol.type(name, isUnticked ? '' : value);
        if (!wrong.includes(name) || findWrongValue(name, value, state)) return;
        setWrong(wrong.filter((other) => other !== name));
        action.setProblem(null);
    }

    function showWrong({ field, message }: WrongValue) {
        setWrong([...wrong, field]);
        action.setProblem({ text: message });
    }

    // A wrong value shows when its field is left, and until it is mended. The field that the operator was sent to mend
    // keeps its message.
    function checkLeft({ target, relatedTarget }: FocusEvent<HTMLFormElement>) {
        const found = findWrongValue(target.name, target.value, state);
        if (found && !relatedTarget?.hasAttribute('aria-invalid')) showWrong(found);
    }

    const noteComing = ({ currentTarget, relatedTarget }: FocusEvent<HTMLFormElement>) => {
        if (!currentTarget.contains(relatedTarget)) known.current = base?.revision ?? 0;
    };

    function handleKey(event: KeyboardEvent) {
        if (event.key === 'Escape') return onLeave();
        // The engine ticks a box when the key comes up. Quick typists press Enter before that.
        if (event.key === ' ' && event.target === findField('transferred')) {
            event.preventDefault();
            findField('transferred')!.click();
        }
        const fields = listFields(form.current!, profile);
        if (event.key !== 'Enter' || event.target !== fields.at(-1)) return moveByKey(event, fields);
        event.preventDefault();
        if (texts.get('transferred')) findField('paper')!.focus();
        else if (isTyped && !base?.paperConfirmed) findField('draft')!.click();
    }

    function save(event: FormEvent<HTMLFormElement>) {
        event.preventDefault();
        if (!maySave || refused) return;
        const { submitter } = event.nativeEvent as SubmitEvent;
        const confirms = submitter?.getAttribute('value') === 'paper';
        // Whoever confirms by the keys types on without a look at the page. Where a refusal led him, his next keys would decide
        // something, so he is always led on to the next pair.
        const looks = !currentPress().key || (!confirms && submitter === document.activeElement);
        if (confirms && !looks) onNext(base?.paperConfirmed);
        try {
            void send(readCommand(confirms), looks);
        } catch (found) {
            showWrong(found as WrongValue);
            setFailed({ confirms });
            sent.current = undefined;
            if (looks) focusLater(() => findField((found as WrongValue).field));
        }
    }

    function readCommand(paperConfirmed: boolean): ResultSaveCommand {
        const reason = readText(texts, 'reason') || null;
        const operatorName = readText(texts, 'operatorName') || null;
        const transferred = texts.get('transferred');
        if (base?.paperConfirmed && !reason)
            throw new WrongValue('reason', 'Укажите причину исправления подтверждённой редакции.');
        if (paperConfirmed && !(operatorName && transferred)) {
            const text = 'Укажите имя оператора и подтвердите перенос бумажного решения.';
            throw new WrongValue(operatorName ? 'transferred' : 'operatorName', text);
        }
        return {
            expectedRevision: base?.revision ?? 0,
            expectedSetupRevision: jumpingSetup?.revision ?? null,
            input: readProtocolInput(texts, state),
            paperConfirmed,
            operatorName,
            reason,
        };
    }

    async function send(command: ResultSaveCommand, looks: boolean) {
        const explain = (rejection: unknown) => {
            const code = readErrorCode(rejection);
            if (code === 'results_stale') setRefused(command.input);
            if (code === 'results_correction_required') setWrong(['reason']); // it was confirmed while this one waited
            if (looks) focusLater(() => findWayOn(code));
            return readErrorMessage(rejection, 'Не удалось сохранить протокол.');
        };
        // A protocol without gaps lets the operator go on to the next pair at once. Others may come back to be completed.
        const hasGaps = findGap(listFields(form.current!, profile)) !== undefined;
        const confirms = command.paperConfirmed;
        const leadsOn = confirms && looks;
        if (leadsOn && !hasGaps) onNext();

        if (sent.current?.texts === texts && sent.current.confirms === confirms) return; // by the first of two clicks
        const attempt = (sent.current = { texts, confirms });
        setFailed(null);
        setSaving((count) => count + 1);
        const isSaved = await inTurn(() =>
            action.run({ status: 'Сохраняем протокол…', failure: explain }, async () => {
                await storeOrKeep(command, looks);
                if (leadsOn && hasGaps) onNext();
            }),
        );
        const isNewest = sent.current === attempt; // or a later attempt tells whether there is something to save
        if (isNewest) sent.current = undefined;
        if (isNewest || (!isSaved && !sent.current)) setFailed(isSaved ? null : attempt);
        setSaving((count) => count - 1);
    }

    const findWayOn = (code: unknown) => {
        if (code === 'results_stale') return findField('compare');
        if (isUndecided(code)) return findField('review');
        if (code === 'results_correction_required') return findField('reason');
        if (code !== 'results_incomplete') return null;
        return (texts.get('disposition') && findGap(listFields(form.current!, profile))) || findField('disposition');
    };

    // While it waited for its turn, an earlier state of the same protocol may have been saved.
    async function store(command: ResultSaveCommand, looks: boolean) {
        // What a colleague has saved since then stays, and is not corrected by somebody who types without a look at the page.
        const before = command.reason && !looks ? known.current : command.expectedRevision;
        newest.current = await submit({ ...command, expectedRevision: Math.max(before, own.current) });
        own.current = newest.current.revision;
        known.current = newest.current.revision;
        protocol.settle(newest.current, texts);
    }

    // Where other computers have entered something else, the protocol waits for the decision as a draft. A confirmed result never
    // becomes one.
    async function storeOrKeep(command: ResultSaveCommand, looks: boolean) {
        try {
            await store(command, looks);
        } catch (rejection) {
            if (isUndecided(readErrorCode(rejection)) && command.paperConfirmed && !newest.current?.paperConfirmed)
                await store({ ...command, paperConfirmed: false }, looks);
            throw rejection;
        }
    }

    function review() {
        action.setProblem(null); // it may be over when the operator comes back
        onReview();
    }

    function goOn() {
        setRefused(null);
        setWrong([]);
        action.setProblem(null);
    }
    function keepTyped({ current, setup }: LatestState) {
        protocol.rebase(current);
        protocol.type('transferred', '');
        if (setup) acceptSetup(setup);
        goOn();
        focusLater(() => findField('draft'));
    }
    async function dropTyped() {
        await refresh();
        protocol.drop();
        setFailed(null);
        goOn();
        focusLater(() => listFields(form.current!, profile)[0]);
    }

    const titleId = `protocol-${row.performanceId}`;
    return (
        <section className="card results-form" aria-labelledby={titleId} hidden={hidden}>
            <h3 id={titleId}>{label}</h3>
            {base && <SavedResultSummary record={base} />}
            {!base && (
                <p className="muted">
                    Пустые значения сохраняются как пропуски. Если в бумажном протоколе ноль, введите 0.
                </p>
            )}
            <form
                ref={form}
                className="results-form"
                noValidate
                aria-label="Ввод протокола"
                onSubmit={save}
                onFocus={noteComing}
                onBlur={checkLeft}
                onKeyDown={handleKey}
            >
                {profile.discipline === 'dressage' ? (
                    <DressageProtocolFields profile={profile} field={fieldOf} />
                ) : (
                    <JumpingProtocolFields state={state} field={fieldOf} />
                )}
                <PaperTransferFields profile={profile} field={fieldOf} corrects={base !== null} />
                {action.problem && (
                    <div className="action-outcome" ref={makeWay}>
                        <Alert>{action.problem.text}</Alert>
                    </div>
                )}
                {isUndecided(action.problem?.code) && (
                    <button type="button" name="review" disabled={busy} onClick={review}>
                        Перейти к сверке
                    </button>
                )}
                <ActionStatus action={action} />
                {refused && (
                    <CurrentRevision
                        state={state}
                        typed={refused}
                        load={latest}
                        onContinue={keepTyped}
                        onReplace={dropTyped}
                    />
                )}
                {props.notice}
                <div className="draw-actions">
                    <button
                        type="submit"
                        className="button-secondary"
                        name="draft"
                        value="draft"
                        disabled={!maySave || refused !== null}
                    >
                        Сохранить черновик
                    </button>
                    <button
                        type="submit"
                        name="paper"
                        value="paper"
                        disabled={!maySave || refused !== null || !texts.get('transferred')}
                    >
                        Сохранить подтверждённый протокол и рассчитать
                    </button>
                </div>
            </form>
            {base && <ResultHistory key={base.revision} profile={profile} load={history} />}
        </section>
    );
}
