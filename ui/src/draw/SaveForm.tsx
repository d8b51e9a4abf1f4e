import { useState } from 'react';
import { ActionProblem, type Action } from '../client/useAction';

interface Props {
    replaces: boolean; // a start list is in force already
    reason: string;
    onReasonChange: (reason: string) => void;
    disabled: boolean;
    action: Action;
    onSubmit: (replaceConfirmed: boolean) => void;
    onCancel: () => void;
}

// Saves the previewed order. The confirmation is for this preview alone, so it goes with the form.
export function SaveForm({ replaces, reason, onReasonChange, disabled, action, onSubmit, onCancel }: Props) {
    const [confirmed, setConfirmed] = useState(false);
    return (
        <form
            className="card roster-program draw-controls"
            onSubmit={(event) => {
                event.preventDefault();
                onSubmit(confirmed);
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
                            value={reason}
                            onChange={(event) => onReasonChange(event.target.value)}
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
                <button disabled={disabled || (replaces && !(reason.trim() && confirmed))}>
                    {action.status ?? 'Сохранить редакцию'}
                </button>
                <button type="button" className="button-secondary" disabled={disabled} onClick={onCancel}>
                    Отменить предпросмотр
                </button>
            </div>
        </form>
    );
}
