#pragma once

#include "engine/views/view.h"

// "/messagerie": the talks with other professionals and with the support. In a wide window the chosen one stands beside
// the list.
struct MessagingPage {
    class State;
    static OpenedPart open();
};

// "/notifications": what happened that concerns the user. Each one opens the page that it is about.
struct NotificationsScreen {
    class State;
    static OpenedPart open();
};
