import { intoView } from '../base/focus';
import type { Selection } from '../competition/useCompetitions';

export const isSame = (a: Selection, b: Selection) => a?.kind === b?.kind && a?.slotId === b?.slotId;

// For the `ref` of a form that a button opens: whoever opens it goes on in it.
export function enter(form: HTMLElement | null) {
    intoView(form);
    form?.querySelector('input')?.focus();
}
