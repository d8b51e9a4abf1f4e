import { ActionProblem } from '../client/useAction';
import { AccountLoginForm, SecondFactorForm } from './forms';
import { channelNames, type Account } from './useAccount';
import './account.css';

// The page «Кабинет»: who is signed in, or the way to it.
export function AccountPanel({ account, onCompetitions }: { account: Account; onCompetitions: () => void }) {
    return (
        <section className="desktop-account" aria-label="Веб-кабинет">
            <AccountCard account={account} onCompetitions={onCompetitions} />
            <ActionProblem action={account.action} />
        </section>
    );
}

function AccountCard({ account, onCompetitions }: { account: Account; onCompetitions: () => void }) {
    const { view, pending } = account;
    if (view.kind === 'loading') return <p role="status">Проверяем состояние кабинета…</p>;
    if (view.kind === 'signedOut') return <AccountLoginForm account={account} view={view} />;
    if (view.kind === 'secondFactor') return <SecondFactorForm key={view.channel} account={account} view={view} />;

    const connected = view.kind === 'connected' ? view : null;
    const busy = pending !== null;
    return (
        <div className="card desktop-account-card">
            <h2>{connected?.name ?? (view.kind === 'offline' ? 'Нет связи с кабинетом' : 'Нужно обновить доступ')}</h2>
            <dl className="desktop-account-security">
                <div>
                    <dt>Канал</dt>
                    <dd>{channelNames[view.channel]}</dd>
                </div>
                {connected && (
                    <div>
                        <dt>Второй фактор</dt>
                        <dd data-verified={connected.secondFactorPassed}>
                            {connected.secondFactorPassed ? 'Подтверждён' : 'Требуется для подготовки состава'}
                        </dd>
                    </div>
                )}
            </dl>
            {!connected && <p className="muted">Сохранённые соревнования доступны в разделе «На компьютере».</p>}
            <div className="desktop-account-actions">
                {connected && (
                    <button type="button" disabled={busy} onClick={onCompetitions}>
                        Доступные мне соревнования
                    </button>
                )}
                <button type="button" className="button-secondary" disabled={busy} onClick={account.refresh}>
                    {pending === 'refresh' ? 'Обновляем…' : 'Обновить доступ'}
                </button>
                <button type="button" className="button-secondary" disabled={busy} onClick={account.logout}>
                    {pending === 'logout' ? 'Выходим…' : 'Выйти'}
                </button>
            </div>
        </div>
    );
}

// In the window's header: which site the program speaks with. It is named on a line of its own when both don't fit on one.
export function AccountStatusBadge({ view }: { view: Account['view'] }) {
    if (!('channel' in view)) return null;
    return (
        <p className="desktop-account-connection" data-state={view.kind}>
            {connectionNames[view.kind]}&nbsp;· {channelNames[view.channel].replace(' ', '\u00a0')}
        </p>
    );
}

const connectionNames = {
    offline: 'Сайт недоступен',
    connected: 'Веб-кабинет подключён',
    secondFactor: 'Проверка веб-кабинета',
    needsRefresh: 'Проверка веб-кабинета',
};
