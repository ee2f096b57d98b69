#pragma once

#include "app/records/value.h"

// What happened in the shop or on the network that concerns the user.
struct NotificationRecord {
    qint64 id = 0;
    QString titre = "Notification", message, type = "info";
    std::optional<QString> sourceType;  // what it is about, as "Commande"
    std::optional<qint64> sourceId;
    bool estLue = false;
    std::optional<DateTime> creeLe;

    Fields fields() const;
};
