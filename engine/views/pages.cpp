/*
 * Shows the last of a list of pages and keeps the others built but hidden. When the top page
 * changes, `updated` compares the old list with the new one, and `passing_` holds the page before
 * for as long as the transition needs it in sight. `build` orders the pages by it, and `rested`
 * drops it when the motion ends. The focus is remembered by page key and given back when a page is
 * on top again.
 */
#include "engine/views/pages.h"

#include "engine/views/awaited.h"
#include "engine/views/layout.h"
#include "engine/views/spoken.h"
#include "engine/views/stage.h"

namespace {

bool holds(const std::vector<Page>& pages, quint64 key) {
    return std::ranges::find(pages, key, &Page::key) != pages.end();
}

const Part* stackWithin(const Part& part) {
    for (const Part* child : part.children()) {
        // Skips hidden parts, so a stack on a page that is out of sight isn't taken for the one
        // that is seen.
        if (child->widget() && child->widget()->isHidden()) continue;
        if (child->shows(typeid(PageStack))) return child;
        if (const Part* stack = stackWithin(*child)) return stack;
    }
    return nullptr;
}

// A page that holds a menu and pages of its own is called as the one of those that is seen.
QString titleOf(const Part& page) {
    const Part* stack = stackWithin(page);
    // The stack's only child is the `Stack` it builds, whose children are the pages. The last one
    // is asked in the same way, down to a page without a stack of its own.
    const auto& inner = stack ? stack->children().front()->children() : page.children();
    return stack && !inner.empty() ? titleOf(*inner.back()) : spokenTitle(page);
}

}  // namespace

class PageStack::State final : public ViewState<PageStack> {
    void updated(const PageStack& previous) override {
        const auto& pages = view().pages;
        const quint64 last = previous.pages.empty() ? 0 : previous.pages.back().key;
        if (pages.empty()) return passing_.reset();
        // Neither the first pages nor a change below the top count as a passage.
        if (previous.pages.empty() || pages.back().key == last) return;
        // Has to come before `passing_` is reset: the parts are still those of the last build, and
        // `shownPage` needs the old value to find the right one among them.
        giveUpFocus(last);
        // From 1, 2 to 1, 2, 3 page 3 is new; the way back takes it off. From 1, 2 to 1, 3 both
        // hold, and it counts as new. Mere reordering is neither and doesn't move.
        const bool isNew = !holds(previous.pages, pages.back().key), isTakenOff = !holds(pages, last);
        passing_.reset();
        const bool isSameFrame = view().isFramed == previous.isFramed;
        // The page that moves decides: the new one when it comes, the old one when it leaves.
        const bool moves = (isNew ? pages : previous.pages).back().transition != Transition::none;
        if (moves && isSameFrame && (isNew || isTakenOff)) passing_ = Passing{previous.pages.back(), !isNew};
        afterFrame(notePageCame);
        takeFocusBack(pages.back().key);
        sayTitle();
        // `giveUpFocus` has just noted a place even for a page that was taken off, and it goes
        // here.
        std::erase_if(focused_, [&](const auto& each) { return !holds(pages, each.first); });
    }

    View build(Context&) override {
        Stack stack;
        const auto& pages = view().pages;
        const auto add = [&](const Page& page, bool isHidden, bool isLeaving = false) {
            stack.children.push_back(keyed(page.key, shown(page, isHidden, isLeaving)));
        };
        // All below the top are hidden, except the one that is just being covered.
        for (size_t i = 0; i + 1 < pages.size(); ++i) add(pages[i], !(passing_ && passing_->page.key == pages[i].key));
        const bool isKept = passing_ && holds(pages, passing_->page.key);
        // A page that was replaced is no longer in the list, so it is added here, right below the
        // one that covers it.
        if (passing_ && !passing_->isAbove && !isKept) add(passing_->page, false);
        if (!pages.empty()) add(pages.back(), false);
        if (passing_ && passing_->isAbove) add(passing_->page, false, true);
        return stack;
    }

    View shown(const Page& page, bool isHidden, bool isLeaving) {
        // Only a page that comes plays its entrance. One that is uncovered, or there from the
        // start, stands in place at once.
        const bool comes = passing_ && !passing_->isAbove && page.key == view().pages.back().key;
        const bool isCovered = holds(view().pages, page.key) && page.key != view().pages.back().key;
        return Kept{isHidden, isCovered,
                    Appearing{.transition = page.transition,
                              .startsThere = !comes,
                              .isLeaving = isLeaving,
                              .onRest = [this, key = page.key] { rested(key); },
                              .child = Provide<CloseGuards>{page.guards,
                                                            Box{.fill = view().background, .child = page.content}}}};
    }
    // Either the page that came has covered the other, or the one that left is gone.
    void rested(quint64 key) {
        // Every page reports its rest, so the key must be that of the page that moved.
        if (!passing_ || key != (passing_->isAbove ? passing_->page.key : view().pages.back().key)) return;
        passing_.reset();
        rebuild();
    }

    // Also when a menu beside the pages has the focus: after a choice there the user goes on in the page.
    void giveUpFocus(quint64 key) {
        Stage& stage = context().part()->stage();
        // Qt's `focusWidget` names the child last given the focus within the page, even if the
        // focus itself is elsewhere now.
        QWidget* focused = shownPage().widget()->focusWidget();
        focused_[key] = focused ? stage.placeOf(focused) : FocusPlace{};
        stage.beginTabsIn(context());
    }
    void takeFocusBack(quint64 key) {
        const auto known = focused_.find(key);
        if (known == focused_.end()) return;
        // Waits for the frame in which the page is shown again. The place is copied, as the entry
        // in `focused_` may be gone by then.
        afterFrame([this, place = known->second] {
            if (!place.around.empty()) context().part()->stage().returnFocus(place);
        });
    }

    void sayTitle() {
        afterFrame([this] { announce(context(), titleOf(shownPage())); });
    }
    const Part& shownPage() {
        const auto& shown = context().part()->children().front()->children();
        const bool isBelowLeaving = passing_ && passing_->isAbove;
        // A leaving page lies last, above the one that stays, so that one is second from the end.
        return *shown[shown.size() - (isBelowLeaving ? 2 : 1)];
    }

    struct Passing {
        Page page;     // the last one before, while it can still be seen
        bool isAbove;  // leaves, instead of being covered
    };
    std::optional<Passing> passing_;
    std::map<quint64, FocusPlace> focused_;  // where it was on each page
};

OpenedPart PageStack::open() { return openState<PageStack>(); }
