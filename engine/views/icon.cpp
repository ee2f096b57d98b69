#include "engine/views/icon.h"

#include <cmath>
#include <QCache>
#include <QDebug>
#include <QFile>
#include <QPainter>

#include "engine/views/box.h"
#include "engine/views/line_drawing.h"
#include "engine/views/part.h"
#include "engine/views/text.h"

namespace {

struct DrawingKey {
    QString name;
    QRgb color;
    QSize pixels;
    bool operator==(const DrawingKey&) const = default;
};
size_t qHash(const DrawingKey& key, size_t seed) {
    return qHashMulti(seed, key.name, key.color, key.pixels.width(), key.pixels.height());
}

QImage draw(const DrawingKey& key) {
    QFile file{":/icons/" + key.name + ".svg"};
    if (!file.open(QIODevice::ReadOnly)) qWarning().noquote() << "Icône inconnue : " + key.name;
    const QColor color = QColor::fromRgba(key.color);
    QImage drawing{key.pixels, QImage::Format_ARGB32_Premultiplied};
    drawing.fill(Qt::transparent);
    QPainter painter{&drawing};
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(key.pixels.width() / 24.0, key.pixels.height() / 24.0);
    painter.setOpacity(color.alphaF());
    paintLineDrawing(painter, file.readAll(), QColor{color.rgb()});
    return drawing;
}

const QImage& drawing(const DrawingKey& key) {
    static QCache<DrawingKey, QImage> drawings{2000};
    if (const QImage* known = drawings.object(key)) return *known;
    auto* made = new QImage{draw(key)};
    drawings.insert(key, made);
    return *made;
}

}  // namespace

// Drawn for the very pixels it covers, however the painter is scaled.
void paintIcon(QPainter& painter, const QRectF& bounds, const QString& name, const QColor& color) {
    const QTransform toPixels = painter.deviceTransform();
    const QSize pixels = (bounds.size() * std::sqrt(std::abs(toPixels.determinant()))).toSize();
    if (pixels.isEmpty()) return;
    QRectF place = bounds;
    if (toPixels.type() <= QTransform::TxScale)
        place = toPixels.inverted().mapRect(QRectF{toPixels.map(bounds.topLeft()).toPoint(), pixels});
    painter.drawImage(place, drawing({name, color.rgba(), pixels}));
}

namespace {

// Parts that are drawn in the colour of the text around them unless they have their own.
template <class Described>
class TintedPart : public PartOf<Described> {
protected:
    void shown(const Described* previous) override {
        surrounding_ = this->template inherited<TextDefaults>().color;
        if (previous) this->layoutChanged();
        this->lookChanged();
    }
    void inheritedChanged() override {
        surrounding_ = this->template inherited<TextDefaults>().color;
        this->lookChanged();
    }
    bool paintsItself() const override { return true; }
    QColor color() const { return this->view().color.isValid() ? this->view().color : surrounding_; }
    QColor track() const {  // of what turns or fills
        QColor faint = color();
        faint.setAlphaF(faint.alphaF() * 0.2f);
        return faint;
    }

private:
    QColor surrounding_;
};

}  // namespace

class IconPart final : public TintedPart<Icon> {
    QSizeF arrange(const Room&) override { return {view().size, view().size}; }
    void paint(QPainter& painter, const QRectF& bounds) const override {
        const double size = view().size;
        paintIcon(painter, {bounds.center() - QPointF{size, size} / 2, QSizeF{size, size}}, view().name, color());
    }
};

class SpinnerPart final : public TintedPart<Spinner> {
    QSizeF arrange(const Room&) override { return {view().size, view().size}; }

    // Each picture asks for the next, so that a ring out of sight costs nothing.
    void paint(QPainter& painter, const QRectF& bounds) const override {
        constexpr double turn = 900;  // milliseconds
        const double line = view().size / 9, start = -std::fmod(uptime() / turn, 1) * 360;
        const QRectF ring{bounds.center() - QPointF{view().size - line, view().size - line} / 2,
                          QSizeF{view().size - line, view().size - line}};
        painter.setBrush(Qt::NoBrush);
        painter.setPen(QPen{track(), line});
        painter.drawEllipse(ring);
        painter.setPen(QPen{color(), line, Qt::SolidLine, Qt::RoundCap});
        painter.drawArc(ring, int(start * 16), 90 * 16);
        next_ = after(16ms, [this] { const_cast<SpinnerPart*>(this)->lookChanged(); });
    }
    mutable Timer next_;
};

class ProgressBarPart final : public TintedPart<ProgressBar> {
    QSizeF arrange(const Room& room) override {
        return {room.maxWidth == unbounded ? room.minWidth : room.maxWidth, view().height};
    }
    void paint(QPainter& painter, const QRectF& bounds) const override {
        const double corner = bounds.height() / 2;
        paintBox(painter, bounds, track(), {}, corner);
        QRectF done = bounds;
        done.setWidth(bounds.width() * std::clamp(view().value, 0.0, 1.0));
        if (done.width() > 0) paintBox(painter, done, color(), {}, corner);
    }
};

OpenedPart Icon::open() { return std::make_unique<IconPart>(); }
OpenedPart Spinner::open() { return std::make_unique<SpinnerPart>(); }
OpenedPart ProgressBar::open() { return std::make_unique<ProgressBarPart>(); }
