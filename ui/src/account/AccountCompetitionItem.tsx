import { useState, type ReactNode } from 'react';
import { formatDays } from '../base/times';
import { intoView } from '../base/focus';
import { useBusy } from '../client/busy';
import { invokeCommand, type Arguments } from '../client/invoke';
import type { AccountCompetition, AccountPackage } from '../client/records';
import { useLoad } from '../client/useLoad';
import type { OpenCompetition } from '../competition/useCompetitions';
import { useCopying } from '../controls/useCopying';
import { OperatorCodeForm } from '../managed/OperatorCodeForm';
import type { Account, Preparation } from './useAccount';

export type PrepareManaged = (request: Arguments<'prepare_managed_workspace'>) => Promise<void>;

interface Props {
    account: Account;
    competition: AccountCompetition;
    mayPrepare: boolean;
    onLogin: () => void;
    onImport: OpenCompetition;
    isManaged: boolean; // the form for the preparation by the account is open
    onManage: (wanted: boolean) => void;
    secondFactorPassed: boolean;
    onPrepareManaged: (operatorCode: string) => Promise<void>;
}

const statusNames: Record<AccountCompetition['status'], string> = {
    draft: 'Черновик',
    published: 'Опубликовано',
    registration_open: 'Приём заявок открыт',
    registration_closed: 'Приём заявок закрыт',
    in_progress: 'Идёт соревнование',
    finished: 'Завершено',
    cancelled: 'Отменено',
};

export function AccountCompetitionItem(props: Props) {
    const { account, competition, mayPrepare, onLogin, onImport, isManaged, onManage } = props;
    const busy = useBusy();
    const { id, name, startsOn, endsOn, venue, status } = competition;
    const preparation = account.preparation?.competitionId === id ? account.preparation : null;
    return (
        <li>
            <div className="desktop-account-event">
                <div>
                    <h3>{name}</h3>
                    <p className="desktop-account-event-meta">
                        <span>{formatDays(startsOn, endsOn)}</span>
                        {venue && <span>{venue}</span>}
                        <span data-status={status}>{statusNames[status]}</span>
                    </p>
                </div>
                {mayPrepare && (
                    <div className="desktop-account-event-actions">
                        <button
                            type="button"
                            aria-expanded={isManaged}
                            disabled={busy}
                            onClick={() => {
                                account.clearPreparation();
                                onManage(!isManaged);
                            }}
                        >
                            Подготовить по аккаунту
                        </button>
                        <button
                            type="button"
                            className="button-secondary"
                            aria-expanded={preparation !== null}
                            disabled={busy}
                            onClick={() => {
                                onManage(false);
                                if (preparation) account.clearPreparation();
                                else void account.checkAccess(id);
                            }}
                        >
                            Пакет и код переноса
                        </button>
                    </div>
                )}
            </div>
            {mayPrepare && isManaged && (
                <div className="desktop-account-preparation" ref={intoView}>
                    {props.secondFactorPassed ? (
                        <OperatorCodeForm
                            allowNew
                            forNewCopy
                            label="Подготовить соревнование"
                            hint="Сохраните состав на этом компьютере, чтобы открыть его личным кодом оператора без интернета."
                            failures={{
                                roster_conflict:
                                    'Это соревнование уже есть на этом компьютере. Откройте его копию в разделе «На компьютере».',
                            }}
                            fallback="Не удалось подготовить соревнование по аккаунту. Проверьте право на событие и подключение."
                            onSubmit={props.onPrepareManaged}
                        />
                    ) : (
                        <SecondFactorNeeded onLogin={onLogin} />
                    )}
                </div>
            )}
            {mayPrepare && preparation && (
                <div className="desktop-account-preparation" ref={intoView}>
                    <PreparationSteps
                        account={account}
                        preparation={preparation}
                        onLogin={onLogin}
                        onImport={onImport}
                    />
                </div>
            )}
        </li>
    );
}

