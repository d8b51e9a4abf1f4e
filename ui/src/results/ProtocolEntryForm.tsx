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
import { Alert } from '../controls/Alert';
import { makeWay, useLaterFocus } from '../controls/focus';
import { CurrentRevision, type LatestState } from './CurrentRevision';
import { DressageProtocolFields } from './DressageProtocolFields';
import { JumpingProtocolFields } from './JumpingProtocolFields';
import { PaperTransferFields } from './PaperTransferFields';
import { findGap, listFields, moveByKey } from './protocolFields';
import { findWrongValue, readProtocolInput, readText, showResult, WrongValue, type FieldOf } from './protocolInput';
import { ResultHistory } from './ResultHistory';
import { SavedResultSummary } from './SavedResultSummary';
import { useFormTexts } from './useFormTexts';

interface Props {
    state: ResultsView;
    row: ResultRow;
    label: string;
    hidden: boolean;
    onTyped: (typed: boolean) => void; // hears whether the form holds what is not saved
    onLeave: () => void; // what is typed stays here
    // While it runs, the operator may go on here or, when the protocol has no gaps, to the next pair.
    submit: (command: ResultSaveCommand, hasGaps: boolean) => Promise<SavedResult>;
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
    const { state, row, label, hidden, onTyped, onLeave, submit, history, latest, acceptSetup, refresh, onReview } =
        props;
    const busy = useBusy();
    const { profile, jumpingSetup } = state;
    const form = useRef<HTMLFormElement>(null);
    const focusLater = useLaterFocus();
    const action = useWorkspaceAction();
    const protocol = useFormTexts(row.current, showResult);
    const { base, typed, texts, isTyped } = protocol;
    const [wrong, setWrong] = useState<string[]>([]); // the fields that are shown as such
    const [refused, setRefused] = useState<ResultInput | null>(null); // because its base is outdated

    useEffect(() => {
        if (!isTyped) return;
        onTyped(true);
        return () => onTyped(false);
    }, [isTyped]);

    // Where the operator is, what is typed next replaces the text, also when a save has just written it anew.
    useLayoutEffect(() => {
        const field = document.activeElement;
        if (field instanceof HTMLInputElement && form.current!.contains(field) && !typed.has(field.name))
            field.select();
    }, [base]);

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

    function handleKey(event: KeyboardEvent) {
        if (event.key === 'Escape') return onLeave();
        const fields = listFields(form.current!, profile);
        if (event.key !== 'Enter' || event.target !== fields.at(-1)) return moveByKey(event, fields);
        event.preventDefault();
        if (texts.get('transferred')) findField('paper')!.focus();
        else if (isTyped && !base?.paperConfirmed) findField('draft')!.click();
    }

    function save(event: FormEvent<HTMLFormElement>) {
        event.preventDefault();
        if (busy || refused) return;
        const { submitter } = event.nativeEvent as SubmitEvent;
        try {
            send(readCommand(submitter?.getAttribute('value') === 'paper'));
        } catch (found) {
            showWrong(found as WrongValue);
            focusLater(() => findField((found as WrongValue).field));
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

    function send(command: ResultSaveCommand) {
        const explain = (rejection: unknown) => {
            const code = readErrorCode(rejection);
            if (code === 'results_stale') {
                setRefused(command.input);
                focusLater(() => findField('compare'));
            }
            if (isUndecided(code)) focusLater(() => findField('review'));
            if (code === 'results_incomplete')
                focusLater(
                    () =>
                        (texts.get('disposition') && findGap(listFields(form.current!, profile))) ||
                        findField('disposition'),
                );
            return readErrorMessage(rejection, 'Не удалось сохранить протокол.');
        };
        const hasGaps = findGap(listFields(form.current!, profile)) !== undefined;
        void action.run({ status: 'Сохраняем протокол…', failure: explain }, async () =>
            protocol.settle(await submitOrKeep(command, hasGaps), texts),
        );
    }

    // Where other computers have entered something else, the protocol waits for the decision as a draft. A confirmed result never
    // becomes one.
    async function submitOrKeep(command: ResultSaveCommand, hasGaps: boolean) {
        try {
            return await submit(command, hasGaps);
        } catch (rejection) {
            if (isUndecided(readErrorCode(rejection)) && command.paperConfirmed && !base?.paperConfirmed)
                protocol.settle(await submit({ ...command, paperConfirmed: false }, hasGaps), texts);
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
                        disabled={busy || refused !== null}
                    >
                        Сохранить черновик
                    </button>
                    <button
                        type="submit"
                        name="paper"
                        value="paper"
                        disabled={busy || refused !== null || !texts.get('transferred')}
                    >
                        Сохранить подтверждённый протокол и рассчитать
                    </button>
                </div>
            </form>
            {base && <ResultHistory key={base.revision} profile={profile} load={history} />}
        </section>
    );
}
