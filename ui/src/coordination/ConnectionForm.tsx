import { useRef, useState } from 'react';
import { useBusy } from '../client/busy';
import { Alert } from '../controls/Alert';
import { CoordinatorInputs, isComplete, trimCoordinator } from './CoordinatorInputs';
import { useOffice } from './Office';
import type { ReceivingStatus } from './useReceiving';

const statuses: Record<ReceivingStatus, string> = {
    off: 'Получение выключено.',
    connecting: 'Подключаемся к координатору…',
    online: 'Связь с координатором установлена.',
    waiting: 'Ожидаем восстановления связи.',
    refused: 'Координатор не принял подключение.',
    conflict: 'История стартов координатора не совпадает с полученной ранее.',
    denied: 'Получение остановлено. Проверьте автономный доступ к составу.',
};

// Connects this computer to the coordinator of the office. That is done once, for whatever it hears from it or offers to it.
export function ConnectionForm() {
    const busy = useBusy();
    const { status, refusal, cacheFailed, connection, connect, stop } = useOffice();
    const [typedAddress, setTypedAddress] = useState<string | null>(null);
    const [typedCode, setTypedCode] = useState('');
    const addressInput = useRef<HTMLInputElement>(null);
    // The code stays good when the coordinator only moves to another address.
    const knownCode = status === 'refused' ? '' : (connection?.code ?? '');
    const typed = { address: typedAddress ?? connection?.address ?? '', code: typedCode };
    const coordinator = trimCoordinator({ ...typed, code: typedCode || knownCode });

    return (
        <form
            className="draw-controls"
            onSubmit={(event) => {
                event.preventDefault();
                connect(coordinator);
                setTypedAddress(null);
                setTypedCode('');
            }}
        >
            {status !== 'refused' && <p role="status">{statuses[status]}</p>}
            {status === 'refused' && <Alert>{refusal || statuses.refused}</Alert>}
            {status === 'waiting' && (
                <p className="muted">
                    Если у компьютера координатора сменился адрес, введите тот, который он показывает. Код останется
                    прежним.
                </p>
            )}
            {cacheFailed && <Alert>Не удалось прочитать сохранённые листы координатора.</Alert>}
            <CoordinatorInputs
                labels={{ address: 'IPv4-адрес координатора стартов', code: 'Код допуска координатора' }}
                typed={typed}
                onType={({ address, code }) => {
                    setTypedAddress(address);
                    setTypedCode(code);
                }}
                codeIsKnown={knownCode !== ''}
                addressRef={addressInput}
            />
            <div className="draw-actions">
                <button disabled={busy || !isComplete(coordinator)}>
                    {connection ? 'Обновить подключение' : 'Подключить получение'}
                </button>
                {connection && (
                    <button
                        type="button"
                        className="button-secondary"
                        disabled={busy}
                        onClick={() => {
                            setTypedAddress(typed.address);
                            setTypedCode('');
                            stop();
                            addressInput.current?.focus(); // this button goes
                        }}
                    >
                        Остановить получение
                    </button>
                )}
            </div>
        </form>
    );
}
