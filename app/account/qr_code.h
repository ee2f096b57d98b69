#pragma once

#include "engine/views/view.h"

// A text as a QR code: black, for a white ground.
struct QrCodeView {
    QString text;
    double size = 200;
    QString spokenLabel;
    bool operator==(const QrCodeView&) const = default;
    View build(Context& context) const;
};
