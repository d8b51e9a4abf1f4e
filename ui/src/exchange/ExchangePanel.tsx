import { useId, useRef, type ReactNode } from 'react';
import { dayMonthYear, formatTimezone, hoursToSeconds, instantFormatter } from '../base/times';
import { Alert } from '../base/Alert';
import { useLaterFocus } from '../base/focus';
import { useBusy } from '../client/busy';
import { ActionProblem, ActionStatus, type Action } from '../client/useAction';
import { useWorkspaceAction } from '../client/workspace';
import type { Exchange } from './exchanges';
import './exchange.css';

interface Props {
    exchange: Exchange;
    hint: string;
    partner?: ReactNode; // with whom it runs
    timezone: string;
    stop: { label: string; failure: Failure; step: () => Promise<void> };
    children: (action: Action, start: Start) => ReactNode; // the form that starts it
}

type Failure = Parameters<Action['run']>[0]['failure'];
type Start = (failure: Failure, step: () => Promise<void>) => void;

// An exchange with what it does, and the ways to start and to stop it. Every carrier has this panel.
export function ExchangePanel(props: Props) {
    const { exchange, hint, partner, timezone, stop, children } = props;
    const { title, status, running, startable, text, problem } = exchange;
    const busy = useBusy();
    const titleId = useId();
    const action = useWorkspaceAction();
    const section = useRef<HTMLElement>(null);
    const focusLater = useLaterFocus();

    // The form and the button to stop take each other's place, and the focus goes with them.
    async function change(texts: Parameters<Action['run']>[0], step: () => Promise<void>) {
        const find = (tag: string) => section.current?.querySelector<HTMLElement>(tag);
        if (await action.run(texts, step)) focusLater(() => find('input') ?? find('button'));
    }

    return (
        <section className="card roster-program draw-controls" aria-labelledby={titleId} ref={section}>
            <h3 id={titleId}>{title}</h3>
            <p className="muted">{hint}</p>
            <div role="status">
                {running && partner}
                {text && <p>{text}</p>}
                {running && <p>Получено операций за сеанс — {status!.received}.</p>}
            </div>
            {running && (
                <>
                    <LastSuccess exchange={exchange} timezone={timezone} />
                    <button
                        type="button"
                        className="button-secondary"
                        disabled={busy}
                        onClick={() => change({ status: 'Останавливаем обмен…', failure: stop.failure }, stop.step)}
                    >
                        {stop.label}
                    </button>
                </>
            )}
            {startable && children(action, (failure, step) => change({ status: 'Включаем обмен…', failure }, step))}
            <ActionStatus action={action} />
            {problem && <Alert>{problem}</Alert>}
            <ActionProblem action={action} />
        </section>
    );
}

// When the journals of both sides were last the same.
export function LastSuccess({ exchange, timezone }: { exchange: Exchange; timezone: string }) {
    const time = exchange.status?.lastSuccessfulAt;
    if (!time) return null;
    const instant = new Date(time).toISOString();
    const shown = instantFormatter(timezone, { ...dayMonthYear, ...hoursToSeconds })(instant);
    return (
        <p className="muted">
            Последняя успешная сверка —{' '}
            <time dateTime={instant}>
                {shown ? `${shown} ${formatTimezone(timezone)}` : new Date(time).toLocaleString('ru-RU')}
            </time>
            .
        </p>
    );
}
