import type { Roster, RosterEntry, RosterProgram } from '../client/records';

// Texts that a person takes for the same are the same then.
export const normalizeSearchText = (text: string) =>
    text.trim().normalize('NFC').toLocaleLowerCase('ru').replaceAll('ё', 'е');

// The place in a list of the first label that begins with what is typed, or -1.
export const findLabel = (labels: string[], typed: string) =>
    labels.findIndex((label) => normalizeSearchText(label).startsWith(normalizeSearchText(typed)));

interface ProgramMatch {
    program: RosterProgram;
    entries: RosterEntry[];
}

// Prepares a roster for searching while the user types. A program whose name matches comes with all its entries, any
// other with those of which a name matches.
export function prepareSearch({ programs, entries }: Roster): (text: string) => ProgramMatch[] {
    const prepared = programs.map((program) => {
        const own = entries.filter((entry) => entry.programId === program.id);
        return {
            program,
            entries: own,
            name: normalizeSearchText(program.name),
            entryNames: own.map(({ athleteName, horseName, teamName }) =>
                [athleteName, horseName, teamName ?? ''].map(normalizeSearchText),
            ),
        };
    });
    return (text) => {
        const query = normalizeSearchText(text);
        return prepared.flatMap(({ program, entries, name, entryNames }) => {
            if (name.includes(query)) return { program, entries };
            const matching = entries.filter((_, i) => entryNames[i]!.some((name) => name.includes(query)));
            return matching.length > 0 ? { program, entries: matching } : [];
        });
    };
}
