/*
 * Fills the page of a missing section with its icon, its label and a message, and falls back to an
 * hourglass when the path belongs to no menu entry.
 */
#include "app/frame/page_to_come.h"

#include "app/core/menu_model.h"
#include "app/kit/message_state.h"

View PageToCome::build(Context&) const {
    const MenuDestination* section = destinationAt(path);
    return MessageState{.icon = section ? section->icon : QString{"hourglass"},
                        .title = sectionLabel(path),
                        .message = "Cette section n'est pas encore disponible dans cette version."};
}
