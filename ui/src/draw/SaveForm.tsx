import { useState } from 'react';
import { ActionProblem, type Action } from '../client/useAction';

interface Props {
    replaces: boolean; // a start list is in force already
    disabled: boolean;
    action: Action;
    onSubmit: (reason: string | null, replaceConfirmed: boolean) => void;
    onCancel: () => void;
}

// Saves the previewed order. The reason and the confirmation are for this preview alone, so they go with the form.
export function SaveForm({ replaces, disabled, action, onSubmit, onCancel }: Props) {
    const [typedReason, setTypedReason] = useState('');
    const reason = typedReason.trim() || null;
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
                <fieldset disabled={disabled}>
                    <legend>Замена действующего стартового листа</legend>
                    <label>
                        Причина новой редакции
                        <textarea
                            rows={3}
                            required
                            maxLength={500}
                            value={typedReason}
                            onChange={(event) => setTypedReason(event.target.value)}
                        />
                    </label>
                    <label className="draw-confirmation">
                        <input
                            type="checkbox"
                            checked={confirmed}
                            onChange={(event) => setConfirmed(event.target.checked)}
                        />
                        Подтверждаю замену действующего стартового листа
                    </label>
                </fieldset>
            )}
            <ActionProblem action={action} />
            <div className="draw-actions">
                <button disabled={disabled || (replaces && !(reason && confirmed))}>
                    {action.status ?? 'Сохранить редакцию'}
                </button>
                <button type="button" className="button-secondary" disabled={disabled} onClick={onCancel}>
                    Отменить предпросмотр
                </button>
            </div>
        </form>
    );
}
