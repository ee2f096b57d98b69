#include "app/account/qr_code.h"

#include <QPainter>

#include "app/account/qr_squares.h"
#include "engine/views/box.h"
#include "engine/views/tap.h"

namespace {

// Every square is a whole number of pixels wide, since the code would blur otherwise.
void paintCode(QPainter& painter, const QRectF& bounds, const QImage& code) {
    const double ratio = painter.device()->devicePixelRatioF();
    constexpr int edge = 4;  // readers need so many empty squares around the code
    const double square = std::floor(bounds.width() * ratio / (code.width() + 2 * edge)) / ratio;
    QRectF place{0, 0, square * code.width(), square * code.height()};
    place.moveCenter(bounds.center());
    place.moveTo(std::round(place.x() * ratio) / ratio, std::round(place.y() * ratio) / ratio);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
    painter.drawImage(place, code);
}

}  // namespace

View QrCodeView::build(Context&) const {
    const QImage code = qrSquares(text.toUtf8());
    return Spoken{
        .label = spokenLabel,
        .child = Painted{.size = {size, size},
                         .paint = [code](QPainter& painter, const QRectF& bounds) { paintCode(painter, bounds, code); },
                         .inputs = {text}}};
}
