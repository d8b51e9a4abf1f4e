import { useEffect, useMemo, useRef, useState } from 'react';
import { formatMoment } from '../base/times';
import { Alert } from '../base/Alert';
import { useBusy } from '../client/busy';
import { useWorkspaceInvoker } from '../client/workspace';
import { exchangeFailures } from '../managed/failures';
import { idle, ReconciliationScheduler, type ReconciliationState, type ScoreDiscipline } from './reconciliation';

interface Props {
    disciplines: ScoreDiscipline[]; // the same array as long as they are the same
    timezone: string;
    onReceived: (discipline: ScoreDiscipline) => void;
}

const phases = {
    idle: 'Сверка остановлена. Начатый запрос ещё может завершиться.',
    waiting: 'Ожидаем следующей сверки.',
    exchanging: 'Сверяем результаты с сайтом…',
    ready: 'Сверка включена.',
    retrying: 'Связь с сайтом недоступна. Сверка повторится автоматически.',
};

const rosterChanged = 'Состав на сайте изменился. Уточните рабочую версию состава перед сверкой.';
const reasons: Record<string, string> = {
    managed_exchange_upgrade_required:
        'Для автоматической сверки подготовьте новую рабочую копию. Сохраните текущую копию для передачи результатов.',
    managed_access_denied: 'Проверьте доступ к соревнованию и подтверждение второго фактора в кабинете.',
    ...exchangeFailures,
    score_sync_stale: rosterChanged,
    jumping_sync_stale: rosterChanged,
    workspace_changed: 'Копия изменилась. Откройте нужное соревнование и включите сверку снова.',
};

// Switches on and off that the open copy on loan exchanges its results by itself.
export function AutomaticReconciliationPanel({ disciplines, timezone, onReceived }: Props) {
    const busy = useBusy();
    const invoke = useWorkspaceInvoker();
    const [state, setState] = useState(idle);
    const latest = useRef({ busy, onReceived });
    useEffect(() => {
        latest.current = { busy, onReceived };
    });
    const scheduler = useRef<ReconciliationScheduler>(null);

    useEffect(() => {
        const created = new ReconciliationScheduler({
            disciplines,
            exchange: (discipline) => invoke('exchange_managed_scores_automatically', { discipline }),
            isBlocked: () => latest.current.busy,
            onReceived: (discipline) => latest.current.onReceived(discipline),
            onChange: setState,
        });
        const wake = () => created.wake();
        scheduler.current = created;
        setState(idle);
        window.addEventListener('online', wake);
        return () => {
            window.removeEventListener('online', wake);
            created.dispose();
        };
    }, [invoke, disciplines]);

    const running = state.phase !== 'idle' && state.phase !== 'stopped';
    return (
        <section className="card roster-program draw-controls" aria-labelledby="automatic-reconciliation">
            <h3 id="automatic-reconciliation">Автоматическая сверка</h3>
            {running ? (
                <button type="button" className="button-secondary" onClick={() => scheduler.current!.stop()}>
                    Остановить автоматическую сверку
                </button>
            ) : (
                <button type="button" onClick={() => scheduler.current!.start()}>
                    Включить автоматическую сверку
                </button>
            )}
            <ReconciliationStatus state={state} timezone={timezone} />
            {state.phase === 'stopped' && (
                <Alert>
                    Автоматическая сверка остановлена.{' '}
                    {reasons[state.reason ?? ''] ??
                        'Не удалось сверить результаты. Повторите вручную в разделе дисциплины.'}
                </Alert>
            )}
        </section>
    );
}

function ReconciliationStatus({ state, timezone }: { state: ReconciliationState; timezone: string }) {
    const { phase, reason, lastCompletedAt } = state;
    const time = useMemo(() => lastCompletedAt && formatMoment(timezone, lastCompletedAt), [timezone, lastCompletedAt]);
    const text = phase === 'stopped' || (phase === 'idle' && reason !== 'in_flight') ? '' : phases[phase];
    if (!text && !time) return null;
    return (
        <p role="status">
            {text}
            {time && ` Последняя успешная сверка: ${time}.`}
        </p>
    );
}
