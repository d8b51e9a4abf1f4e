import { useRef, useState } from 'react';
import { isAccessCode } from '../base/codes';
import { AddressInput } from '../controls/AddressInput';
import { Alert } from '../controls/Alert';
import { CodeInput } from '../controls/CodeInput';
import { useConfirmedStarts } from './ConfirmedStarts';

const statuses = {
    off: 'Получение выключено.',
    connecting: 'Подключаемся к координатору…',
    online: 'Связь с координатором установлена.',
    waiting: 'Ожидаем восстановления связи.',
    conflict: 'История стартов координатора не совпадает с полученной ранее.',
    denied: 'Получение остановлено. Проверьте автономный доступ к составу.',
};

// Connects this computer to the coordinator, whose confirmed start lists it then shows.
export function ReceivingPanel({ disabled }: { disabled: boolean }) {
    const { status, cacheFailed, connection, connect, stop } = useConfirmedStarts();
    const [openAtFirst] = useState(connection !== null);
    const [typedAddress, setAddress] = useState(connection?.address ?? '');
    const [typedCode, setCode] = useState('');
    const addressInput = useRef<HTMLInputElement>(null);
    const address = typedAddress.trim();
    const code = typedCode.trim();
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
                        connect({ address, code });
                        setCode('');
                    }}
                >
                    <label>
                        IPv4-адрес координатора стартов
                        <AddressInput
                            ref={addressInput}
                            placeholder="192.168.1.20"
                            required
                            disabled={disabled}
                            value={typedAddress}
                            onChange={(event) => setAddress(event.target.value)}
                        />
                    </label>
                    <label>
                        Код допуска координатора
                        <CodeInput
                            minLength={22}
                            maxLength={22}
                            disabled={disabled}
                            value={typedCode}
                            onChange={(event) => setCode(event.target.value)}
                        />
                    </label>
                    <div className="draw-actions">
                        <button disabled={disabled || address === '' || !isAccessCode(code)}>
                            {connection ? 'Обновить подключение' : 'Подключить получение'}
                        </button>
                        {connection && (
                            <button
                                type="button"
                                className="button-secondary"
                                disabled={disabled}
                                onClick={() => {
                                    setCode('');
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
