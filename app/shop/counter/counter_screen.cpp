/*
 * Lays out the counter page and shows the result once a sale is recorded. The build hands
 * SaleInProgress the look of the page and a callback, and shown picks the two-column counter or
 * the plain form from the width. Both columns work on the same OpenSale, so an article tapped in
 * the grid lands in the basket beside it.
 */
#include "app/shop/counter/pages.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/code_scan.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/shop/counter/basket_panel.h"
#include "app/shop/counter/product_grid.h"
#include "app/shop/counter/sale_form.h"
#include "app/shop/counter/sale_sheets.h"

class CounterScreen::State : public ViewState<CounterScreen> {
    Task<void> showResult(OpenSale* next, VenteModel sale) {
        // This runs after the next sale has already begun, so a number scanned while the result is
        // open goes to that next sale and not to the recorded one.
        if (!isUppermost(context())) co_return;  // on another page, a notice has told the result already
        const auto scan = [next, page = context()](const QString& code) {
            if (page.isShown()) next->phones.add(code);
        };
        const auto choice = co_await openSaleResult(context(), sale, scan);
        if (choice == SaleResultChoice::voir && isShown()) co_await openSaleDetail(context(), sale.id);
    }

    static View counter(OpenSale& sale) {
        const auto halves = [&sale](Context&, QSizeF room) -> View {
            constexpr double usualBasket = 400, leastBasket = 320, leastGrid = 260;
            // The basket gives way first: it shrinks from 400 to 320 to leave the grid 260. In a
            // room narrower than 320, 260 and the gap together, it stays at 320 and the grid gets
            // less.
            const double width = std::clamp(room.width() - gap16 - leastGrid, leastBasket, usualBasket);
            const bool isLow = room.height() < 560;
            const CounterBasketPanel panel{&sale, isLow};
            // While a sale is being recorded, the next one isn't there yet to take an article.
            const View grid = Layer{.opacity = sale.isBusy() ? 0.5 : 1, .child = ProductGrid{&sale, isLow}};
            const View basket = Box{.width = width, .padding = {0, 0, 0, gap16}, .child = panel};
            return Row{.gap = gap16, .across = Across::Stretch, .children = {Expanded{grid}, basket}};
        };
        const View page = Box{.padding = {pageMargin, gap16, pageMargin, 0}, .child = Measured{halves}};
        // The listener stands outside the lock, so scanned codes still reach phones.add while a
        // sale is being recorded, when the page itself is locked.
        return ScanListener{[&sale](const QString& code) { sale.phones.add(code); },
                            Shortcuts{{{Qt::Key_F2, [&sale] { sale.checkOut(); }}}, lockedWhile(sale.isBusy(), page)}};
    }

    // A wide window shows the articles beside the form, a narrow one only the form.
    static View shown(OpenSale& sale) {
        return UnsavedInputGuard{.child = isWideLayout(sale.context()) ? counter(sale) : saleFormPage(sale),
                                 .holds = sale.isBegun(),
                                 .question = giveUpQuestion(sale.form().isInDoubt())};
    }

    View build(Context&) override {
        return SaleInProgress{.look = shown, .onRecorded = [this](OpenSale& next, const VenteModel& sale) {
                                  start(showResult(&next, sale));
                              }};
    }
};
OpenedPart CounterScreen::open() { return openState<CounterScreen>(); }
