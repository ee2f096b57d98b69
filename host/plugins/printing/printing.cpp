#include <cmath>
#include <QDebug>
#include <QDesktopServices>
#include <QDir>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <QTemporaryFile>
#include <QUrl>

#include "engine/channels/channel_names.h"
#include "engine/save_file.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"
#include "host/plugins/printing/document.h"

namespace {

constexpr double mostDotsPerInch = 300;  // this is sharp on paper, and a page takes 35 MB while it is drawn

QImage onPaper(const Document& document, int page, QSize pixels) {
    const QImage drawn = document.draw(page, pixels);
    if (drawn.isNull()) throw std::runtime_error{"the page can't be drawn"};
    QImage paper{pixels, QImage::Format_RGB32};
    paper.fill(Qt::white);
    QPainter painter{&paper};
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(paper.rect(), drawn);
    return paper;
}

// A roll of paper, or a page that is hardly wide at all, is drawn smaller than asked for.
QSize pixelsOf(QSizeF page, int width) {
    constexpr double most = 16e6;
    const QSizeF wanted{double(width), width * page.height() / page.width()};
    const double share = std::min(1.0, std::sqrt(most / (wanted.width() * wanted.height())));
    return (wanted * share).toSize().expandedTo({1, 1});
}

Json drawPage(const Json& arguments) {
    const Document document{arguments.at("document").get<QByteArray>()};
    const int page = arguments.at("page").get<int>(), width = arguments.at("width").get<int>();
    const QImage image = onPaper(document, page, pixelsOf(document.size(page), width));
    return {{"pages", document.pages()},
            {"width", image.width()},
            {"height", image.height()},
            {"pixels", QByteArray{reinterpret_cast<const char*>(image.constBits()), image.sizeInBytes()}}};
}

// False when the user has given no name to the file that some of Windows' own printers write.
bool printPages(QPrinter& printer, const QByteArray& bytes) {
    const Document document{bytes};
    const bool isWhole = printer.printRange() == QPrinter::AllPages;
    const int first = isWhole ? 0 : printer.fromPage() - 1;
    const int end = isWhole ? document.pages() : std::min(printer.toPage(), document.pages());
    printer.setFullPage(true);
    printer.setPageMargins({});  // Windows would otherwise still begin at the margin
    const QSizeF paper = printer.paperRect(QPrinter::DevicePixel).size();
    QPainter painter;
    if (!painter.begin(&printer)) {
        if (printer.printerName().startsWith("Microsoft ")) return false;
        throw std::runtime_error{"the printer takes no document"};
    }
    for (int page = first; page < end; ++page) {
        if (page != first) printer.newPage();
        QSizeF size = document.size(page) * printer.resolution() / 72;
        if (size.width() > paper.width() || size.height() > paper.height()) size.scale(paper, Qt::KeepAspectRatio);
        const double share = std::min(1.0, mostDotsPerInch / printer.resolution());
        painter.drawImage(QRectF{{}, size}, onPaper(document, page, (size * share).toSize()));
    }
    if (!painter.end() || printer.printerState() == QPrinter::Error) throw std::runtime_error{"printing failed"};
    return true;
}

// A document that can't be printed here is opened in the system's program for such documents, which can print it.
Json openElsewhere(const Json& job) {
    const auto bytes = job.at("document").get<QByteArray>();
    const auto folder = job.at("folder").get<QString>();
    QTemporaryFile file{folder + "/Tolvi-XXXXXX.pdf"};
    file.setAutoRemove(false);
    const bool isWritten = QDir{}.mkpath(folder) && file.open() && file.write(bytes) == bytes.size();
    file.close();
    if (!isWritten) throw std::runtime_error{file.errorString().toStdString()};
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(file.fileName())))
        throw std::runtime_error{"no program opens the document"};
    return true;
}

// The system's print dialog, which also prints to a PDF file. Without any printer that is all it offers, and Windows
// has no dialog.
void openDialog(QWidget& window, const Json& job, const Json& shape, const Reply& reply) {
    const QSizeF size{shape["width"].get<double>(), shape["height"].get<double>()};
    const auto printer = std::make_shared<QPrinter>(QPrinter::HighResolution);
    const bool hasPrinter = printer->outputFormat() == QPrinter::NativeFormat;
    if (!hasPrinter && QSysInfo::kernelType() == "winnt")
        return answerOffLoop(reply, [job] { return openElsewhere(job); });
    printer->setDocName(job.at("name").get<QString>());
    printer->setPageSize(QPageSize{size, QPageSize::Point, {}, QPageSize::FuzzyOrientationMatch});
    printer->setPageOrientation(size.width() > size.height() ? QPageLayout::Landscape : QPageLayout::Portrait);

    auto* dialog = new QPrintDialog{printer.get(), &window};
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setMinMax(1, shape["pages"].get<int>());
    const auto bytes = job.at("document").get<QByteArray>();
    QObject::connect(dialog, &QDialog::finished, [printer, bytes, reply](int result) {
        if (result != QDialog::Accepted) return reply.success(false);
        answerOffLoop(reply, [printer, bytes] {
            if (printer->outputFormat() != QPrinter::PdfFormat || printer->printRange() != QPrinter::AllPages)
                return printPages(*printer, bytes);
            saveFile(printer->outputFileName(), bytes);
            return true;
        });
    });
    dialog->open();
}

void print(QWidget& window, const Json& job, const Reply& reply) {
    const Reply isRead{[&window, job, reply](const Json& shape, const auto& failure) {
        if (!failure) return openDialog(window, job, shape, reply);
        qWarning() << "Impression confiée au système :" << failure->what();
        answerOffLoop(reply, [job] { return openElsewhere(job); });
    }};
    answerOffLoop(isRead, [job]() -> Json {
        const Document document{job.at("document").get<QByteArray>()};
        const QSizeF size = document.size(0);
        return {{"pages", document.pages()}, {"width", size.width()}, {"height", size.height()}};
    });
}

}  // namespace

void answerChannels(QWidget& window) {
    const auto draw = [](const Json& arguments, const Reply& reply) {
        answerOffLoop(reply, [arguments] { return drawPage(arguments); });
    };
    answerMethods(printingChannel,
                  {{"print", [&window](const Json& arguments, const Reply& reply) { print(window, arguments, reply); }},
                   {"draw", draw}});
}
