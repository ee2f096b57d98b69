#pragma once

#include <memory>

#include "engine/json.h"

class QWidget;

// Shows notifications, as {title, text, location}, through the system. A click on one leads back into the program.
class Notifier {
public:
    virtual ~Notifier() = default;
    virtual void show(const Json& notification) = 0;
    virtual void hideAll() = 0;
};

std::unique_ptr<Notifier> newNotifier(QWidget& window);  // null when the system shows none

// To be called when the user has followed a notification.
void returnTo(QWidget& window, const Json& notification);
