#include "app/shop/counter/sale_lines.h"

#include <QApplication>

#include "app/kit/landmark.h"
#include "app/kit/screen.h"
#include "engine/views/scroll.h"

class SaleLines::State : public ViewState<SaleLines> {
    bool isInHand() {
        const QWidget* focused = QApplication::focusWidget();
        return view().sale->isTypedIn() || (focused && context().part()->holds(*focused));
    }

    void showNewest() {
        const size_t count = view().sale->draft().lines.size(), before = std::exchange(shown_, count);
        if (count <= before || isInHand()) return;
        view().sale->foldComplete();
        afterFrame([this] {
            if (newest_->isShown()) reveal(*newest_->part());
        });
    }

    View build(Context&) override {
        showNewest();
        Column cards{.gap = gap8};
        for (const BasketLine& line : view().sale->draft().lines)
            cards.children.push_back(keyed(line.key, view().card(line)));
        // Not around the newest card: a mark around each would be built at every keystroke.
        const View foot = Landmark{newest_, Box{.height = 56}};
        return Stack{{cards, Pinned{.bottom = 0, .child = foot}}};
    }

    const std::shared_ptr<Context> newest_ = std::make_shared<Context>();
    size_t shown_ = 0;
};
OpenedPart SaleLines::open() { return openState<SaleLines>(); }
