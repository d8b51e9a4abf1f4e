import { useCallback } from 'react';
import { Alert } from '../base/Alert';
import { leadTo } from '../base/focus';
import { useBusy } from '../client/busy';
import { withWorkspaceEpoch } from '../client/invoke';
import type { ManagedAccessStatus, ManagedOperatorCodeStatus } from '../client/records';
import { useLoad } from '../client/useLoad';
import './managed.css';

const format = new Intl.DateTimeFormat('ru-RU', {
    day: '2-digit',
    month: '2-digit',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
    hourCycle: 'h23',
    timeZoneName: 'short',
});

// In the time zone of this computer: the access ends here, wherever the competition is.
export function Moment({ seconds }: { seconds: number }) {
    const moment = new Date(seconds * 1000);
    return <time dateTime={moment.toISOString()}>{format.format(moment)}</time>;
}

interface Props {
    access: ManagedAccessStatus;
    unverified: boolean;
    onLogin?: () => void; // when nobody is signed in any more
}

// What a copy prepared by the account allows, at the top of its competition.
export function ManagedAccessNotice({ access, unverified, onLogin }: Props) {
    const busy = useBusy();
    return (
        <section
            className="card managed-access managed-workspace-status"
            aria-label="Автономный доступ оператора"
            data-mode={access.mode}
        >
            {access.mode === 'handoff' ? (
                <>
                    <strong>Только просмотр и резервная копия</strong>
                    <p>Права отозваны. Сохранённые старты и оценки входят в защищённую копию для передачи.</p>
                </>
            ) : (
                <>
                    <strong>
                        Доступно без интернета до <Moment seconds={access.expiresAt} />
                    </strong>
                    <p>
                        Права проверены <Moment seconds={access.checkedAt} />.
                    </p>
                    {unverified && <p role="status">Проверка прав на сайте пока недоступна.</p>}
                    {onLogin && (
                        <div className="draw-actions">
                            <Alert>
                                Сеанс в кабинете завершён. Для обмена с сайтом войдите снова, остальное работает.
                            </Alert>
                            <button type="button" className="button-secondary" disabled={busy} onClick={onLogin}>
                                Открыть кабинет
                            </button>
                        </div>
                    )}
                </>
            )}
        </section>
    );
}

// Stands where the user is changed. That closes an open copy, and ends what it does for the other computers.
export function UserChangeNotice({ epoch }: { epoch: string }) {
    const read = useCallback(() => withWorkspaceEpoch(epoch)('get_managed_draw_lan_status'), [epoch]);
    const { value: coordinator } = useLoad(read, '');
    return (
        <p>
            При входе и выходе открытое соревнование закроется.
            {coordinator &&
                ' Координатор стартов на этом компьютере остановится, и другим компьютерам понадобится его новый код.'}
        </p>
    );
}

// Stands alone until the operator has read it, and then leads to the copy.
export const ManagedReceipt = ({ receipt, onFinish }: { receipt: ManagedOperatorCodeStatus; onFinish: () => void }) => (
    <section className="card managed-receipt" aria-labelledby="managed-receipt-title">
        <h1 id="managed-receipt-title" tabIndex={-1} ref={leadTo}>
            Автономный доступ подготовлен
        </h1>
        <p>
            Доступно без интернета до <Moment seconds={receipt.expiresAt} />.
        </p>
        <button type="button" onClick={onFinish}>
            Готово
        </button>
    </section>
);
