import { useEffect, useRef, useState, type FocusEvent, type FormEvent } from 'react';
import { readErrorCode, readErrorMessage } from '../client/errors';
import type {
    JumpingSetup,
    ResultInput,
    ResultRow,
    ResultSaveCommand,
    ResultsView,
    SavedResult,
} from '../client/records';
import { ActionProblem, ActionStatus, useAction } from '../client/useAction';
import { useLaterFocus } from '../controls/focus';
import { CurrentRevision, type LatestState } from './CurrentRevision';
import { DressageProtocolFields } from './DressageProtocolFields';
import { JumpingProtocolFields } from './JumpingProtocolFields';
import { PaperTransferFields } from './PaperTransferFields';
import { findNextField, findWrongValue, listFields, readProtocolInput, readText, WrongValue } from './protocolInput';
import { ResultHistory } from './ResultHistory';
import { SavedResultSummary } from './SavedResultSummary';

interface Props {
    state: ResultsView;
    row: ResultRow;
    label: string;
    hidden: boolean;
    busy: boolean;
    onBusyChange: (busy: boolean) => void;
    onTyped: (differs: boolean) => void; // hears whether the fields differ from what they began with
    // Saves, and shows this form anew. After a draft the operator goes on in `nextField`.
    submit: (command: ResultSaveCommand, nextField: string) => Promise<void>;
    history: () => Promise<SavedResult[]>;
    latest: () => Promise<LatestState>;
    acceptSetup: (setup: JumpingSetup) => void;
    refresh: () => Promise<void>; // shows this form anew, with the stored values
}

// Takes over the paper protocol of one performance: as drafts with gaps, and at last as the confirmed protocol, of which
// the program computes the result. What is typed lives in the fields until then.
export function ProtocolEntryForm(props: Props) {
    const { state, row, label, hidden, busy, onBusyChange, onTyped, submit, history, latest, acceptSetup, refresh } =
        props;
    const { profile, jumpingSetup } = state;
    const form = useRef<HTMLFormElement>(null);
    const focusLater = useLaterFocus();
    const action = useAction({ onBusyChange });
    const [{ current: stored }] = useState(row); // what the fields began with
    const [base, setBase] = useState(stored);
    const [transferred, setTransferred] = useState(false);
    const [refused, setRefused] = useState<ResultInput | null>(null); // because its base is outdated

    const begun = useRef('');
    useEffect(() => {
        begun.current = listValues(form.current!);
    }, []);

    const findField = (name?: string) => form.current?.elements.namedItem(name ?? '') as HTMLInputElement | null;

    function save(event: FormEvent<HTMLFormElement>) {
        event.preventDefault();
        if (busy || refused) return;
        const { submitter } = event.nativeEvent as SubmitEvent;
        const values = new FormData(event.currentTarget);
        try {
            send(values, readCommand(values, submitter?.getAttribute('value') === 'paper'));
        } catch (wrong) {
            const { field, message } = wrong as WrongValue;
            findField(field)?.setAttribute('aria-invalid', 'true');
            focusLater(() => findField(field));
            action.setProblem({ text: message });
        }
    }

    function readCommand(values: FormData, paperConfirmed: boolean): ResultSaveCommand {
        const reason = readText(values, 'reason') || null;
        const operatorName = readText(values, 'operatorName') || null;
        if (base?.paperConfirmed && !reason)
            throw new WrongValue('reason', 'Укажите причину исправления подтверждённой редакции.');
        if (paperConfirmed && !(operatorName && transferred)) {
            const text = 'Укажите имя оператора и подтвердите перенос бумажного решения.';
            throw new WrongValue(operatorName ? 'transferred' : 'operatorName', text);
        }
        return {
            expectedRevision: base?.revision ?? 0,
            expectedSetupRevision: jumpingSetup?.revision ?? null,
            input: readProtocolInput(values, state),
            paperConfirmed,
            operatorName,
            reason,
        };
    }

    function send(values: FormData, command: ResultSaveCommand) {
        const nextField = findNextField(profile, (document.activeElement as HTMLInputElement).name);
        const explain = (rejection: unknown) => {
            const code = readErrorCode(rejection);
            if (code === 'results_stale') {
                setRefused(command.input);
                focusLater(() => findField('compare'));
            }
            if (code === 'results_incomplete')
                focusLater(() => findField(listFields(profile).find((name) => !readText(values, name))));
            return readErrorMessage(rejection, 'Не удалось сохранить протокол.');
        };
        void action.run({ status: 'Сохраняем протокол…', failure: explain }, () => submit(command, nextField));
    }

    // A wrong value shows when its field is left, and until it is mended. The field that the operator was sent to mend
    // keeps its message.
    function checkLeft({ target, relatedTarget }: FocusEvent<HTMLFormElement>) {
        const wrong = findWrongValue(target.name, target.value, state);
        if (!wrong || relatedTarget?.hasAttribute('aria-invalid')) return;
        target.setAttribute('aria-invalid', 'true');
        action.setProblem({ text: wrong.message });
    }
    function noteInput({ target }: FormEvent<HTMLFormElement>) {
        onTyped(listValues(form.current!) !== begun.current);
        const field = target as HTMLInputElement;
        if (!field.hasAttribute('aria-invalid') || findWrongValue(field.name, field.value, state)) return;
        field.removeAttribute('aria-invalid');
        action.setProblem(null);
    }

    function keepTyped({ current, setup }: LatestState) {
        setBase(current);
        if (setup) acceptSetup(setup);
        setRefused(null);
        setTransferred(false);
        action.setProblem(null);
        focusLater(() => findField('draft'));
    }

    const input = stored?.input;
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
                onInput={noteInput}
            >
                {profile.discipline === 'dressage' ? (
                    <DressageProtocolFields
                        profile={profile}
                        input={input?.discipline === 'dressage' ? input : undefined}
                        disabled={busy}
                    />
                ) : (
                    <JumpingProtocolFields
                        state={state}
                        input={input?.discipline === 'show_jumping' ? input : undefined}
                        disabled={busy}
                    />
                )}
                <PaperTransferFields
                    profile={profile}
                    stored={stored}
                    corrects={base !== null}
                    transferred={transferred}
                    onTransferredChange={setTransferred}
                    disabled={busy}
                />
                <ActionProblem action={action} />
                <ActionStatus action={action} />
                {refused && (
                    <CurrentRevision
                        state={state}
                        typed={refused}
                        disabled={busy}
                        load={latest}
                        onContinue={keepTyped}
                        onReplace={refresh}
                    />
                )}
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
                    <button type="submit" value="paper" disabled={busy || refused !== null || !transferred}>
                        Сохранить подтверждённый протокол и рассчитать
                    </button>
                </div>
            </form>
            {base && <ResultHistory profile={profile} load={history} />}
        </section>
    );
}

const listValues = (form: HTMLFormElement) =>
    [...form.querySelectorAll<HTMLInputElement>('input, select')]
        .map((field) => (field.type === 'checkbox' ? field.checked : field.value))
        .join('\n');
