#include "host/window_edges.h"

#include <QApplication>
#include <QMouseEvent>
#include <QWindow>

namespace {

constexpr int thickness = 5;

Qt::CursorShape cursorFor(Qt::Edges edges) {
    if (edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge)) return Qt::SizeFDiagCursor;
    if (edges == (Qt::RightEdge | Qt::TopEdge) || edges == (Qt::LeftEdge | Qt::BottomEdge)) return Qt::SizeBDiagCursor;
    return edges & (Qt::LeftEdge | Qt::RightEdge) ? Qt::SizeHorCursor : Qt::SizeVerCursor;
}

}  // namespace

WindowEdges::WindowEdges(QWindow* window) : QObject{window}, window_{window} { window->installEventFilter(this); }

WindowEdges::~WindowEdges() { pointTo({}); }

bool WindowEdges::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Leave) pointTo({});
    if (event->type() == QEvent::MouseMove) {
        const auto* move = static_cast<QMouseEvent*>(event);
        if (!move->buttons()) pointTo(edgesAt(move->position()));
    }
    if (event->type() == QEvent::MouseButtonPress) {
        const auto* press = static_cast<QMouseEvent*>(event);
        const Qt::Edges edges = edgesAt(press->position());
        return press->button() == Qt::LeftButton && edges && window_->startSystemResize(edges);
    }
    return false;
}

Qt::Edges WindowEdges::edgesAt(QPointF place) const {
    if (window_->windowStates() & (Qt::WindowMaximized | Qt::WindowFullScreen)) return {};
    if (!(window_->flags() & Qt::FramelessWindowHint)) return {};
    Qt::Edges edges;
    edges.setFlag(Qt::LeftEdge, place.x() < thickness);
    edges.setFlag(Qt::RightEdge, place.x() >= window_->width() - thickness);
    edges.setFlag(Qt::TopEdge, place.y() < thickness);
    edges.setFlag(Qt::BottomEdge, place.y() >= window_->height() - thickness);
    return edges;
}

void WindowEdges::pointTo(Qt::Edges edges) {
    if (edges == pointed_) return;
    if (pointed_) QGuiApplication::restoreOverrideCursor();
    pointed_ = edges;
    if (pointed_) QGuiApplication::setOverrideCursor(cursorFor(pointed_));
}
