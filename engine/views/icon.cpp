#include "engine/views/icon.h"

#include <charconv>
#include <cmath>
#include <QByteArray>
#include <QCache>
#include <QDebug>
#include <QFile>
#include <QPainter>
#include <QPainterPath>
#include <QXmlStreamReader>

#include "engine/views/part.h"
#include "engine/views/text.h"

namespace {

// Reads a path as SVG writes it: letters, each with its numbers, again and again.
class PathReader {
public:
    explicit PathReader(std::string text) : all_{std::move(text)} {}

    QPainterPath read() {
        char letter = 0;
        for (size_t left = 0; skipBlanks() && text_.size() != left;) {
            left = text_.size();
            if (std::isalpha(uchar(text_.front()))) {
                letter = text_.front();
                text_.remove_prefix(1);
            }
            isRelative_ = std::islower(uchar(letter));
            draw(char(std::toupper(letter)));
            if (letter == 'm') letter = 'l';  // further points are those of lines
            if (letter == 'M') letter = 'L';
        }
        return path_;
    }

private:
    bool skipBlanks() {
        text_.remove_prefix(std::min(text_.find_first_not_of(" ,\n"), text_.size()));
        return !text_.empty();
    }

    double number() {
        skipBlanks();
        double value = 0;
        text_.remove_prefix(std::from_chars(text_.data(), text_.data() + text_.size(), value).ptr - text_.data());
        return value;
    }

    QPointF point() {
        const double x = number(), y = number();
        return QPointF{x, y} + (isRelative_ ? path_.currentPosition() : QPointF{});
    }

    void draw(char letter) {
        const QPointF from = path_.currentPosition();
        const QPointF start = isRelative_ ? from : QPointF{};
        const QPointF mirrored = from * 2 - std::exchange(lastHandle_, {}).value_or(from);
        switch (letter) {
            case 'M': return path_.moveTo(point());
            case 'L': return path_.lineTo(point());
            case 'H': return path_.lineTo(start.x() + number(), from.y());
            case 'V': return path_.lineTo(from.x(), start.y() + number());
            case 'C': return curve(point());
            case 'S': return curve(mirrored);
            case 'Q': {
                const QPointF handle = point();
                return path_.quadTo(handle, point());
            }
            case 'A': return arc();
            case 'Z': return path_.closeSubpath();
        }
    }

    void curve(QPointF firstHandle) {
        const QPointF secondHandle = point();
        path_.cubicTo(firstHandle, secondHandle, point());
        lastHandle_ = secondHandle;
    }

    // Upright ellipses only. They are circles once their height is stretched.
    void arc() {
        double across = number();
        const double stretch = across / number();
        number();
        const bool isLong = number() != 0, isClockwise = number() != 0;
        const QPointF from = path_.currentPosition(), to = point();
        const QLineF chord{from.x(), from.y() * stretch, to.x(), to.y() * stretch};
        across = std::max(across, chord.length() / 2);
        QLineF toCentre{chord.center(), chord.center() + QPointF{-chord.dy(), chord.dx()}};
        toCentre.setLength(std::sqrt(across * across - chord.length() * chord.length() / 4));
        const QPointF centre = isLong == isClockwise ? chord.center() * 2 - toCentre.p2() : toCentre.p2();
        const double start = QLineF{centre, chord.p1()}.angle(), end = QLineF{centre, chord.p2()}.angle();
        const double turn = isClockwise ? -std::fmod(start - end + 360, 360) : std::fmod(end - start + 360, 360);
        path_.arcTo(centre.x() - across, (centre.y() - across) / stretch, across * 2, across * 2 / stretch, start,
                    turn);
    }

    const std::string all_;
    std::string_view text_ = all_;  // what is left of it
    bool isRelative_ = false;
    QPainterPath path_;
    std::optional<QPointF> lastHandle_;
};

// Draws an icon of assets/icons in one colour. It takes the shapes that such files use, 24 units wide and high, and no
// other SVG.
void paintLineDrawing(QPainter& painter, const QByteArray& svg, const QColor& color) {
    painter.setPen(QPen{color, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin});
    for (QXmlStreamReader reader{svg}; !reader.atEnd(); reader.readNext()) {
        if (!reader.isStartElement()) continue;
        const auto text = [values = reader.attributes()](const char* name) {
            return values.value(QLatin1String{name}).toLatin1().toStdString();
        };
        const auto number = [&](const char* name) { return QByteArray::fromStdString(text(name)).toDouble(); };
        painter.setBrush(text("fill") == "currentColor" ? QBrush{color} : Qt::NoBrush);
        const auto shape = reader.name();
        if (shape == u"path") painter.drawPath(PathReader{text("d")}.read());
        if (shape == u"circle") painter.drawEllipse(QPointF{number("cx"), number("cy")}, number("r"), number("r"));
        if (shape == u"line") painter.drawLine(QLineF{number("x1"), number("y1"), number("x2"), number("y2")});
        if (shape == u"polyline") painter.drawPath(PathReader{"M" + text("points")}.read());
        if (shape == u"rect")
            painter.drawRoundedRect(QRectF{number("x"), number("y"), number("width"), number("height")}, number("rx"),
                                    number("rx"));
    }
}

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
    QRectF area = bounds;
    if (toPixels.type() <= QTransform::TxScale)
        area = toPixels.inverted().mapRect(QRectF{toPixels.map(bounds.topLeft()).toPoint(), pixels});
    painter.drawImage(area, drawing({name, color.rgba(), pixels}));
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

private:
    QColor surrounding_;
};

}  // namespace

class IconPart final : public TintedPart<Icon> {
    QSizeF arrange(const Constraints&) override { return {view().size, view().size}; }
    void paint(QPainter& painter, const QRectF& bounds) const override {
        const double size = view().size;
        paintIcon(painter, {bounds.center() - QPointF{size, size} / 2, QSizeF{size, size}}, view().name, color());
    }
};

class SpinnerPart final : public TintedPart<Spinner> {
    QSizeF arrange(const Constraints&) override { return {view().size, view().size}; }

    // Each picture asks for the next, so that a ring out of sight costs nothing.
    void paint(QPainter& painter, const QRectF& bounds) const override {
        constexpr double turn = 900;  // milliseconds
        const double line = view().size / 9, start = -std::fmod(uptime() / turn, 1) * 360;
        const QRectF ring{bounds.center() - QPointF{view().size - line, view().size - line} / 2,
                          QSizeF{view().size - line, view().size - line}};
        painter.setBrush(Qt::NoBrush);
        QColor faint = color();
        faint.setAlphaF(faint.alphaF() * 0.2f);
        painter.setPen(QPen{faint, line});
        painter.drawEllipse(ring);
        painter.setPen(QPen{color(), line, Qt::SolidLine, Qt::RoundCap});
        painter.drawArc(ring, int(start * 16), 90 * 16);
        next_ = after(16ms, [this] { const_cast<SpinnerPart*>(this)->lookChanged(); });
    }
    mutable Timer next_;
};

OpenedPart Icon::open() { return std::make_unique<IconPart>(); }
OpenedPart Spinner::open() { return std::make_unique<SpinnerPart>(); }
