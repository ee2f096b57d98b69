#pragma once

#include "engine/views/view.h"

// Who one talks with: the support, and below it the other professionals.
struct ConversationList {
    qint64 selected = 0;
    std::function<void(qint64 id, const QString& name)> onOpen;
    View build(Context& context) const;
};

// Between the conversations and those put away.
struct ArchiveButton {
    bool operator==(const ArchiveButton&) const = default;
    View build(Context& context) const;
};

struct ConversationListTitle {
    QString title, subtitle;
};
ConversationListTitle conversationListTitle(Context& context, const QString& usual);
