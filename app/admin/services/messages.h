#pragma once

#include "engine/providers.h"

// Messages from the support to the sellers. Nothing tells later what was sent.

struct SellerMessage {
    std::optional<qint64> account;  // none: for all sellers
    QString text;
};

// Gives what the service says to it, which may be nothing. Fails with ApiException.
Task<QString> sendMessage(Providers providers, SellerMessage message);

// The last text for the same readers when its answer was lost: they may have it already.
std::optional<QString> messageInDoubt(const Providers& providers, std::optional<qint64> account);
