import { formatDecimal } from '../base/decimals';
import type { JumpingSetup, ResultInput, ResultsView, SavedResult } from '../client/results';
import { ProtocolInputSummary } from './ProtocolInputSummary';
import { SavedResultSummary } from './SavedResultSummary';

// What the program holds for a performance by now.
export interface LatestState {
    current: SavedResult | null;
    setup: JumpingSetup | null;
}

interface Props {
    state: ResultsView;
    latest: LatestState;
    typed: ResultInput | null;
    busy: boolean;
    onContinue: () => void;
    onReplace: () => void;
}

// The revision that was saved elsewhere, for comparing with what is typed: the values that differ are marked.
export function CurrentRevision({ state, latest, typed, busy, onContinue, onReplace }: Props) {
    const { current, setup } = latest;
    return (
        <section className="results-conflict" aria-label="Актуальная редакция">
            <h4>Актуальная редакция</h4>
            {current && (
                <>
                    <SavedResultSummary record={current} />
                    <ProtocolInputSummary input={current.input} profile={state.profile} other={typed ?? undefined} />
                </>
            )}
            {setup && setup.revision !== state.jumpingSetup?.revision && (
                <p>
                    Нормы времени по фазам · {setup.timeAllowed.map(formatDecimal).join(' / ')} с · Хронометраж{' '}
                    {setup.timing === 'hand' ? 'ручной' : 'электронный'}
                </p>
            )}
            <div className="draw-actions">
                <button type="button" name="continue" disabled={busy} onClick={onContinue}>
                    Продолжить после сверки, сохранив мой ввод
                </button>
                <button type="button" className="button-secondary" disabled={busy} onClick={onReplace}>
                    Заменить мой ввод актуальной редакцией
                </button>
            </div>
        </section>
    );
}
