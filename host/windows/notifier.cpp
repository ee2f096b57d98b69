#include "host/plugins/notifier.h"

#include <QSystemTrayIcon>
#include <QWidget>

namespace {

// Windows shows notices for icons beside its clock. This one is there while a notice is, and knows the last only.
class TrayNotifier : public Notifier {
public:
    explicit TrayNotifier(QWidget& window) : window_{window} {
        QObject::connect(&icon_, &QSystemTrayIcon::messageClicked, &window, [this] { returnTo(window_, last_); });
    }

    void show(const Json& notice) override {
        last_ = notice;
        icon_.setIcon(window_.windowIcon());
        icon_.show();
        icon_.showMessage(jsonText(jsonAt(notice, "title")), jsonText(jsonAt(notice, "text")), icon_.icon());
    }

    void hideAll() override { icon_.hide(); }

private:
    QWidget& window_;
    QSystemTrayIcon icon_;
    Json last_;
};

}  // namespace

std::unique_ptr<Notifier> newNotifier(QWidget& window) { return std::make_unique<TrayNotifier>(window); }
