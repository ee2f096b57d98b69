/*
 * Lays out the shop's money page: cards in one or two columns, and the actions that open the money
 * forms. The page's state watches the budget and turns it into one list of actions, whose order
 * matters because the wide layout picks two of them by position. A narrow window gets the whole
 * list as floating actions over a scrolling page. The cards choose their columns by the room they
 * are given, not by the window. The right to see margins decides on the budget action and on the
 * figures card.
 */
#include "app/shop/money/pages.h"

#include "app/core/openers.h"
#include "app/kit/round_button.h"
#include "app/kit/screen.h"
#include "app/shop/money/budget_cards.h"
#include "app/shop/money/cash_forms.h"
#include "app/shop/money/money_feed.h"

namespace {

// BudgetScreen's build relies on the order, as it takes items 0 and 4. The fixed list is expense,
// add, withdraw, transfer and new box, at 0 to 4. For a user who sees margins the budget action is
// inserted before the last one, so it takes 4 and the new box moves to 5.
std::vector<Action> actionsOn(const Context& page, const Loaded<BudgetModel>& budget) {
    // While it loads, a budget is taken to be defined, as most are.
    const bool isDefined = budget.hasData() ? budget->defini : budget.isLoading;
    const bool isTold = budget.hasData() && isDefined;
    // Stays empty while loading or when no budget is defined, and the form then opens without an
    // amount.
    const std::optional<qint64> declared = isTold ? budget->montantDepart : std::nullopt;
    // The handler runs after this function has returned, so it holds its own copies of page and
    // gesture.
    const auto moving = [page](CashGesture gesture) {
        return [page, gesture] { start(showCashMoveForm(page, gesture)); };
    };
    std::vector<Action> actions{{.label = "Nouvelle dépense",
                                 .icon = "receipt-text",
                                 .onTap = [page] { start(showExpenseForm(page)); },
                                 .subtitle = "Loyer, transport, repas : l’argent qui sort.",
                                 .isMain = true},
                                {.label = "Ajouter de l’argent",
                                 .icon = "circle-plus",
                                 .onTap = moving(CashGesture::ajouter),
                                 .subtitle = "Une réparation, des accessoires, un apport."},
                                {.label = "Retirer de l’argent",
                                 .icon = "circle-minus",
                                 .onTap = moving(CashGesture::retirer),
                                 .subtitle = "Pour la maison, un paiement hors stock."},
                                {.label = "Transférer",
                                 .icon = "arrow-left-right",
                                 .onTap = moving(CashGesture::transferer),
                                 .subtitle = "D’une caisse à une autre."},
                                {.label = "Nouvelle caisse",
                                 .icon = "wallet",
                                 .onTap = [page] { start(showNewCashBoxForm(page)); },
                                 .subtitle = "Espèces, épargne, achat de comptes…"}};
    if (seesMargins(page.read(sessionProvider)))  // others don't see the stock's worth, which belongs to it
        actions.insert(actions.end() - 1, {.label = isDefined ? "Modifier le budget" : "Ajouter un budget",
                                           .icon = "pencil",
                                           .onTap = [page, declared] { start(showBudgetForm(page, declared)); },
                                           .subtitle = "Tout ce que vous avez : argent et stock."});
    return actions;
}

View stacked(std::vector<View> parts) { return Column{.gap = gap24, .children = std::move(parts)}; }

// All cards of the page. The ones that grow longer stand last.
struct BudgetCards {
    View build(Context& context) const {
        // Without the right to margins an empty View takes the card's place, so both layouts can
        // list it without asking again.
        const View figures = seesMargins(context.watch(sessionProvider)) ? View{ShopFiguresCard{}} : View{};
        return Measured{[figures](Context&, QSizeF room) -> View {
            constexpr double twoColumns = 640;
            const View total = Column{.children = {BudgetTotalCard{}, BudgetSuggestionCard{}}};
            // At 639 the cards form one column; from 640 on there are two, which share the width 3
            // to 2.
            if (room.width() < twoColumns)
                return stacked({total, CashBoxesCard{}, ExpensesCard{}, figures, MoneyFeed{}});
            return Row{.gap = gap24,
                       .across = Across::Start,
                       .children = {Expanded{stacked({total, CashBoxesCard{}, MoneyFeed{}}), 3},
                                    Expanded{stacked({figures, ExpensesCard{}}), 2}}};
        }};
    }
};

struct NarrowBudget {
    View build(Context& context) const {
        // What covers the bottom of the page adds its height to the padding, so the last card can
        // still be scrolled clear of it.
        const double covered = context.find<CoveredBelow>().height;
        const View cards = Box{.padding = {gap16, gap4, gap16, gap24 + covered}, .child = BudgetCards{}};
        const auto leave = [context] { popOrGoDashboard(context); };
        return Column{
            .children = {ScreenTopBar{.title = "Mon budget", .onBack = leave}, Expanded{Scroll{.child = cards}}}};
    }
};

}  // namespace

class BudgetScreen::State : public ViewState<BudgetScreen> {
    // In a wide window only two actions stand at the top. Each of the others stands beside what it changes.
    View build(Context& context) override {
        // Watched, so the budget action gets its right label and starting amount once the budget
        // has loaded.
        const std::vector<Action> actions = actionsOn(context, context.watch(budgetProvider));
        if (!isWideLayout(context)) return FloatingActions{NarrowBudget{}, actions};
        // For a user without the right to margins item 4 is the new box, so the header holds two
        // buttons in either case.
        const std::vector<AppButton> buttons = buttonsFor({actions[4], actions[0]});
        return ScrollPage{.header = PageHeader{.title = "Mon budget", .actions = {buttons.begin(), buttons.end()}},
                          .sections = {BudgetCards{}}};
    }
};
OpenedPart BudgetScreen::open() { return openState<BudgetScreen>(); }
