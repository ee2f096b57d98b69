/*
 * Opens overlays in a host and gives their answers back to whoever awaits them. An `OverlayLink`
 * provided to the host's child and to the content of each overlay tells a caller which host to use
 * and which overlay it is in. `open` wraps the content, stores it and rebuilds; `close` marks it
 * as leaving and resolves its answer; `gone` erases it after the exit. What the user does goes
 * through `requestClose`, which asks the guards first, while `close` itself asks nobody.
 */
#include "engine/views/overlay.h"

#include "engine/views/modal_barrier.h"
#include "engine/views/overlay_host.h"

namespace {

// Handed down to whatever may open or close an overlay.
struct OverlayLink {
    OverlayHost::State* host = nullptr;
    OverlayHost::State* outermost = nullptr;
    // Ids are counted from 1, so 0 means none.
    quint64 id = 0;  // of the overlay or notice around, if there is one
    bool operator==(const OverlayLink&) const = default;
};

// Filled by `opened` and emptied by `closed`, so it holds just the hosts that are open.
std::vector<OverlayHost::State*> hosts;  // outer ones first

OverlayLink linkFor(const Context& from) {
    const OverlayLink above = from.find<OverlayLink>();
    if (above.host) return above;
    // Outside of any host, as in a title bar, the first host of the same stage serves as both.
    const std::vector<OverlayHost::State*> all = OverlayHost::State::allAround(from);
    return all.empty() ? OverlayLink{} : OverlayLink{all.front(), all.front()};
}

}  // namespace

// --- opening and closing

Overlay popover(const Context& button, View content, QPointF corner, QPointF own) {
    // A transparent barrier has an alpha of 0, so `open` doesn't shorten the notices for a
    // popover.
    return {.content = std::move(content),
            .position = Beside{button, corner, own},
            .barrier = Qt::transparent,
            .transition = Transition::popover};
}

Task<std::any> showAnyOverlay(Context from, Overlay overlay) {
    OverlayHost::State* host = OverlayHost::State::nearest(from);
    // Without a host the caller gets an empty value at once, which `showOverlay` turns into
    // `nullopt`, as if it had been closed without an answer.
    if (!host) co_return std::any{};
    co_return co_await host->open(from, std::move(overlay));
}

void closeAnyOverlay(const Context& within, std::any value) {
    const OverlayLink link = within.find<OverlayLink>();
    if (link.id) link.host->close(link.id, std::move(value));
}

void closeOverlay(const Context& within) { closeAnyOverlay(within, {}); }

void closeAllOverlays(const Context& from) {
    if (OverlayHost::State* host = OverlayHost::State::nearest(from)) host->closeAll();
}

void closeIdleOverlays(const Context& from) {
    for (OverlayHost::State* host : OverlayHost::State::allAround(from))
        if (host->isSeen()) host->closeIdle();
}

bool doOverlaysHold(const Context& from) {
    // Unlike the two functions around it, this counts hosts that can't be seen as well.
    return std::ranges::any_of(OverlayHost::State::allAround(from), &OverlayHost::State::holds);
}

bool mayCloseAllOverlays(const Context& from, const std::function<void()>& again) {
    // Ends at the first host that refuses, so the hosts after it aren't asked.
    return std::ranges::all_of(OverlayHost::State::allAround(from), [&again](OverlayHost::State* host) {
        return !host->isSeen() || host->mayCloseAll(again);
    });
}

// --- the host

OpenedPart OverlayHost::open() { return openState<OverlayHost>(); }

OverlayHost::State* OverlayHost::State::nearest(const Context& from) { return linkFor(from).host; }
OverlayHost::State* OverlayHost::State::outermost(const Context& from) { return linkFor(from).outermost; }

std::vector<OverlayHost::State*> OverlayHost::State::allAround(const Context& from) {
    std::vector<State*> found;
    // A part that isn't shown finds no host, and its stage isn't looked up.
    for (State* host : hosts)
        if (from.isShown() && &host->context().part()->stage() == &from.part()->stage()) found.push_back(host);
    return found;
}

void OverlayHost::State::opened() {
    // A host inside another takes over the outermost one from the link above, so notices and
    // tooltips from any depth end up in the same place.
    outermost_ = context().find<OverlayLink>().outermost;
    if (!outermost_) outermost_ = this;
    hosts.push_back(this);
}

void OverlayHost::State::closed() {
    std::erase(hosts, this);
    // Openers that still wait get an empty answer instead of waiting on.
    closeAll();
}

Promise<std::any> OverlayHost::State::open(const Context& from, Overlay overlay) {
    Open opened{++lastId_, std::move(overlay)};
    View& content = opened.overlay.content;
    // The guards are provided to the content, so that it can hold its own overlay open, and are
    // the ones that `requestClose` asks.
    content = seenFrom(from, Provide<CloseGuards>{opened.guards, content}, opened.id);
    if (const auto* beside = std::get_if<Beside>(&opened.overlay.position)) {
        opened.ofButton =
            std::make_shared<Subscription>(beside->button.onGone([this, id = opened.id] { close(id, {}); }));
        // Compares with the bounds at the time of opening. A moved button only requests the close,
        // so a guard may refuse, whereas a button that is gone closes the overlay outright.
        opened.besideButton =
            every(100ms, [this, id = opened.id, button = beside->button, at = beside->button.bounds()] {
                if (button.isShown() && button.bounds() != at) requestClose(id, CloseBy::ClickOutside);
            });
    }
    open_.push_back(opened);
    tooltip_.hide();
    if (opened.overlay.barrier.alpha() > 0) outermost_->notices_.shorten();
    rebuild();
    return opened.answer;
}

