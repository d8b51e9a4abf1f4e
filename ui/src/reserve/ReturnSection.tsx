import { useId, useRef, useState } from 'react';
import { intoView, useLaterFocus } from '../base/focus';
import { useBusy } from '../client/busy';
import { unspaced } from '../controls/unspaced';
import { FileStep } from './FileStep';
import { SavedCopy } from './SavedCopy';
import { StepForm } from './StepForm';
import type { StepProps } from './useReserve';

// The role goes back to the computer that had it first: with a request there, and a file from the reserve.
export function ReturnSection(props: StepProps) {
    const { coordinator, failover } = props.roles;
    const { protectedPrimary, reserve, replacesPrimary } = failover;
    const isPrimary = protectedPrimary && reserve === 'none';
    const isReserve = reserve === 'promoted' && (!protectedPrimary || replacesPrimary);
    if (!isPrimary && !isReserve) return null;
    if (coordinator && replacesPrimary) {
        return (
            <p className="muted">
                Если прежний основной компьютер вернулся и создал запрос возврата, остановите координатор здесь.
            </p>
        );
    }
    if (coordinator) {
        return (
            <p className="muted">
                {coordinator.mode === 'protected'
                    ? 'Если после сбоя роль координатора принял резерв, остановите координатор на этом компьютере, чтобы продолжить возврат роли основному компьютеру.'
                    : 'Остановите координатор на этом компьютере, чтобы продолжить возврат роли основному компьютеру.'}
            </p>
        );
    }
    return isPrimary ? <Request {...props} /> : <Release {...props} />;
}

function Request({ roles, reserve }: StepProps) {
    const busy = useBusy();
    const { request } = reserve.brought;
    const requestText = useRef<HTMLTextAreaElement>(null);
    const focusLater = useLaterFocus();

    async function create() {
        if (await reserve.requestReturn()) focusLater(() => requestText.current); // ready to be copied
    }

    return (
        <fieldset className="draw-controls" disabled={busy}>
            <legend>Подготовка основного компьютера к возврату</legend>
            <p className="muted">
                Создайте запрос и передайте его оператору резерва, который принял роль после сбоя. Затем выберите
                полученный от него файл передачи роли.
            </p>
            <button type="button" className="button-secondary" onClick={create}>
                Создать запрос возврата
            </button>
            {request && (
                <label ref={intoView}>
                    Запрос возврата основного компьютера
                    <textarea
                        ref={requestText}
                        rows={4}
                        readOnly
                        spellCheck={false}
                        value={request}
                        onFocus={(event) => event.target.select()}
                    />
                </label>
            )}
            {roles.failover.awaitingReturn && (
                <FileStep
                    label="Файл передачи роли"
                    extension=".trevalon-lan-return"
                    button="Принять журнал координатора"
                    onSubmit={reserve.receiveReturn}
                />
            )}
        </fieldset>
    );
}

function Release({ roles, reserve }: StepProps) {
    const [request, setRequest] = useState('');
    const [confirmed, setConfirmed] = useState(false);
    const { retired } = roles.failover;
    const { transfer } = reserve.brought;
    const hintId = useId();
    return (
        <StepForm
            legend="Передача роли на основной компьютер"
            onSubmit={() => {
                setConfirmed(false);
                return reserve.releaseReturn(request.trim());
            }}
        >
            <p className="muted" id={hintId}>
                {retired
                    ? 'При повторном сохранении используется тот же запрос основного компьютера.'
                    : 'При выпуске файла этот компьютер завершит работу в роли координатора. Основной компьютер продолжит работу из переданного журнала.'}
            </p>
            <label>
                Запрос возврата с основного компьютера
                <textarea
                    rows={4}
                    required
                    maxLength={1024}
                    spellCheck={false}
                    {...unspaced}
                    value={request}
                    onChange={(event) => {
                        setRequest(event.target.value);
                        setConfirmed(false);
                    }}
                />
            </label>
            <label className="draw-confirmation">
                <input type="checkbox" checked={confirmed} onChange={(event) => setConfirmed(event.target.checked)} />
                Подтверждаю завершение работы резерва в роли координатора
            </label>
            <button aria-describedby={hintId} disabled={!confirmed || request.trim() === ''}>
                {retired ? 'Сохранить файл передачи повторно' : 'Сохранить файл передачи'}
            </button>
            {transfer && (
                <SavedCopy
                    notice={`Сохранён файл передачи ${transfer.filename}.`}
                    file={transfer}
                    onOpenFolder={reserve.openFolder}
                />
            )}
        </StepForm>
    );
}
