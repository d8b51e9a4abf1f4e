import { useId, useState } from 'react';
import { useBusy } from '../client/busy';
import type { DrawLanChanges, RosterProgram } from '../client/records';
import { CoordinatorInputs, isComplete, trimCoordinator } from '../coordination/CoordinatorInputs';
import { useOffice } from '../coordination/Office';
import { describeChanges, describeStakes, takesJournal } from '../coordination/orderState';
import type { SharedOrder } from '../coordination/useSharedOrder';
import { FileStep } from './FileStep';
import { RearmSection } from './RearmSection';
import { ReturnSection } from './ReturnSection';
import { SavedCopy } from './SavedCopy';
import { StepForm } from './StepForm';
import { mayRelay, type StepProps } from './useReserve';

interface Props extends StepProps {
    shared: SharedOrder;
    programs: RosterProgram[];
}

// What helps a main computer whose reserve doesn't answer, while the coordinator runs there,
const helpWhileRunning = {
    title: 'Нет связи с резервом. Что поможет:',
    whenOff:
        'Он без сети — верните его в сеть. Если он был выключен или приём на нём остановлен, запустите на нём приём, затем остановите координатор здесь и запустите его с новым кодом резерва.',
    whenPromoted: 'Он уже стал координатором — остановите координатор здесь и подключитесь к нему.',
    whenBroken: 'Он сломан — остановите координатор здесь и восстановите копию его журнала.',
    whenOnlyOthersCanRestore:
        'Он сломан — остановите координатор здесь и восстановите копию его журнала на другом компьютере.',
};
// and while it doesn't.
const helpWhenStopped: typeof helpWhileRunning = {
    title: 'Если резерв не отвечает:',
    whenOff:
        'Он без сети — верните его в сеть. Если он был выключен или приём на нём остановлен, запустите на нём приём, затем запустите координатор с новым кодом резерва.',
    whenPromoted: 'Он уже стал координатором — подключитесь к нему.',
    whenBroken: 'Он сломан — восстановите копию его журнала.',
    whenOnlyOthersCanRestore: 'Он сломан — восстановите копию его журнала на другом компьютере.',
};

