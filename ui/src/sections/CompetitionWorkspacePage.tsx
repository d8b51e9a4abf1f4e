import { useCallback, useEffect, useRef, useState, type ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { formatDays, formatTimezone } from '../base/times';
import { useBusy } from '../client/busy';
import type { Roster } from '../client/records';
import type { AccessMode, OpenSection, ProgramSectionId, SectionId } from '../competition/pages';
import { hasRules, programsWithStarts } from '../competition/programs';
import { OfficeProvider } from '../coordination/Office';
import { useOfficeRole } from '../coordination/useOfficeRole';
import { ManagedExchangePage } from '../exchange/ManagedExchangePage';
import type { ScoreDiscipline } from '../exchange/reconciliation';
import { ScoreExchange } from '../exchange/ScoreExchange';
import { ProgramSection, type ProgramChoice } from './ProgramSection';
import { sections, type Section } from './sections';
import './sections.css';

interface Props {
    roster: Roster;
    onClose: (next?: string) => void; // `next`: the copy on loan that is to be opened then
    onManagedUpdated: (slotId: string) => void; // a copy on loan has a successor with a newer roster
    mode: AccessMode;
    deferExchange: boolean; // something outside the competition must not be disturbed by an exchange
    accessNotice?: ReactNode;
    handoffControls?: ReactNode; // below the backups
}

// The page of the open competition: its sections, one shown at a time.
export function CompetitionWorkspacePage(props: Props) {
    const { roster, onClose, mode } = props;
    const busy = useBusy();
    const [shown, setShown] = useState<SectionId>('overview');
    const [subject, setSubject] = useState<string>();
    const isLocal = mode === 'local';
    const office = useOfficeRole(mode, shown === 'exchange');
    const offered = sections.filter(
        ({ id, modes }) =>
            (!modes || modes.includes(mode)) && (id !== 'exchange' || isLocal || roster.programs.some(hasRules)),
    );
    const [received, setReceived] = useState({ dressage: 0, jumping: 0 }); // how often the site has sent results
    const [reconciling, setReconciling] = useState<ScoreDiscipline | null>(null); // what the operator exchanges with it
    const [choices, setChoices] = useState<Record<ProgramSectionId, ProgramChoice>>({
        draw: { opened: [] },
        results: { opened: [] },
    });
    const keptSearch = useRef('');
    const focusWanted = useRef(true); // also when the competition has just been opened
    const scrolled = useRef(new Map<SectionId, number>());
    const nav = useRef<HTMLElement>(null);

    useEffect(() => {
        window.scrollTo(0, scrolled.current.get(shown) ?? 0);
        if (focusWanted.current) document.getElementById(sectionElementId(shown))?.focus({ preventScroll: true });
        focusWanted.current = false;
    }, [shown]);

    // The list of sections stays where it is in the window, for whoever goes on in it. Where that is further down than a
    // scrolled page has it, the next one is scrolled as little.
    function choose(id: SectionId) {
        const findTop = () => nav.current!.getBoundingClientRect().top;
        const [top, scrolled] = [findTop(), window.scrollY];
        flushSync(() => show(id));
        const moved = findTop() - top;
        if (moved > 0) window.scrollBy(0, moved);
        if (moved < 0) window.scrollTo(0, scrolled);
    }

    function show(id: SectionId, subject?: string) {
        if (busy) return;
        if (id === 'draw' || id === 'results') chooseProgram(id, subject);
        scrolled.current.set(shown, window.scrollY);
        setShown(id);
        setSubject(subject);
    }

    function chooseProgram(id: ProgramSectionId, programId?: string) {
        const { current, opened } = choices[id];
        const program = programId ?? current ?? programsWithStarts(roster)[0]?.id;
        if (!program) return;
        const choice = { current: program, opened: opened.includes(program) ? opened : [...opened, program] };
        setChoices({ ...choices, [id]: choice });
    }

    // A section opened from within the page takes the focus; one chosen in the navigation leaves it there.
    function showWithFocus(id: SectionId, subject?: string) {
        if (busy) return;
        focusWanted.current = id !== shown;
        scrolled.current.delete(id);
        show(id, subject);
    }

    // Editors that are hidden don't render with this page, and keep the function that they were given.
    const latestOpen = useRef(showWithFocus);
    latestOpen.current = showWithFocus;
    const openFromEditor = useCallback<OpenSection>((id, subject) => latestOpen.current(id, subject), []);

    // The exchange of a copy that the account prepared goes on while another section is shown.
    const staysCreated = (section: Section) => 'Editor' in section || (section.id === 'exchange' && !isLocal);

    function renderContent(section: Section) {
        if (section.id === 'exchange' && !isLocal) {
            return (
                <ManagedExchangePage
                    roster={roster}
                    access={office.access}
                    visible={shown === 'exchange'}
                    subject={subject}
                    deferred={props.deferExchange}
                    pending={reconciling}
                    onPendingChange={setReconciling}
                    onReceived={(discipline) =>
                        setReceived((known) => ({ ...known, [discipline]: known[discipline] + 1 }))
                    }
                />
            );
        }
        if ('Page' in section) {
            return (
                <section.Page
                    roster={roster}
                    onOpen={showWithFocus}
                    subject={subject}
                    keptSearch={keptSearch}
                    mode={mode}
                    onClose={onClose}
                    onManagedUpdated={props.onManagedUpdated}
                />
            );
        }
        return (
            <ProgramSection
                id={section.id}
                Editor={section.Editor}
                roster={roster}
                visible={section.id === shown}
                onOpen={openFromEditor}
                choice={choices[section.id]}
                onChoose={(programId) => chooseProgram(section.id, programId)}
                mode={mode}
                received={received}
                reconciling={reconciling !== null}
            />
        );
    }

    const programId = shown === 'draw' || shown === 'results' ? choices[shown].current : undefined;
    const isJumping = roster.programs.some(({ id, discipline }) => id === programId && discipline === 'show_jumping');

    const { competition } = roster;
    const current = shown === 'compare' ? 'roster' : shown;
    return (
        <section className="roster desktop-event" aria-labelledby="roster-event-name">
            <header className="roster-title desktop-event-heading">
                <div>
                    <h1 id="roster-event-name">{competition.name}</h1>
                    <p className="muted">
                        {formatDays(competition.startsOn, competition.endsOn)} · {formatTimezone(competition.timezone)}
                    </p>
                </div>
            </header>
            {props.accessNotice}
            <div className="desktop-event-layout">
                <nav className="desktop-event-nav" ref={nav} aria-label="Разделы соревнования">
                    {offered.map(
                        ({ id, title, icon }) =>
                            icon && (
                                <button
                                    key={id}
                                    type="button"
                                    aria-current={id === current ? 'page' : undefined}
                                    disabled={busy}
                                    onClick={() => choose(id)}
                                >
                                    {icon}
                                    {title}
                                </button>
                            ),
                    )}
                </nav>
                {/* Stands in the heading, but the Tab key comes to the sections first. */}
                <button
                    type="button"
                    className="button-secondary desktop-event-close"
                    disabled={busy}
                    onClick={() => onClose()}
                >
                    Закрыть состав
                </button>
                <div className="desktop-event-content">
                    <OfficeProvider roster={roster} role={office.role}>
                        <ScoreExchange
                            roster={roster}
                            enabled={isLocal}
                            summarized={shown !== 'exchange' && !isJumping}
                            onOpen={() => showWithFocus('exchange')}
                        >
                            {offered.map(
                                (section) =>
                                    // Editors of programs hold unsaved work and stay; other pages start anew each time.
                                    (section.id === shown || staysCreated(section)) && (
                                        <section
                                            key={section.id}
                                            className="desktop-event-panel"
                                            id={sectionElementId(section.id)}
                                            aria-label={section.label ?? section.title}
                                            tabIndex={-1}
                                            hidden={section.id !== shown}
                                        >
                                            {renderContent(section)}
                                            {section.id === 'backup' && props.handoffControls}
                                        </section>
                                    ),
                            )}
                        </ScoreExchange>
                    </OfficeProvider>
                </div>
            </div>
        </section>
    );
}

const sectionElementId = (section: SectionId) => `desktop-event-${section}`;
