#pragma once

#include "engine/views/view.h"

// The terms that those who open an account agree to.

// "En continuant, vous acceptez nos ..." under the entry forms.
struct LegalNotice {
    QString leadIn = "En continuant";
    bool operator==(const LegalNotice&) const = default;
    View build(Context& context) const;
};

struct TermsAcceptanceCard {
    bool isAccepted = false;
    std::function<void(bool isAccepted)> onChanged;
    View build(Context& context) const;
};

std::function<void()> openPrivacyPageFrom(const Context& context);

struct PrivacyLink {
    View build(Context& context) const;
};
