#include <QBuffer>
#include <QPainter>
#include <QPdfDocument>
#include <QPrintDialog>
#include <QPrinter>

#include "engine/channels/channel_names.h"
#include "host/plugins/channel_methods.h"
#include "host/plugins/plugins.h"
#include "host/plugins/save_file.h"

namespace {

constexpr int dotsPerInch = 300;  // sharp on paper, and a page takes 35 MB while it is drawn

// A document that is read where it is used: pages are drawn off the event loop.
class Document {
public:
    explicit Document(const QByteArray& bytes) {
        if (!bytes.left(1024).contains("%PDF-")) throw std::runtime_error{"no PDF"};  // Qt leaks memory on these
        buffer_.setData(bytes);
        buffer_.open(QBuffer::ReadOnly);
        pdf_.load(&buffer_);
        if (pdf_.error() != QPdfDocument::Error::None || pages() == 0) throw std::runtime_error{"a damaged PDF"};
    }

    int pages() const { return pdf_.pageCount(); }
    QSizeF size(int page) const { return pdf_.pagePointSize(page); }

    QImage draw(int page, QSize pixels) {
        QImage onWhite{pixels, QImage::Format_RGB32};
        onWhite.fill(Qt::white);
        QPainter{&onWhite}.drawImage(0, 0, pdf_.render(page, pixels));
        return onWhite;
    }

private:
    QBuffer buffer_;
    QPdfDocument pdf_;
};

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
    answerMethods(printingChannel,
                  {{"print", [&window](const Json& arguments, const Reply& reply) { print(window, arguments, reply); }},
                   {"draw", [](const Json& arguments, const Reply& reply) {
                        answerOffLoop(reply, [arguments] { return drawPage(arguments); });
                    }}});
}
