#pragma once

#include "base/Bytes.h"
#include "base/Result.h"

#include <QWebEngineView>

#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>

// Asks the user for a printer and prints the shown page on it.
void print_page(QWebEngineView&);

// Makes a PDF of the report that the page shows, for commands that run beside the window.
class ReportPrinter : public QObject {
public:
    explicit ReportPrinter(QWebEnginePage&);

    // Waits for the window. report_stale unless the page shows a report from the beginning to the end, so that no page that
    // was left or built anew is saved in its place; report_writing_failed when no print comes of it in two minutes.
    Result<Bytes> print();

private:
    using Outcome = std::optional<Result<Bytes>>;

    void start(std::shared_ptr<Outcome> const&);
    void check_page(std::shared_ptr<Outcome> const&, std::function<void()> then);
    // Changes something that print waits for.
    void change(std::function<void()> const&);

    QWebEnginePage& m_page;
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::size_t m_lost_pages { 0 };
    bool m_is_closed { false };
};