// A second computer that takes over when the coordinator's fails. Only the steps are shown that are possible now.
export function ReservePanel({ shared, programs, ...props }: Props) {
    const { roles, reserve } = props;
    const busy = useBusy();
    const { coordinator, failover } = roles;
    const { protectedPrimary, awaitingReturn, retired, returned, rearming } = failover;
    const role = failover.reserve;
    const { reserveOpen, setReserveOpen, reserveStartId } = shared;
    const involved = role !== 'none' || awaitingReturn || rearming;
    const mayTakeOver = role === 'paired' || role === 'promoted';
    const { stopped, connection, confirmed } = useOffice();
    const help = coordinator ? helpWhileRunning : helpWhenStopped;
    const stakes = describeStakes(roles, programs);
    // Without a role, nobody knows which coordinator has confirmed the journal.
    const mayReplaceOthers = protectedPrimary ? stakes !== undefined : confirmed.size > 0;

    return (
        <details open={involved || reserveOpen} onToggle={(event) => setReserveOpen(event.currentTarget.open)}>
            <summary>Резервный компьютер</summary>
            <div className="draw-controls">
                {stakes && (
                    <p id={shared.stakesId} tabIndex={-1}>
                        {stakes}
                    </p>
                )}
                {(shared.state.situation === 'lacksReserve' || stopped === 'main') && (
                    <div id={shared.reserveHelpId} tabIndex={-1}>
                        <p>{help.title}</p>
                        <ul>
                            <li>{help.whenOff}</li>
                            <li>{help.whenPromoted}</li>
                            <li>
                                {takesJournal(roles) ? help.whenBroken : help.whenOnlyOthersCanRestore} Если её нет,
                                сделайте координатором компьютер, который получал старты. Если нет и такого, подойдёт
                                любой третий с этим составом, но порядки на нём придётся составить заново: сначала
                                выгрузите листы здесь.
                            </li>
                        </ul>
                    </div>
                )}
                {role === 'none' && !protectedPrimary && (
                    <p className="muted">
                        Запустите координатор на основном компьютере и создайте свежую копию в разделе «Резервные
                        копии». На резервном откройте тот же состав и загрузите эту копию.
                    </p>
                )}
                {protectedPrimary && !returned && !rearming && (
                    <p role="status">Для этого компьютера настроена работа с резервом.</p>
                )}
                {coordinator?.mode === 'protected' && (
                    <p className="muted">
                        Подтверждённые старты хранит резерв. После каждого изменения создавайте на нём копию журнала и
                        уносите её на другой компьютер.
                    </p>
                )}
                {role === 'prepared' && (
                    <>
                        <p role="status">Копия готова. Подключите основной компьютер к резерву.</p>
                        {!stakes && (
                            <p className="muted">
                                Если после этой копии на основном компьютере появились новые старты, создайте там
                                свежую. Здесь создайте резервную копию, восстановите её как новое соревнование и
                                подготовьте резерв в нём из свежей копии основного компьютера.
                            </p>
                        )}
                    </>
                )}
                {role === 'paired' && (
                    <p role="status">Резерв привязан к основному компьютеру и готов к переключению.</p>
                )}
                {role === 'paired' && !coordinator && !connection && !stakes && (
                    <p>
                        Приём на этом компьютере остановлен. Если основной компьютер работает, запустите здесь приём, а
                        на основном введите новый код резерва.
                    </p>
                )}
                {role === 'promoted' && !retired && !protectedPrimary && (
                    <p role="status">Этот компьютер назначен резервным координатором.</p>
                )}
                {retired && <p role="status">Резерв завершил работу координатора.</p>}
                {returned && <p role="status">Журнал принят на основном компьютере.</p>}
                {role !== 'none' && (
                    <p className="muted">
                        «Резервные копии» сохраняет локальный состав и полученные листы. Журнал резерва хранится
                        отдельно.
                    </p>
                )}
                {coordinator?.mode === 'normal' && (
                    <p className="muted">
                        Перед подключением резерва остановите обычный координатор, чтобы его стартовые редакции
                        совпадали с копией.
                    </p>
                )}
                {!coordinator && <RearmSection {...props} />}
                {!coordinator && role === 'none' && !protectedPrimary && (
                    <fieldset className="draw-controls" disabled={busy}>
                        <legend>На резервном компьютере</legend>
                        {mayReplaceOthers && (
                            <p className="muted">
                                Если на этом компьютере действуют листы другого координатора, копия их сменит.
                            </p>
                        )}
                        <FileStep
                            label="Файл копии координатора"
                            extension=".trevalon-backup"
                            button="Подготовить резерв из копии"
                            onSubmit={reserve.prepare}
                        />
                    </fieldset>
                )}
                {mayTakeOver && !retired && (
                    <fieldset className="draw-controls" disabled={busy}>
                        <legend>Копия подтверждённых стартов</legend>
                        <p className="muted">Зашифрованная копия содержит журнал на момент сохранения.</p>
                        <p className="muted">
                            Создавайте её после каждого изменения стартов и уносите на другой компьютер: если этот
                            сломается, старты восстановят по ней.
                        </p>
                        <button type="button" className="button-secondary" onClick={reserve.saveJournal}>
                            Создать копию журнала резерва
                        </button>
                        {reserve.brought.journal && (
                            <SavedCopy
                                notice={`Копия журнала сохранена. Файл ${reserve.brought.journal.filename}`}
                                file={reserve.brought.journal}
                                onOpenFolder={reserve.openFolder}
                            />
                        )}
                    </fieldset>
                )}
                {!coordinator && role === 'none' && !awaitingReturn && !rearming && (
                    <fieldset className="draw-controls" disabled={busy}>
                        <legend>Восстановление подтверждённых стартов</legend>
                        <p className="muted">
                            Журнал восстанавливается на момент создания копии. Если на этом компьютере уже есть более
                            свежий подтверждённый лист, восстановление будет отклонено.
                            {mayReplaceOthers && ' Листы другого координатора оно сменит.'}
                        </p>
                        <FileStep
                            label="Файл копии журнала резерва"
                            extension=".trevalon-lan-backup"
                            confirmation="Прежний координатор и прежний резерв выключены или отключены от сети"
                            button="Восстановить журнал резерва"
                            onSubmit={reserve.restoreJournal}
                        />
                    </fieldset>
                )}
                {!coordinator && !retired && reserve.address === '' && (
                    <p className="muted">Для следующего шага укажите выше IPv4-адрес этого компьютера.</p>
                )}
                {!coordinator && role === 'none' && (
                    <ProtectedStart id={reserveStartId} programs={programs} {...props} />
                )}
                {mayRelay(roles) && (
                    <button type="button" disabled={busy || reserve.address === ''} onClick={reserve.startRelay}>
                        Запустить приём на резерве
                    </button>
                )}
                {role === 'prepared' && (
                    <button type="button" className="button-secondary" disabled={busy} onClick={reserve.check}>
                        Обновить состояние резерва
                    </button>
                )}
                {mayTakeOver && !retired && (!coordinator || coordinator.mode === 'relay') && (
                    <Switch id={reserveStartId} {...props} />
                )}
                <ReturnSection key={role} {...props} />
            </div>
        </details>
    );
}

