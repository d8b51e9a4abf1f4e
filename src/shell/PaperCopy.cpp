/*
 * Takes a document's HTML from the shown page, loads it into a hidden page and prints that to a
 * PDF. Each step starts the next from a callback: the script's answer leads to print, and the
 * loaded copy to printToPdf. Success, failure, a lost render process and the time limit end in
 * finish, which can therefore be reached more than once.
 */
#include "PaperCopy.h"

#include "Scripts.h"

#include <QPointer>
#include <QTimer>
#include <QWebEngineSettings>

using namespace std::chrono_literals;

static QString call_script(QString const& call)
{
    // The script must end in an expression to which a call such as .readName() can be appended.
    return read_script(":/shell/paper.js") + call;
}

void PaperCopy::read_name(QWebEnginePage& shown, std::function<void(QString const&)> receive)
{
    // Later, since the receiver may wait for the user, and the engine would wait for the receiver.
    shown.runJavaScript(call_script(".readName()"), [&shown, receive = std::move(receive)](QVariant const& name) {
        QTimer::singleShot(0, &shown, [receive, name = name.toString()] { receive(name); });
    });
}

PaperCopy::PaperCopy(QWebEnginePage& shown, PageServer& server, char const* selector, Paper paper, Receive receive)
    : QObject(&shown)
    , m_server(server)
    , m_page(shown.profile())
    , m_paper(std::move(paper))
    , m_receive(std::move(receive))
{
    auto const give_up = [this] { finish(fail(ErrorCode::report_writing_failed)); };
    connect(&shown, &QWebEnginePage::renderProcessTerminated, this, give_up);
    connect(&m_page, &QWebEnginePage::renderProcessTerminated, this, give_up);
    QTimer::singleShot(2min, this, give_up);

    if (shown.renderProcessPid() == 0) { // it would never answer
        give_up();
        return;
    }

    // The page calls back as late as in its destructor.
    shown.runJavaScript(call_script(QString(".copyPage('%1')").arg(selector)), [self = QPointer(this)](QVariant const& html) {
        if (self && html.isNull())
            self->finish(fail(ErrorCode::report_stale));
        else if (self)
            self->print(html.toString());
    });
}

void PaperCopy::print(QString const& html)
{
    connect(&m_page, &QWebEnginePage::loadFinished, this, [this](bool is_loaded) {
        if (!is_loaded)
            return finish(fail(ErrorCode::report_writing_failed));
        auto const take_pdf = [self = QPointer(this)](QByteArray const& pdf) {
            if (self)
                self->finish(pdf.isEmpty() ? fail(ErrorCode::report_writing_failed) : Result<QByteArray>(pdf));
        };
        m_page.printToPdf(take_pdf, m_paper.layout, m_paper.pages);
    });
    // Set before the load, so that no script in the document runs again in the copy.
    m_page.settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, false);
    m_page.load(m_server.offer(html.toUtf8()));
}

void PaperCopy::finish(Result<QByteArray> pdf)
{
    // Emptied before the call, so that the time limit or a second failure finds nothing left to
    // call.
    if (auto const receive = std::exchange(m_receive, {}))
        receive(std::move(pdf));
    // Not at once, since finish can run within the constructor or within a signal of m_page, which
    // is a member.
    deleteLater();
}
