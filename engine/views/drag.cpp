#include "engine/views/drag.h"

#include <QApplication>
#include <QMouseEvent>

#include "engine/clock.h"
#include "engine/views/stage.h"
#include "engine/views/surface.h"

namespace {

class DragSurface final : public Surface<QWidget> {
public:
    using Surface::Surface;
    std::function<const Drag&()> view;

protected:
    void mousePressEvent(QMouseEvent* event) override {
        const auto& mayStart = view().mayStart;
        if (event->button() != Qt::LeftButton || (mayStart && !mayStart(event->position()))) return event->ignore();
        pressedAt_ = event->globalPosition();
        isDragging_ = false;
        moves_ = {{uptime(), {}}};
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        if (!pressedAt_) return;
        const QPointF offset = event->globalPosition() - *pressedAt_;
        const bool hasLeft = offset.manhattanLength() >= QApplication::startDragDistance();
        if (!isDragging_ && !hasLeft) return;
        if (!std::exchange(isDragging_, true)) callSafely(view().onStart);
        moves_.push_back({uptime(), offset});
        std::erase_if(moves_, [this](const Move& move) { return move.at < moves_.back().at - speedTime; });
        callSafely(view().onMove, offset);
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (!std::exchange(pressedAt_, std::nullopt)) return event->ignore();
        if (isDragging_)
            callSafely(view().onEnd, moves_.back().offset, speed());
        else
            callSafely(view().onTap);
    }
    void mouseDoubleClickEvent(QMouseEvent*) override { callSafely(view().onDoubleTap); }

private:
    struct Move {
        double at;
        QPointF offset;
    };
    static constexpr double speedTime = 100;  // milliseconds before the release that count

    QPointF speed() const {
        const double time = uptime() - moves_.front().at;
        return time > 0 ? (moves_.back().offset - moves_.front().offset) * 1000 / time : QPointF{};
    }

    std::optional<QPointF> pressedAt_;
    std::vector<Move> moves_;
    bool isDragging_ = false;
};

}  // namespace

class DragPart final : public WidgetPart<Drag, DragSurface> {
    DragSurface* makeWidget(QWidget* parent) override {
        auto* surface = new DragSurface{*this, parent};
        surface->view = [this]() -> const Drag& { return view(); };
        return surface;
    }
    void shown(const Drag*) override { show(view().child); }
    QSizeF arrange(const Room& room) override { return child() ? child()->fit(room) : QSizeF{}; }
};

OpenedPart Drag::open() { return std::make_unique<DragPart>(); }
