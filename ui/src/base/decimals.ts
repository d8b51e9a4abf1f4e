// Marks, times and faults are decimal texts, so that no digit is lost on the way: "7.500". People read and type a comma.

export const formatDecimal = (decimal: string | null | undefined) => asTyped(decimal) ?? '—';

// For the value of a field, which a gap leaves empty.
export const asTyped = (decimal: string | null | undefined) => decimal?.replace('.', ',');

// What the user typed as a decimal text with three places, or null when it is not a number of at most nine whole digits
// and three places.
export function parseDecimal(typed: string): string | null {
    const match = /^(\d{1,9})(?:[.,](\d{0,3}))?$/.exec(typed.trim());
    if (!match) return null;
    const [, whole = '', places = ''] = match;
    return `${whole.replace(/^0+(?=\d)/, '')}.${places.padEnd(3, '0')}`;
}

// A count of faults, or null when it is not a whole number of 32 bits.
export function parseCount(typed: string): number | null {
    const digits = typed.trim();
    return /^\d+$/.test(digits) && Number(digits) <= 0xffffffff ? Number(digits) : null;
}

// For comparing and dividing. The text has three places, as the program's have.
export const toThousandths = (decimal: string) => Number(decimal.replace('.', ''));
