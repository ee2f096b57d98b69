#pragma once

#include <memory>
#include <QImage>

// A PDF document that is read where it is used: pages are drawn off the event loop. Fails with an exception.
class Document {
public:
    explicit Document(const QByteArray& bytes);
    ~Document();

    int pages() const;
    QSizeF size(int page) const;  // in points

    // The picture lacks the white of the paper, and is larger where the system enlarges everything.
    QImage draw(int page, QSize pixels) const;

private:
    struct Reader;
    std::unique_ptr<Reader> reader_;
};
