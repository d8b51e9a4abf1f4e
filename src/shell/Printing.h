#pragma once

#include "PaperCopy.h"
#include "base/Bytes.h"

#include <QWebEngineView>

#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>

// Asks the user for a printer, or for a PDF file, and prints the document that the page shows, under this name.
void print_page(QWebEngineView&, PageServer&, QString const& name);

// Makes a PDF of the report that the page shows, for commands that run beside the window.
class ReportPrinter : public QObject {
public:
    ReportPrinter(QWebEnginePage&, PageServer&);

    // Waits for the window. report_stale unless the page shows a report, so that none that was left or built anew is saved in
    // its place; report_writing_failed when no print comes of it.
    Result<Bytes> print();

private:
    using Outcome = std::optional<Result<Bytes>>;

    // Changes something that print waits for.
    void change(std::function<void()> const&);

    QWebEnginePage& m_page;
    PageServer& m_server;
    std::mutex m_mutex; // guards the outcomes, and whether the window is closed
    std::condition_variable m_changed;
    bool m_is_closed { false };
};
