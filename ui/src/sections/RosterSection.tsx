import { useDeferredValue, useMemo, useRef, useState } from 'react';
import { hoursAndMinutes, instantFormatter, unknownTime } from '../base/times';
import { useBusy } from '../client/busy';
import type { DrawLanConfirmed, RosterEntry } from '../client/records';
import type { PageProps } from '../competition/pages';
import { prepareSearch } from '../competition/search';
import { useOffice } from '../coordination/Office';
import { RosterProgramCard } from './RosterProgramCard';

export function RosterSection({ roster, mode, onOpen, keptSearch }: PageProps) {
    const busy = useBusy();
    const { confirmed } = useOffice();
    const fitting = useMemo(
        () => [...confirmed.values()].filter((list) => namesOnlyOwnPairs(list, roster.entries)),
        [confirmed, roster],
    );
    const [text, setText] = useState(keptSearch.current);
    const input = useRef<HTMLInputElement>(null);
    const search = useMemo(() => prepareSearch(roster), [roster]);
    const query = useDeferredValue(text); // typing stays quick while a long list follows
    const matches = useMemo(() => search(query), [search, query]);
    const formatTime = useMemo(() => {
        const format = instantFormatter(roster.competition.timezone, hoursAndMinutes);
        return (instant: string) => format(instant) ?? unknownTime;
    }, [roster]);

    function change(text: string) {
        keptSearch.current = text;
        setText(text);
    }

    return (
        <>
            <div className="desktop-event-overview">
                <p className="muted">
                    Программ: {roster.programs.length} · Допущенных заявок: {roster.entries.length}
                </p>
                {mode !== 'handoff' && (
                    <button
                        type="button"
                        className="button-secondary"
                        disabled={busy}
                        onClick={() => onOpen('compare')}
                    >
                        Сравнить с другой выгрузкой
                    </button>
                )}
            </div>
            {roster.programs.length === 0 ? (
                <p className="muted">В составе нет программ.</p>
            ) : (
                <div className="desktop-roster-search" role="search" aria-label="Поиск по составу">
                    <label>
                        Поиск по составу
                        <input
                            ref={input}
                            type="search"
                            placeholder="Программа, спортсмен, лошадь или команда"
                            value={text}
                            disabled={busy}
                            onChange={(event) => change(event.target.value)}
                        />
                    </label>
                    {text !== '' && (
                        <button
                            type="button"
                            className="button-secondary"
                            onClick={() => {
                                change('');
                                input.current?.focus();
                            }}
                        >
                            Очистить поиск
                        </button>
                    )}
                </div>
            )}
            {roster.programs.length > 0 && matches.length === 0 && (
                <p className="muted" role="status">
                    По этому запросу в составе ничего не найдено.
                </p>
            )}
            {matches.map(({ program, entries }) => (
                <RosterProgramCard
                    key={program.id}
                    program={program}
                    entries={entries}
                    confirmed={confirmed.get(program.id)}
                    confirmedStarts={fitting.find(({ programId }) => programId === program.id)?.list.items}
                    formatTime={formatTime}
                    mode={mode}
                    onOpen={onOpen}
                />
            ))}
        </>
    );
}

// Otherwise the coordinator has another roster, and this one's own starts are shown.
function namesOnlyOwnPairs({ programId, list }: DrawLanConfirmed, entries: RosterEntry[]): boolean {
    const own = new Set(entries.filter((entry) => entry.programId === programId).map((entry) => entry.performanceId));
    return list.items.every(({ performanceId }) => own.has(performanceId));
}
