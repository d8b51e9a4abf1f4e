import { useEffect, useState } from 'react';
import { leadTo, once } from '../base/focus';
import { useBusy } from '../client/busy';
import type { DrawRow, Roster, RosterProgram } from '../client/records';
import { AddressInput } from '../controls/AddressInput';
import { CodeInput } from '../controls/CodeInput';
import { ReasonFields } from '../controls/ReasonFields';
import { StartListDocument } from '../lists/StartListDocument';
import { isComplete } from './CoordinatorInputs';
import type { Coordination } from './useCoordination';
import type { Proposal, Review } from './useProposal';

interface Props {
    id: string;
    roster: Roster;
    program: RosterProgram;
    rows: DrawRow[];
    proposal: Proposal;
    review: Review;
    coordination: Coordination;
    visible: boolean;
}

// Both orders side by side: the coordinator's own, and the one that would take its place.
export function ReviewForm({ id, roster, program, rows, proposal, review, coordination, visible }: Props) {
    const busy = useBusy();
    const { sentReason, reason, setReason, agreed, setAgreed, recipient, compare, confirm, release, giveUp } = proposal;
    const { action } = coordination;
    const secondsLeft = useSecondsLeft(review.deadline, visible);
    const { current, proposed } = review.lists;
    const isSame = JSON.stringify(current?.items) === JSON.stringify(proposed.items); // and needs to be shown only once
    const reachable = isComplete(recipient);
    const mayGiveUp = action.problem !== null || secondsLeft === 0 || !reachable;
    const list = { roster, program, rows, revision: review.revision, mode: 'preview' } as const;

    function goBack() {
        giveUp();
        action.setProblem(null);
        action.setNotice('Локальная редакция доступна. Сверка на координаторе истечёт в назначенный срок.');
    }

    return (
        <div
            id={id}
            className="draw-controls"
            role="group"
            aria-label="Сверка стартовых листов"
            key={review.lists.leaseId}
            ref={once(review.lists, leadTo)}
            tabIndex={-1}
        >
            <section className="draw-controls" aria-label="Стартовый лист координатора">
                <h4>Текущий порядок на координаторе</h4>
                {!current && <p>У координатора пока нет стартового листа.</p>}
                {current && !isSame && <StartListDocument {...list} list={current} />}
                {isSame && <p>Такой же, как предлагаемый. Остальные компьютеры получат его после подтверждения.</p>}
            </section>
            <section className="draw-controls" aria-label="Предложенный локальный стартовый лист">
                <h4>Предлагаемый порядок · локальная редакция {review.revision}</h4>
                <StartListDocument {...list} list={proposed} />
            </section>
            <form
                className="draw-controls"
                onSubmit={(event) => {
                    event.preventDefault();
                    void confirm();
                }}
            >
                {sentReason === null ? (
                    <>
                        <p>{secondsLeft > 0 ? `До окончания сверки — ${secondsLeft} с.` : 'Срок сверки истёк.'}</p>
                        <ReasonFields
                            legend="Подтверждение передачи"
                            disabled={secondsLeft === 0}
                            reasonLabel="Причина изменения порядка на координаторе"
                            reason={reason}
                            onReasonChange={setReason}
                            agreement="Подтверждаю перенос предложенного порядка на координатор"
                            agreed={agreed}
                            onAgreedChange={setAgreed}
                        >
                            <button disabled={!reachable || !agreed || reason.trim() === ''}>
                                Подтвердить передачу
                            </button>
                        </ReasonFields>
                        <div className="draw-actions">
                            {mayGiveUp && (
                                <button
                                    type="button"
                                    className="button-secondary"
                                    disabled={busy || !reachable}
                                    onClick={() => compare(review.revision)}
                                >
                                    Запросить новую сверку
                                </button>
                            )}
                            <button
                                type="button"
                                className="button-secondary"
                                disabled={busy || !reachable}
                                onClick={() => release(review)}
                            >
                                Освободить сверку
                            </button>
                            {mayGiveUp && (
                                <button type="button" className="button-secondary" disabled={busy} onClick={goBack}>
                                    Вернуться к выбору редакции
                                </button>
                            )}
                        </div>
                    </>
                ) : (
                    <AwaitedAnswer proposal={proposal} coordination={coordination} reachable={reachable} />
                )}
            </form>
        </div>
    );
}

interface AwaitedAnswerProps extends Pick<Props, 'proposal' | 'coordination'> {
    reachable: boolean;
}

// The coordinator may have saved the order or not. Only it can tell, and it may be on another computer by now.
function AwaitedAnswer({ proposal, coordination: { action }, reachable }: AwaitedAnswerProps) {
    const busy = useBusy();
    const { coordinator, sentReason, renewed, setRenewed, newAddressId } = proposal;
    return (
        <>
            {!action.busy && (
                <p role="status">
                    Координатор мог сохранить эту редакцию. Повторите подтверждение, чтобы узнать результат.
                </p>
            )}
            <p>Причина подтверждения · {sentReason}</p>
            <fieldset className="draw-controls" disabled={busy}>
                <legend>Подключение к координатору</legend>
                <label>
                    Новый IPv4-адрес при смене координатора
                    <AddressInput
                        {...action.field(newAddressId)}
                        value={renewed.address}
                        onChange={(event) => setRenewed({ ...renewed, address: event.target.value })}
                    />
                </label>
                <label>
                    Новый код допуска, если координатор перезапущен
                    <CodeInput
                        required={false}
                        maxLength={22}
                        value={renewed.code}
                        onChange={(event) => setRenewed({ ...renewed, code: event.target.value })}
                    />
                </label>
                <p className="muted">
                    {coordinator
                        ? 'Если координатор сменился, укажите новый адрес и код. Пустые поля сохраняют прежнее подключение.'
                        : 'Введите адрес и код нового координатора, чтобы повторить подтверждение.'}
                </p>
                <button disabled={!reachable}>Повторить подтверждение</button>
            </fieldset>
        </>
    );
}

// Counts down while it is looked at.
function useSecondsLeft(deadline: number, visible: boolean): number {
    const [now, setNow] = useState(() => performance.now());
    useEffect(() => {
        if (!visible) return;
        const tick = () => setNow(performance.now());
        tick();
        const timer = setInterval(tick, 500);
        return () => clearInterval(timer);
    }, [deadline, visible]);
    return Math.max(0, Math.ceil((deadline - now) / 1000));
}
