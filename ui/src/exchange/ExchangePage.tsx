import { useBusy } from '../client/busy';
import { programsWithStarts } from '../competition/programs';
import type { PageProps } from '../competition/pages';
import { ReceivingPanel } from '../coordination/ReceivingPanel';
import { useOffice } from '../coordination/Office';
import { ExchangePanels } from './ExchangePanels';
import { useScoreExchanges } from './ScoreExchange';
import { ScoreJournal } from './ScoreJournal';

// What goes from computer to computer: the marks here, the protocols of show jumping with the results of their programs.
export function ExchangePage({ roster, onOpen, subject }: PageProps) {
    const busy = useBusy();
    const marks = useScoreExchanges();
    const { supported } = useOffice();
    const jumping = programsWithStarts(roster).filter((program) => program.discipline === 'show_jumping');
    return (
        <>
            {supported && <ReceivingPanel />}
            {jumping.length > 0 && (
                <section className="card roster-program draw-controls" aria-labelledby="exchange-jumping">
                    <h3 id="exchange-jumping">Протоколы конкура</h3>
                    <p className="muted">
                        Локальная сеть, подключение к сайту и сверка доступны в протоколе программы.
                    </p>
                    <div className="draw-actions">
                        {jumping.map(({ id, name }) => (
                            <button
                                key={id}
                                type="button"
                                className="button-secondary"
                                disabled={busy}
                                onClick={() => onOpen('results', id)}
                            >
                                {name}
                            </button>
                        ))}
                    </div>
                </section>
            )}
            {marks && (
                <>
                    <ExchangePanels kind="score" exchanges={marks} roster={roster} />
                    <ScoreJournal revision={marks.revision} performanceId={subject} />
                </>
            )}
            {!supported && !marks && jumping.length === 0 && <p>В этом составе нет программ с доступным обменом.</p>}
        </>
    );
}
