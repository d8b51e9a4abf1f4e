import { useState } from 'react';
import { asLine } from '../base/lines';
import { useBusy } from '../client/busy';
import type { WebDrawAttempt, WebDrawReview } from '../client/records';
import { useWebTimes, WebStartList } from './WebStartList';

interface Props {
    id: string;
    review: WebDrawReview;
    labelOf: (performanceId: string) => string;
    timezone: string;
    confirming?: string; // the status while the decision is on its way
    releasing?: string;
    onConfirm: (attempt: WebDrawAttempt) => void;
    onRelease: () => void;
}

// What the site would make of a saved start order. A person decides which order it keeps, and says why. A decision that
// was sent can only be sent again: the site may have it already.
export function WebReviewForm(props: Props) {
    const { review, labelOf, timezone, confirming, releasing, onConfirm, onRelease } = props;
    const busy = useBusy();
    const { attempt, conflict, canSendDesktop } = review;
    const [chosen, setChosen] = useState<WebDrawAttempt['decision'] | null>(null);
    const [typedReason, setTypedReason] = useState('');
    const formatTime = useWebTimes(timezone);

    const decision = attempt?.decision ?? (conflict ? chosen : 'desktop');
    const reason = attempt?.reason ?? asLine(typedReason);
    const refused = !attempt && !canSendDesktop;
    const mayConfirm = !busy && reason !== '' && decision !== null && !(refused && decision === 'desktop');
    const choices = [
        ['desktop', 'Отправить локальную редакцию', refused],
        ['web', 'Оставить редакцию сайта', false],
    ] as const;
    return (
        <form
            className="draw-controls"
            id={props.id}
            tabIndex={-1}
            onSubmit={(event) => {
                event.preventDefault();
                if (mayConfirm) onConfirm({ decision, reason });
            }}
        >
            <WebStartList
                title={`Предпросмотр локальной редакции ${review.localRevision}`}
                items={review.items}
                labelOf={labelOf}
                timezone={timezone}
            />
            {conflict && (
                <>
                    <p>Порядок или время стартов на сайте отличаются. Выберите редакцию для сайта.</p>
                    <fieldset className="draw-controls" disabled={busy || attempt !== null}>
                        <legend>Редакция для сайта</legend>
                        {choices.map(([value, label, impossible]) => (
                            <label className="draw-confirmation" key={value}>
                                <input
                                    type="radio"
                                    name="decision"
                                    required
                                    disabled={impossible}
                                    checked={decision === value && !impossible}
                                    onChange={() => setChosen(value)}
                                />
                                {label}
                            </label>
                        ))}
                    </fieldset>
                </>
            )}
            {refused && (
                <p>
                    {conflict
                        ? 'Эту локальную редакцию сейчас нельзя применить на сайте.'
                        : 'Подготовьте новый предпросмотр, чтобы проверить возможность отправки.'}
                </p>
            )}
            <p className="muted">
                Время подтверждения до {formatTime(review.expiresAt)}. Локальные редакции сохранятся.
            </p>
            {attempt && !busy && <p role="status">Можно повторить отправку с тем же решением.</p>}
            <label>
                Причина решения
                <textarea
                    rows={2}
                    maxLength={2000}
                    required
                    disabled={busy || attempt !== null}
                    value={attempt?.reason ?? typedReason}
                    onChange={(event) => setTypedReason(event.target.value)}
                />
            </label>
            <div className="draw-actions">
                <button disabled={!mayConfirm}>
                    {confirming ?? (attempt ? 'Повторить отправку решения' : 'Подтвердить решение на сайте')}
                </button>
                {!attempt && (
                    <button type="button" className="button-secondary" disabled={busy} onClick={onRelease}>
                        {releasing ?? 'Отменить предпросмотр отправки'}
                    </button>
                )}
            </div>
        </form>
    );
}
