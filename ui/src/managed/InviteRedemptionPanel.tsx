import { useState } from 'react';
import { isInvitationCode } from '../base/codes';
import { useBusy } from '../client/busy';
import { CodeInput } from '../controls/CodeInput';
import { OperatorCodeForm } from './OperatorCodeForm';

interface Props {
    authorized: boolean; // somebody is signed in, with the second factor passed
    onLogin: () => void;
    onRedeem: (code: string, operatorCode: string) => Promise<void>;
}

// Prepares the copy to which the operator of another computer has invited this one.
export function InviteRedemptionPanel({ authorized, onLogin, onRedeem }: Props) {
    const busy = useBusy();
    const [typed, setTyped] = useState('');
    const code = typed.trim();
    return (
        <details className="card">
            <summary>Принять приглашение для локальной сети</summary>
            {authorized ? (
                <div className="draw-controls">
                    <p>Введите код приглашения от оператора первого компьютера и личный код этой установки.</p>
                    <label>
                        Код полученного приглашения
                        <CodeInput
                            maxLength={64}
                            disabled={busy}
                            value={typed}
                            onChange={(event) => setTyped(event.target.value)}
                        />
                    </label>
                    <OperatorCodeForm
                        allowNew
                        forNewCopy
                        label="Принять приглашение"
                        disabled={!isInvitationCode(code)}
                        failures={{
                            managed_access_denied:
                                'Сайт не принял приглашение. Проверьте код приглашения, его срок и канал кабинета.',
                            roster_conflict:
                                'Это соревнование уже есть на этом компьютере: откройте его копию в списке выше. Приглашение к новому составу примите под другим пользователем системы или на другом компьютере.',
                        }}
                        fallback="Не удалось принять приглашение. Проверьте код, срок и канал кабинета."
                        onSubmit={async (operatorCode) => {
                            await onRedeem(code, operatorCode);
                            setTyped('');
                        }}
                    />
                </div>
            ) : (
                <div className="draw-controls">
                    <p>Войдите в кабинет и подтвердите второй фактор, чтобы принять приглашение.</p>
                    <button type="button" className="button-secondary" disabled={busy} onClick={onLogin}>
                        Открыть кабинет
                    </button>
                </div>
            )}
        </details>
    );
}
