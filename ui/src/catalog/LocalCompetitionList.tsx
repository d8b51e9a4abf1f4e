import { BackupRestoreForm } from '../backup/BackupRestoreForm';
import { formatDays } from '../base/times';
import { useBusy } from '../client/busy';
import type { Competitions, Selection } from '../competition/useCompetitions';
import { RosterForm } from '../roster/RosterForm';
import { SavedRosterSearch } from './SavedRosterSearch';
import { copyLabel, describeDates, operatorCopyLabel } from './copies';
import { ManagedCopies } from './ManagedCopies';
import { enter, isSame } from './selection';

interface Props {
    competitions: Competitions;
    onAccountCompetitions: () => void;
    concealed: boolean;
    mayRenew: boolean;
    onLogin: () => void;
}

export function LocalCompetitionList(props: Props) {
    const { competitions, onAccountCompetitions, concealed, mayRenew, onLogin } = props;
    const { slots, dates, workspace, selection, open } = competitions;
    const busy = useBusy();
    const saved = (slots.value ?? []).filter((slot) => slot.rosterImported || slot.unavailable);
    const closed = saved.filter((slot) => slot.id !== workspace?.slotId);
    const competition = workspace?.roster.competition;

    const additions = [
        ['import', 'Выбрать файл состава', <RosterForm mode="import" onOpen={open} />],
        [
            'restore',
            'Восстановить из копии',
            <BackupRestoreForm
                onRestore={open}
                onCancel={() => {
                    competitions.setSelection(null);
                    document.getElementById(additionId('restore'))?.focus();
                }}
            />,
        ],
    ] as const;

    // At most one form is open in the whole catalog.
    const toggle = (form: Selection) => competitions.setSelection(isSame(form, selection) ? null : form);

    return (
        <section className="desktop-app-local" aria-label="На этом компьютере">
            {workspace && concealed && <p role="status">Завершаем автономный доступ…</p>}
            {workspace && competition && !concealed && (
                <article className="desktop-app-event desktop-app-event-open">
                    <div>
                        <h3>{competition.name}</h3>
                        <p>{formatDays(competition.startsOn, competition.endsOn)}</p>
                        <p>
                            Открыт на компьютере ·{' '}
                            {(workspace.access ? operatorCopyLabel : copyLabel)(workspace.slotId)}
                        </p>
                        <p>{describeDates(dates, workspace.slotId)}</p>
                    </div>
                    <div className="desktop-app-local-actions">
                        <button type="button" disabled={busy} onClick={() => competitions.setView('workspace')}>
                            Продолжить работу
                        </button>
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={busy}
                            onClick={() => competitions.close()}
                        >
                            {busy ? 'Закрываем состав…' : 'Закрыть состав'}
                        </button>
                    </div>
                </article>
            )}
            {!workspace && saved.length === 0 && !competitions.managed.value?.length && (
                <div className="desktop-app-empty desktop-app-first-event">
                    <h3>Подготовьте первое соревнование</h3>
                    <p>Откройте список из кабинета или добавьте полученный файл состава.</p>
                    <button type="button" disabled={busy} onClick={onAccountCompetitions}>
                        Выбрать из кабинета
                    </button>
                </div>
            )}
            <ManagedCopies {...{ competitions, mayRenew, onLogin }} onToggle={toggle} />
            {closed.length > 0 && (
                <ul className="desktop-app-local-list" aria-label="Закрытые соревнования">
                    {closed.map((slot) => {
                        const form = { kind: 'open', slotId: slot.id } as const;
                        const expanded = !workspace && isSame(form, selection);
                        return (
                            <li key={slot.id} className="desktop-app-event">
                                <div className="desktop-app-local-row">
                                    <div>
                                        <h3>{copyLabel(slot.id)}</h3>
                                        <p>
                                            {slot.unavailable
                                                ? 'Копия недоступна. Её можно восстановить из резервного файла.'
                                                : 'Состав закрыт.'}
                                        </p>
                                        {!slot.unavailable && <p>{describeDates(dates, slot.id)}</p>}
                                    </div>
                                    <button
                                        type="button"
                                        className="button-secondary"
                                        aria-expanded={expanded}
                                        disabled={busy || workspace !== null || slot.unavailable}
                                        onClick={() => toggle(form)}
                                    >
                                        {expanded ? 'Скрыть ввод кода' : 'Открыть по коду'}
                                    </button>
                                </div>
                                {expanded && (
                                    <div ref={enter}>
                                        <RosterForm mode="open" slotId={slot.id} onOpen={open} />
                                    </div>
                                )}
                            </li>
                        );
                    })}
                </ul>
            )}
            {!workspace && !selection && saved.some((slot) => !slot.unavailable) && (
                <SavedRosterSearch dates={dates} onOpen={open} />
            )}
            {workspace ? (
                <p className="muted">
                    Закройте открытый состав, чтобы перейти к другому соревнованию, добавить файл или восстановить
                    копию.
                </p>
            ) : (
                <section className="desktop-app-add" aria-labelledby="local-add-title">
                    <h2 id="local-add-title">Добавить соревнование</h2>
                    <div className="desktop-app-add-actions">
                        {additions.map(([kind, label]) => (
                            <button
                                key={kind}
                                id={additionId(kind)}
                                type="button"
                                className="button-secondary"
                                aria-expanded={selection?.kind === kind}
                                disabled={busy}
                                onClick={() => toggle({ kind })}
                            >
                                {label}
                            </button>
                        ))}
                    </div>
                    {additions.map(
                        ([kind, , form]) =>
                            selection?.kind === kind && (
                                <div key={kind} ref={enter}>
                                    {form}
                                </div>
                            ),
                    )}
                </section>
            )}
        </section>
    );
}

const additionId = (kind: string) => `local-add-${kind}`;
