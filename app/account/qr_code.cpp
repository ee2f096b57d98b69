#include "app/account/qr_code.h"

#include <ZXing/BitMatrix.h>
#include <ZXing/MultiFormatWriter.h>
#include <QPainter>

#include "engine/views/box.h"
#include "engine/views/tap.h"

namespace {

// One pixel for each square, and the empty edge that readers need.
QImage drawCode(const QString& text) {
    ZXing::MultiFormatWriter writer{ZXing::BarcodeFormat::QRCode};
    const ZXing::BitMatrix squares = writer.setMargin(4).encode(text.toStdString(), 0, 0);
    QImage image{squares.width(), squares.height(), QImage::Format_ARGB32};
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) image.setPixel(x, y, squares.get(x, y) ? 0xFF000000 : 0);
    return image;
}

// All squares are equally many pixels wide, or they would blur.
void paintCode(QPainter& painter, const QRectF& bounds, const QImage& code) {
    const double ratio = painter.device()->devicePixelRatioF();
    const double square = std::floor(bounds.width() * ratio / code.width()) / ratio;
    QRectF place{0, 0, square * code.width(), square * code.height()};
    place.moveCenter(bounds.center());
    place.moveTo(std::round(place.x() * ratio) / ratio, std::round(place.y() * ratio) / ratio);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
    painter.drawImage(place, code);
}

}  // namespace

View QrCodeView::build(Context&) const {
    const QImage code = drawCode(text);
    return Spoken{
        .label = spokenLabel,
        .child = Painted{.size = {size, size},
                         .paint = [code](QPainter& painter, const QRectF& bounds) { paintCode(painter, bounds, code); },
                         .inputs = {text}}};
}
