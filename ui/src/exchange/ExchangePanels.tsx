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
    onSavingChange: (saving: boolean) => void;
}

export function ExchangePanels({ kind, exchanges, roster, saving, onSavingChange }: Props) {
    const common = { timezone: roster.competition.timezone, saving, onSavingChange };
    return (
        <>
            <LanExchangePanel kind={kind} lan={exchanges.lan} {...common} />
            <WebExchangePanel web={exchanges.web} exportId={roster.exportId} {...common} />
        </>
    );
}
