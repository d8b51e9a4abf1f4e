import { useBusy } from '../client/busy';
import { OperatorCodeForm } from './OperatorCodeForm';

interface Props {
    successor: string | null; // who is signed in, with the second factor passed
    onLogin: () => void;
    onAccept: (operatorCode: string) => Promise<unknown>;
}

// Hands the open copy, which its operator may no longer change, to the operator who is signed in.
export const HandoffPanel = ({ successor, onLogin, onAccept }: Props) => (
    <section className="card managed-access draw-controls" aria-labelledby="managed-handoff-title">
        <h2 id="managed-handoff-title">Передать соревнование другому оператору</h2>
        <p>
            {successor ? (
                <>
                    Веб-кабинет открыт под именем <strong>{successor}</strong>.
                </>
            ) : (
                'Преемнику нужно войти в кабинет и подтвердить второй фактор. Затем откройте эту копию по прежнему коду и подтвердите приём.'
            )}
        </p>
        <button type="button" className="button-secondary" disabled={useBusy()} onClick={onLogin}>
            {successor ? 'Сменить аккаунт' : 'Открыть кабинет преемника'}
        </button>
        {successor && (
            <OperatorCodeForm
                key={successor}
                allowNew
                label="Принять соревнование"
                hint="Войдите под аккаунтом преемника перед приёмом. После подтверждения откройте эту же копию его личным кодом. История сохранится."
                fallback="Не удалось передать соревнование. Проверьте права новой учётной записи и второй фактор."
                onSubmit={onAccept}
            />
        )}
    </section>
);
