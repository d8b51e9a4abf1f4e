// Between the fields of a protocol form and what the program stores. Fields are found by their names.

import type { ChangeEvent } from 'react';
import { asTyped, parseCount, parseDecimal, toThousandths } from '../base/decimals';
import { asLine } from '../base/lines';
import type {
    DressageRecord,
    JudgeAssignment,
    JumpPhase,
    ResultElement,
    ResultInput,
    ResultsView,
    SavedResult,
} from '../client/records';

export type DressageInput = Extract<ResultInput, { discipline: 'dressage' }>;
export type JumpingInput = Extract<ResultInput, { discipline: 'show_jumping' }>;

type DressageDecision = DressageRecord['disposition'];
type JumpingDecision = NonNullable<JumpingInput['decision']>['disposition'];

export const dressageDecisions: Record<DressageDecision, string> = {
    score: 'Числовой результат',
    eliminated: 'Исключение',
    withdrawn: 'Снятие',
};

export const dressageReasons: Record<NonNullable<DressageRecord['reason']>, string> = {
    retired: 'Снятие',
    veterinary_rejection: 'Отклонение ветеринаром',
    other: 'Другое основание',
};

export const jumpingDecisions: Record<JumpingDecision, string> = {
    score: 'Результат по маршруту',
    retired: 'Снятие',
    eliminated: 'Исключение по решению Гранд-Жюри',
};

export const phaseCounts = {
    knockdowns: 'Повалы',
    waterFaults: 'Ошибки на воде',
    disobediences: 'Неповиновения',
};

export const markField = (assignmentId: string, elementId: string) => `mark:${assignmentId}:${elementId}`;

// What fields hold, by their names.
interface Texts {
    get(field: string): unknown;
}

// The properties that tie an input to the text that the form keeps for it.
export type FieldOf = (name: string) => {
    name: string;
    value: string;
    'aria-invalid'?: true;
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLSelectElement>) => void;
};

// What the fields show of a saved result. Those that are not named are empty.
export function showResult(saved: SavedResult | null): Map<string, string> {
    const texts = new Map<string, string>();
    const show = (field: string, value: unknown) => texts.set(field, String(value ?? ''));
    if (!saved) return texts;
    show('operatorName', saved.operatorName);
    if (saved.input.discipline === 'dressage') {
        const { sheets, officialRecord } = saved.input;
        for (const { assignmentId, marks } of sheets)
            for (const { elementId, mark } of marks) show(markField(assignmentId, elementId), asTyped(mark));
        show('disposition', officialRecord?.disposition);
        show('schemeErrors', officialRecord?.schemeErrors);
        show('technicalErrors', officialRecord?.technicalErrors);
        show('decisionReason', officialRecord?.reason);
    } else {
        const { phases, decision } = saved.input;
        phases.forEach(({ elapsed, ...faults }, phase) => {
            show(`elapsed:${phase}`, asTyped(elapsed));
            for (const [key, value] of Object.entries(faults)) show(`${key}:${phase}`, value);
        });
        show('disposition', decision?.disposition);
        show('decisionReason', decision?.reason);
    }
    return texts;
}

export const countPhases = (count: number) => Array.from({ length: count }, (_, phase) => phase);

// A typed value that the operator must mend.
export class WrongValue extends Error {
    constructor(
        readonly field: string,
        text: string,
    ) {
        super(text);
    }
}

// Reads a protocol, or throws the first `WrongValue`. What is empty or missing is a gap, never a zero.
export function readProtocolInput(values: Texts, { profile, jumpingSetup }: ResultsView): ResultInput {
    if (profile.discipline === 'dressage') {
        return {
            discipline: 'dressage',
            sheets: profile.assignments.map((judge) => ({
                assignmentId: judge.id,
                marks: profile.elements.map((element) => ({
                    elementId: element.id,
                    mark: readMark(values, judge, element),
                })),
            })),
            officialRecord: readOfficialRecord(values),
        };
    }
    return {
        discipline: 'show_jumping',
        phases: countPhases(profile.phaseCount).map((phase) => readPhase(values, phase, jumpingSetup?.elapsedStep)),
        decision: readJumpingDecision(values),
    };
}

