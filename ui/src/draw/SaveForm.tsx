import { useState } from 'react';
import { asLine } from '../base/lines';
import { useBusy } from '../client/busy';
import { ActionProblem, type Action } from '../client/useAction';
import { ReasonFields } from '../controls/ReasonFields';

interface Props {
    replaces: boolean; // a start list is in force already
    action: Action;
    onSubmit: (reason: string | null, replaceConfirmed: boolean) => void;
    onCancel: () => void;
}

// Saves the previewed order. The reason and the confirmation are for this preview alone, so they go with the form.
export function SaveForm({ replaces, action, onSubmit, onCancel }: Props) {
    const busy = useBusy();
    const [typedReason, setTypedReason] = useState('');
    const reason = asLine(typedReason) || null;
    const [confirmed, setConfirmed] = useState(false);
    return (
        <form
            className="card roster-program draw-controls"
            onSubmit={(event) => {
                event.preventDefault();
                onSubmit(reason, confirmed);
            }}
        >
            {replaces && (
                <ReasonFields
                    legend="Замена действующего стартового листа"
                    reasonLabel="Причина новой редакции"
                    reason={typedReason}
                    onReasonChange={setTypedReason}
                    agreement="Подтверждаю замену действующего стартового листа"
                    agreed={confirmed}
                    onAgreedChange={setConfirmed}
                />
            )}
            <ActionProblem action={action} />
            <div className="draw-actions">
                <button disabled={busy || (replaces && !(reason && confirmed))}>
                    {action.status ?? 'Сохранить редакцию'}
                </button>
                <button type="button" className="button-secondary" disabled={busy} onClick={onCancel}>
                    Отменить предпросмотр
                </button>
            </div>
        </form>
    );
}
