#include "engine/views/picture.h"

#include <bit>
#include <QPainter>

#include "engine/views/motion.h"
#include "engine/views/stage.h"

namespace {

constexpr Millis photoComes = 1000ms;
constexpr double placeholderGoes = 0.5;  // of that time
constexpr double longest = 4096;         // where there is room without an end

// A little more than needed, so that a window that is being widened doesn't decode anew at every step.
int roundedUp(double pixels) {
    const int wanted = std::max(1, int(std::ceil(pixels))),
              step = std::max(1, int(std::bit_floor(unsigned(wanted)) / 8));
    return (wanted + step - 1) / step * step;
}

QSizeF shownSize(const QImage& photo, QSizeF area, Fit fit) {
    return QSizeF{photo.size()}.scaled(area, fit == Fit::Cover ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio);
}

void paintPhoto(QPainter& painter, const QImage& photo, const QRectF& bounds, Fit fit, const Corners& radius) {
    QRectF area{{0, 0}, shownSize(photo, bounds.size(), fit)};
    area.moveCenter(bounds.center());
    QBrush brush{photo};
    brush.setTransform(QTransform::fromTranslate(area.left(), area.top())
                           .scale(area.width() / photo.width(), area.height() / photo.height()));
    painter.setPen(Qt::NoPen);
    painter.setBrush(brush);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawPath(radius.path(area & bounds));
}

}  // namespace

class PicturePart final : public PartOf<Picture> {
public:
    QString spokenText() const override { return view().spokenLabel; }
    bool hidesChildText() const override { return !view().spokenLabel.isEmpty(); }
    QAccessible::Role spokenRole() const override { return QAccessible::Graphic; }

private:
    void shown(const Picture* previous) override {
        const Picture& now = view();
        if (!previous || previous->address != now.address) {
            photo_ = {};
            fade_.set(0);
            hasFailed_ = now.address.isEmpty();
            use_ = {};
            waiting_ = {};
            layoutChanged();
        } else if (previous->fit != now.fit || previous->decodeSize != now.decodeSize) {
            layoutChanged();
        }
        lookChanged();
        showBehind();
    }

    // The part that is seen until the photo covers it, or instead of it.
    void showBehind() {
        const Picture& now = view();
        if (hasFailed_)
            show(now.failure ? now.failure : now.placeholder);
        else
            show(photo_.isNull() || fade_.position() < placeholderGoes ? now.placeholder : View{});
    }

    QSizeF arrange(const Constraints& constraints) override {
        offered_ = {std::min(constraints.maxWidth, longest), std::min(constraints.maxHeight, longest)};
        hasOwnShape_ = !constraints.isTight();
        QSizeF size = offered_;
        if (hasOwnShape_ && !photo_.isNull()) size = shownSize(photo_, offered_, Fit::Contain);
        if (hasOwnShape_ && photo_.isNull()) size = child() ? child()->measure(constraints) : QSizeF{};
        if (child()) child()->fit(Constraints::exactly(constraints.clamp(size)));
        return size;
    }

    // Only now is it known how large the photo has to be.
    void layoutApplied() override {
        QSizeF area = hasOwnShape_ && photo_.isNull() ? offered_ : size();
        if (view().decodeSize > 0) area = {view().decodeSize, view().decodeSize};
        const QSizeF pixels = area * host()->devicePixelRatioF();
        if (view().address.isEmpty() || area.isEmpty() || isEnoughFor(pixels)) return;
        const PictureUse use{view().address,
                             {roundedUp(pixels.width()), roundedUp(pixels.height())},
                             view().fit == Fit::Cover && !hasOwnShape_};
        if (use == use_) return;
        use_ = use;
        const auto& source = stage().providers().read(pictureSourceProvider);
        if (const QImage known = source->cached(use); !known.isNull())
            receive(known, false);
        else
            waiting_ = source->request(use, [this](const QImage& photo) { receive(photo, true); });
    }
    bool isEnoughFor(QSizeF pixels) const {
        if (photo_.isNull()) return false;
        return shownSize(photo_, pixels, view().fit).width() < photo_.width() + 1;
    }

    void receive(const QImage& photo, bool isEased) {
        const bool isFirst = photo_.isNull();
        hasFailed_ = isFirst && photo.isNull();
        if (!photo.isNull()) photo_ = photo;
        if (isFirst && hasOwnShape_) layoutChanged();
        if (isFirst && isEased && !hasFailed_) fade_.run(photoComes);
        if (!isEased) fade_.set(1);
        fadeOn();
    }
    void fadeOn() {
        lookChanged();
        showBehind();
    }

    bool paintsItself() const override { return true; }
    void paintChildren(QPainter& painter, const QRectF& exposed) const override {
        if (photo_.isNull()) return Part::paintChildren(painter, exposed);
        const double time = fade_.position(), opacity = painter.opacity();
        painter.save();
        painter.setOpacity(opacity * (1 - Curve::easeIn.at(time / placeholderGoes)));
        Part::paintChildren(painter, exposed);
        painter.setOpacity(opacity * Curve::easeOut.at(time));
        paintPhoto(painter, photo_, boundsOnHost(), view().fit, view().radius);
        painter.restore();
    }

    QImage photo_;
    QSizeF offered_;
    PictureUse use_;
    Subscription waiting_;
    bool hasFailed_ = false, hasOwnShape_ = false;
    Motion fade_{[this] { fadeOn(); }};
};

OpenedPart Picture::open() { return std::make_unique<PicturePart>(); }
