/*
 * Guards enter themselves in a list that the context hands down when they open, and leave it when
 * they close. Whoever wants to close an overlay or page asks that list from the last entry back to
 * the first, and the first guard that holds ends the round, so one refusal is reported at a time.
 */
#include "engine/views/close_guard.h"

class CloseGuard::State final : public ViewState<CloseGuard> {
public:
    bool holds() const { return view().holds(); }
    bool mayClose(CloseBy how, const std::function<void()>& again) const {
        bool isHeld = false;  // also when it fails: nobody is locked in by a fault
        attempt([&] { isHeld = holds(); });
        if (isHeld && view().onRefused) attempt([&] { view().onRefused(how, again); });
        return !isHeld;
    }

private:
    void opened() override {
        guards_ = context().find<CloseGuards>();
        if (guards_.all) guards_.all->push_back(this);
    }
    void closed() override {
        if (guards_.all) std::erase(*guards_.all, this);
    }
    View build(Context&) override { return view().child; }

    CloseGuards guards_;
};

CloseGuards CloseGuards::none() { return {std::make_shared<std::vector<CloseGuard::State*>>()}; }

bool CloseGuards::hold() const {
    return all && std::ranges::any_of(*all, [](const CloseGuard::State* guard) { return guard->holds(); });
}

bool CloseGuards::mayClose(CloseBy how, const std::function<void()>& again) const {
    if (!all) return true;
    const ScreenCode running;  // no guard goes while another asks
    // A copy, since onRefused may open or close guards and so change the list during the round.
    const std::vector innermostFirst(all->rbegin(), all->rend());
    return std::ranges::all_of(innermostFirst,
                               [&](const CloseGuard::State* guard) { return guard->mayClose(how, again); });
}

bool mayClose(const Context& within, CloseBy how, const std::function<void()>& again) {
    // Without a list in the context nothing refuses.
    return CloseGuards{within.find<CloseGuards>()}.mayClose(how, again);
}

OpenedPart CloseGuard::open() { return openState<CloseGuard>(); }
