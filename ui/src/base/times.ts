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

// A function that shows instants, or null in place of one that cannot be read. Build it once for many instants.
export function instantFormatter(timezone: string, fields: Intl.DateTimeFormatOptions) {
    let format: Intl.DateTimeFormat | null = null;
    try {
        format = new Intl.DateTimeFormat('ru-RU', { ...fields, hourCycle: 'h23', timeZone: timezone });
    } catch {
        // A roster may name a zone that this computer does not know.
    }
    return (instant: string) => {
        const time = Date.parse(instant);
        return format && !Number.isNaN(time) ? format.format(time) : null;
    };
}
