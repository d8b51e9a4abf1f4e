// The fields that a protocol form shows, and how the keys lead through them.

import type { KeyboardEvent } from 'react';
import { takeFocus } from '../base/focus';
import type { ResultProfile } from '../client/records';
import { countPhases, markField, phaseCounts } from '../protocols/protocolInput';

type Field = HTMLInputElement | HTMLSelectElement;

// In the order of the papers: the sheets judge by judge, or the phases, then the decision and its transfer.
export function listFields(form: HTMLFormElement, profile: ResultProfile): Field[] {
    const { discipline, assignments, elements, phaseCount } = profile;
    const phaseFields = ['elapsed', ...Object.keys(phaseCounts), 'fallen'];
    const names = [
        ...(discipline === 'dressage'
            ? assignments.flatMap(({ id }) => elements.map((element) => markField(id, element.id)))
            : countPhases(phaseCount).flatMap((phase) => phaseFields.map((key) => `${key}:${phase}`))),
        ...['disposition', 'schemeErrors', 'technicalErrors', 'decisionReason'],
        ...['operatorName', 'reason', 'transferred'],
    ];
    return names.flatMap((name) => (form.elements.namedItem(name) as Field | null) ?? []);
}

const isMark = ({ name }: Field) => name.startsWith('mark:');
const isEmpty = (field: Field) =>
    field instanceof HTMLInputElement && field.type === 'checkbox' ? !field.checked : field.value.trim() === '';

// Whether anything was saved or typed there. A reason is asked for only where something is saved.
export const isBegun = (fields: Field[]) => fields.some((field) => field.name === 'reason' || !isEmpty(field));

// The first gap that is still to be filled. Who did not finish has no marks or times for the rest.
export function findGap(fields: Field[]): Field | undefined {
    const valuesOf = (key: string) => fields.filter(({ name }) => name.split(':')[0] === key).map(({ value }) => value);
    const refusals = valuesOf('disobediences').reduce((sum, count) => sum + Number(count), 0);
    const hasFinished =
        ['', 'score'].includes(valuesOf('disposition')[0]!) && !valuesOf('fallen').includes('true') && refusals < 3;
    const phaseOf = ({ name }: Field) => Number(name.split(':')[1]);
    const ridden = fields.filter((field) => phaseOf(field) >= 0 && !isEmpty(field)).map(phaseOf);
    return fields.find((field) => {
        if (!isEmpty(field) || field.name === 'reason') return false;
        if (hasFinished || !field.name.includes(':')) return true;
        return !isMark(field) && !field.name.startsWith('elapsed:') && phaseOf(field) <= Math.max(...ridden);
    });
}

// Enter leads on to the next field. In a mark that is missing it stays, or the next mark would land on the wrong line.
// The arrows and Tab lead down a judge's sheet and on to the next one; where no marks follow, Tab leaves them.
export function moveByKey(event: KeyboardEvent, fields: Field[]) {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
    const field = event.target as Field;
    const at = fields.indexOf(field);
    if (at < 0) return;
    if (key === 'Enter') {
        event.preventDefault();
        if (!isMark(field) || !isEmpty(field)) takeFocus(fields[at + 1] ?? field);
        return;
    }
    if (ctrlKey || altKey || metaKey) return;
    const step = key === 'ArrowDown' || (key === 'Tab' && !shiftKey) ? 1 : key === 'ArrowUp' || key === 'Tab' ? -1 : 0;
    const marks = fields.filter(isMark);
    let next = marks[at + step];
    if (!step || !isMark(field) || !next) return; // Tab leaves the marks at their ends
    if (key === 'Tab' && isEmpty(field) && isEmpty(next)) next = step > 0 ? fields[marks.length]! : marks[0]!;
    event.preventDefault();
    takeFocus(next);
}
