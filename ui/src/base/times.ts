// Days are texts like "2026-05-31". Instants are RFC 3339 texts, shown in the competition's time zone wherever the
// computer stands.

export const formatDay = (day: string) => day.split('-').reverse().join('.');

export const formatDays = (startsOn: string, endsOn: string) =>
    startsOn === endsOn ? formatDay(startsOn) : `${formatDay(startsOn)} — ${formatDay(endsOn)}`;

export const formatTimezone = (timezone: string) => (timezone === 'Europe/Moscow' ? 'МСК' : timezone);

export const unknownTime = 'Время недоступно';

export const hoursAndMinutes = { hour: '2-digit', minute: '2-digit' } as const;
export const hoursToSeconds = { ...hoursAndMinutes, second: '2-digit' } as const;
export const dayMonthYear = { day: '2-digit', month: '2-digit', year: 'numeric' } as const;

// From this second on, counted from 1970, the clocks of a zone are so many seconds ahead of UTC.
export type ClockChange = [from: number, offset: number];

const learnedZones = new Map<string, ClockChange[]>();

// The engine of the page knows time zones as they were when it was made. What the program knows of one goes before that.
export function learnTimeZone(name: string, changes: ClockChange[]) {
    if (changes.length > 0) learnedZones.set(name, changes);
}

// A function that shows instants, or null in place of one that cannot be read. Build it once for many instants. The name
// of the zone is no field: the clocks of a learned zone are shown as if they were those of UTC.
export function instantFormatter(timezone: string, fields: Omit<Intl.DateTimeFormatOptions, 'timeZoneName'>) {
    const changes = learnedZones.get(timezone);
    const offsetAt = (time: number) => changes?.filter(([from]) => from * 1000 <= time).at(-1)?.[1] ?? 0;
    let format: Intl.DateTimeFormat | null = null;
    try {
        format = new Intl.DateTimeFormat('ru-RU', {
            ...fields,
            hourCycle: 'h23',
            timeZone: changes ? 'UTC' : timezone,
        });
    } catch {
        // A roster may name a zone that this computer does not know.
    }
    return (instant: string) => {
        const time = Date.parse(instant);
        return format && !Number.isNaN(time) ? format.format(time + offsetAt(time) * 1000) : null;
    };
}

// A function that tells on which day instants fall, as `formatDay` writes it.
export function dayFormatter(timezone: string) {
    const format = instantFormatter(timezone, dayMonthYear);
    return (instant: string) => format(instant)?.replace(/\d+$/, (year) => year.padStart(4, '0')) ?? null;
}

const briefly = { dateStyle: 'short', timeStyle: 'short' } as const;

// A time of this computer's clock, briefly. Where the zone is not known, it is that of the computer.
export const formatMoment = (timezone: string, time: number) =>
    instantFormatter(timezone, briefly)(new Date(time).toISOString()) ?? formatLocalMoment(time / 1000);

// The same in the computer's own zone, for what is not of one competition. In seconds since 1970.
export const formatLocalMoment = (seconds: number) => new Date(seconds * 1000).toLocaleString('ru-RU', briefly);
