import { useEffect } from 'react';
import { CompetitionCatalog } from '../catalog/CompetitionCatalog';
import { WorkspaceInvokerProvider } from '../client/workspace';
import { CompetitionWorkspacePage } from '../competition/CompetitionWorkspacePage';
import { useCompetitions, type View } from './useCompetitions';

export function DesktopApp() {
    const competitions = useCompetitions();
    const { storage, workspace, view, notice, busy, saving } = competitions;
    useEffect(() => window.scrollTo(0, 0), [view]);

    const views: [View, string][] = [['competitions', 'Соревнования']];
    if (workspace) views.push(['workspace', 'Рабочее соревнование']);

    return (
        <div className="desktop-app">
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
                            disabled={busy || saving}
                            onClick={() => competitions.setView(id)}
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
                </div>
            </header>
            <main className="desktop-app-main" id="desktop-main" tabIndex={-1}>
                {view === 'competitions' && (
                    <div className="desktop-app-panel">
                        <h1>Соревнования</h1>
                        <CompetitionCatalog competitions={competitions} />
                    </div>
                )}
                {workspace && (
                    <div className="desktop-app-panel" hidden={view !== 'workspace'}>
                        {notice && (
                            <p className="error" role="alert">
                                {notice}
                            </p>
                        )}
                        <div inert={busy}>
                            <WorkspaceInvokerProvider key={workspace.epoch} epoch={workspace.epoch}>
                                <CompetitionWorkspacePage
                                    roster={workspace.roster}
                                    saving={saving}
                                    onSavingChange={competitions.setSaving}
                                    onClose={competitions.close}
                                />
                            </WorkspaceInvokerProvider>
                        </div>
                    </div>
                )}
            </main>
        </div>
    );
}