// What is wrong with one field, whatever the others hold.
export function findWrongValue(field: string, typed: string, view: ResultsView): WrongValue | null {
    // Without a decision its other fields are not read.
    const values = new Map([
        ['disposition', 'score'],
        [field, typed],
    ]);
    try {
        readProtocolInput(values, view);
    } catch (wrong) {
        if (wrong instanceof WrongValue && wrong.field === field) return wrong;
    }
    return null;
}

export function readDecimal(values: Texts, field: string, label: string): string | null {
    const typed = readText(values, field);
    const decimal = parseDecimal(typed);
    if (typed && !decimal) throw new WrongValue(field, `${label}. Введите число до трёх знаков после запятой.`);
    return decimal;
}

function readCount(values: Texts, field: string, label: string): number | null {
    const typed = readText(values, field);
    const count = parseCount(typed);
    if (typed && count === null) throw new WrongValue(field, `${label}. Введите целое неотрицательное число.`);
    return count;
}

export const readText = (values: Texts, field: string) => asLine(String(values.get(field) ?? ''));

function readMark(values: Texts, judge: JudgeAssignment, element: ResultElement): string | null {
    const field = markField(judge.id, element.id);
    const label = `Оценка судьи ${judge.position}, упражнение ${element.sourceNumber}`;
    const mark = readDecimal(values, field, label);
    if (!mark) return null;
    if (toThousandths(mark) > toThousandths(element.maxMark))
        throw new WrongValue(field, `${label}. Оценка выходит за шкалу строки.`);
    if (!isMultiple(mark, element.markStep))
        throw new WrongValue(field, `${label}. Оценка не соответствует допустимому шагу.`);
    return mark;
}

const isMultiple = (decimal: string, step: string) => toThousandths(decimal) % toThousandths(step) === 0;

function readOfficialRecord(values: Texts): DressageRecord | null {
    const disposition = readDecision(values, dressageDecisions);
    if (!disposition) return null;
    const schemeErrors = readCount(values, 'schemeErrors', 'Ошибки схемы');
    const technicalErrors = readCount(values, 'technicalErrors', 'Технические ошибки');
    if (schemeErrors === null || technicalErrors === null) {
        throw new WrongValue(
            schemeErrors === null ? 'schemeErrors' : 'technicalErrors',
            'Укажите число ошибок схемы и технических ошибок. Если ошибок не было, введите ноль.',
        );
    }
    if (disposition === 'score') return { disposition, reason: null, schemeErrors, technicalErrors };
    const reason = readText(values, 'decisionReason');
    if (!isKeyOf(dressageReasons, reason)) throw new WrongValue('decisionReason', 'Выберите основание решения.');
    return { disposition, reason, schemeErrors, technicalErrors };
}

function readPhase(values: Texts, phase: number, elapsedStep: string | undefined): JumpPhase {
    const inPhase = `в фазе ${phase + 1}`;
    const elapsed = readDecimal(values, `elapsed:${phase}`, `Время ${inPhase}`);
    if (elapsed && elapsedStep && !isMultiple(elapsed, elapsedStep)) {
        const text = `Время ${inPhase}. Точность времени не соответствует способу хронометража.`;
        throw new WrongValue(`elapsed:${phase}`, text);
    }
    const fallen = readText(values, `fallen:${phase}`);
    const count = (key: keyof typeof phaseCounts) =>
        readCount(values, `${key}:${phase}`, `${phaseCounts[key]} ${inPhase}`);
    return {
        elapsed,
        knockdowns: count('knockdowns'),
        waterFaults: count('waterFaults'),
        disobediences: count('disobediences'),
        fallen: fallen === '' ? null : fallen === 'true',
    };
}

function readJumpingDecision(values: Texts): JumpingInput['decision'] {
    const disposition = readDecision(values, jumpingDecisions);
    if (!disposition) return null;
    if (disposition !== 'eliminated') return { disposition, reason: null };
    const reason = readText(values, 'decisionReason');
    if (!reason) throw new WrongValue('decisionReason', 'Для исключения нужна причина длиной от 1 до 1000 знаков.');
    return { disposition, reason };
}

function readDecision<Decision extends string>(values: Texts, decisions: Record<Decision, string>): Decision | null {
    const decision = readText(values, 'disposition');
    if (!decision) return null;
    if (!isKeyOf(decisions, decision)) throw new WrongValue('disposition', 'Выберите решение по выступлению.');
    return decision;
}

const isKeyOf = <Key extends string>(table: Record<Key, string>, text: string): text is Key =>
    Object.hasOwn(table, text);
