// The sections of an open competition, in the order of their navigation. A page joins the program with one row here.

import type { ComponentType, ReactNode } from 'react';
import { BackupReadinessPanel } from '../backup/BackupReadinessPanel';
import type { AccessMode, EditorProps, PageProps, ProgramSectionId, SectionId } from '../competition/pages';
import { DrawPage } from '../draw/DrawPage';
import { ExchangePage } from '../exchange/ExchangePage';
import { ReportsPage } from '../reports/ReportsPage';
import { ResultsEditor } from '../results/ResultsEditor';
import { ComparisonSection } from './ComparisonSection';
import { CompetitionOverview } from './CompetitionOverview';
import { icons } from './icons';
import { RosterSection } from './RosterSection';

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
    { id: 'reports', title: 'Выгрузки', icon: icons.sheet, modes: ['local', 'working'], Page: ReportsPage },
    { id: 'exchange', title: 'Обмен', icon: icons.arrows, modes: ['local', 'working'], Page: ExchangePage },
    { id: 'backup', title: 'Резервные копии', icon: icons.box, Page: BackupReadinessPanel },
];
