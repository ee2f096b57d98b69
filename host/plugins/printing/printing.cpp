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

constexpr int dotsPerInch = 300;  // sharp on paper, and a page takes 35 MB while it is drawn

Json drawPage(const Json& arguments) {
    Document document{arguments.at("document").get<QByteArray>()};
    const int page = arguments.at("page").get<int>(), width = arguments.at("width").get<int>();
    const QSizeF size = document.size(page);
    const QImage image = document.draw(page, {width, qRound(width * size.height() / size.width())});
    return {{"pages", document.pages()},
            {"width", image.width()},
            {"height", image.height()},
            {"pixels", QByteArray{reinterpret_cast<const char*>(image.constBits()), image.sizeInBytes()}}};
}

void printPages(QPrinter& printer, const QByteArray& bytes) {
    Document document{bytes};
    const bool isWhole = printer.printRange() == QPrinter::AllPages;
    const int first = isWhole ? 0 : printer.fromPage() - 1;
    const int end = isWhole ? document.pages() : std::min(printer.toPage(), document.pages());
    const QSizeF paper = printer.paperRect(QPrinter::DevicePixel).size();
    QPainter painter;
    if (!painter.begin(&printer)) throw std::runtime_error{"the printer takes no document"};
    for (int page = first; page < end; ++page) {
        if (page != first) printer.newPage();
        QSizeF size = document.size(page) * dotsPerInch / 72;
        if (size.width() > paper.width() || size.height() > paper.height()) size.scale(paper, Qt::KeepAspectRatio);
        painter.drawImage(0, 0, document.draw(page, size.toSize()));
    }
    if (!painter.end() || printer.printerState() == QPrinter::Error) throw std::runtime_error{"printing failed"};
}

// What can't be drawn here is opened in the system's program for such documents, which prints it, too.
bool openElsewhere(const QByteArray& bytes) {
    QTemporaryFile file{QDir::temp().filePath("Tolvi-XXXXXX.pdf")};
    file.setAutoRemove(false);
    if (!file.open() || file.write(bytes) != bytes.size()) throw std::runtime_error{file.errorString().toStdString()};
    file.close();
    return QDesktopServices::openUrl(QUrl::fromLocalFile(file.fileName()));
}

// The system's print dialog, which also prints to a PDF file; without any printer that is all it offers.
void print(QWidget& window, const Json& arguments, const Reply& reply) {
    const QByteArray bytes = arguments.at("document").get<QByteArray>();
    const Document document{bytes};
    const auto printer = std::make_shared<QPrinter>();
    printer->setDocName(arguments.at("name").get<QString>());
    printer->setResolution(dotsPerInch);
    printer->setFullPage(true);
    const QSizeF size = document.size(0);
    printer->setPageSize(QPageSize{size, QPageSize::Point, {}, QPageSize::FuzzyOrientationMatch});
    printer->setPageOrientation(size.width() > size.height() ? QPageLayout::Landscape : QPageLayout::Portrait);

    auto* dialog = new QPrintDialog{printer.get(), &window};
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setMinMax(1, document.pages());
    QObject::connect(dialog, &QDialog::finished, [printer, bytes, reply](int result) {
        if (result != QDialog::Accepted) return reply.success(false);
        answerOffLoop(reply, [printer, bytes] {
            if (printer->outputFormat() == QPrinter::PdfFormat && printer->printRange() == QPrinter::AllPages)
                saveFile(printer->outputFileName(), bytes);
            else
                printPages(*printer, bytes);
            return true;
        });
    });
    dialog->open();
}

}  // namespace

void answerChannels(QWidget& window) {
    const auto printAnyhow = [&window](const Json& arguments, const Reply& reply) {
        try {
            print(window, arguments, reply);
        } catch (const std::runtime_error& failure) {
            qWarning() << "Impression confiée au système :" << failure.what();
            reply.success(openElsewhere(arguments.at("document").get<QByteArray>()));
        }
    };
    const auto draw = [](const Json& arguments, const Reply& reply) {
        answerOffLoop(reply, [arguments] { return drawPage(arguments); });
    };
    answerMethods(printingChannel, {{"print", printAnyhow}, {"draw", draw}});
}
