#pragma once

#include "PageServer.h"
#include "base/Result.h"

#include <QEventLoopLocker>
#include <QPageLayout>
#include <QPageRanges>
#include <QWebEnginePage>

#include <functional>

// Makes a PDF of the document for paper that a page shows, in a copy of it that nobody sees: the engine lays out a long
// document for seconds, in which the page itself could do nothing. Begins at once, and deletes itself at its end, before which
// the program does not end.
class PaperCopy : public QObject {
public:
    using Receive = std::function<void(Result<QByteArray>)>;

    struct Paper {
        QPageLayout layout;
        QPageRanges pages; // none: all
    };

    // Calls back with the name of the document that the page shows, which can also be the name of a file, without its ending.
    static void read_name(QWebEnginePage& shown, std::function<void(QString const&)> receive);

    // Calls back once, within two minutes, unless the page is destroyed before. report_stale when it shows no document that
    // matches the selector; report_writing_failed for every other failure.
    PaperCopy(QWebEnginePage& shown, PageServer&, char const* selector, Paper, Receive);

private:
    void print(QString const& html);
    void finish(Result<QByteArray>);

    PageServer& m_server;
    QWebEnginePage m_page;
    Paper m_paper;
    Receive m_receive;
    QEventLoopLocker m_program;
};
