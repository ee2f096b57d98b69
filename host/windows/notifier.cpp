#include "host/plugins/notifier.h"

#include <QSystemTrayIcon>
#include <QWidget>

namespace {

// Windows shows notices for icons beside its clock, one for each: several may come at once. An icon stays until the
// user has followed its notice.
class TrayNotifier : public Notifier {
public:
    explicit TrayNotifier(QWidget& window) : window_{window} {}

    void show(const Json& notice) override {
        const QIcon picture{":/tolvi.ico"};
        const QString title = jsonText(jsonAt(notice, "title"));
        QSystemTrayIcon* icon = icons_.emplace_back(std::make_unique<QSystemTrayIcon>(picture)).get();
        const auto follow = [this, icon, notice] {
            icon->hide();
            returnTo(window_, notice);
        };
        QObject::connect(icon, &QSystemTrayIcon::messageClicked, follow);
        QObject::connect(icon, &QSystemTrayIcon::activated, follow);
        icon->setToolTip(title);
        icon->show();
        icon->showMessage(title, jsonText(jsonAt(notice, "text")), picture);
    }

    void hideAll() override { icons_.clear(); }

private:
    QWidget& window_;
    std::vector<std::unique_ptr<QSystemTrayIcon>> icons_;
};

}  // namespace

std::unique_ptr<Notifier> newNotifier(QWidget& window) { return std::make_unique<TrayNotifier>(window); }