const askWhetherPrepared = () => invokeCommand('can_prepare_managed_workspaces');

// Nobody has to set up a second factor for what the program doesn't do.
function SecondFactorNeeded({ onLogin }: { onLogin: () => void }) {
    const busy = useBusy();
    const { value: isPrepared, loading } = useLoad(askWhetherPrepared, '');
    if (loading) return null;
    if (isPrepared === false) {
        return <p>Эта программа не готовит соревнования по аккаунту. Нажмите «Пакет и код переноса».</p>;
    }
    return (
        <>
            <p>Для подготовки по аккаунту войдите с подтверждённым вторым фактором.</p>
            <button type="button" disabled={busy} onClick={onLogin}>
                Открыть кабинет
            </button>
        </>
    );
}

type StepProps = Pick<Props, 'account' | 'onLogin' | 'onImport'>;

function PreparationSteps({ account, preparation, onLogin, onImport }: StepProps & { preparation: Preparation }) {
    const busy = useBusy();
    if (preparation.kind === 'checking') return <p role="status">Проверяем доступ к пакету…</p>;

    const cancel = (
        <button type="button" className="button-secondary" disabled={busy} onClick={account.clearPreparation}>
            Отменить подготовку
        </button>
    );
    if (preparation.kind === 'package') {
        return (
            <AccountPackagePanel
                payload={preparation.payload}
                isImporting={account.pending === 'import'}
                onSave={() => account.importPackage(onImport)}
                cancel={cancel}
            />
        );
    }

    const { access } = preparation;
    if (access.secondFactorRequired) {
        return (
            <>
                <p>
                    Подтвердите второй фактор для выдачи пакета. Если он не настроен, откройте «Безопасность» в
                    веб-кабинете и настройте его перед повторным входом.
                </p>
                <div className="draw-actions">
                    <button type="button" disabled={busy} onClick={onLogin}>
                        Открыть кабинет
                    </button>
                    {cancel}
                </div>
            </>
        );
    }
    return (
        <>
            <p>
                {access.export
                    ? 'Сайт выдаст зашифрованный состав и отдельный код для открытия без сети.'
                    : 'У этого аккаунта нет права на выдачу пакета.'}
            </p>
            <div className="draw-actions">
                {access.export && (
                    <button type="button" disabled={busy} onClick={account.download}>
                        {account.pending === 'download' ? 'Получаем пакет…' : 'Получить пакет и код'}
                    </button>
                )}
                {cancel}
            </div>
        </>
    );
}

interface PackageProps {
    payload: AccountPackage;
    isImporting: boolean;
    onSave: () => void;
    cancel: ReactNode;
}

// The roster is saved only once its code is kept elsewhere: without the code nobody opens it again.
function AccountPackagePanel({ payload, isImporting, onSave, cancel }: PackageProps) {
    const busy = useBusy();
    const [isKept, setKept] = useState(false);
    const { input, notice, copy } = useCopying('Код скопирован.', 'Код выделен. Нажмите Ctrl+C.');

    return (
        <>
            <p>Сохраните код отдельно. Он понадобится для открытия состава после перезапуска.</p>
            <label>
                Код открытия состава
                <input ref={input} readOnly value={payload.transferCode} />
            </label>
            <div className="draw-actions">
                <button type="button" className="button-secondary" disabled={busy} onClick={copy}>
                    Скопировать код
                </button>
            </div>
            {notice && <p role="status">{notice}</p>}
            <label className="roster-confirmation">
                <input
                    type="checkbox"
                    disabled={busy}
                    checked={isKept}
                    onChange={(event) => setKept(event.target.checked)}
                />
                Я сохранил код отдельно от состава
            </label>
            <div className="draw-actions">
                <button type="button" disabled={busy || !isKept} onClick={onSave}>
                    {isImporting ? 'Сохраняем состав…' : 'Сохранить на компьютере'}
                </button>
                {cancel}
            </div>
        </>
    );
}
