/*
 * Offers a microphone button that leads to the assistant, or no view at all when the user has no
 * access or the assistant isn't known to be available.
 */
#include "app/frame/assistant_button.h"

#include "app/assistant/services/assistant.h"
#include "app/core/destinations.h"
#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/kit/buttons.h"

View AssistantButton::build(Context& context) const {
    constexpr auto path = "/assistant";
    if (!canAccess(path, context.watch(sessionProvider).session)) return nullptr;
    // Watched only after the access check, so availability is of no concern to users without the
    // right. While there is no answer yet, the button stays away.
    const auto& isThere = context.watch(assistantAvailableProvider);
    if (!isThere.hasData() || !*isThere) return nullptr;
    return IconOnlyButton{.icon = "mic", .label = "Assistant vocal", .onTap = wayTo(context, path)};
}
