import { Alert } from '../base/Alert';
import { useBusy } from '../client/busy';
import { steps, type Saying } from './orderState';
import type { SharedOrder } from './useSharedOrder';

interface Props {
    id?: string;
    shared: SharedOrder;
    saying?: Saying;
}

// What people are told of a start order, with the button that helps.
export function OrderSaying({ id, shared, saying }: Props) {
    const busy = useBusy();
    if (!saying) return null;
    const { text, isUrgent, step } = saying;
    return (
        <div className="draw-controls" id={id} tabIndex={-1} aria-busy={shared.state.isOutdated}>
            {text && (isUrgent ? <Alert>{text}</Alert> : <p role="status">{text}</p>)}
            {step && (
                <div className="draw-actions">
                    <button
                        type="button"
                        className={step === 'send' ? undefined : 'button-secondary'}
                        disabled={busy}
                        onClick={() => shared.take(step)}
                    >
                        {steps[step]}
                    </button>
                </div>
            )}
        </div>
    );
}
