import { useCallback } from 'react';
import { withoutPort } from '../base/addresses';
import type { Arguments } from '../client/invoke';
import type { ScoreLanStatus } from '../client/records';
import { useWatch } from '../client/useWatch';
import { useWorkspaceInvoker } from '../client/workspace';
import { describeExchange, type Carrier, type ExchangeKind, type StartableExchange } from './exchanges';

export type LanExchange = StartableExchange<ScoreLanStatus, Arguments<'start_desktop_score_lan'>>;

// The exchange with another computer of the office, which the program goes on with whether the page looks or not.
export function useLanExchange(kind: ExchangeKind, enabled: boolean): LanExchange {
    const invoke = useWorkspaceInvoker();
    const read = useCallback(() => invoke(`get_desktop_${kind}_lan`).then(withoutPort), [invoke, kind]);
    const watched = useWatch(read, 1200, enabled);
    return {
        ...describeExchange(localNetwork, watched),
        start: (connection) => watched.change(() => invoke(`start_desktop_${kind}_lan`, connection).then(withoutPort)),
        stop: () => watched.change(() => invoke(`stop_desktop_${kind}_lan`).then(withoutPort)),
    };
}

const localNetwork: Carrier<ScoreLanStatus> = {
    title: 'Локальная сеть',
    unread: 'Проверяем состояние локального обмена…',
    unreadable: 'Не удалось проверить состояние локального обмена.',
    describe: ({ state, mode }) => {
        if (state !== 'waiting') return states[state];
        return mode === 'host' ? 'Ожидаем подключения второго компьютера.' : 'Ожидаем восстановления связи.';
    },
};

const states = {
    connecting: 'Подключаемся…',
    connected: 'Связь установлена.',
    unavailable: 'Связь прервалась. Повторяем попытку.',
    stopped: 'Обмен выключен.',
};
