#include "engine/views/tooltip.h"

#include <QToolTip>

#include "engine/views/cover.h"
#include "engine/views/overlay_host.h"

void showTooltip(const Context& part, const QString& text) {
    if (!part.isShown() || !part.part()->widget()) return;
    if (OverlayHost::State* host = OverlayHost::State::outermost(part))
        host->showTooltip(part, text);
    else
        QToolTip::showText(QCursor::pos(), text, part.part()->widget());
}

// Tells when the pointer no longer rests on a widget.
class ShownTooltip::RestWatch final : public QObject {
public:
    RestWatch(QWidget& widget, std::function<void()> onEnd) : onEnd_{std::move(onEnd)} {
        widget.installEventFilter(this);
        connect(&widget, &QObject::destroyed, this, [this] { callSafely(std::function{onEnd_}); });
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        switch (event->type()) {
            case QEvent::Leave:
            case QEvent::Hide:
            case QEvent::MouseButtonPress:
            case QEvent::KeyPress:
            case QEvent::Wheel: callSafely(std::function{onEnd_}); break;  // ends this watch, too
            default: break;
        }
        return false;
    }
    std::function<void()> onEnd_;
};

ShownTooltip::ShownTooltip(std::function<void()> onChange) : onChange_{std::move(onChange)} {}
ShownTooltip::~ShownTooltip() = default;

void ShownTooltip::show(const Context& part, const QString& text) {
    part_ = part;
    text_ = text;
    look_ = part.find<TooltipLook>();
    watch_ = std::make_unique<RestWatch>(*part.part()->widget(), [this] { hide(); });
    onChange_();
}

void ShownTooltip::hide() {
    if (!watch_) return;
    watch_.reset();
    onChange_();
}

View ShownTooltip::build() const {
    if (!watch_) return nullptr;
    return Standing{Beside{part_, {0.5, 1}, {0.5, 0}, 6}, 1,
                    Layer{.takesInput = false,
                          .child = Box{.maxWidth = 280,
                                       .padding = {8, 4},
                                       .fill = look_.fill,
                                       .radius = look_.radius,
                                       .child = Text{text_, look_.text}}}};
}
