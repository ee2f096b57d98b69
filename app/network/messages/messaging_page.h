#pragma once

#include "engine/views/view.h"

// "/messagerie": the talks with other sellers and with the support.
struct MessagingPage {
    View build(Context& context) const;
};