// The coordinator with a reserve that is already there and waits for it.
function ProtectedStart({ id, programs, reserve }: StepProps & { id: string; programs: RosterProgram[] }) {
    const [typed, setTyped] = useState({ address: '', code: '' });
    const [changes, setChanges] = useState<DrawLanChanges>(); // by the orders of this reserve
    const changesId = useId();
    const partner = trimCoordinator(typed);
    const type = (next: typeof typed) => {
        setTyped(next);
        setChanges(undefined);
    };
    const start = async (replaceOrders: boolean) => {
        type({ ...typed, code: '' });
        if (!(await reserve.startProtected(partner, replaceOrders, setChanges))) setTyped(typed); // one letter of the address may be wrong
    };
    return (
        <StepForm id={id} legend="На основном компьютере" onSubmit={() => start(false)}>
            <CoordinatorInputs
                labels={{ address: 'IPv4-адрес резерва', code: 'Код резерва' }}
                typed={typed}
                onType={type}
            />
            <button disabled={reserve.address === '' || !isComplete(partner)}>Запустить координатор с резервом</button>
            {changes && (
                <div>
                    <button
                        type="button"
                        className="button-secondary"
                        aria-describedby={changesId}
                        onClick={() => start(true)}
                    >
                        Запустить с порядками резерва
                    </button>
                    <p className="muted" id={changesId}>
                        {describeChanges(programs, changes.replacing, changes.vanishing)}
                    </p>
                </div>
            )}
        </StepForm>
    );
}

// Makes this computer the coordinator, once nobody else can be it.
function Switch({ id, roles: { failover }, reserve }: StepProps & { id: string }) {
    const [confirmed, setConfirmed] = useState(false);
    const isMain = failover.protectedPrimary; // which has the role again
    return (
        <StepForm
            id={id}
            legend={isMain ? 'Возврат роли основному компьютеру' : 'Переключение на резерв'}
            onSubmit={() => {
                setConfirmed(false);
                return reserve.promote(isMain);
            }}
        >
            <label className="draw-confirmation">
                <input type="checkbox" checked={confirmed} onChange={(event) => setConfirmed(event.target.checked)} />
                {isMain
                    ? 'Резерв завершил работу в роли координатора'
                    : 'Основной компьютер выключен или отключён от сети'}
            </label>
            <button disabled={!confirmed || reserve.address === ''}>
                {isMain
                    ? 'Запустить основной координатор'
                    : failover.reserve === 'promoted'
                      ? 'Запустить резервный координатор'
                      : 'Активировать резервный координатор'}
            </button>
        </StepForm>
    );
}
