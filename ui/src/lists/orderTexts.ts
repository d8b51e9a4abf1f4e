// What the secretary types to prepare a start order, and the proposal made of it.

import { hoursToSeconds, instantFormatter } from '../base/times';
import type { DrawList, DrawProposal, DrawRow, ProgramDraw, RosterProgram } from '../client/records';

// The texts as they stand in the inputs.
export interface OrderTexts {
    riderGap: string;
    horseGap: string;
    startTime: string;
    durationSeconds: string;
    breaks: BreakTexts[];
}

export interface BreakTexts {
    id: number;
    afterPosition: string;
    durationSeconds: string;
}

// A start order, and with what it was made, as far as both are known.
export type KnownOrder = Pick<ProgramDraw, 'current' | 'settings'>;

// What the form shows before anything is typed: the settings of the order that it follows, and for the first start the time
// that the organiser planned.
export function textsOfKnownOrder(
    { settings, current }: KnownOrder,
    program: RosterProgram,
    timezone: string,
): OrderTexts {
    const planned = current?.items[0]?.startsAt ?? program.startsAt;
    const schedule = settings?.schedule;
    return {
        ...textsOfGaps(settings),
        startTime: schedule?.startTime ?? (planned && instantFormatter(timezone, hoursToSeconds)(planned)) ?? '',
        durationSeconds: String(schedule?.durationSeconds ?? ''),
        breaks: (schedule?.breaks ?? []).map(({ afterPosition, durationSeconds }, id) => ({
            id,
            afterPosition: String(afterPosition),
            durationSeconds: String(durationSeconds),
        })),
    };
}

export const textsOfGaps = (settings: DrawProposal | null) => ({
    riderGap: String(settings?.minRiderGap ?? 0),
    horseGap: String(settings?.minHorseGap ?? 0),
});

// Whether both say the same of the times of the starts. Seconds that are zero may be left out.
export const haveSameTimes = (one: OrderTexts, other: OrderTexts) => timesOf(one) === timesOf(other);

const timesOf = ({ startTime, durationSeconds, breaks }: OrderTexts) =>
    JSON.stringify([startTime.padEnd(8, ':00'), durationSeconds, breaks.map(({ id: _, ...pause }) => pause)]);

export const addBreak = (breaks: BreakTexts[]): BreakTexts[] => [
    ...breaks,
    { id: Math.max(-1, ...breaks.map(({ id }) => id)) + 1, afterPosition: '', durationSeconds: '' },
];

// The starts that a list lacks, since their pairs came after it was saved.
export function findMissingStarts(list: DrawList, rows: DrawRow[]): DrawRow[] {
    const listed = new Set(list.items.map(({ performanceId }) => performanceId));
    return rows.filter(({ performanceId }) => !listed.has(performanceId));
}

// Where an order set by hand begins: at the list, with the starts at its end that it lacks.
export const beginManualOrder = (list: DrawList, rows: DrawRow[]): string[] =>
    [...list.items, ...findMissingStarts(list, rows)].map(({ performanceId }) => performanceId);

// `order` is the order set by hand, or null when the program draws one.
export function makeProposal(
    texts: OrderTexts,
    { revision }: ProgramDraw,
    { discipline }: RosterProgram,
    order: string[] | null,
): DrawProposal {
    const schedule = {
        startTime: texts.startTime,
        durationSeconds: Number(texts.durationSeconds),
        breaks: texts.breaks.map(({ afterPosition, durationSeconds }) => ({
            afterPosition: Number(afterPosition),
            durationSeconds: Number(durationSeconds),
        })),
    };
    return {
        expectedRevision: revision,
        minRiderGap: Number(texts.riderGap),
        minHorseGap: Number(texts.horseGap),
        schedule: discipline === 'dressage' ? schedule : null,
        order,
        seed: null,
    };
}
