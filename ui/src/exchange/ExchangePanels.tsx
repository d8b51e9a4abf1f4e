import type { Roster } from '../client/records';
import type { ExchangeKind } from './exchanges';
import { LanExchangePanel } from './LanExchangePanel';
import type { Exchanges } from './useExchanges';
import { WebExchangePanel } from './WebExchangePanel';

interface Props {
    kind: ExchangeKind;
    exchanges: Exchanges;
    roster: Roster;
    saving: boolean;
}

export function ExchangePanels({ kind, exchanges, roster, saving }: Props) {
    const common = { timezone: roster.competition.timezone, saving };
    return (
        <>
            <LanExchangePanel kind={kind} lan={exchanges.lan} {...common} />
            <WebExchangePanel web={exchanges.web} exportId={roster.exportId} {...common} />
        </>
    );
}
