import { useId, useState } from 'react';
import { useBusy } from '../client/busy';
import { readErrorMessage } from '../client/errors';
import { AddressInput } from '../controls/AddressInput';
import { ExchangePanel } from './ExchangePanel';
import type { ExchangeKind } from './exchanges';
import type { LanExchange } from './useLanExchange';

interface Props {
    kind: ExchangeKind;
    lan: LanExchange;
    timezone: string;
}

const modes = { host: 'Ведущий компьютер', peer: 'Подключиться к ведущему' };

// Joins two computers of the office: one leads, the other connects to it.
export function LanExchangePanel({ kind, lan, timezone }: Props) {
    const [mode, setMode] = useState<keyof typeof modes>('host');
    const [address, setAddress] = useState('');
    const id = useId();
    const addressId = `${id}address`;
    const hintId = `${id}hint`;
    const disabled = useBusy() || !lan.status;

    const explain = (rejection: unknown) => ({
        text: readErrorMessage(rejection, 'Не удалось включить обмен. Проверьте адрес и подключение к локальной сети.'),
        field: addressId,
    });

    return (
        <ExchangePanel
            exchange={lan}
            hint={
                'Откройте один и тот же файл состава на обоих компьютерах в одной сети. ' +
                'Назначьте один компьютер ведущим и введите его IPv4-адрес на втором. ' +
                (kind === 'jumping'
                    ? 'После восстановления связи протоколы догрузятся автоматически.'
                    : 'После восстановления связи оценки догрузятся автоматически.')
            }
            partner={
                <>
                    <p>
                        {lan.status?.mode === 'host' ? 'Ведущий компьютер' : 'Подключение к ведущему'} —{' '}
                        <code>{lan.status?.address}</code>
                    </p>
                    {lan.status?.mode === 'peer' && lan.status.state === 'unavailable' && (
                        <p className="muted">
                            Если у ведущего сменился адрес, остановите обмен и подключитесь по адресу, который он
                            показывает.
                        </p>
                    )}
                </>
            }
            timezone={timezone}
            stop={{
                label: 'Остановить локальный обмен',
                failure: 'Не удалось остановить обмен.',
                step: lan.stop,
            }}
        >
            {(action, start) => (
                <form
                    className="draw-controls"
                    noValidate
                    onChange={() => action.setProblem(null)}
                    onSubmit={(event) => {
                        event.preventDefault();
                        start(explain, () => lan.start({ mode, address: address.trim() }));
                    }}
                >
                    <fieldset className="score-lan-modes" disabled={disabled}>
                        <legend>Роль компьютера</legend>
                        {Object.entries(modes).map(([choice, label]) => (
                            <label key={choice} className="draw-confirmation">
                                <input
                                    type="radio"
                                    name={`${id}mode`}
                                    checked={mode === choice}
                                    onChange={() => setMode(choice as typeof mode)}
                                />
                                {label}
                            </label>
                        ))}
                    </fieldset>
                    <label>
                        {mode === 'host' ? 'IPv4-адрес этого компьютера' : 'IPv4-адрес ведущего компьютера'}
                        <AddressInput
                            {...action.field(addressId, mode === 'host' ? hintId : undefined)}
                            className="score-lan-address"
                            placeholder="192.168.1.20"
                            required
                            disabled={disabled}
                            value={address}
                            onChange={(event) => setAddress(event.target.value)}
                        />
                    </label>
                    {mode === 'host' && (
                        <p className="muted" id={hintId}>
                            IPv4-адрес указан в свойствах подключения.
                        </p>
                    )}
                    <button disabled={disabled || address.trim() === ''}>
                        {mode === 'host' ? 'Включить локальный обмен' : 'Подключиться'}
                    </button>
                </form>
            )}
        </ExchangePanel>
    );
}
