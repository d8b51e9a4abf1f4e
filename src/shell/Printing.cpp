#include "Printing.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QPainter>
#include <QPdfDocument>
#include <QPointer>
#include <QPrintDialog>
#include <QPrinter>

using namespace std::chrono_literals;

static constexpr int dots_per_inch = 300;
static constexpr QMarginsF margins { 12, 12, 12, 12 }; // in millimetres

static void print_document(QByteArray pdf, QPrinter& printer)
{
    QBuffer buffer(&pdf);
    buffer.open(QBuffer::ReadOnly);
    QPdfDocument document;
    document.load(&buffer);

    auto size = printer.pageLayout().fullRectPixels(dots_per_inch).size();
    QImage paper(size, QImage::Format_RGB32);
    QPainter painter(&printer);
    painter.setRenderHint(QPainter::LosslessImageRendering);
    for (int page = 0; page < document.pageCount(); ++page) {
        if (page > 0)
            printer.newPage();
        paper.fill(Qt::white);
        QPainter(&paper).drawImage(0, 0, document.render(page, size));
        painter.drawImage(0, 0, paper);
    }
}

void print_page(QWebEngineView& view)
{
    auto printer = std::make_shared<QPrinter>();
    printer->setResolution(dots_per_inch);
    if (QPrintDialog(printer.get(), &view).exec() != QDialog::Accepted)
        return;

    // The view's own way to a printer knows no margins.
    printer->setFullPage(true);
    auto chosen = printer->pageLayout();
    QPageLayout layout(chosen.pageSize(), chosen.orientation(), margins, QPageLayout::Millimeter);
    view.printToPdf([printer](QByteArray const& pdf) { print_document(pdf, *printer); }, layout, printer->pageRanges());
}

// Printing gives the first document for paper that is not hidden (ui/src/frame/printing.ts).
static constexpr auto shows_report = R"(
    [...document.querySelectorAll('[data-printable]')]
        .find((element) => !element.closest('[hidden]'))
        ?.matches('.desktop-report-document') === true
)";

ReportPrinter::ReportPrinter(QWebEnginePage& page)
    : m_page(page)
{
    // After either no print comes any more, and the next page as well as the end of the program waits for the last command.
    connect(&page, &QWebEnginePage::renderProcessTerminated, this, [this] { change([&] { ++m_lost_pages; }); });
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, this, [this] { change([&] { m_is_closed = true; }); });
}

Result<Bytes> ReportPrinter::print()
{
    auto const outcome = std::make_shared<Outcome>();
    std::unique_lock lock(m_mutex);
    QMetaObject::invokeMethod(this, [this, outcome] { start(outcome); });
    m_changed.wait_for(lock, 120s, [&, page = m_lost_pages] { return *outcome || m_is_closed || m_lost_pages != page; });
    if (!*outcome)
        return fail(ErrorCode::report_writing_failed);
    return std::move(**outcome);
}

// The page may call back as late as in its destructor, when this object has gone.
void ReportPrinter::start(std::shared_ptr<Outcome> const& outcome)
{
    check_page(outcome, [this, outcome] {
        auto const take_pdf = [self = QPointer(this), outcome](QByteArray const& pdf) {
            if (self)
                self->check_page(outcome, [self, outcome, pdf] { self->change([&] { *outcome = Bytes(pdf.begin(), pdf.end()); }); });
        };
        m_page.printToPdf(take_pdf, QPageLayout(QPageSize(QPageSize::A4), QPageLayout::Landscape, margins, QPageLayout::Millimeter));
    });
}

void ReportPrinter::check_page(std::shared_ptr<Outcome> const& outcome, std::function<void()> then)
{
    m_page.runJavaScript(shows_report, [self = QPointer(this), outcome, then = std::move(then)](QVariant const& is_shown) {
        if (self && is_shown.toBool())
            then();
        else if (self)
            self->change([&] { *outcome = fail(ErrorCode::report_stale); });
    });
}

void ReportPrinter::change(std::function<void()> const& change)
{
    std::lock_guard lock(m_mutex);
    change();
    m_changed.notify_all();
}
