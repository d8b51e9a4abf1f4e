import { createContext, useContext, type ReactNode } from 'react';
import { useBusy } from '../client/busy';
import type { Roster } from '../client/records';
import { LastSuccess } from './ExchangePanel';
import { useExchanges, type Exchanges } from './useExchanges';

const ScoreExchanges = createContext<Exchanges | null>(null);

interface Props {
    roster: Roster;
    enabled: boolean; // the competition may be shared on the network of the office
    summarized: boolean; // not where the exchange itself is shown, nor in a jumping program, which has another one
    onOpen: () => void; // shows it
    children: ReactNode;
}

// Watches the exchanges of marks for as long as a competition with dressage is open, whatever is shown of it.
export function ScoreExchange({ roster, enabled, summarized, onOpen, children }: Props) {
    const busy = useBusy();
    const hasDressage = enabled && roster.programs.some((program) => program.discipline === 'dressage');
    const exchanges = useExchanges('score', hasDressage);
    const noted = [exchanges.lan, exchanges.web].filter(({ running, problem }) => running || problem);
    return (
        <ScoreExchanges value={hasDressage ? exchanges : null}>
            {summarized && noted.length > 0 && (
                <section className="score-exchange-summary" aria-label="Состояние обмена оценками">
                    <ul>
                        {noted.map((exchange) => (
                            <li key={exchange.title}>
                                <p role="status">
                                    Оценки · <strong>{exchange.title}</strong> — {exchange.text ?? exchange.problem}
                                </p>
                                <LastSuccess exchange={exchange} timezone={roster.competition.timezone} />
                            </li>
                        ))}
                    </ul>
                    <button type="button" className="button-secondary" disabled={busy} onClick={onOpen}>
                        Открыть настройки обмена
                    </button>
                </section>
            )}
            {children}
        </ScoreExchanges>
    );
}

// Null for a competition without dressage.
export const useScoreExchanges = () => useContext(ScoreExchanges);
