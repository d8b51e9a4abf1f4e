import type { ExchangeKind } from './exchanges';
import { useLanExchange, type LanExchange } from './useLanExchange';
import { useWebExchange, type WebExchange } from './useWebExchange';

// All ways on which marks or protocols travel by themselves.
export interface Exchanges {
    lan: LanExchange;
    web: WebExchange;
    revision: number; // another one: something has arrived
}

export function useExchanges(kind: ExchangeKind, enabled: boolean): Exchanges {
    const lan = useLanExchange(kind, enabled);
    const web = useWebExchange(kind, enabled);
    return { lan, web, revision: (lan.status?.revision ?? 0) + (web.status?.revision ?? 0) };
}
