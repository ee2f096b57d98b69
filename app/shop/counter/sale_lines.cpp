/*
 * Builds one card for each line of the draft and, in the same pass, compares the line count with
 * that of the previous build to notice an addition.
 */
#include "app/shop/counter/sale_lines.h"

#include <QApplication>

#include "app/kit/screen.h"
#include "engine/views/scroll.h"

class SaleLines::State : public ViewState<SaleLines> {
    bool isInHand() {
        const QWidget* focused = QApplication::focusWidget();
        return view().sale->isTypedIn() || (focused && context().part()->holds(*focused));
    }

    void showNewest() {
        // Stored before the early return, so a line that came while somebody was typing isn't
        // revealed by a later build.
        const size_t count = view().sale->draft().lines.size(), before = std::exchange(shown_, count);
        if (count <= before || isInHand()) return;
        view().sale->foldComplete();
        // The card of the new line exists only once this build is done.
        afterFrame([this] {
            const Part& cards = *context().part()->children().front();
            if (!cards.children().empty()) reveal(*cards.children().back());
        });
    }

    View build(Context&) override {
        showNewest();
        Column cards{.gap = gap8};
        for (const BasketLine& line : view().sale->draft().lines)
            cards.children.push_back(keyed(line.key, view().card(line)));
        return cards;
    }

    size_t shown_ = 0;
};
OpenedPart SaleLines::open() { return openState<SaleLines>(); }
