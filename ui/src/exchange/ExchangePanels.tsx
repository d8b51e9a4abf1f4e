import type { Roster } from '../client/records';
import type { ExchangeKind } from './exchanges';
import { LanExchangePanel } from './LanExchangePanel';
import type { Exchanges } from './useExchanges';
import { WebExchangePanel } from './WebExchangePanel';

interface Props {
    kind: ExchangeKind;
    exchanges: Exchanges;
    roster: Roster;
}

export function ExchangePanels({ kind, exchanges, roster }: Props) {
    const { timezone } = roster.competition;
    return (
        <>
            <LanExchangePanel kind={kind} lan={exchanges.lan} timezone={timezone} />
            <WebExchangePanel web={exchanges.web} exportId={roster.exportId} timezone={timezone} />
        </>
    );
}
