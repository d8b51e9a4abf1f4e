// The roster of a competition, as the organiser exported it.

export type Discipline = 'dressage' | 'show_jumping' | 'eventing';

export interface Roster {
    exportId: string;
    exportedAt: string;
    competition: RosterCompetition;
    programs: RosterProgram[];
    entries: RosterEntry[];
}

export interface RosterCompetition {
    id: string;
    name: string;
    timezone: string;
    startsOn: string;
    endsOn: string;
}

export interface RosterProgram {
    id: string;
    name: string;
    discipline: Discipline;
    day: string;
    arena: string | null;
    startsAt: string | null;
    classes: RosterClass[];
    draw: { items: RosterStart[] } | null;
}

export interface RosterClass {
    id: string;
    name: string;
    isTeam: boolean;
}

// One admitted pair of rider and horse in one program.
export interface RosterEntry {
    id: string;
    programId: string;
    classId: string;
    performanceId: string | null;
    athleteName: string;
    horseName: string;
    teamName: string | null;
}

export interface RosterStart {
    performanceId: string;
    position: number;
    startNumber: string | null;
    startsAt: string | null;
}
