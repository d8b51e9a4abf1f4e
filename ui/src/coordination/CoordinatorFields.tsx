import { useId, useState, type ComponentProps, type ReactNode } from 'react';
import { useBusy } from '../client/busy';
import { asksToReplaceOrders, readErrorMessage } from '../client/errors';
import type { DrawLanChanges, RosterProgram } from '../client/records';
import { useWorkspaceInvoker } from '../client/workspace';
import { AddressInput } from '../controls/AddressInput';
import { useOffice } from './Office';
import { describeChanges } from './orderState';
import type { Coordination } from './useCoordination';
import './coordination.css';

interface Props {
    id: string;
    programs: RosterProgram[];
    hasCoordinated: boolean; // without a reserve, and would again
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
    const { id, programs, hasCoordinated, coordination, startDisabled } = props;
    const { onRefresh, leadToCoordinator, onContinue } = props;
    const { run, change } = coordination;
    const { role, roles, ownAddress, setOwnAddress } = useOffice();
    const [changes, setChanges] = useState<DrawLanChanges | null>(null); // by a start in the place of another coordinator
    const busy = useBusy();
    const invoke = useWorkspaceInvoker();
    const hintId = `${id}hint`;
    const agreementId = `${id}agreement`;
    const address = ownAddress.trim();
    const commands = role?.commands ?? 'desktop';
    const coordinator = roles?.coordinator;
    const isReserve = coordinator?.mode === 'relay';
    const failover = roles?.failover;
    const mayStart = failover?.reserve === 'none' && !failover.protectedPrimary;

    async function start(decision: { adoptOrders?: true; replaceOrders?: true } = {}) {
        const explain = (rejection: unknown) => {
            const isOpposed = asksToReplaceOrders(rejection);
            setChanges(isOpposed ? (rejection.changes ?? { adopting: [], replacing: [] }) : null);
            const text = readErrorMessage(rejection, 'Не удалось запустить координатор.');
            return isOpposed ? { text, field: agreementId } : text;
        };
        const started = await change(['Запускаем координатор…', explain], async () => {
            await invoke(`start_${commands}_draw_lan`, { address, ...decision });
            setChanges(null);
        });
        if (started) leadToCoordinator();
    }

    async function stop() {
        // A reserve only listens to the coordinator, which goes on.
        const [status, failure, notice] = isReserve
            ? ['Останавливаем приём…', 'Не удалось остановить приём.', 'Приём остановлен.']
            : ['Останавливаем координатор…', 'Не удалось остановить координатор.', 'Координатор остановлен.'];
        const stopped = await change([status, failure], async () => {
            await invoke(`stop_${commands}_draw_lan`);
            return notice;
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

    return (
        <fieldset id={id} disabled={busy}>
            <legend>Координатор стартов на этом компьютере</legend>
            {coordinator ? (
                <div className="draw-controls">
                    {/* Where nothing harmless can be pressed, the focus comes here. */}
                    <p role="status" tabIndex={coordinator.mode === 'normal' ? undefined : -1}>
                        {coordinator.mode === 'promoted' && failover?.protectedPrimary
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
                            {role?.commands === 'managed'
                                ? 'Подтверждённый порядок показывается в начале этого раздела.'
                                : 'Подтверждённый порядок загружается через «Получение подтверждённых стартов».'}{' '}
                            Сохранённые на этом компьютере редакции можно предложить координатору.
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
                <Folded mayFold={role?.mayFollow === true && mayStart} isOpen={hasCoordinated}>
                    <form
                        className="draw-controls"
                        onSubmit={(event) => {
                            event.preventDefault();
                            if (!mayStart) onContinue();
                            else if (!changes) void start();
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
                            IPv4-адрес указан в свойствах подключения.
                        </p>
                        {mayStart && !changes && (
                            <button disabled={address === '' || startDisabled}>Запустить координатор</button>
                        )}
                        {mayStart && changes && (
                            <Succession
                                agreement={coordination.action.field(agreementId)}
                                programs={programs}
                                changes={changes}
                                disabled={address === '' || startDisabled}
                                onStart={start}
                            />
                        )}
                    </form>
                </Folded>
            )}
        </fieldset>
    );
}

// Two coordinators would confirm two orders. So nobody finds the way to start one before the way to the one that there is, unless it
// was this computer.
function Folded({ mayFold, isOpen, children }: { mayFold: boolean; isOpen: boolean; children: ReactNode }) {
    const { ownAddress } = useOffice();
    const [openAtFirst] = useState(ownAddress !== ''); // it has just been stopped here
    if (!mayFold) return children;
    return (
        <details open={openAtFirst || isOpen}>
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

interface SuccessionProps {
    agreement: ComponentProps<'input'>;
    programs: RosterProgram[];
    changes: DrawLanChanges;
    disabled: boolean;
    onStart: (decision: { adoptOrders?: true; replaceOrders?: true }) => void;
}

// Whoever takes the place of another coordinator says that it rests, and what becomes of the orders that it has confirmed.
function Succession({ agreement, programs, changes, disabled, onStart }: SuccessionProps) {
    const [isAlone, setAlone] = useState(false);
    const adoptId = useId();
    const replaceId = useId();
    return (
        <>
            <label className="draw-confirmation">
                <input
                    {...agreement}
                    type="checkbox"
                    checked={isAlone}
                    onChange={(event) => setAlone(event.target.checked)}
                />
                Другой координатор остановлен и больше не нужен
            </label>
            <div>
                <button
                    type="button"
                    aria-describedby={adoptId}
                    disabled={disabled || !isAlone}
                    onClick={() => onStart({ adoptOrders: true })}
                >
                    Продолжить с подтверждёнными порядками
                </button>
                <p className="muted" id={adoptId}>
                    {describeChanges(programs, changes.adopting)}
                </p>
            </div>
            {changes.replacing.length > 0 && (
                <div>
                    <button
                        type="button"
                        className="button-secondary"
                        aria-describedby={replaceId}
                        disabled={disabled || !isAlone}
                        onClick={() => onStart({ replaceOrders: true })}
                    >
                        Вернуть порядки этого компьютера
                    </button>
                    <p className="muted" id={replaceId}>
                        {describeChanges(programs, changes.replacing, changes.vanishing)}
                    </p>
                </div>
            )}
        </>
    );
}
