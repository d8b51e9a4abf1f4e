// What the sections of an open competition are given. `sections/sections.tsx` says which there are.

import type { RefObject } from 'react';
import type { ManagedAccessStatus, Roster, RosterProgram } from '../client/records';

export type ProgramSectionId = 'draw' | 'results';
export type SectionId = ProgramSectionId | 'overview' | 'roster' | 'compare' | 'reports' | 'exchange' | 'backup';

// What may be done: all, in a competition of this computer; or what the account's rights to its copy allow, which is only
// to look and to save a backup once they are to be handed over.
export type AccessMode = 'local' | ManagedAccessStatus['mode'];

// Shows another section: for one program where it works on programs, and the exchange for what waits for a decision about one
// performance.
export type OpenSection = (section: SectionId, subject?: string) => void;

// What a section's page gets. It is created each time the section is shown.
export interface PageProps {
    roster: Roster;
    mode: AccessMode;
    onOpen: OpenSection;
    subject?: string; // for which it was opened
    keptSearch: RefObject<string>; // the roster's search stays while another section is shown
    onClose: (next?: string) => void; // the competition; `next` is the copy on loan that is to be opened then
    onManagedUpdated: (slotId: string) => void; // a copy on loan has a successor with a newer roster
}

// What an editor of one program gets. It stays, hidden, while another program or section is shown.
export interface EditorProps {
    roster: Roster;
    program: RosterProgram;
    mode: AccessMode;
    visible: boolean;
    onOpen: OpenSection;
    cloudScoreRevision?: number; // another one: the organiser's site has sent results
    reconciling?: boolean; // the operator waits for an exchange with the site
}
