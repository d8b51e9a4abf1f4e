import type { ReactNode } from 'react';
import { useBusy } from '../client/busy';

interface Props {
    legend: string;
    disabled?: boolean;
    reasonLabel: string;
    reason: string;
    onReasonChange: (reason: string) => void;
    agreement: string;
    agreed: boolean;
    onAgreedChange: (agreed: boolean) => void;
    children?: ReactNode;
}

// Whoever replaces a start order that is in force says why, and confirms it.
export const ReasonFields = (props: Props) => (
    <fieldset className="draw-controls" disabled={useBusy() || props.disabled}>
        <legend>{props.legend}</legend>
        <label>
            {props.reasonLabel}
            <textarea
                rows={3}
                required
                maxLength={500}
                value={props.reason}
                onChange={(event) => props.onReasonChange(event.target.value)}
            />
        </label>
        <label className="draw-confirmation">
            <input
                type="checkbox"
                checked={props.agreed}
                onChange={(event) => props.onAgreedChange(event.target.checked)}
            />
            {props.agreement}
        </label>
        {props.children}
    </fieldset>
);
