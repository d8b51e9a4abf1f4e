import { useRef, useState } from 'react';
import { formatDecimal } from '../base/decimals';
import { useLaterFocus } from '../base/focus';
import { useBusy } from '../client/busy';
import type { JumpingSetup, ResultInput, ResultsView, SavedResult } from '../client/records';
import { ActionProblem, ActionStatus, useAction } from '../client/useAction';
import { ProtocolInputSummary } from '../protocols/ProtocolInputSummary';
import { SavedResultSummary } from './SavedResultSummary';

// What the program holds for a performance by now.
export interface LatestState {
    current: SavedResult | null;
    setup: JumpingSetup | null;
}

interface Props {
    state: ResultsView;
    typed: ResultInput;
    load: () => Promise<LatestState>;
    onContinue: (latest: LatestState) => void;
    onReplace: () => Promise<void>;
}

// The way on after a save that was refused because another revision was saved meanwhile: that revision is loaded and
// compared with what is typed, the values that differ are marked, and the operator says which of the two goes on.
export function CurrentRevision({ state, typed, load, onContinue, onReplace }: Props) {
    const busy = useBusy();
    const action = useAction();
    const [latest, setLatest] = useState<LatestState | null>(null);
    const continueButton = useRef<HTMLButtonElement>(null);
    const focusLater = useLaterFocus();

    const compare = () =>
        action.run(
            {
                status: 'Загружаем редакцию для сверки…',
                failure: 'Не удалось загрузить текущую редакцию для сверки.',
            },
            async () => {
                setLatest(await load());
                focusLater(() => continueButton.current);
            },
        );

    const replace = () =>
        action.run(
            { status: 'Загружаем актуальную редакцию…', failure: 'Не удалось загрузить актуальную редакцию.' },
            onReplace,
        );

    return (
        <>
            <ActionProblem action={action} />
            <ActionStatus action={action} />
            {latest ? (
                <section className="results-conflict" aria-label="Актуальная редакция">
                    <h4>Актуальная редакция</h4>
                    {latest.current && (
                        <>
                            <SavedResultSummary record={latest.current} />
                            <ProtocolInputSummary input={latest.current.input} profile={state.profile} other={typed} />
                        </>
                    )}
                    {latest.setup && latest.setup.revision !== state.jumpingSetup?.revision && (
                        <TimeNorms setup={latest.setup} />
                    )}
                    <div className="draw-actions">
                        <button
                            type="button"
                            name="continue"
                            ref={continueButton}
                            disabled={action.busy}
                            onClick={() => onContinue(latest)}
                        >
                            Продолжить после сверки, сохранив мой ввод
                        </button>
                        <button type="button" className="button-secondary" disabled={action.busy} onClick={replace}>
                            Заменить мой ввод актуальной редакцией
                        </button>
                    </div>
                </section>
            ) : (
                <button type="button" name="compare" disabled={busy || action.busy} onClick={compare}>
                    Загрузить редакцию для сверки
                </button>
            )}
        </>
    );
}

const TimeNorms = ({ setup: { timeAllowed, timing } }: { setup: JumpingSetup }) => (
    <p>
        Нормы времени по фазам · {timeAllowed.map(formatDecimal).join(' / ')} с · Хронометраж{' '}
        {timing === 'hand' ? 'ручной' : 'электронный'}
    </p>
);
