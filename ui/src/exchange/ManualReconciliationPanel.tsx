import { useId, useState } from 'react';
import { formatMoment } from '../base/times';
import { useBusy } from '../client/busy';
import { readErrorCode } from '../client/errors';
import type { ManagedScoreExchangeResult } from '../client/records';
import { ActionProblem, ActionStatus, useAction } from '../client/useAction';
import { useWorkspaceInvoker } from '../client/workspace';
import { exchangeFailures } from '../managed/failures';
import type { ScoreDiscipline } from './reconciliation';

interface Props {
    discipline: ScoreDiscipline;
    timezone: string;
    onPendingChange: (pending: boolean) => void;
    onCompleted: () => void;
}

const texts = {
    dressage: {
        title: 'Оценки выездки',
        button: 'Сверить оценки с сайтом',
        pending: 'Сверяем оценки. Пока идёт сверка, некоторые операции с копией недоступны.',
        nothing: 'Оценки сверены. Новых операций с сайта нет.',
        received: 'Получено операций с оценками: ',
        denied: 'Нет доступа к сверке оценок. Проверьте аккаунт и подтверждение второго фактора.',
        failed: 'Не удалось сверить оценки. Повторите попытку.',
    },
    jumping: {
        title: 'Протоколы конкура',
        button: 'Сверить протоколы конкура с сайтом',
        pending: 'Обмениваемся протоколами конкура. Подождите завершения обмена.',
        nothing: 'Обмен завершён. Новых редакций с сайта нет.',
        received: 'Получено редакций протоколов: ',
        denied: 'Нет доступа к обмену протоколами конкура. Проверьте аккаунт и подтверждение второго фактора.',
        failed: 'Не удалось обменяться протоколами конкура. Повторите попытку.',
    },
};

const otherRoster =
    'Сайт ведёт обмен по другой версии или выгрузке состава. Проверьте состав и настройки обмена на сайте.';
const failures: Record<string, string> = {
    ...exchangeFailures,
    managed_access_unavailable: 'Не удалось связаться с сайтом. Проверьте интернет и повторите сверку.',
    score_sync_stale: otherRoster,
    jumping_sync_stale: otherRoster,
    score_sync_invalid: 'Сайт вернул несовместимые данные оценок. Повторите сверку позже.',
    jumping_sync_invalid: 'Сайт вернул несовместимые протоколы конкура. Повторите обмен позже.',
    workspace_busy: 'С копией уже выполняется операция. Дождитесь её завершения и повторите сверку.',
    workspace_changed: 'Открытая копия изменилась. Откройте нужное соревнование и повторите сверку.',
};

// Exchanges the marks or the protocols of the open copy on loan once.
export function ManualReconciliationPanel(props: Props) {
    const { discipline, timezone, onPendingChange, onCompleted } = props;
    const invoke = useWorkspaceInvoker();
    const action = useAction({ onBusyChange: onPendingChange });
    const [result, setResult] = useState<ManagedScoreExchangeResult | null>(null);
    const busy = useBusy() && !action.busy;
    const titleId = useId();
    const text = texts[discipline];

    const explain = (rejection: unknown) => {
        const code = readErrorCode(rejection) ?? '';
        return code === 'managed_access_denied' ? text.denied : (failures[code] ?? text.failed);
    };

    function exchange() {
        if (action.busy) return;
        setResult(null);
        void action.run({ status: text.pending, failure: explain }, async () => {
            setResult(await invoke(`exchange_managed_${discipline}_scores`));
            onCompleted();
        });
    }

    return (
        <section className="card roster-program draw-controls" aria-labelledby={titleId}>
            <h3 id={titleId}>{text.title}</h3>
            {discipline === 'jumping' && (
                <p>
                    Обмен охватывает все маршруты этого соревнования. Полученные протоколы можно сверить в разделе «Ввод
                    результатов» выбранного маршрута.
                </p>
            )}
            <button type="button" disabled={busy} aria-disabled={action.busy} onClick={exchange}>
                {text.button}
            </button>
            <ActionStatus action={action} />
            {result && (
                <p role="status">
                    {result.received === 0 ? text.nothing : `${text.received}${result.received}.`} Последняя сверка:{' '}
                    {formatMoment(timezone, result.completedAt)}
                </p>
            )}
            <ActionProblem action={action} />
        </section>
    );
}
