// Which of the start orders on this computer is in force in an office that shares them.

import { useBusy } from '../client/busy';
import type { DrawLanConfirmed, DrawList } from '../client/records';
import { Alert } from '../controls/Alert';
import { useOffice } from './Office';

const troubles = {
    off: 'Получение с координатора выключено.',
    waiting: 'Нет связи с координатором.',
    refused: 'Координатор не принял подключение.',
    conflict: 'Координатор прислал порядок с другой историей.',
    denied: 'Нет доступа к координатору.',
};

const stops = {
    main: 'Этот компьютер координировал старты вместе с резервом. Сейчас координатор на нём не запущен.',
    reserve: 'Этот компьютер назначен резервным координатором. Сейчас координатор на нём не запущен.',
};

interface ConfirmedProps {
    id: string;
    confirmed?: DrawLanConfirmed; // by the coordinator
    onConnect: () => void; // leads to the connection with it, or to its start on this computer
}

// Whether the order that the coordinator has confirmed still arrives here.
export function ConfirmedOrderState({ id, confirmed, onConnect }: ConfirmedProps) {
    const busy = useBusy();
    const { role, roles, failed, own, stopped, status, refusal, replaceOrders } = useOffice();
    const isUnknown = role?.mayCoordinate === true && !roles && !failed;
    if (own || (status === 'off' && (isUnknown || (!confirmed && !stopped)))) return null;
    const isCurrent = status === 'online' || status === 'connecting';
    return (
        <div className="draw-controls" id={id} tabIndex={-1}>
            {isCurrent ? (
                <p role="status">{describeCurrent(status, confirmed !== undefined)}</p>
            ) : (
                <>
                    <Alert>
                        {confirmed && 'Порядок ниже больше не обновляется. '}
                        {replaceOrders
                            ? 'На этом компьютере остались порядки другого координатора.'
                            : (refusal ?? (stopped ? stops[stopped] : troubles[status]))}
                    </Alert>
                    <div className="draw-actions">
                        <button type="button" className="button-secondary" disabled={busy} onClick={onConnect}>
                            {stopped ? 'Перейти к запуску координатора' : 'Проверить подключение'}
                        </button>
                    </div>
                </>
            )}
        </div>
    );
}

function describeCurrent(status: 'online' | 'connecting', hasOrder: boolean) {
    if (status === 'connecting') return 'Подключаемся к координатору…';
    return hasOrder
        ? 'Порядок ниже подтверждён координатором и обновляется сам.'
        : 'Координатор ещё не подтвердил порядок этой программы. Он появится здесь сам.';
}

interface SavedProps {
    saved: DrawList; // on this computer
    confirmed?: DrawLanConfirmed;
    onSend: () => void;
}

// Whether the others have the order that is saved here.
export function SavedOrderState({ saved, confirmed, onSend }: SavedProps) {
    const busy = useBusy();
    const { own, connection } = useOffice();
    const isConfirmed = confirmed !== undefined && isSameOrder(saved, confirmed.list);
    if (own && isConfirmed) return <p role="status">Этот порядок получают подключённые компьютеры.</p>;
    if (isConfirmed || (!own && !confirmed)) return null;
    // Only a coordinator without a reserve counts what is saved and what is confirmed together. Elsewhere the order that is saved
    // may be an old one.
    const isNewer = own !== null && (own.mode === 'normal' || !confirmed);
    return (
        <div className="draw-controls">
            {isNewer ? (
                <Alert>
                    {confirmed
                        ? `Остальные компьютеры видят прежний порядок, редакцию ${confirmed.revision}.`
                        : 'Остальные компьютеры этот порядок ещё не получили.'}
                </Alert>
            ) : (
                <p role="status">Порядок ниже сохранён только на этом компьютере. Действует подтверждённый.</p>
            )}
            {(own || connection) && (
                <div className="draw-actions">
                    <button
                        type="button"
                        className={isNewer ? undefined : 'button-secondary'}
                        disabled={busy}
                        onClick={onSend}
                    >
                        {isNewer ? 'Отправить остальным' : 'Предложить координатору'}
                    </button>
                </div>
            )}
        </div>
    );
}

export function isSameOrder(one: DrawList | null, other: DrawList | null): boolean {
    const starts = (list: DrawList | null) =>
        list?.items
            .map(({ position, performanceId, startsAt }) => [position, performanceId, startsAt] as const)
            .sort(([a], [b]) => a - b);
    return JSON.stringify(starts(one)) === JSON.stringify(starts(other));
}
