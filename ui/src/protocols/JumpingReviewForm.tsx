import { useState, type FormEvent } from 'react';
import { formatDecimal } from '../base/decimals';
import { useBusy } from '../client/busy';
import type {
    JumpingSyncConfirm,
    JumpingSyncRow,
    JumpingSyncVariant,
    ResultsView,
    SavedResult,
} from '../client/records';
import { readText } from './protocolInput';
import { ProtocolInputSummary } from './ProtocolInputSummary';
import './review.css';

interface Props {
    row: JumpingSyncRow;
    label: string;
    results: ResultsView;
    current: SavedResult | null;
    onConfirm: (command: JumpingSyncConfirm, form: HTMLFormElement) => void;
}

// The protocols of one performance that the computers hold, drafts of this one included. A person confirms the one that agrees with
// the paper.
export function JumpingReviewForm({ row, label, results, current, onConfirm }: Props) {
    const busy = useBusy();
    // A choice was made in one situation. In another one the protocols are compared again, and what is typed stays.
    const situation = `${row.token} ${current?.revision}`;
    const [chosen, setChosen] = useState({ situation, index: -1 });
    const isChosen = (index: number) => chosen.situation === situation && chosen.index === index;
    const variant = row.variants.find(({ setupMatches }, i) => isChosen(i) && setupMatches);
    const setup = results.jumpingSetup;

    function submit(event: FormEvent<HTMLFormElement>) {
        event.preventDefault();
        if (busy || !variant || !setup) return;
        const typed = new FormData(event.currentTarget);
        const command = {
            token: row.token,
            operationId: variant.operationId,
            expectedRevision: current?.revision ?? 0,
            expectedSetupRevision: setup.revision,
            operatorName: readText(typed, 'operatorName'),
            reason: readText(typed, 'reason') || null,
        };
        onConfirm(command, event.currentTarget);
    }

    return (
        <form className="jumping-review" id={`review ${row.performanceId}`} tabIndex={-1} onSubmit={submit}>
            <fieldset className="results-fields" disabled={busy}>
                <legend>
                    {label} · {row.conflicted ? 'Несколько редакций' : 'Сверка протокола'}
                </legend>
                <div className="jumping-variants">
                    {row.variants.map(({ setup, setupMatches, input, ...origin }, i) => (
                        <div key={origin.operationId} className="saved-result-summary">
                            <label className="results-check">
                                <input
                                    type="radio"
                                    name="variant"
                                    disabled={!setupMatches}
                                    checked={isChosen(i)}
                                    onChange={() => setChosen({ situation, index: i })}
                                />
                                <strong>
                                    Редакция {i + 1} · {describeOrigin(origin, current)}
                                </strong>
                            </label>
                            <p>
                                Нормы: редакция {setup.revision} · {setup.timing === 'hand' ? 'ручной' : 'электронный'}{' '}
                                хронометраж · {setup.timeAllowed.map(formatDecimal).join(' / ')} с
                            </p>
                            {!setupMatches && <p>Для этой редакции требуется совпадающая настройка норм времени.</p>}
                            <ProtocolInputSummary
                                input={input}
                                profile={results.profile}
                                other={row.variants[i - 1]?.input}
                            />
                        </div>
                    ))}
                </div>
                <p className="muted">
                    Если верной редакции нет, введите протокол и сохраните черновик: он появится здесь.
                </p>
                <label>
                    Имя оператора
                    <input name="operatorName" autoComplete="off" maxLength={120} required />
                </label>
                <label>
                    Причина исправления
                    <input
                        name="reason"
                        autoComplete="off"
                        maxLength={500}
                        required={row.conflicted || current?.paperConfirmed}
                    />
                </label>
                <label className="results-check">
                    <input key={situation} type="checkbox" required />
                    Сверил выбранный протокол с бумажным решением.
                </label>
                <button className="button-secondary" disabled={!variant}>
                    Подтвердить выбранный протокол
                </button>
            </fieldset>
        </form>
    );
}

type Origin = Pick<JumpingSyncVariant, 'operationId' | 'local'>;

function describeOrigin({ operationId, local }: Origin, current: SavedResult | null) {
    if (operationId === null && !current?.paperConfirmed) return 'черновик, сохранён здесь';
    return operationId === null || local ? 'сохранена здесь' : 'с другого компьютера';
}
