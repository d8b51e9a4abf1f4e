import { formatLocalMoment } from '../base/times';
import type { CopyDates } from '../client/records';

// A closed competition is named by its copy: the list of copies carries no competition names.
export const copyLabel = (id: string) => (id === 'legacy' ? 'Копия из предыдущей версии' : `Копия ${shorten(id)}`);

// One that the account prepared, for an operator with a personal code.
export const operatorCopyLabel = (id: string) => `Копия оператора ${shorten(id)}`;

// By that people tell two copies of one competition apart. Its line is on the page before it is known.
export function describeDates(dates: CopyDates[] | undefined, id: string) {
    const known = dates?.find((copy) => copy.id === id);
    if (!known) return '\u00a0';
    const { lastEntryAt, arrivedAt } = known;
    const parts = [describeLastEntry(lastEntryAt)];
    if (arrivedAt !== null) parts.push(`На этом компьютере с ${formatLocalMoment(arrivedAt)}`);
    return parts.map((part) => part.replaceAll(' ', '\u00a0')).join(' · '); // a narrow line breaks between them
}

export const describeLastEntry = (lastEntryAt: number | null) =>
    lastEntryAt === null ? 'Записей пока нет' : `Последняя запись ${formatLocalMoment(lastEntryAt)}`;

const shorten = (id: string) => id.replaceAll('-', '').slice(0, 12).toUpperCase();
