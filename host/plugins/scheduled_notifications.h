#pragma once

#include <functional>
#include <map>
#include <optional>
#include <QTimer>

#include "engine/json.h"

// Notifications that wait for their time, as {id, time, title, text, location, shop, about}. They are kept in a
// file: one that fell due while the program was closed still shows when it starts again on the same day. Windows of the
// program share the file. They belong to one user: none is taken or shown before it is known who that is.
class ScheduledNotifications : public QObject {
public:
    ScheduledNotifications(QString file, std::function<void(const Json& notification)> show);

    // And forgets what others had, or what is about other shops, unless `shops` is null.
    void showFor(std::optional<qint64> user, Json shops = {});
    void correctClock(qint64 delay);  // the computer's is so many milliseconds behind, also at the next start
    void schedule(Json notification);
    void cancel(qint64 id);
    void cancelAbout(const Json& about);

private:
    bool isOwn(const Json& notification) const;
    void showDue();
    void reread();
    void save();

    QString file_;
    std::function<void(const Json& notification)> show_;
    std::optional<qint64> user_;
    Json shops_;
    std::map<qint64, Json> waiting_;
    qint64 clockDelay_ = 0;
    bool isKept_ = true;  // false when the file can't be written: notifications then live as long as this run
    QTimer tick_;
};