void OverlayHost::State::showNotice(const Context& from, Notice notice) {
    // Notices and overlays share one counter, so an id names just one of them and `close` can take
    // either.
    const quint64 id = ++lastId_;
    notices_.add(id, {seenFrom(from, notice.content, id), notice.time});
}

// Values provided to the opener hold in the overlay too.
View OverlayHost::State::seenFrom(const Context& from, View content, quint64 id) {
    // The new link goes inside the opener's values. It thus lies nearer to the content than the
    // opener's own link, and `closeOverlay` ends this overlay, not the one it was opened from.
    content = Provide<OverlayLink>{{this, outermost_, id}, std::move(content)};
    return from.part()->withValuesSeenBelow(*context().part(), std::move(content));
}

void OverlayHost::State::close(quint64 id, std::any value) {
    notices_.close(id);
    const auto open = std::ranges::find(open_, id, &Open::id);
    // A second close while it leaves does nothing, so the answer is resolved once, with the first
    // value.
    if (open == open_.end() || open->isLeaving) return;
    // Only marked here: it has to stay in `open_` for its exit, and the loops in `closeAll` and
    // `closeIdle` run over that vector while they call this.
    open->isLeaving = true;
    // The opener goes on once whoever closes has finished.
    ScreenCode::afterwards([answer = open->answer, value = std::move(value)] { answer.resolve(value); });
    rebuild();
}

void OverlayHost::State::closeAll() {
    for (const Open& each : open_) close(each.id, {});
    notices_.closeAll();
}

void OverlayHost::State::closeIdle() {
    for (const Open& each : open_)
        if (!each.guards.hold()) close(each.id, {});
}

bool OverlayHost::State::isSeen() { return context().part()->host()->isVisible(); }

bool OverlayHost::State::holds() const {
    return std::ranges::any_of(open_, [](const Open& each) { return !each.isLeaving && each.guards.hold(); });
}

bool OverlayHost::State::mayCloseAll(const std::function<void()>& again) const {
    // A copy, because a guard that opens a question adds to `open_` while this goes through it.
    // The first refusal ends the round, so lower overlays aren't asked.
    const std::vector uppermostFirst(open_.rbegin(), open_.rend());  // a question is one more
    return std::ranges::all_of(uppermostFirst, [&again](const Open& each) {
        return each.isLeaving || each.guards.mayClose(CloseBy::Back, again);
    });
}

// The user wants to close an overlay.
void OverlayHost::State::requestClose(quint64 id, CloseBy how) {
    const auto open = std::ranges::find(open_, id, &Open::id);
    if (open == open_.end() || open->isLeaving) return;
    const CloseGuards guards = open->guards;  // one may open a question, which moves what is open already
    // The guards get a call that starts over by id. It looks the overlay up anew, and ends quietly
    // if it has closed in the meantime.
    if (guards.mayClose(how, [this, id, how] { requestClose(id, how); })) close(id, {});
}

void OverlayHost::State::gone(quint64 id) {
    std::erase_if(open_, [id](const Open& each) { return each.id == id && each.isLeaving; });
    rebuild();
}

View OverlayHost::State::build(Context& context) {
    Stack stack{{Layer{.child = view().child}}};
    for (Open& each : open_) {
        // Changes the stored overlay, so what it sets is still there at the next build.
        if (each.overlay.adapt) each.overlay.adapt(context, each.overlay);
        stack.children.push_back(keyed(each.id, shown(each)));
    }
    // Last in the stack, and therefore above all overlays; the tooltip lies above the notices in
    // turn.
    stack.children.push_back(keyed("notices", notices_.build(view().notices)));
    stack.children.push_back(keyed("tooltip", tooltip_.build()));
    // No id here: `closeOverlay` called from the screen itself has nothing to close.
    return Provide<OverlayLink>{{this, outermost_}, stack};
}

View OverlayHost::State::shown(const Open& open) {
    const Overlay& overlay = open.overlay;
    return Appearing{
        .transition = overlay.transition,
        .isLeaving = open.isLeaving,
        .onRest = [this, id = open.id] { gone(id); },
        .child = overlay.content,
        .around = [this, id = open.id, isLeaving = open.isLeaving, position = overlay.position,
                   share = overlay.heightShare, barrier = overlay.barrier](double step, View content) -> View {
            QColor fill = barrier;
            // The barrier fades along with the content: an alpha of 51 is 0.2, and 0.1 at half the
            // way.
            fill.setAlphaF(float(barrier.alphaF() * step));
            return ModalBarrier{.fill = fill,
                                .isLeaving = isLeaving,
                                .movesByArrows = std::holds_alternative<Beside>(position),
                                .onClose = [this, id](CloseBy how) { requestClose(id, how); },
                                .child = {position, share, std::move(content)}};
        }};
}
