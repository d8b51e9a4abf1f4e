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
import type {
    JumpingSetup,
    ResultInput,
    ResultRow,
    ResultSaveCommand,
    ResultsView,
    SavedResult,
} from '../client/records';
import { ActionStatus } from '../client/useAction';
import { findWrongValue, readProtocolInput, readText, WrongValue, type FieldOf } from '../protocols/protocolInput';
import { CurrentRevision, type LatestState } from './CurrentRevision';
import { DressageProtocolFields } from './DressageProtocolFields';
import { JumpingProtocolFields } from './JumpingProtocolFields';
import { PaperTransferFields } from './PaperTransferFields';
import { findGap, listFields, moveByKey } from './protocolFields';
import { ResultHistory } from './ResultHistory';
import { SavedResultSummary } from './SavedResultSummary';
import { isUndecided, useProtocolSaving, type EnteredProtocol } from './useProtocolSaving';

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

// Takes over the paper protocol of one performance: as drafts with gaps, and at last as the confirmed protocol, of which
// the program computes the result. How it is saved, while its fields stay usable, stands in `useProtocolSaving`.
export function ProtocolEntryForm(props: Props) {
    const { state, row, label, hidden, maySave, onTyped, onRefused, onLeave, onNext, inTurn, submit } = props;
    const { history, latest, acceptSetup, refresh, onReview } = props;
    const busy = useBusy();
    const { profile, jumpingSetup } = state;
    const form = useRef<HTMLFormElement>(null);
    const focusLater = useLaterFocus();
    const protocol = useProtocolSaving({ current: row.current, inTurn, submit });
    const { base, texts, isTyped, hasFailed, outdated, action } = protocol;
    const [wrong, setWrong] = useState<string[]>([]); // the fields that are shown as such

    useEffect(() => {
        if (!isTyped) return;
        onTyped(true);
        return () => onTyped(false);
    }, [isTyped]);
    useEffect(() => {
        if (!hasFailed) return;
        onRefused(true);
        return () => onRefused(false);
    }, [hasFailed]);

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
        if (!currentTarget.contains(relatedTarget)) protocol.noteComing();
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
        if (!maySave || outdated) return;
        const { submitter } = event.nativeEvent as SubmitEvent;
        const confirms = submitter?.getAttribute('value') === 'paper';
        // Whoever confirms by the keys types on without a look at the page. Where a refusal led him, his next keys would decide
        // something, so he is always led on to the next pair.
        const looks = !currentPress().key || (!confirms && submitter === document.activeElement);
        if (confirms && !looks) onNext(base?.paperConfirmed);
        try {
            send(readProtocol(confirms), looks);
        } catch (found) {
            showWrong(found as WrongValue);
            protocol.fail(confirms);
            if (looks) focusLater(() => findField((found as WrongValue).field));
        }
    }

    function readProtocol(paperConfirmed: boolean): EnteredProtocol {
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
            expectedSetupRevision: jumpingSetup?.revision ?? null,
            input: readProtocolInput(texts, state),
            paperConfirmed,
            operatorName,
            reason,
        };
    }

    function send(entered: EnteredProtocol, looks: boolean) {
        // A protocol without gaps lets the operator go on to the next pair at once. Others may come back to be completed.
        const hasGaps = findGap(listFields(form.current!, profile)) !== undefined;
        const leadsOn = entered.paperConfirmed && looks;
        if (leadsOn && !hasGaps) onNext(base?.paperConfirmed);
        void protocol.save(entered, {
            looks,
            onSaved: () => {
                if (leadsOn && hasGaps) onNext(base?.paperConfirmed);
            },
            onRefused: (code) => {
                if (code === 'results_correction_required') setWrong(['reason']); // it was confirmed while this one waited
                if (looks) focusLater(() => findWayOn(code));
            },
        });
    }

    const findWayOn = (code: unknown) => {
        if (code === 'results_stale') return findField('compare');
        if (isUndecided(code)) return findField('review');
        if (code === 'results_correction_required') return findField('reason');
        if (code !== 'results_incomplete') return null;
        return (texts.get('disposition') && findGap(listFields(form.current!, profile))) || findField('disposition');
    };

    function review() {
        action.setProblem(null); // it may be over when the operator comes back
        onReview();
    }

    // A value may have been typed since the save that was refused, and be wrong by now.
    function readTyped(refused: ResultInput) {
        try {
            return readProtocolInput(texts, state);
        } catch {
            return refused;
        }
    }
    function keepTyped({ current, setup }: LatestState) {
        protocol.keepOwn(current);
        setWrong([]);
        if (setup) acceptSetup(setup);
        focusLater(() => findField('draft'));
    }
    async function dropTyped() {
        await refresh();
        protocol.takeColleagues();
        setWrong([]);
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
                {outdated && (
                    <CurrentRevision
                        state={state}
                        typed={readTyped(outdated)}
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
                        disabled={!maySave || outdated !== null}
                    >
                        Сохранить черновик
                    </button>
                    <button
                        type="submit"
                        name="paper"
                        value="paper"
                        disabled={!maySave || outdated !== null || !texts.get('transferred')}
                    >
                        Сохранить подтверждённый протокол и рассчитать
                    </button>
                </div>
            </form>
            {base && <ResultHistory key={base.revision} profile={profile} load={history} />}
        </section>
    );
}
