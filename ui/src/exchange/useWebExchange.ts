import { useCallback } from 'react';
import type { Arguments } from '../client/invoke';
import type { WebExchangeStatus } from '../client/records';
import { useWatch } from '../client/useWatch';
import { useWorkspaceInvoker } from '../client/workspace';
import { describeExchange, type Carrier, type ExchangeKind, type StartableExchange } from './exchanges';

export type WebExchange = StartableExchange<WebExchangeStatus, Arguments<'start_desktop_score_cloud'>>;

// The exchange with the organiser's web service, which the program goes on with whether the page looks or not.
export function useWebExchange(kind: ExchangeKind, enabled: boolean): WebExchange {
    const invoke = useWorkspaceInvoker();
    const read = useCallback(() => invoke(`get_desktop_${kind}_cloud`), [invoke, kind]);
    const watched = useWatch(read, 1500, enabled);
    return {
        ...describeExchange(web, watched),
        start: (connection) => watched.change(() => invoke(`start_desktop_${kind}_cloud`, connection)),
        stop: () => watched.change(() => invoke(`stop_desktop_${kind}_cloud`)),
    };
}

const web: Carrier<WebExchangeStatus> = {
    title: 'Обмен с вебом',
    unreadable: 'Не удалось проверить состояние веб-обмена.',
    describe: ({ state }) => states[state],
};

const states = {
    stopped: 'Обмен с вебом выключен.',
    connecting: 'Подключаемся к вебу…',
    connected: 'Обмен с вебом работает.',
    unavailable: 'Веб недоступен. Оценки догрузятся после восстановления связи.',
    denied: 'Доступ истёк или отозван. Получите новый код в веб-кабинете.',
};
