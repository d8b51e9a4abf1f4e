// The sections of an open competition, in the order of their navigation. A page joins the program with one row here.

import type { ComponentType, ReactNode, RefObject } from 'react';
import { BackupReadinessPanel } from '../backup/BackupReadinessPanel';
import type { ManagedAccessStatus, Roster, RosterProgram } from '../client/records';
import { DrawPage } from '../draw/DrawPage';
import { ExchangePage } from '../exchange/ExchangePage';
import { ResultsEditor } from '../results/ResultsEditor';
import { ComparisonSection } from './ComparisonSection';
import { CompetitionOverview } from './CompetitionOverview';
import { icons } from './icons';
import { ReportsSection } from './ReportsSection';
import { RosterSection } from './RosterSection';

export type ProgramSectionId = 'draw' | 'results';
export type SectionId = ProgramSectionId | 'overview' | 'roster' | 'compare' | 'reports' | 'exchange' | 'backup';

// What may be done: all, in a competition of this computer; or what the account's rights to its copy allow, which is only
// to look and to save a backup once they are to be handed over.
export type AccessMode = 'local' | ManagedAccessStatus['mode'];

// What a section's page gets. It is created each time the section is shown.
export interface PageProps {
    roster: Roster;
    mode: AccessMode;
    saving: boolean; // an action of a page runs: leaving is not possible, and other actions wait
    // Shows another section, for one program where that section works on programs.
    onOpen: (section: SectionId, programId?: string) => void;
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
    cloudScoreRevision?: number; // another one: the organiser's site has sent results
    reconciling?: boolean; // the operator waits for an exchange with the site
    saving: boolean; // as above
}

export type Section = { title: string; label?: string; icon?: ReactNode; modes?: AccessMode[] } & (
    { id: SectionId; Page: ComponentType<PageProps> } | { id: ProgramSectionId; Editor: ComponentType<EditorProps> }
);

// A section without an icon has no button; another one leads to it. A label names it to those who hear the page.
export const sections: Section[] = [
    { id: 'overview', title: 'Обзор', label: 'Обзор соревнования', icon: icons.house, Page: CompetitionOverview },
    { id: 'roster', title: 'Состав', icon: icons.people, Page: RosterSection },
    { id: 'compare', title: 'Сравнение выгрузок', modes: ['local', 'working'], Page: ComparisonSection },
    { id: 'draw', title: 'Старты', icon: icons.calendar, Editor: DrawPage },
    { id: 'results', title: 'Результаты', icon: icons.cup, Editor: ResultsEditor },
    { id: 'reports', title: 'Выгрузки', icon: icons.sheet, modes: ['local', 'working'], Page: ReportsSection },
    { id: 'exchange', title: 'Обмен', icon: icons.arrows, modes: ['local', 'working'], Page: ExchangePage },
    { id: 'backup', title: 'Резервные копии', icon: icons.box, Page: BackupReadinessPanel },
];

export const sectionElementId = (section: SectionId) => `desktop-event-${section}`;
