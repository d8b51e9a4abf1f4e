import type { RosterProgram } from '../client/records';

// What the user reads before the orders of one coordinator give way to those of another.
export function describeChanges(programs: RosterProgram[], changed: string[]) {
    const names = programs.filter(({ id }) => changed.includes(id)).map(({ name }) => `«${name}»`);
    return names.length > 0 ? `Сменится порядок: ${names.join(', ')}.` : 'Порядок стартов не изменится.';
}
