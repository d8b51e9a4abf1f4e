// From the fields of a protocol form to what the program stores. Fields are found by their names.

import { parseCount, parseDecimal, toThousandths } from '../base/decimals';
import type {
    DressageRecord,
    JudgeAssignment,
    JumpPhase,
    ResultElement,
    ResultInput,
    ResultProfile,
    ResultsView,
} from '../client/records';
import type { JumpingInput } from '../client/results';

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

// The fields in the order of the papers: the sheets judge by judge, or the phases, and then the decision.
export function listFields({ discipline, assignments, elements, phaseCount }: ResultProfile): string[] {
    const sheets = () => assignments.flatMap(({ id }) => elements.map((element) => markField(id, element.id)));
    const phases = () =>
        countPhases(phaseCount).flatMap((phase) =>
            ['elapsed', ...Object.keys(phaseCounts), 'fallen'].map((key) => `${key}:${phase}`),
        );
    return [...(discipline === 'dressage' ? sheets() : phases()), 'disposition'];
}

// The field that follows in this order; any other field, and the last one, is followed by itself.
export function findNextField(profile: ResultProfile, field: string): string {
    const fields = listFields(profile);
    return (fields.includes(field) && fields[fields.indexOf(field) + 1]) || field;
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
export function readProtocolInput(values: FormData, { profile, jumpingSetup }: ResultsView): ResultInput {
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
    const values = new FormData();
    values.set('disposition', 'score'); // without a decision its other fields are not read
    values.set(field, typed);
    try {
        readProtocolInput(values, view);
    } catch (wrong) {
        if (wrong instanceof WrongValue && wrong.field === field) return wrong;
    }
    return null;
}

export function readDecimal(values: FormData, field: string, label: string): string | null {
    const typed = readText(values, field);
    const decimal = parseDecimal(typed);
    if (typed && !decimal) throw new WrongValue(field, `${label}. Введите число до трёх знаков после запятой.`);
    return decimal;
}

function readCount(values: FormData, field: string, label: string): number | null {
    const typed = readText(values, field);
    const count = parseCount(typed);
    if (typed && count === null) throw new WrongValue(field, `${label}. Введите целое неотрицательное число.`);
    return count;
}

export const readText = (values: FormData, field: string) => String(values.get(field) ?? '').trim();

function readMark(values: FormData, judge: JudgeAssignment, element: ResultElement): string | null {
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

function readOfficialRecord(values: FormData): DressageRecord | null {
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
    const reason = readText(values, 'decisionReason');
    if (disposition !== 'score' && !isKeyOf(dressageReasons, reason))
        throw new WrongValue('decisionReason', 'Выберите основание решения.');
    return { disposition, reason: isKeyOf(dressageReasons, reason) ? reason : null, schemeErrors, technicalErrors };
}

function readPhase(values: FormData, phase: number, elapsedStep: string | undefined): JumpPhase {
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

function readJumpingDecision(values: FormData): JumpingInput['decision'] {
    const disposition = readDecision(values, jumpingDecisions);
    if (!disposition) return null;
    if (disposition !== 'eliminated') return { disposition, reason: null };
    const reason = readText(values, 'decisionReason');
    if (!reason) throw new WrongValue('decisionReason', 'Для исключения нужна причина длиной от 1 до 1000 знаков.');
    return { disposition, reason };
}

function readDecision<Decision extends string>(values: FormData, decisions: Record<Decision, string>): Decision | null {
    const decision = readText(values, 'disposition');
    if (!decision) return null;
    if (!isKeyOf(decisions, decision)) throw new WrongValue('disposition', 'Выберите решение по выступлению.');
    return decision;
}

const isKeyOf = <Key extends string>(table: Record<Key, string>, text: string): text is Key =>
    Object.hasOwn(table, text);
