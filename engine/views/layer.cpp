#include "engine/views/layer.h"

#include <cmath>
#include <QGraphicsEffect>

#include "engine/views/stage.h"
#include "engine/views/surface.h"

namespace {

QPixmap emptyPicture(QSizeF size, double ratio) {
    QPixmap picture{(size * ratio).toSize()};
    picture.setDevicePixelRatio(ratio);
    picture.fill(Qt::transparent);
    return picture;
}

QPixmap pictureOfWidget(QWidget& widget, double ratio) {
    QPixmap picture = emptyPicture(widget.size(), ratio);
    widget.render(&picture, {}, {}, QWidget::DrawChildren);
    return picture;
}

// Shows a widget and all within it through one picture.
class PictureEffect final : public QGraphicsEffect {
public:
    explicit PictureEffect(QWidget& widget) : widget_{widget} {}

    void look(double opacity, const QTransform& transform, std::optional<QPainterPath> clip) {
        const bool mayReachOut = !isWithin(transform_) || !isWithin(transform);
        opacity_ = opacity;
        transform_ = transform;
        clip_ = std::move(clip);
        if (mayReachOut)
            updateBoundingRect();
        else
            update();
    }

    // Qt also asks for it in the coordinates of the host.
    QRectF boundingRectFor(const QRectF& bounds) const override {
        if (isWithin(transform_)) return bounds;
        return bounds | transform_.mapRect(QRectF{{}, bounds.size()}).translated(bounds.topLeft());
    }

    // The widget in its look, at the painter's origin.
    void paint(QPainter& painter) {
        if (opacity_ <= 0 || widget_.size().isEmpty()) return;
        // Not sourcePixmap(): it fills the common pixmap cache with pictures that are never looked up.
        QPixmap picture = pictureOfWidget(widget_, painter.device()->devicePixelRatioF());
        if (clip_) cut(picture);
        painter.save();
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.setOpacity(painter.opacity() * opacity_);
        painter.setTransform(transform_, true);
        painter.drawPixmap(0, 0, picture);
        painter.restore();
    }

protected:
    void draw(QPainter* painter) override { paint(*painter); }

private:
    // Leaves a smooth edge, which a clip of the painter would not.
    void cut(QPixmap& picture) const {
        QPainterPath outside = *clip_;
        outside.setFillRule(Qt::OddEvenFill);
        outside.addRect(widget_.rect());
        QPainter painter{&picture};
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
        painter.fillPath(outside, Qt::black);
    }

    static bool isWithin(const QTransform& transform) {
        return transform.type() <= QTransform::TxScale && transform.m11() <= 1 && transform.m22() <= 1;
    }

    QWidget& widget_;
    double opacity_ = 1;
    QTransform transform_;
    std::optional<QPainterPath> clip_;
};

// How far a part and all within it paint, from its own corner.
QRectF paintedArea(const Part& part, QPointF at) {
    const double margin = part.paintMargin();
    QRectF area = QRectF{at, part.size()}.adjusted(-margin, -margin, margin, margin);
    if (part.widget()) return area;
    for (const Part* child : part.children()) area |= paintedArea(*child, at + child->position());
    return area;
}

}  // namespace

class LayerPart final : public WidgetPart<Layer> {
    void shown(const Layer* previous) override {
        widget()->setAttribute(Qt::WA_TransparentForMouseEvents, !view().takesInput);
        if (previous) {
            moveWidget();
            applyLook();
        }
        show(view().child);
    }

    QPointF moveWidget(const QRect& bounds) override {
        QRectF painted{{0, 0}, size()};
        if (child()) painted |= paintedArea(*child(), {0, 0});
        const QMargins overhang{int(std::ceil(-painted.left())), int(std::ceil(-painted.top())),
                                int(std::ceil(painted.right() - size().width())),
                                int(std::ceil(painted.bottom() - size().height()))};
        area_ = bounds.marginsAdded(overhang);
        origin_ = {double(overhang.left()), double(overhang.top())};
        moveWidget();
        return origin_;
    }
    void moveWidget() {
        const QPointF slide{view().slide.x() * size().width(), view().slide.y() * size().height()};
        const QRect area = area_.translated((view().shift + slide).toPoint());
        if (widget()->geometry() != area) widget()->setGeometry(area);
    }
    void layoutApplied() override { applyLook(); }

    void applyLook() {
        const Layer& now = view();
        if (now.opacity >= 1 && now.scale == 1 && now.turn == 0 && !now.clip) {
            if (widget()->graphicsEffect()) widget()->setGraphicsEffect(nullptr);
            return;
        }
        auto* effect = static_cast<PictureEffect*>(widget()->graphicsEffect());
        if (!effect) widget()->setGraphicsEffect(effect = new PictureEffect{*widget()});
        const QRectF bounds{origin_, size()};
        const QPointF center =
            bounds.topLeft() + QPointF{bounds.width() * now.origin.x(), bounds.height() * now.origin.y()};
        QTransform transform;
        transform.translate(center.x(), center.y()).rotate(now.turn).scale(now.scale, now.scale);
        transform.translate(-center.x(), -center.y());
        std::optional<QPainterPath> clip;
        if (now.clip) attempt([&] { clip = now.clip(bounds); });
        effect->look(now.opacity, transform, clip);
    }

    QRect area_;      // of the widget while it isn't shifted
    QPointF origin_;  // of the part on its widget
};

// A widget of its own keeps the layer's full size from lying over the neighbours.
class FittedPart final : public WidgetPart<Fitted> {
    void shown(const Fitted*) override { showScaled(); }
    void showScaled() { show(Layer{.scale = scale_, .origin = {0, 0}, .child = view().child}); }

    QSizeF arrange(const Constraints& constraints) override {
        constexpr Constraints endless;
        const QSizeF size = child()->fit(endless);
        if (size.isEmpty()) return size;
        const double scale =
            std::min({1.0, constraints.maxWidth / size.width(), constraints.maxHeight / size.height()});
        if (std::exchange(scale_, scale) != scale) {
            whileArranging([this] { showScaled(); });
            child()->fit(endless);
        }
        return size * scale;
    }

    double scale_ = 1;
};

// Widgets stand above whatever is painted on their host. Qt leaves out the effect of a widget that is rendered by
// itself, so it is switched off and painted from here.
static void paintWidgets(const Part& part, QPainter& painter) {
    QWidget* widget = part.widget();
    if (!widget) {
        for (const Part* child : part.children()) paintWidgets(*child, painter);
    } else if (!widget->isHidden()) {
        painter.save();
        painter.translate(widget->pos());
        if (auto* effect = static_cast<PictureEffect*>(widget->graphicsEffect())) {
            effect->setEnabled(false);
            effect->paint(painter);
            effect->setEnabled(true);
        } else {
            painter.drawPixmap(0, 0, pictureOfWidget(*widget, painter.device()->devicePixelRatioF()));
        }
        painter.restore();
    }
}

QPixmap pictureOf(const Context& context, double ratio) {
    if (!context.isShown()) return {};
    const Part& part = *context.part();
    const QRectF bounds = part.boundsOnHost();
    QPixmap picture = emptyPicture(bounds.size(), ratio > 0 ? ratio : part.stage().devicePixelRatioF());
    QPainter painter{&picture};
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(-bounds.topLeft());
    part.paintTree(painter, bounds);
    paintWidgets(part, painter);
    return picture;
}

OpenedPart Layer::open() { return std::make_unique<LayerPart>(); }
OpenedPart Fitted::open() { return std::make_unique<FittedPart>(); }
