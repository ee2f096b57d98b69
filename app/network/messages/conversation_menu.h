#pragma once

#include "app/kit/actions.h"
#include "app/records/messages.h"

// What can be done with a conversation and with whom it is.

struct ConversationMenuButton {
    qint64 id;
    ConversationDetail detail;
    std::function<void()> onLeave = {};  // see ConversationScreen
    View build(Context& context) const;
};

// Where a conversation is kept: pinned, put away or brought back. `onMoved` is called once it is in the other list.
std::vector<Action> keepingWays(const Context& from, const ConversationModel& conversation,
                                const std::function<void()>& onMoved = {});

// A menu at the part that was pressed, with its corners as in `popover`, or a sheet in a narrow window.
void showWays(const Context& button, const QString& title, const std::vector<std::vector<Action>>& groups,
              QPointF corner = {1, 1}, QPointF own = {1, 0});

// For whoever isn't in the client book yet.
Task<void> offerToKeepContact(Context from, InterlocuteurModel partner);
