import { useEffect } from 'react';
import { AccountCompetitions } from '../account/AccountCompetitions';
import { AccountPanel, AccountStatusBadge } from '../account/AccountPanel';
import { useAccount } from '../account/useAccount';
import { Alert } from '../base/Alert';
import { CompetitionCatalog } from '../catalog/CompetitionCatalog';
import { DeviceWorkCard } from '../catalog/DeviceWorkCard';
import { Busy } from '../client/busy';
import { invokeCommand } from '../client/invoke';
import { WorkspaceInvokerProvider } from '../client/workspace';
import { useAccessWatch } from '../competition/useAccessWatch';
import { useCompetitions, type View } from '../competition/useCompetitions';
import { mayClose } from '../controls/unsaved';
import { HandoffPanel } from '../managed/HandoffPanel';
import { ManagedAccessNotice, ManagedReceipt, UserChangeNotice } from '../managed/ManagedAccess';
import { CompetitionWorkspacePage } from '../sections/CompetitionWorkspacePage';

export function DesktopApp() {
    const competitions = useCompetitions();
    const { storage, workspace, receipt, view, source, notice, busy, isWorkspaceBusy } = competitions;
    // The program closes a copy on loan before it changes the user, and also when it then signs nobody in.
    const account = useAccount(() => !workspace?.access || mayClose());
    const isAccountChanging = ['login', 'factor', 'logout'].includes(account.pending ?? '');
    const { concealed, unverified } = useAccessWatch(workspace, isAccountChanging, competitions.updateAccess);
    const user = account.view.kind === 'connected' && account.view.secondFactorPassed ? account.view : null;
    const access = workspace?.access;
    const showAccount = () => competitions.setView('account');
    useEffect(() => window.scrollTo(0, 0), [view]);

    function showAccountCompetitions() {
        const wasShown = view === 'competitions' && source === 'account';
        competitions.setSource('account');
        competitions.setView('competitions');
        if (!wasShown && account.view.kind === 'connected' && account.preparation?.kind !== 'package') {
            void account.revisit();
        }
    }

    function showLocalCompetitions() {
        account.clearPreparation();
        competitions.setSource('local');
        competitions.setView('competitions');
    }

    const sources = [
        ['local', 'На компьютере', showLocalCompetitions],
        ['account', 'Доступные мне', showAccountCompetitions],
    ] as const;
    const views: [View, string][] = [
        ['competitions', 'Соревнования'],
        ['account', 'Кабинет'],
    ];
    if (workspace) views.push(['workspace', 'Рабочее соревнование']);

    return (
        <div className="desktop-app" data-handoff={access?.mode === 'handoff' || concealed}>
            <a className="desktop-app-skip" href="#desktop-main">
                Перейти к содержимому
            </a>
            <header className="desktop-app-header">
                <div className="desktop-app-identity">
                    <span className="desktop-app-brand">Trevalon</span>
                    <span className="desktop-app-product">Секретариат</span>
                </div>
                <nav className="desktop-app-navigation" aria-label="Разделы Trevalon">
                    {views.map(([id, label]) => (
                        <button
                            key={id}
                            type="button"
                            aria-current={view === id ? 'page' : undefined}
                            disabled={busy || isWorkspaceBusy || receipt !== null}
                            onClick={() =>
                                id === 'competitions' && source === 'account'
                                    ? showAccountCompetitions()
                                    : competitions.setView(id)
                            }
                        >
                            {label}
                        </button>
                    ))}
                </nav>
                <div className="desktop-account-header-status">
                    {storage !== 'ready' && (
                        <p className="desktop-app-storage" role="status">
                            {storage === 'loading' ? 'Открываем хранилище…' : 'Хранилище недоступно'}
                        </p>
                    )}
                    <AccountStatusBadge view={account.view} />
                </div>
            </header>
            <main className="desktop-app-main" id="desktop-main" tabIndex={-1}>
                <Busy value={busy}>
                    {receipt && <ManagedReceipt receipt={receipt} onFinish={competitions.finishReceipt} />}
                    {!receipt && view === 'competitions' && (
                        <div className="desktop-app-panel">
                            <h1>Соревнования</h1>
                            <nav className="desktop-account-sources" aria-label="Источники соревнований">
                                {sources.map(([id, label, show]) => (
                                    <button
                                        key={id}
                                        type="button"
                                        aria-current={source === id ? 'page' : undefined}
                                        disabled={busy}
                                        onClick={show}
                                    >
                                        {label}
                                    </button>
                                ))}
                            </nav>
                            {source === 'local' ? (
                                <CompetitionCatalog
                                    competitions={competitions}
                                    onAccountCompetitions={showAccountCompetitions}
                                    concealed={concealed}
                                    channel={user?.channel ?? null}
                                    accountBusy={account.pending !== null}
                                    onLogin={showAccount}
                                />
                            ) : (
                                <AccountCompetitions
                                    account={account}
                                    local={workspace ? 'open' : storage === 'ready' ? 'closed' : 'unavailable'}
                                    onLogin={showAccount}
                                    onImport={competitions.open}
                                    onPrepareManaged={(request) =>
                                        competitions.receiveAccess(() =>
                                            invokeCommand('prepare_managed_workspace', request),
                                        )
                                    }
                                />
                            )}
                        </div>
                    )}
                    {!receipt && view === 'account' && (
                        <div className="desktop-app-panel">
                            <h1>Кабинет</h1>
                            {workspace && access && <UserChangeNotice epoch={workspace.epoch} />}
                            <AccountPanel account={account} onCompetitions={showAccountCompetitions} />
                            <DeviceWorkCard
                                isOpen={workspace !== null}
                                hasSaved={
                                    (competitions.managed.value ?? []).length > 0 ||
                                    (competitions.slots.value ?? []).some((slot) => slot.rosterImported)
                                }
                                onContinue={() => {
                                    showLocalCompetitions();
                                    if (workspace) competitions.setView('workspace');
                                }}
                            />
                        </div>
                    )}
                    {workspace && !receipt && (
                        <div className="desktop-app-panel" hidden={view !== 'workspace'}>
                            {notice && <Alert>{notice}</Alert>}
                            {concealed && <p role="status">Завершаем автономный доступ…</p>}
                            {/* What is typed stays, in case the access goes on. */}
                            <div inert={busy} hidden={concealed}>
                                <WorkspaceInvokerProvider
                                    key={workspace.epoch}
                                    epoch={workspace.epoch}
                                    onBusyChange={competitions.setWorkspaceBusy}
                                >
                                    <CompetitionWorkspacePage
                                        roster={workspace.roster}
                                        mode={access?.mode ?? 'local'}
                                        deferExchange={account.pending !== null}
                                        onClose={competitions.close}
                                        onManagedUpdated={competitions.addManaged}
                                        accessNotice={
                                            access && (
                                                <ManagedAccessNotice
                                                    access={access}
                                                    unverified={unverified}
                                                    onLogin={'isOver' in account.view ? showAccount : undefined}
                                                />
                                            )
                                        }
                                        handoffControls={
                                            access?.mode === 'handoff' && (
                                                <Busy value={busy || isWorkspaceBusy || account.pending !== null}>
                                                    <HandoffPanel
                                                        successor={user?.name ?? null}
                                                        onLogin={showAccount}
                                                        onAccept={competitions.acceptHandoff}
                                                    />
                                                </Busy>
                                            )
                                        }
                                    />
                                </WorkspaceInvokerProvider>
                            </div>
                        </div>
                    )}
                </Busy>
            </main>
        </div>
    );
}
