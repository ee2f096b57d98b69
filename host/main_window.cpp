#include "host/main_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QIcon>
#include <QMouseEvent>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include "engine/channels/channel_names.h"
#include "host/platform.h"
#include "host/plugins/channel_methods.h"
#include "host/window_frame.h"

namespace {

Qt::CursorShape cursorFor(Qt::Edges edges) {
    if (edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge)) return Qt::SizeFDiagCursor;
    if (edges == (Qt::RightEdge | Qt::TopEdge) || edges == (Qt::LeftEdge | Qt::BottomEdge)) return Qt::SizeBDiagCursor;
    return edges & (Qt::LeftEdge | Qt::RightEdge) ? Qt::SizeHorCursor : Qt::SizeVerCursor;
}

// Lets the user resize a window without a frame by its edges and corners. It watches the window's own events, so the
// application's view may fill it to the last pixel.
class WindowEdges final : public QObject {
public:
    explicit WindowEdges(QWindow* window) : QObject{window}, window_{window} { window->installEventFilter(this); }
    ~WindowEdges() override { pointTo({}); }

private:
    bool eventFilter(QObject*, QEvent* event) override {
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

    Qt::Edges edgesAt(QPointF at) const {
        if (window_->windowStates() & (Qt::WindowMaximized | Qt::WindowFullScreen)) return {};
        if (!(window_->flags() & Qt::FramelessWindowHint)) return {};
        Qt::Edges edges;
        edges.setFlag(Qt::LeftEdge, at.x() < resizingEdge);
        edges.setFlag(Qt::RightEdge, at.x() >= window_->width() - resizingEdge);
        edges.setFlag(Qt::TopEdge, at.y() < resizingEdge);
        edges.setFlag(Qt::BottomEdge, at.y() >= window_->height() - resizingEdge);
        return edges;
    }

    void pointTo(Qt::Edges edges) {
        if (edges == pointed_) return;
        if (pointed_) QGuiApplication::restoreOverrideCursor();
        pointed_ = edges;
        if (pointed_) QGuiApplication::setOverrideCursor(cursorFor(pointed_));
    }

    QWindow* window_;
    Qt::Edges pointed_;
};

// The application answers at once; null when it doesn't listen yet.
Json applicationAnswer(const QString& question) {
    const auto answer = std::make_shared<Json>();
    callChannel(windowEventsChannel, question, {}, [answer](const Json& value, const auto&) { *answer = value; });
    return *answer;
}

}  // namespace

QRect onMonitor(QRect area, double dpi) {
    const auto scaled = [scale = dpi / 96.0](int length) { return static_cast<int>(length * scale); };
    return {scaled(area.x()), scaled(area.y()), scaled(area.width()), scaled(area.height())};
}

void bringForward(QWidget& window) {
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.raise();
    window.activateWindow();
}

MainWindow::MainWindow(Platform& platform) {
    setWindowTitle("Tolvi");
    const QRect area{10, 10, 1280, 720};
    const QRect pixels = onMonitor(area, platform.dpiAt(area.topLeft()));
    const auto ownPixels = devicePixelRatio();  // the share of the scale that Qt adds by itself
    setGeometry(
        QRectF{pixels.x() / ownPixels, pixels.y() / ownPixels, pixels.width() / ownPixels, pixels.height() / ownPixels}
            .toRect());
    platform.followTheme(this, [this](bool isDark) {
        isSystemDark_ = isDark;
        tellApplication(windowEventsChannel, "systemThemeChanged", {{"isDark", isDark}});
    });
}

void MainWindow::host(QWidget* view) {
    view_ = view;
    view_->setParent(this);
    view_->setGeometry(rect());
    view_->show();
    view_->setFocus();
}

void MainWindow::showFirstFrame() {
    if (std::exchange(hasShownFrame_, true)) return;
    setGeometry(geometry() & screen()->availableGeometry());  // which the window gets when it is restored
    showMaximized();
    activateWindow();
    // The first frame would otherwise wait for the icon.
    QTimer::singleShot(0, this, [this] { setWindowIcon(QIcon{":/tolvi.ico"}); });
}

void MainWindow::setTitleBarVisible(bool isVisible) {
    const bool wasShown = this->isVisible();
    setWindowFlag(Qt::FramelessWindowHint, !isVisible);  // Qt hides the window for this
    if (wasShown) show();
}

bool MainWindow::isHeld() const { return applicationAnswer("isHeld") == true; }

bool MainWindow::mayClose() {
    const bool isRefused = applicationAnswer("closeAsked") == false;
    if (isRefused) bringForward(*this);  // the application asks a question, which has to be seen
    return !isRefused;
}

void MainWindow::closeEvent(QCloseEvent* event) {
    event->ignore();
    if (!mayClose()) return;
    hide();
    if (onClosed) onClosed();
}

bool MainWindow::event(QEvent* event) {
    const bool isHandled = QWidget::event(event);
    if (event->type() == QEvent::WindowStateChange && isMinimized()) {
        // Not every system tells this, and the button that was clicked would still look pointed at when it comes back.
        QEvent leave{QEvent::Leave};
        QCoreApplication::sendEvent(windowHandle(), &leave);
    }
    switch (event->type()) {
        case QEvent::Resize:
            if (view_) view_->setGeometry(rect());
            break;
        case QEvent::WindowActivate:
            if (view_ && !focusWidget()) view_->setFocus();
            [[fallthrough]];
        case QEvent::WindowDeactivate:
        case QEvent::WindowStateChange:
            tellApplication(windowEventsChannel, "stateChanged",
                            {{"isMaximised", isMaximized()},
                             {"isMinimised", isMinimized()},
                             {"isFullScreen", isFullScreen()},
                             {"isActive", isActiveWindow()}});
            break;
        case QEvent::WinIdChange:
            if (!windowHandle()) break;
            new WindowEdges{windowHandle()};  // the window owns and deletes them
            keepSystemFrame(windowHandle());
            [[fallthrough]];
        case QEvent::PaletteChange:
            if (windowHandle()) colourSystemFrame(windowHandle(), palette().window().color().lightness() < 128);
            break;
        default: break;
    }
    return isHandled;
}
