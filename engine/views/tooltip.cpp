#include "engine/views/tooltip.h"

#include <QMouseEvent>
#include <QToolTip>
#include <QWindow>

#include "engine/views/modal_barrier.h"
#include "engine/views/overlay_host.h"
#include "engine/views/stage.h"

void showTooltip(const Context& part, const QString& text) {
    if (!part.isShown()) return;
    if (OverlayHost::State* host = OverlayHost::State::outermost(part))
        host->showTooltip(part, text);
    else
        QToolTip::showText(QCursor::pos(), text, part.part()->host());
}

// Tells when the pointer no longer rests on a part. Widgets don't hear of moves, but the window does.
class ShownTooltip::RestWatch final : public QObject {
public:
    RestWatch(const Context& part, std::function<void()> onEnd) : part_{part}, onEnd_{std::move(onEnd)} {
        QWidget& widget = part.part()->widget() ? *part.part()->widget() : *part.part()->host();
        widget.installEventFilter(this);
        widget.window()->windowHandle()->installEventFilter(this);
        connect(&widget, &QObject::destroyed, this, [this] { callSafely(std::function{onEnd_}); });
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        switch (event->type()) {
            case QEvent::MouseMove:
                if (!isWithin(static_cast<QMouseEvent*>(event)->globalPosition())) callSafely(std::function{onEnd_});
                break;
            case QEvent::Leave:
            case QEvent::Hide:
            case QEvent::MouseButtonPress:
            case QEvent::KeyPress:
            case QEvent::Wheel: callSafely(std::function{onEnd_}); break;  // ends this watch, too
            default: break;
        }
        return false;
    }
    bool isWithin(QPointF pointer) const {
        return part_.isShown() && part_.bounds().contains(part_.part()->stage().mapFromGlobal(pointer));
    }
    const Context part_;
    std::function<void()> onEnd_;
};

ShownTooltip::ShownTooltip(std::function<void()> onChange) : onChange_{std::move(onChange)} {}
ShownTooltip::~ShownTooltip() = default;

void ShownTooltip::show(const Context& part, const QString& text) {
    part_ = part;
    text_ = text;
    look_ = part.find<TooltipLook>();
    watch_ = std::make_unique<RestWatch>(part, [this] { hide(); });
    onChange_();
}

void ShownTooltip::hide() {
    if (!watch_) return;
    watch_.reset();
    onChange_();
}

View ShownTooltip::build() const {
    if (!watch_) return nullptr;
    return Positioned{Beside{part_, {0.5, 1}, {0.5, 0}, 6}, 1,
                      Layer{.takesInput = false,
                            .child = Box{.maxWidth = 280,
                                         .padding = {8, 4},
                                         .fill = look_.fill,
                                         .radius = look_.radius,
                                         .child = Text{text_, look_.text}}}};
}
