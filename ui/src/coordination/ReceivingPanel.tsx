import { useRef, useState } from 'react';
import { useBusy } from '../client/busy';
import { Alert } from '../controls/Alert';
import { useConfirmedStarts } from './ConfirmedStarts';
import { CoordinatorInputs, isComplete, trimCoordinator } from './CoordinatorInputs';

const statuses = {
    off: 'Получение выключено.',
    connecting: 'Подключаемся к координатору…',
    online: 'Связь с координатором установлена.',
    waiting: 'Ожидаем восстановления связи.',
    conflict: 'История стартов координатора не совпадает с полученной ранее.',
    denied: 'Получение остановлено. Проверьте автономный доступ к составу.',
};

// Connects this computer to the coordinator, whose confirmed start lists it then shows.
export function ReceivingPanel() {
    const busy = useBusy();
    const { status, cacheFailed, connection, connect, stop } = useConfirmedStarts();
    const [openAtFirst] = useState(connection !== null);
    const [typed, setTyped] = useState({ address: connection?.address ?? '', code: '' });
    const addressInput = useRef<HTMLInputElement>(null);
    const coordinator = trimCoordinator(typed);
    const forgetCode = () => setTyped({ ...typed, code: '' });
    return (
        <details className="card roster-program" open={openAtFirst}>
            <summary>Получение подтверждённых стартов</summary>
            <div className="draw-controls">
                <p className="muted">
                    Введите адрес и код координатора. При обрыве связи приложение продолжит показывать последний
                    полученный лист. После перезапуска координатора введите новый код.
                </p>
                <p role="status">{statuses[status]}</p>
                {cacheFailed && <Alert>Не удалось прочитать сохранённые листы координатора.</Alert>}
                <form
                    className="draw-controls"
                    onSubmit={(event) => {
                        event.preventDefault();
                        connect(coordinator);
                        forgetCode();
                    }}
                >
                    <CoordinatorInputs
                        labels={{ address: 'IPv4-адрес координатора стартов', code: 'Код допуска координатора' }}
                        typed={typed}
                        onType={setTyped}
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
                                    forgetCode();
                                    stop();
                                    addressInput.current?.focus(); // this button goes
                                }}
                            >
                                Остановить получение
                            </button>
                        )}
                    </div>
                </form>
            </div>
        </details>
    );
}
