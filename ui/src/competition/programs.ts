import type { Roster, RosterProgram } from '../client/records';

export const disciplineLabels: Record<RosterProgram['discipline'], string> = {
    dressage: 'Выездка',
    show_jumping: 'Конкур',
    eventing: 'Троеборье',
};

// Whether the program can draw starts and take results: it knows the rules of two disciplines.
export const hasRules = (program: RosterProgram) => program.discipline !== 'eventing';

// The programs that have starts and results, in roster order.
export function programsWithStarts({ programs, entries }: Roster): RosterProgram[] {
    const admitted = new Set(entries.map((entry) => entry.programId));
    return programs.filter((program) => hasRules(program) && admitted.has(program.id));
}
