/*
 * Decides whether the program may end while something typed could be lost. The holders are asked
 * in turn: overlays, open pages, lasting work, and last the pages put aside, for which a dialog is
 * shown from here. A refusal means that a question is open, and the callback is run once the
 * answer allows it.
 */
#include "app/frame/frame_parts.h"

#include "app/core/held_pages.h"
#include "app/kit/adaptive_sheet.h"

namespace {

const Provider<bool> isAskingProvider{[](Ref&) { return false; }};

// With nothing put aside this is false at once, and the overlays aren't looked at.
bool isPutAside(const Context& from) {
    const auto& held = from.read(heldPagesProvider);
    return held && (holdsEntry(held->pages) || doOverlaysHold(from));
}

// Asks on behalf of the pages that were put aside: they sleep until somebody signs in, and so can't ask themselves.
Task<void> askAboutPutAside(Context from, std::function<void()> again) {
    const Providers providers = from.providers();
    // One question at a time: a second wish to end the program while the dialog is open does
    // nothing.
    if (providers.read(isAskingProvider)) co_return;
    providers.set(isAskingProvider, true);
    const bool isGivenUp = co_await showConfirmDialog(from, giveUpQuestion());
    // Reset before the answer is looked at, so that after a refusal the question can be asked
    // again.
    providers.set(isAskingProvider, false);
    if (!isGivenUp) co_return;
    // Must come before again(): if that leads back to mayEndProgram, the pages just given up would
    // otherwise be asked about anew.
    providers.set(heldPagesProvider, std::nullopt);
    again();
}

}  // namespace

bool isEntryHeld(const Context& from) {
    return holdsEntry(from.read(openPagesProvider)) || doOverlaysHold(from) || isPutAside(from) ||
           from.read(lastingWorkProvider).hold();
}

bool mayEndProgram(const Context& from, const std::function<void()>& again) {
    // Stops at the first holder that refuses, so that the user isn't met by several questions at
    // once.
    if (!mayCloseAllOverlays(from, again) || !mayCloseAllPages(from, again)) return false;
    if (!from.read(lastingWorkProvider).mayClose(CloseBy::Back, again)) return false;
    if (!isPutAside(from)) return true;
    start(askAboutPutAside(from, again));
    return false;
}
