import { useId, useRef, useState, type FormEvent } from 'react';
import { isOperatorCode, normalizeOperatorCode } from '../base/codes';
import { intoView } from '../base/focus';
import { useBusy } from '../client/busy';
import { codedError } from '../client/errors';
import { invokeCommand } from '../client/invoke';
import { ActionProblem, ActionStatus, useAction } from '../client/useAction';
import { CodeInput } from '../controls/CodeInput';
import { useCopying } from '../controls/useCopying';
import { explainManaged } from './failures';
import './managed.css';

interface Props {
    label: string; // of the button that submits
    disabled?: boolean; // something else has to be typed first
    allowNew?: boolean; // the operator may have no code yet
    forNewCopy?: boolean; // in whose place the competition's package can be taken
    previousCode?: boolean; // the code of the operator before is needed too
    hint?: string;
    failures?: Record<string, string>; // by their codes, in place of the usual texts
    fallback: string; // for failures without a text of their own
    onSubmit: (operatorCode: string, previousCode: string | null) => Promise<unknown>;
}

// Asks for the operator's personal code, or makes one. No code stays in its field once it is submitted.
export function OperatorCodeForm(props: Props) {
    const { label, allowNew = false, previousCode = false, hint, fallback, onSubmit } = props;
    const action = useAction();
    const id = useId();
    const [codeId, previousId, hintId] = [`${id}-code`, `${id}-previous`, `${id}-hint`];
    const codeInput = useRef<HTMLInputElement>(null);
    const previousInput = useRef<HTMLInputElement>(null);
    const [isKnown, setKnown] = useState(!allowNew);
    const [generated, setGenerated] = useState<string | null>(null);
    const [isKept, setKept] = useState(false);
    const copying = useCopying();
    const disabled = useBusy() || action.busy || props.disabled;
    const forgetProblem = () => action.setProblem(null);

    function forgetGenerated() {
        setGenerated(null);
        setKept(false);
        copying.forgetNotice();
        forgetProblem();
    }

    function generate() {
        if (disabled) return;
        forgetGenerated();
        const failure = explainManaged('Не удалось сгенерировать личный код. Повторите попытку.');
        void action.run({ status: 'Создаём личный код…', failure }, async () => {
            const code = await invokeCommand('generate_managed_operator_code');
            if (!isOperatorCode(code)) throw codedError('unexpected_answer');
            setGenerated(code);
        });
    }

    function submit(event: FormEvent) {
        event.preventDefault();
        if (disabled || (!isKnown && !isKept)) return;
        const previous = previousCode ? takeCode(previousInput.current!) : null;
        const code = isKnown ? takeCode(codeInput.current!) : generated!;
        if (previous !== null && !isOperatorCode(previous)) {
            const text = 'Вставьте код прежнего оператора целиком, с дефисами или без них.';
            return action.setProblem({ text, field: previousId });
        }
        if (!isOperatorCode(code)) {
            const text = 'Вставьте личный код оператора целиком, с дефисами или без них.';
            return action.setProblem({ text, field: codeId });
        }
        void action.run({ status: 'Проверяем доступ…', failure: explainManaged(fallback, props.failures) }, () =>
            onSubmit(code, previous),
        );
    }

    return (
        <form className="managed-code-form" noValidate onSubmit={submit}>
            {hint && (
                <p className="muted" id={hintId}>
                    {hint}
                </p>
            )}
            {previousCode && (
                <label>
                    Код прежнего оператора
                    <CodeInput
                        {...action.field(previousId)}
                        ref={previousInput}
                        autoCapitalize="characters"
                        disabled={disabled}
                        onChange={forgetProblem}
                    />
                </label>
            )}
            {allowNew && (
                <label className="managed-check">
                    <input
                        type="checkbox"
                        disabled={disabled}
                        checked={isKnown}
                        onChange={(event) => {
                            forgetGenerated();
                            setKnown(event.target.checked);
                        }}
                    />
                    У меня уже есть личный код оператора на этом компьютере
                </label>
            )}
            {!isKnown && (
                <p className="muted">
                    Код один для всех ваших соревнований на этом компьютере. Если вы уже получали с ним копию, новый не
                    подойдёт.
                </p>
            )}
            {isKnown && (
                <label>
                    Личный код оператора
                    <CodeInput
                        {...action.field(codeId, hint && hintId)}
                        ref={codeInput}
                        autoCapitalize="characters"
                        disabled={disabled}
                        onChange={forgetProblem}
                    />
                </label>
            )}
            {!isKnown && !generated && (
                <button type="button" className="button-secondary" disabled={disabled} onClick={generate}>
                    Сгенерировать личный код
                </button>
            )}
            {!isKnown && generated && (
                <div className="managed-generated">
                    <label htmlFor={`${id}-generated`}>Новый личный код оператора</label>
                    <div className="managed-generated-code">
                        <input
                            ref={copying.input}
                            id={`${id}-generated`}
                            readOnly
                            disabled={disabled}
                            value={generated}
                            onFocus={(event) => event.target.select()}
                        />
                        <button type="button" className="button-secondary" disabled={disabled} onClick={copying.copy}>
                            Скопировать код
                        </button>
                    </div>
                    {copying.notice && <p role="status">{copying.notice}</p>}
                    <p>Сохраните код до продолжения. Он понадобится для открытия копии на этом компьютере.</p>
                    <label className="managed-check">
                        <input
                            type="checkbox"
                            disabled={disabled}
                            checked={isKept}
                            onChange={(event) => setKept(event.target.checked)}
                        />
                        Я сохранил личный код оператора
                    </label>
                    <button type="button" className="button-secondary" disabled={disabled} onClick={generate}>
                        Сгенерировать другой код
                    </button>
                </div>
            )}
            <button type="submit" disabled={disabled || (!isKnown && !isKept)}>
                {label}
            </button>
            <ActionStatus action={action} />
            <ActionProblem action={action} />
            {allowNew && isKnown && action.problem?.code === 'managed_operator_code_invalid' && (
                <p ref={intoView}>
                    Код, с которым вы ещё не получили ни одной копии, мог устареть. Снимите отметку «У меня уже есть
                    личный код» и сгенерируйте новый.
                </p>
            )}
            {props.forNewCopy && action.problem?.code === 'managed_access_unavailable' && (
                <p ref={intoView}>
                    Если связь с сайтом есть, повторять не нужно: эта программа не готовит соревнования по аккаунту.
                    Получите пакет и код переноса.
                </p>
            )}
        </form>
    );
}

function takeCode(input: HTMLInputElement): string {
    const code = normalizeOperatorCode(input.value);
    input.value = '';
    return code;
}
