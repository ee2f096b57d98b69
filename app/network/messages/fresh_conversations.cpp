#include "app/network/messages/fresh_conversations.h"

#include "app/core/navigation.h"
#include "app/network/services/conversations.h"

namespace {

constexpr Millis period = 30s;

}  // namespace

class FreshConversations::State final : public ViewState<FreshConversations> {
    void opened() override {
        if (providers().known(conversationsProvider, false)) look();
        lookedAt_ = uptime();
        next_ = every(period, [this] { lookIfShown(); });
        pages_ = providers().listen([this] { lookIfShown(); }, openPagesProvider);
    }
    void closed() override { next_.stop(); }

    void lookIfShown() {
        const bool isDue = uptime() - lookedAt_ > 0.5 * double(period.count());
        if (isDue && isUppermost(context())) look();
    }
    // One look at a time: on a poor line the last one may still be under way.
    void look() {
        const auto* known = providers().known(conversationsProvider, false);
        if (known && known->isLoading) return;
        lookedAt_ = uptime();
        providers().invalidate(conversationsProvider, false);
    }

    View build(Context&) override { return view().child; }

    double lookedAt_ = 0;
    Timer next_;
    Subscription pages_;
};
OpenedPart FreshConversations::open() { return openState<FreshConversations>(); }
