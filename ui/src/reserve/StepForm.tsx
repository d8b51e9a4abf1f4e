import { useRef, type ReactNode } from 'react';
import { useLaterFocus } from '../base/focus';
import { useBusy } from '../client/busy';

interface Props {
    id?: string;
    legend: string;
    onSubmit: () => Promise<unknown>;
    children: ReactNode;
}

// A step whose code or confirmation holds for one attempt. When the form is still there afterwards, the next attempt begins
// at its first field, or the way goes on at what the step has brought.
export function StepForm({ id, legend, onSubmit, children }: Props) {
    const busy = useBusy();
    const form = useRef<HTMLFormElement>(null);
    const focusLater = useLaterFocus();
    const find = (selector: string) => form.current?.querySelector(selector);

    async function submit() {
        await onSubmit();
        focusLater(() => find('[data-brought] button') ?? find('input, textarea'));
    }

    return (
        <form
            id={id}
            ref={form}
            onSubmit={(event) => {
                event.preventDefault();
                void submit();
            }}
        >
            <fieldset className="draw-controls" disabled={busy}>
                <legend>{legend}</legend>
                {children}
            </fieldset>
        </form>
    );
}
