#include "MainWindow.h"

#include "Printing.h"

#include <QAction>
#include <QApplication>
#include <QFileDialog>
#include <QIcon>
#include <QMessageBox>
#include <QTimer>
#include <QWebEngineSettings>

#include <utility>

using namespace std::chrono_literals;

MainWindow::MainWindow(Dispatcher& dispatcher)
    : m_page(&m_profile, dispatcher)
    , m_bridge(m_page, m_page_server, dispatcher)
{
    m_profile.installUrlSchemeHandler(PageServer::scheme, &m_page_server);

    // A page whose process ends cannot close its workspace itself.
    QObject::connect(&m_page, &QWebEnginePage::renderProcessTerminated, &m_view, [&] {
        m_bridge.forget_bodies();
        dispatcher.close_workspace([this] { QMetaObject::invokeMethod(&m_view, [this] { load_page(); }); });
    });

    QObject::connect(&m_view, &QWebEngineView::printRequested, &m_view, [&] {
        PaperCopy::read_name(m_page, [&](QString const& name) {
            if (QApplication::activeModalWidget()) // the button was pressed twice
                return;
            auto const listing = dispatcher.list_files(); // to print into one of them
            print_page(m_view, m_page_server, name);
        });
    });

    QObject::connect(&m_bridge, &CommandBridge::closing_question_changed, &m_view, [&](QString const& question) { m_page.closing_question = question; });

    // The page has codes to copy. It can't read what others have put there.
    m_page.settings()->setAttribute(QWebEngineSettings::JavascriptCanAccessClipboard, true);
    QObject::connect(&m_page, &QWebEnginePage::windowCloseRequested, &m_view, [&] {
        if (m_closing)
            return;
        m_view.hide();
        // The program ends with the last of its lockers, so that what is being saved or printed still comes out, but doesn't wait for
        // a printing system that never answers.
        m_until_closed = std::make_unique<QEventLoopLocker>();
        QTimer::singleShot(3min, [] { QCoreApplication::exit(); });
        m_closing = BackgroundJob::start("close", [&](std::stop_token const&) -> Result<> {
            dispatcher.close();
            QMetaObject::invokeMethod(&m_view, [this] { m_until_closed.reset(); });
            return {};
        });
        if (!*m_closing)
            m_until_closed.reset();
    });

    m_view.setWindowTitle("Trevalon — секретариат");
    m_view.setWindowIcon(QIcon(":/shell/icon.png"));
    m_view.setMinimumSize(640, 520);
    m_view.resize(1040, 720);
    offer_text_menu();
    load_page();
    m_view.show();
}

bool MainWindow::Page::javaScriptConfirm(QUrl const&, QString const& question)
{
    auto* view = QWebEngineView::forPage(this);
    return QMessageBox::question(view, view->windowTitle(), std::exchange(m_is_closing, false) ? closing_question : question, QMessageBox::Yes | QMessageBox::No, QMessageBox::No)
        == QMessageBox::Yes;
}

QStringList MainWindow::Page::chooseFiles(FileSelectionMode, QStringList const&, QStringList const& extensions)
{
    auto const listing = m_dispatcher.list_files();
    auto const filter = QString("Подходящие файлы (*%1)").arg(extensions.join(" *"));
    auto const extension = extensions.value(0);
    auto const backup = m_dispatcher.find_backup_to_restore(extension.toStdString());
    auto& place = backup ? m_backup_places[extension] : m_place;
    auto beginning = place.folder;
    if (backup) { // it lies where nobody would look for it
        QFileInfo const newest(QFile::decodeName(backup->c_str()));
        if (newest.lastModified() > place.chosen_at || !QFileInfo::exists(place.folder))
            place.folder = newest.path();
        // The names don't tell which one is the newest, so it is chosen already.
        beginning = place.folder == newest.path() ? newest.filePath() : place.folder;
    }
    auto const file = QFileDialog::getOpenFileName(QWebEngineView::forPage(this), "Выбрать файл", beginning, filter);
    if (file.isEmpty())
        return {};
    place = { QFileInfo(file).path(), QDateTime::currentDateTime() };
    // The files of a competition lie together, but for those that the program keeps itself.
    if (!place.folder.startsWith(QFile::decodeName(m_dispatcher.data_folder().c_str())))
        m_place = place;
    return { file };
}

void MainWindow::offer_text_menu()
{
    struct Item {
        QWebEnginePage::WebAction action;
        char const* text;
    };
    for (auto [action, text] : {
             Item { QWebEnginePage::Cut, "Вырезать" },
             Item { QWebEnginePage::Copy, "Копировать" },
             Item { QWebEnginePage::Paste, "Вставить" },
             Item { QWebEnginePage::SelectAll, "Выделить всё" },
         }) {
        m_page.action(action)->setText(text);
        m_view.addAction(m_page.action(action));
    }
    m_view.setContextMenuPolicy(Qt::ActionsContextMenu);
}

void MainWindow::load_page()
{
    m_view.load(QUrl(TREVALON_DEV_PAGE ? "http://localhost:1420/" : "trevalon://office/index.html"));
}
