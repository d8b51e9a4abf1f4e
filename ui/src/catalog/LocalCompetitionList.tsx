import { formatDays } from '../base/times';
import type { Competitions } from '../frame/useCompetitions';
import { SavedRosterSearch } from './SavedRosterSearch';
import { copyLabel } from './copies';

export function LocalCompetitionList({ competitions }: { competitions: Competitions }) {
    const { slots, workspace, busy, saving, selection } = competitions;
    const saved = (slots.value ?? []).filter((slot) => slot.rosterImported || slot.unavailable);
    const closed = saved.filter((slot) => slot.id !== workspace?.slotId);
    const competition = workspace?.roster.competition;

    return (
        <section className="desktop-app-local" aria-label="На этом компьютере">
            {workspace && competition && (
                <article className="desktop-app-event desktop-app-event-open">
                    <div>
                        <h3>{competition.name}</h3>
                        <p>{formatDays(competition.startsOn, competition.endsOn)}</p>
                        <p>Открыт на компьютере · {copyLabel(workspace.slotId)}</p>
                    </div>
                    <div className="desktop-app-local-actions">
                        <button type="button" disabled={busy} onClick={() => competitions.setView('workspace')}>
                            Продолжить работу
                        </button>
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={busy || saving}
                            onClick={competitions.close}
                        >
                            {busy ? 'Закрываем состав…' : 'Закрыть состав'}
                        </button>
                    </div>
                </article>
            )}
            {closed.length > 0 && (
                <ul className="desktop-app-local-list" aria-label="Закрытые соревнования">
                    {closed.map((slot) => (
                        <li key={slot.id} className="desktop-app-event">
                            <h3>{copyLabel(slot.id)}</h3>
                            <p>
                                {slot.unavailable
                                    ? 'Копия недоступна. Её можно восстановить из резервного файла.'
                                    : 'Состав закрыт.'}
                            </p>
                        </li>
                    ))}
                </ul>
            )}
            {!workspace && !selection && saved.some((slot) => !slot.unavailable) && (
                <SavedRosterSearch locked={busy} onOpen={competitions.open} />
            )}
            {workspace && (
                <p className="muted">
                    Закройте открытый состав, чтобы перейти к другому соревнованию, добавить файл или восстановить
                    копию.
                </p>
            )}
        </section>
    );
}
