import { useState, type ReactNode } from 'react';
import { useBusy } from '../client/busy';
import { asksToReplaceOrders, readErrorMessage } from '../client/errors';
import { useWorkspaceInvoker } from '../client/workspace';
import { AddressInput } from '../controls/AddressInput';
import { useOffice } from './Office';
import type { Coordination } from './useCoordination';

interface Props {
    id: string;
    coordination: Coordination;
    startDisabled: boolean;
    onRefresh: () => Promise<number>;
    leadToCoordinator: () => void;
    onContinue: () => void; // with the address, when the coordinator is not started here but by a step of the reserve
}

const states = {
    normal: 'Координатор стартов работает.',
    protected: 'Координатор стартов работает с резервом.',
    relay: 'Приём от основного компьютера включён.',
    promoted: 'Резервный координатор стартов работает.',
};

// The coordinator on this computer: running, or what it takes to start it.
export function CoordinatorFields(props: Props) {
    const { id, coordination, startDisabled, onRefresh, leadToCoordinator, onContinue } = props;
    const { run, change } = coordination;
    const { role, roles, ownAddress, setOwnAddress } = useOffice();
    const [opposed, setOpposed] = useState(false); // another coordinator has confirmed orders that are here
    const [alone, setAlone] = useState(false); // it is none any more
    const busy = useBusy();
    const invoke = useWorkspaceInvoker();
    const hintId = `${id}hint`;
    const address = ownAddress.trim();
    const commands = role?.commands ?? 'desktop';
    const coordinator = roles?.coordinator;
    const failover = roles?.failover;
    const mayStart = failover?.reserve === 'none' && !failover.protectedPrimary;

    async function start() {
        const explain = (rejection: unknown) => {
            setOpposed(asksToReplaceOrders(rejection));
            return readErrorMessage(rejection, 'Не удалось запустить координатор.');
        };
        const started = await change(['Запускаем координатор…', explain], async () => {
            await invoke(`start_${commands}_draw_lan`, { address, ...(alone && { replaceOrders: true }) });
            setOpposed(false);
        });
        setAlone(false);
        if (started) leadToCoordinator();
    }

    async function stop() {
        const stopped = await change(['Останавливаем координатор…', 'Не удалось остановить координатор.'], async () => {
            await invoke(`stop_${commands}_draw_lan`);
            return 'Координатор остановлен.';
        });
        if (stopped) leadToCoordinator();
    }

    const refresh = () =>
        run(['Читаем действующий стартовый лист…', 'Не удалось обновить стартовый лист.'], async () => {
            const revision = await onRefresh();
            if (revision === 0) return 'Сохранённой локальной редакции пока нет.';
            return `Показана редакция ${revision}. Параметры черновика сохранены.`;
        });

    if (!coordinator && failover?.retired) return null;

    const isReserve = coordinator?.mode === 'relay';
    return (
        <fieldset id={id} disabled={busy}>
            <legend>Координатор стартов на этом компьютере</legend>
            {coordinator ? (
                <div className="draw-controls">
                    <p role="status">
                        {coordinator.mode === 'promoted' && failover?.returned
                            ? 'Основной координатор стартов работает.'
                            : states[coordinator.mode]}
                    </p>
                    <dl className="lan-access">
                        <dt>{isReserve ? 'Адрес резерва' : 'Адрес координатора'}</dt>
                        <dd>
                            <code>{coordinator.address}</code>
                        </dd>
                        <dt>{isReserve ? 'Код резерва — только для основного компьютера' : 'Код допуска'}</dt>
                        <dd>
                            <code>{coordinator.code}</code>
                        </dd>
                    </dl>
                    {!isReserve && (
                        <p className="muted">
                            Подтверждённый порядок загружается через «Получение подтверждённых стартов». Сохранённые на
                            этом компьютере редакции можно предложить координатору.
                        </p>
                    )}
                    <div className="draw-actions">
                        {coordinator.mode === 'normal' && (
                            <button type="button" className="button-secondary" onClick={refresh}>
                                Обновить стартовый лист
                            </button>
                        )}
                        <button type="button" className="button-secondary" onClick={stop}>
                            {isReserve ? 'Остановить приём на резерве' : 'Остановить координатор'}
                        </button>
                    </div>
                </div>
            ) : (
                <Folded folds={role?.mayFollow === true && mayStart}>
                    <form
                        className="draw-controls"
                        onSubmit={(event) => {
                            event.preventDefault();
                            if (mayStart) void start();
                            else onContinue();
                        }}
                    >
                        <label>
                            IPv4-адрес этого компьютера
                            <AddressInput
                                placeholder="192.168.1.20"
                                aria-describedby={hintId}
                                value={ownAddress}
                                onChange={(event) => setOwnAddress(event.target.value)}
                            />
                        </label>
                        <p className="muted" id={hintId}>
                            IPv4-адрес указан в свойствах подключения Windows.
                        </p>
                        {mayStart && opposed && (
                            <label className="draw-confirmation">
                                <input
                                    type="checkbox"
                                    checked={alone}
                                    onChange={(event) => setAlone(event.target.checked)}
                                />
                                Другой координатор остановлен, полученные от него листы можно убрать
                            </label>
                        )}
                        {mayStart && (
                            <button disabled={address === '' || startDisabled || (opposed && !alone)}>
                                Запустить координатор
                            </button>
                        )}
                    </form>
                </Folded>
            )}
        </fieldset>
    );
}

// Two coordinators would confirm two orders. So nobody finds the way to start one before the way to the one that there is.
function Folded({ folds, children }: { folds: boolean; children: ReactNode }) {
    const { ownAddress } = useOffice();
    const [openAtFirst] = useState(ownAddress !== ''); // it has just been stopped here
    if (!folds) return children;
    return (
        <details open={openAtFirst}>
            <summary>Сделать этот компьютер координатором</summary>
            <div className="draw-controls">
                <p>
                    Координатор нужен один на все компьютеры соревнования. Если он уже работает на другом компьютере,
                    подключитесь к нему.
                </p>
                {children}
            </div>
        </details>
    );
}
