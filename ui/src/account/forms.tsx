import { useEffect, useRef, useState, type FormEvent } from 'react';
import { useLaterFocus } from '../base/focus';
import type { AccountStatus } from '../client/records';
import { cleanPaste, unspaced } from '../controls/unspaced';
import { secretField } from './failures';
import { channelNames, type Account, type Channel } from './useAccount';

type View<Kind> = Extract<AccountStatus, { kind: Kind }>;

export function AccountLoginForm({ account, view }: { account: Account; view: View<'signedOut'> }) {
    const channel = useRef<HTMLSelectElement>(null);
    const email = useRef<HTMLInputElement>(null);
    const password = useRef<HTMLInputElement>(null);
    const busy = account.pending !== null;

    function submit(event: FormEvent) {
        event.preventDefault();
        account.login(channel.current!.value as Channel, email.current!.value, () => takeValue(password.current!));
    }

    return (
        <form className="card desktop-account-card desktop-account-form" onSubmit={submit}>
            <h2>Войти в Trevalon</h2>
            {view.logoutConfirmed === false && (
                <p role="status">
                    Сеанс на компьютере закрыт. Чтобы завершить его на сервере, откройте список сеансов в веб-кабинете.
                </p>
            )}
            <label>
                Канал
                <select ref={channel} disabled={busy} onChange={() => takeValue(password.current!)}>
                    {Object.entries(channelNames).map(([id, name]) => (
                        <option key={id} value={id}>
                            {name}
                        </option>
                    ))}
                </select>
            </label>
            <label>
                Электронная почта
                <input ref={email} type="email" autoComplete="username" maxLength={320} required disabled={busy} />
            </label>
            <label>
                Пароль
                <input
                    {...account.action.field(secretField)}
                    ref={password}
                    type="password"
                    autoComplete="current-password"
                    maxLength={200}
                    required
                    disabled={busy}
                />
            </label>
            <div className="desktop-account-actions">
                <button type="submit" disabled={busy}>
                    {account.pending === 'login' ? 'Входим…' : 'Войти'}
                </button>
            </div>
        </form>
    );
}

export function SecondFactorForm({ account, view }: { account: Account; view: View<'secondFactor'> }) {
    const [isRecovery, setRecovery] = useState(false);
    const input = useRef<HTMLInputElement>(null);
    const focusLater = useRef(useLaterFocus());
    useEffect(() => focusLater.current(() => input.current), [isRecovery]);
    const busy = account.pending !== null;

    function submit(event: FormEvent) {
        event.preventDefault();
        account.confirmFactor(() => takeValue(input.current!).trim(), isRecovery);
    }

    return (
        <form className="card desktop-account-card desktop-account-form" onSubmit={submit}>
            <p className="desktop-account-channel">{channelNames[view.channel]}</p>
            <h2>Подтвердите вход</h2>
            <label key={String(isRecovery)}>
                {isRecovery ? 'Резервный код' : 'Код из приложения'}
                <input
                    {...account.action.field(secretField)}
                    {...(isRecovery ? recoveryCode : applicationCode)}
                    ref={input}
                    required
                    disabled={busy}
                />
            </label>
            <div className="desktop-account-actions">
                <button type="submit" disabled={busy}>
                    {account.pending === 'factor' ? 'Проверяем…' : 'Подтвердить'}
                </button>
                {view.recoveryAvailable && (
                    <button
                        type="button"
                        className="button-secondary"
                        disabled={busy}
                        onClick={() => setRecovery(!isRecovery)}
                    >
                        {isRecovery ? 'Код из приложения' : 'Использовать резервный код'}
                    </button>
                )}
                <button type="button" className="button-secondary" disabled={busy} onClick={account.logout}>
                    Отменить вход
                </button>
            </div>
        </form>
    );
}

const recoveryCode = {
    type: 'password',
    maxLength: 40,
    autoComplete: 'off',
    onPaste: cleanPaste((text) => text.trim()),
};
const applicationCode = {
    type: 'text',
    inputMode: 'numeric',
    pattern: '[0-9]{6}',
    maxLength: 6,
    autoComplete: 'one-time-code',
    ...unspaced,
} as const;

// A secret stays in its field only until it is sent.
function takeValue(input: HTMLInputElement) {
    const { value } = input;
    input.value = '';
    return value;
}
