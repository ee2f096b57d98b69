#include "host/plugins/printing/document.h"

#include <QBuffer>
#include <QPdfDocument>
#include <stdexcept>

struct Document::Reader {
    QBuffer buffer;
    QPdfDocument pdf;
};

Document::Document(const QByteArray& bytes) : reader_{std::make_unique<Reader>()} {
    if (!bytes.left(1024).contains("%PDF-")) throw std::runtime_error{"no PDF"};  // Qt leaks memory on other files
    reader_->buffer.setData(bytes);
    reader_->buffer.open(QBuffer::ReadOnly);
    reader_->pdf.load(&reader_->buffer);
    if (reader_->pdf.error() != QPdfDocument::Error::None || pages() == 0) throw std::runtime_error{"a damaged PDF"};
}

Document::~Document() = default;

int Document::pages() const { return reader_->pdf.pageCount(); }

QSizeF Document::size(int page) const { return reader_->pdf.pagePointSize(page); }

QImage Document::draw(int page, QSize pixels) const { return reader_->pdf.render(page, pixels); }
