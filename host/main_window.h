#pragma once

#include <functional>
#include <optional>
#include <QWidget>

class Platform;

// The one top-level window. It hosts the application's view, stays hidden until the first frame stands, and tells the
// application on `windowEventsChannel` when its own state or the system's theme changes.
class MainWindow : public QWidget {
public:
    explicit MainWindow(Platform& platform);

    void host(QWidget* view);
    void showFirstFrame();
    bool hasShownFrame() const { return hasShownFrame_; }

    void setTitleBarVisible(bool isVisible);
    std::optional<bool> isSystemDark() const { return isSystemDark_; }

    bool isHeld() const;  // something is unfinished in it
    bool mayClose();      // false while the application asks its user, after which it closes the window itself
    std::function<void()> onClosed;  // called once the application has agreed to the closing

protected:
    bool event(QEvent*) override;
    void closeEvent(QCloseEvent*) override;

private:
    QWidget* view_ = nullptr;
    std::optional<bool> isSystemDark_;
    bool hasShownFrame_ = false;
};

// Puts the window in front of all others, even when it was minimised.
void bringForward(QWidget& window);

// Converts an area from logical pixels to those of a monitor with that many dots per inch. Fractions are cut off.
QRect onMonitor(QRect area, double dpi);
