#include "Printing.h"

#include <QBuffer>
#include <QPainter>
#include <QPdfDocument>
#include <QPrintDialog>
#include <QPrinter>

#include <memory>

static constexpr int dots_per_inch = 300;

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
    QPageLayout layout(chosen.pageSize(), chosen.orientation(), { 12, 12, 12, 12 }, QPageLayout::Millimeter);
    view.printToPdf([printer](QByteArray const& pdf) { print_document(pdf, *printer); }, layout, printer->pageRanges());
}
