#pragma once

#include "CommandBridge.h"
#include "PageServer.h"
#include "base/BackgroundJob.h"

#include <QCloseEvent>
#include <QDir>
#include <QEventLoopLocker>
#include <QWebEngineProfile>
#include <QWebEngineView>

#include <map>
#include <memory>
#include <optional>

// The program's one window. It shows the interface and nothing else: other addresses, new windows and downloads are
// refused, and the page cannot be loaded again by its user.
class MainWindow {
public:
    explicit MainWindow(Dispatcher&);

private:
    class Page : public QWebEnginePage {
    public:
        Page(QWebEngineProfile* profile, Dispatcher& dispatcher)
            : QWebEnginePage(profile)
            , m_dispatcher(dispatcher)
        {
        }

        // The page may hold what is not saved. windowCloseRequested follows unless the user then wants to stay.
        void request_close()
        {
            m_is_closing = true;
            triggerAction(RequestClose);
        }

        // The engine has a text of its own for a page that does not want to be closed. This one is shown in its place.
        QString closing_question;

    private:
        // Where files were last chosen.
        struct Place {
            QString folder;
            QDateTime chosen_at;
        };

        // Only the program itself loads a page. Links, forms, scripts and dropped files do not.
        bool acceptNavigationRequest(QUrl const&, NavigationType type, bool) override
        {
            if (TREVALON_DEV_PAGE && type == NavigationTypeRedirect) { // location.reload(), after a change of the page
                m_dispatcher.close_workspace([] {});
                return true;
            }
            return type == NavigationTypeTyped;
        }

        // One file, of the types that the page's field names by their extensions.
        QStringList chooseFiles(FileSelectionMode, QStringList const&, QStringList const& extensions) override;

        bool javaScriptConfirm(QUrl const&, QString const& question) override;

        Dispatcher& m_dispatcher;
        bool m_is_closing { false };
        Place m_place { QDir::homePath(), {} };
        std::map<QString, Place> m_backup_places; // by extension, on a computer that has backups of its own
    };

    class View : public QWebEngineView {
    public:
        explicit View(Page& page)
            : QWebEngineView(&page)
            , m_page(page)
        {
        }

    private:
        void closeEvent(QCloseEvent* event) override
        {
            event->ignore();
            m_page.request_close();
        }

        Page& m_page;
    };

    void load_page();
    // In place of the engine's menu under the right mouse button, which is a browser's.
    void offer_text_menu();

    PageServer m_page_server;
    QWebEngineProfile m_profile; // without a name it keeps nothing on disk
    Page m_page;
    View m_view { m_page };
    CommandBridge m_bridge;
    std::unique_ptr<QEventLoopLocker> m_until_closed;
    std::optional<Result<BackgroundJob>> m_closing; // reports of the last commands are still printed meanwhile
};
