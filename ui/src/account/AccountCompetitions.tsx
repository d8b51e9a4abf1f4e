import { useEffect, useRef, useState } from 'react';
import { Busy, useBusy } from '../client/busy';
import type { AccountCompetition, AccountStatus } from '../client/records';
import { ActionProblem } from '../client/useAction';
import { normalizeSearchText } from '../competition/search';
import type { OpenCompetition } from '../competition/useCompetitions';
import { AccountCompetitionItem, type PrepareManaged } from './AccountCompetitionItem';
import { channelNames, channelOf, type Account } from './useAccount';
import './account.css';

interface Props {
    account: Account;
    local: 'open' | 'closed' | 'unavailable'; // whether a competition of this computer is open, or none can be
    onLogin: () => void;
    onImport: OpenCompetition;
    onPrepareManaged: PrepareManaged;
}

// The competitions that the account may work with.
export function AccountCompetitions(props: Props) {
    const { account, onLogin } = props;
    const { view, pending } = account;
    const channel = channelOf(view);
    const [search, setSearch] = useState<Search>(noSearch); // stays while the list is read again
    useEffect(() => setSearch(noSearch), [channel]);
    if (view.kind === 'connected') return <CompetitionList key={channel} {...props} {...{ view, search, setSearch }} />;
    if (view.kind === 'loading') {
        return (
            <div className="card desktop-account-card">
                <p role="status">Проверяем состояние кабинета…</p>
            </div>
        );
    }

    const mayRefresh = view.kind === 'offline' || view.kind === 'needsRefresh';
    return (
        <section className="desktop-account">
            <div className="card desktop-account-card">
                <h2>{headings[view.kind]}</h2>
                {channel && <p className="desktop-account-channel">{channelNames[channel]}</p>}
                <p className="muted">
                    Подключение нужно для получения состава. Сохранённые соревнования открываются без сети.
                </p>
                <div className="desktop-account-actions">
                    <button type="button" disabled={pending !== null} onClick={mayRefresh ? account.refresh : onLogin}>
                        {!mayRefresh
                            ? 'Открыть кабинет'
                            : pending === 'refresh'
                              ? 'Обновляем…'
                              : 'Проверить связь и доступ'}
                    </button>
                </div>
            </div>
            <ActionProblem action={account.action} />
        </section>
    );
}

const headings = {
    offline: 'Нет связи с кабинетом',
    needsRefresh: 'Доступ нужно проверить',
    signedOut: 'Войдите в кабинет',
    secondFactor: 'Войдите в кабинет',
};

const filters = { active: 'Актуальные', history: 'Завершённые и отменённые', all: 'Все' };
type Filter = keyof typeof filters;

interface Search {
    filter: Filter;
    query: string;
}

const noSearch: Search = { filter: 'active', query: '' };

const isHistory = ({ status }: AccountCompetition) => status === 'finished' || status === 'cancelled';

function select(competitions: AccountCompetition[], { filter, query }: Search) {
    const words = normalizeSearchText(query).split(/\s+/);
    return competitions.filter((competition) => {
        if (filter !== 'all' && isHistory(competition) !== (filter === 'history')) return false;
        const text = normalizeSearchText(`${competition.name} ${competition.venue ?? ''}`);
        return words.every((word) => text.includes(word));
    });
}

interface ListProps extends Props {
    view: Extract<AccountStatus, { kind: 'connected' }>;
    search: Search;
    setSearch: (search: Search) => void;
}

function CompetitionList(props: ListProps) {
    const { account, view, search, setSearch, local, onLogin, onImport, onPrepareManaged } = props;
    const [managedId, setManagedId] = useState<string | null>(null); // to be prepared by the account
    const searchInput = useRef<HTMLInputElement>(null);
    const { pending, preparation } = account;
    const { competitions } = view;
    const busy = useBusy() || pending !== null;
    const shown = select(competitions, search);

    // A roster that is being prepared does not go on where nobody sees it.
    function show(search: Search) {
        const isPrepared = ({ id }: AccountCompetition) => id === preparation?.competitionId;
        if (preparation && !select(competitions, search).some(isPrepared)) account.clearPreparation();
        if (!select(competitions, search).some(({ id }) => id === managedId)) setManagedId(null);
        setSearch(search);
    }

    const refresh = (
        <button type="button" className="button-secondary" disabled={busy} onClick={account.refresh}>
            Обновить список
        </button>
    );
    return (
        <section className="desktop-account" aria-label="Доступные соревнования">
            {local === 'open' && (
                <p className="muted">
                    Чтобы сохранить состав другого соревнования, закройте открытый состав на компьютере.
                </p>
            )}
            {local === 'unavailable' && (
                <p className="muted">Проверьте доступ к локальному хранилищу в разделе «На компьютере».</p>
            )}
            <ActionProblem action={account.action} />
            {competitions.length === 0 ? (
                <div className="card desktop-account-card">
                    <p>У этого аккаунта пока нет доступных соревнований.</p>
                    <div className="desktop-account-actions">{refresh}</div>
                </div>
            ) : (
                <div className="desktop-account-tools">
                    <div className="desktop-account-search">
                        <label>
                            Название или место проведения
                            <input
                                ref={searchInput}
                                type="search"
                                disabled={busy}
                                value={search.query}
                                onChange={(event) => show({ ...search, query: event.target.value })}
                            />
                        </label>
                        {refresh}
                    </div>
                    <fieldset className="desktop-account-filter" disabled={busy}>
                        <legend>Статус соревнования</legend>
                        {(Object.keys(filters) as Filter[]).map((id) => (
                            <label key={id}>
                                <input
                                    type="radio"
                                    name="desktop-account-filter"
                                    checked={search.filter === id}
                                    onChange={() => show({ ...search, filter: id })}
                                />
                                <span>{filters[id]}</span>
                            </label>
                        ))}
                    </fieldset>
                    <p role="status">
                        Показано {shown.length} из {competitions.length}
                    </p>
                </div>
            )}
            {competitions.length > 0 && shown.length === 0 && (
                <div className="card desktop-account-card">
                    <p>
                        {search.query.trim()
                            ? 'По этому запросу ничего не найдено.'
                            : 'В этом разделе пока нет соревнований.'}
                    </p>
                    <div className="desktop-account-actions">
                        <button
                            type="button"
                            className="button-secondary"
                            disabled={busy}
                            onClick={() => {
                                show({ filter: 'all', query: '' });
                                searchInput.current?.focus();
                            }}
                        >
                            Сбросить фильтры
                        </button>
                    </div>
                </div>
            )}
            {shown.length > 0 && (
                <Busy value={busy}>
                    <ul className="desktop-account-event-list" aria-label="Список соревнований">
                        {shown.map((competition) => (
                            <AccountCompetitionItem
                                key={competition.id}
                                account={account}
                                competition={competition}
                                mayPrepare={local === 'closed'}
                                onLogin={onLogin}
                                onImport={onImport}
                                isManaged={managedId === competition.id}
                                onManage={(wanted) => setManagedId(wanted ? competition.id : null)}
                                secondFactorPassed={view.secondFactorPassed}
                                onPrepareManaged={(operatorCode) =>
                                    onPrepareManaged({
                                        competitionId: competition.id,
                                        channel: view.channel,
                                        operatorCode,
                                    })
                                }
                            />
                        ))}
                    </ul>
                </Busy>
            )}
        </section>
    );
}
