/*
 * Prints the shown document in two ways, both through PaperCopy. print_page asks for a printer,
 * gets the PDF in a callback, and then hands it to the lp client or saves it to the chosen file.
 * ReportPrinter::print serves other threads: it posts the work to the window's thread and sleeps
 * until change brings an outcome or the program quits.
 */
#include "Printing.h"

#include <QCoreApplication>
#include <QEventLoopLocker>
#include <QMessageBox>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QProcess>
#include <QSaveFile>

static constexpr QMarginsF margins { 12, 12, 12, 12 }; // in millimetres

static void report_problem(QWidget& window, QString const& text)
{
    // Without the window, which may have been closed meanwhile, the program waits for the message to be read.
    auto* message = new QMessageBox(QMessageBox::Warning, window.windowTitle(), text, QMessageBox::Ok, window.isVisible() ? &window : nullptr);
    message->setAttribute(Qt::WA_DeleteOnClose);
    message->open();
}

static bool save_file(QString const& name, QByteArray const& content)
{
    // QSaveFile replaces the target only at commit, so a failed write leaves an older file as it
    // was.
    QSaveFile file(name);
    return file.open(QSaveFile::WriteOnly) && file.write(content) == content.size() && file.commit();
}

// What was chosen in the dialogue, as the printing system's own client takes it.
static QStringList describe_job(QPrinter const& printer)
{
    auto const layout = printer.pageLayout();
    bool const is_landscape = layout.orientation() == QPageLayout::Landscape;
    QStringList options { "media=" + layout.pageSize().key(), printer.collateCopies() ? "collate=true" : "collate=false" };
    if (is_landscape)
        options << "landscape";
    if (printer.pageOrder() == QPrinter::LastPageFirst)
        options << "outputorder=reverse";
    if (printer.colorMode() == QPrinter::GrayScale)
        options << "print-color-mode=monochrome";
    // DuplexAuto is settled by the orientation: a landscape page turns over its short edge, a
    // portrait one over its long edge.
    if (printer.duplex() == QPrinter::DuplexNone)
        options << "sides=one-sided";
    else if (printer.duplex() == QPrinter::DuplexShortSide || (printer.duplex() == QPrinter::DuplexAuto && is_landscape))
        options << "sides=two-sided-short-edge";
    else
        options << "sides=two-sided-long-edge";

    // The printer's own settings, in pairs; Qt has no name for them outside of itself.
    auto const settings = printer.printEngine()->property(QPrintEngine::PrintEnginePropertyKey(0xfe00)).toStringList();
    // The bound leaves out a last name without a value: five strings give two pairs.
    for (qsizetype i = 0; i + 1 < settings.size(); i += 2)
        options << settings[i] + "=" + settings[i + 1];

    // The page range is not passed on, because the PDF holds only the chosen pages and lp would
    // choose among them again.
    QStringList arguments { "-d", printer.printerName(), "-t", printer.docName(), "-n", QString::number(printer.copyCount()) };
    for (auto const& option : options)
        arguments << "-o" << option;
    return arguments;
}

static void send_to_printer(QPrinter const& printer, QByteArray const& pdf, QWidget& window)
{
    auto* client = new QProcess(&window);
    // The connections hold copies of this, and with them the lock that keeps the program running
    // until the client is deleted.
    auto const end = [client, &window, program = std::make_shared<QEventLoopLocker>()](bool is_sent) {
        if (!is_sent)
            report_problem(window, "Не удалось передать документ на принтер. Проверьте принтер и повторите печать.");
        client->deleteLater();
    };
    QObject::connect(client, &QProcess::finished, &window, [end](int status, QProcess::ExitStatus how) { end(how == QProcess::NormalExit && status == 0); });
    // A client that did not start emits no finished signal. Other errors are left to that signal,
    // so that end runs only once.
    QObject::connect(client, &QProcess::errorOccurred, &window, [end](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            end(false);
    });
    client->start("lp", describe_job(printer));
    // QProcess keeps the data until the client takes it, and closes the channel after that. The
    // end of input tells lp that the document is complete.
    client->write(pdf);
    client->closeWriteChannel();
}

void print_page(QWebEngineView& view, PageServer& server, QString const& name)
{
    // Shared with the callback, which needs the chosen settings after this function has returned.
    auto const printer = std::make_shared<QPrinter>();
    printer->setDocName(name + ".pdf"); // the dialogue makes a file's name of it, and drops what follows the last point
    if (QPrintDialog(printer.get(), &view).exec() != QDialog::Accepted)
        return;
    printer->setDocName(name);

    auto const chosen = printer->pageLayout();
    PaperCopy::Paper const paper { { chosen.pageSize(), chosen.orientation(), margins, QPageLayout::Millimeter }, printer->pageRanges() };
    new PaperCopy(*view.page(), server, "*", paper, [printer, &view](Result<QByteArray> const& pdf) {
        if (!pdf)
            report_problem(view, "Не удалось подготовить документ к печати. Повторите печать.");
        else if (printer->outputFileName().isEmpty())
            send_to_printer(*printer, *pdf, view);
        else if (!save_file(printer->outputFileName(), *pdf))
            report_problem(view, "Не удалось сохранить файл PDF. Выберите другую папку и повторите печать.");
    });
}

ReportPrinter::ReportPrinter(QWebEnginePage& page, PageServer& server)
    : m_page(page)
    , m_server(server)
{
    // After that no print comes any more, and the end of the program waits for the last command.
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, this, [this] { change([&] { m_is_closed = true; }); });
}

// Must not be called in the window's thread: the wait would block the event loop that has to make
// the print.
Result<Bytes> ReportPrinter::print()
{
    // Shared, since the callback may still write to it after the quit has ended the wait.
    auto const outcome = std::make_shared<Outcome>();
    std::unique_lock lock(m_mutex);
    QMetaObject::invokeMethod(this, [this, outcome] {
        PaperCopy::Paper const paper { { QPageSize(QPageSize::A4), QPageLayout::Landscape, margins, QPageLayout::Millimeter }, {} };
        new PaperCopy(m_page, m_server, ".desktop-report-document", paper, [this, outcome](Result<QByteArray> const& pdf) {
            change([&] { *outcome = pdf ? Result<Bytes>(Bytes(pdf->begin(), pdf->end())) : fail(pdf.error()); });
        });
    });
    // The wait releases the mutex, so that change can take it. An outcome that is there counts
    // even when the program is closing.
    m_changed.wait(lock, [&] { return *outcome || m_is_closed; });
    if (!*outcome)
        return fail(ErrorCode::report_writing_failed);
    return std::move(**outcome);
}

void ReportPrinter::change(std::function<void()> const& change)
{
    std::lock_guard lock(m_mutex);
    change();
    // Several commands may wait on this one condition, each for its own outcome, so all are woken.
    m_changed.notify_all();
}
