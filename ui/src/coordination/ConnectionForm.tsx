import { useEffect, useId, useRef, useState } from 'react';
import { Alert } from '../base/Alert';
import { intoView, leadTo } from '../base/focus';
import { currentPress, isLastPress, type Press } from '../base/presses';
import { useBusy } from '../client/busy';
import { CoordinatorInputs, isComplete, trimCoordinator } from './CoordinatorInputs';
import { useOffice } from './Office';
import { describeSuccession } from './orderState';
import type { ReceivingStatus } from './useReceiving';

const statuses: Record<ReceivingStatus, string> = {
    off: 'Получение выключено.',
    connecting: 'Подключаемся к координатору…',
    online: 'Связь с координатором установлена.',
    waiting: 'Ожидаем восстановления связи.',
    misaddressed: 'Такого адреса нет в локальной сети.',
    refused: 'Координатор не принял подключение.',
    conflict: 'История стартов координатора не совпадает с полученной ранее.',
    denied: 'Получение остановлено. Проверьте автономный доступ к составу.',
};

interface Props {
    orderId?: string; // of what is said of the order: whoever has connected is led on to it
}

// Connects this computer to the coordinator of the office. That is done once, for whatever it hears from it or offers to it.
export function ConnectionForm({ orderId }: Props) {
    const busy = useBusy();
    const office = useOffice();
    const { status, reason, replaceOrders, consequence, costsOrders, cacheFailed } = office;
    const { connection, connect, stop, role, roles } = office;
    const [typedAddress, setTypedAddress] = useState<string | null>(null);
    const [typedCode, setTypedCode] = useState('');
    const addressInput = useRef<HTMLInputElement>(null);
    const consequenceId = useId();
    const question = useRef<HTMLDivElement>(null);
    const awaited = useRef<Press>(undefined); // whoever has pressed something else since then is led nowhere
    useEffect(() => {
        if (!awaited.current || !isLastPress(awaited.current) || status === 'connecting') return;
        if (status === 'online' && orderId) {
            const order = document.querySelector<HTMLElement>(`[id='${orderId}'][aria-busy='false']`);
            if (!order) return; // it is being read
            leadTo(order, awaited.current);
        } else intoView(question.current);
        awaited.current = undefined;
    });
    // The code stays good when the coordinator only moves to another address.
    const knownCode = status === 'refused' ? '' : (connection?.code ?? '');
    const typed = { address: typedAddress ?? connection?.address ?? '', code: typedCode };
    const coordinator = trimCoordinator({ ...typed, code: typedCode || knownCode });

    return (
        <form
            className="draw-controls"
            onSubmit={(event) => {
                event.preventDefault();
                awaited.current = currentPress();
                connect(coordinator);
                setTypedAddress(null);
                setTypedCode('');
            }}
        >
            {status === 'refused' || status === 'misaddressed' ? (
                <Alert>{reason ?? statuses[status]}</Alert>
            ) : (
                <p role="status">{statuses[status]}</p>
            )}
            {status === 'waiting' && reason && <p>{reason}</p>}
            {status === 'waiting' && (
                <p className="muted">
                    Если старты теперь координирует другой компьютер или координатор перезапущен, введите адрес и код,
                    которые он показывает. {describeSuccession(roles)}
                </p>
            )}
            {replaceOrders && (
                <div className="draw-controls" ref={question}>
                    <p>
                        Порядки на этом компьютере подтвердил прежний координатор. Если теперь координатор —{' '}
                        {connection?.address}, возьмите порядки у него.
                        {costsOrders &&
                            role?.mayCoordinate &&
                            ' Если здесь они новее, пусть координатором станет компьютер, у которого они есть.'}
                    </p>
                    <p id={consequenceId}>{consequence}</p>
                    <div className="draw-actions">
                        <button
                            type="button"
                            aria-describedby={consequenceId}
                            disabled={busy}
                            onClick={() => {
                                awaited.current = currentPress();
                                replaceOrders();
                            }}
                        >
                            Взять порядки этого координатора
                        </button>
                    </div>
                </div>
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
                <button
                    className={status === 'online' || replaceOrders ? 'button-secondary' : undefined}
                    disabled={busy || !isComplete(coordinator)}
                >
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
