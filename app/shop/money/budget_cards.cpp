/*
 * Builds the cards about a shop's money: the total with its three gestures, the suggestion to
 * declare a budget, the cash boxes, the expenses and the key figures. Each card watches the
 * providers it needs and chooses between loading, failure, nothing and content from their state.
 * The total, the suggestion and the boxes share cashBoxesProvider, so one answer feeds all three.
 * What a member may see hangs on seesMargins, and the switch in the total card sets
 * hideAmountsProvider, which the total, the boxes and the figures obey. Expenses show their
 * amounts regardless.
 */
#include "app/shop/money/budget_cards.h"

#include "app/core/openers.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/hidden_amounts.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "app/shop/money/cash_box_screen.h"
#include "app/shop/money/cash_forms.h"
#include "app/shop/money/money_feed.h"
#include "app/shop/parts/pending_cancellations.h"
#include "app/shop/services/statistics.h"

// The phones are asked for first, so a box that answers yes to both questions counts as theirs.
QString kindOf(const CashBoxModel& box) {
    if (box.isForPhones()) return "L’argent de vos téléphones";
    return box.isForProfits() ? "Marges et à-côtés" : "Votre caisse";
}

static std::function<void()> declaringBudget(const Context& context) {
    // The context is captured as a copy, because the button is tapped long after the build that
    // made this function.
    return [context] { start(showBudgetForm(context)); };
}

// --- all there is

namespace {

// The switch that hides amounts. It stands on the accent colour, as everything in this card does.
struct HideSwitch {
    bool isHidden;
    bool operator==(const HideSwitch&) const = default;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        constexpr double side = 48;
        const QString label = isHidden ? "Afficher les montants" : "Masquer les montants";
        // The tap sets the opposite of what was shown when the switch was built. The label names
        // what the tap will do, not the present state.
        const View eye =
            Tap{.onTap = [context, isHidden = isHidden] { context.providers().set(hideAmountsProvider, !isHidden); },
                .spokenLabel = label,
                .tooltip = label,
                .radius = side / 2,
                .child = Box{.width = side,
                             .height = side,
                             .child = Aligned{.child = Icon{isHidden ? "eye" : "eye-off", 20, theme.onAccent}}}};
        // The tappable area is 48 wide and the icon in its middle 20, which leaves (48 - 20) / 2 =
        // 14 empty on either side. The negative padding takes back the 14 at the end of the row.
        return Box{.padding = {0, 0, -(side - 20) / 2, 0}, .child = eye};  // this lines up the icon with what is below
    }
};

struct GestureButton {
    QString icon, label;
    std::function<void()> onTap;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // A radius of half the side makes the box a circle.
        const View circle = Box{.width = 48,
                                .height = 48,
                                .fill = faded(theme.onAccent, 0.18),
                                .radius = 24,
                                .child = Aligned{.child = Icon{icon, 22, theme.onAccent}}};
        const TextStyle style{.weight = 600, .color = theme.onAccent, .maxLines = 1};
        return Tap{.onTap = onTap,
                   .radius = theme.controlRadius,
                   .child = Box{.padding = {gap16, gap8},
                                .child = Column{
                                    .gap = gap4, .across = Across::Center, .children = {circle, Text{label, style}}}}};
    }
};

struct BudgetBreakdown {
    std::shared_ptr<const CashBoxesModel> boxes;  // absent while they are loading, when room is kept for them
    bool isHidden;
    bool operator==(const BudgetBreakdown&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // While the boxes are absent, an empty model stands in so that the sums below can be taken
        // without a test for each. Its zeros are never shown, as textOf gives "…" instead.
        const CashBoxesModel known = boxes ? *boxes : CashBoxesModel{};
        const auto textOf = [&](qint64 amount) { return boxes ? maskedMoney(amount, isHidden) : QString{"…"}; };
        const QString money = textOf(known.money()), stock = textOf(known.valeurStock), profit = textOf(known.profit());
        // All three amounts name the longest of them as the text to shrink with, instead of each
        // its own. It is the longest as displayed, after masking, and by number of characters.
        const QString longest = std::ranges::max({money, stock, profit}, {}, &QString::size);
        // "Valeur du stock" is the longest of the three labels. If a longer label is added, it has
        // to be named here.
        const TextStyle secondary{.size = theme.text.small,
                                  .color = faded(theme.onAccent, 0.9),
                                  .shrinks = true,
                                  .shrinksWith = "Valeur du stock"};
        const TextStyle value{
            .size = theme.text.large, .weight = 700, .color = theme.onAccent, .shrinks = true, .shrinksWith = longest};
        // The blank default keeps a third line under every figure. Only the stock has something to
        // say there, and it too starts with a blank, so the card doesn't grow when the boxes
        // arrive.
        const auto figure = [&](const QString& label, const QString& amount, const QString& below = " ") -> View {
            return Expanded{Column{.children = {Text{label, secondary}, Text{amount, value}, Text{below, secondary}}}};
        };
        const qint64 count = known.telephonesEnStock;
        const QString phones = boxes ? formatCountOf(count, "téléphone") : QString{" "};
        // The tint goes away from the colour of the text: light text gets a darker ground, dark
        // text a lighter one. This keeps the figures readable on any accent.
        const QColor deeper = theme.onAccent.lightnessF() > 0.5 ? Qt::black : Qt::white;
        return Box{.padding = gap12,
                   .fill = faded(deeper, 0.12),
                   .radius = theme.controlRadius,
                   .child = Row{.gap = gap12,
                                .across = Across::Start,
                                .children = {figure("Argent liquide", money), figure("Valeur du stock", stock, phones),
                                             figure("Bénéfice", profit)}}};
    }
};

// So large a surface in the accent colour would glare in the dark.
Theme calmTheme(Theme theme) {
    // In the light theme nothing changes. In the dark one, the text colour has to change along
    // with the accent, because the usual one was meant for the full accent.
    if (!theme.isDark) return theme;
    theme.accent = mixed(theme.accent, theme.card, 0.3);
    theme.onAccent = theme.foreground;
    return theme;
}

}  // namespace

View BudgetTotalCard::build(Context& context) const {
    // The card's own theme is worked out first, and everything below takes its colours from it,
    // not from the context.
    const Theme theme = calmTheme(themeOf(context));
    const auto& boxes = context.watch(cashBoxesProvider);
    const bool isHidden = context.watch(hideAmountsProvider), isForOwner = seesMargins(context.watch(sessionProvider));
    const LoadState state = loadStateOf(boxes, "Le coffre n’a pas pu être chargé.");
    // Data comes first in this choice, so a total that is known stays visible whatever the loading
    // state says. Without data, "…" stands for loading and "—" for a failure.
    const QString total = boxes.hasData()   ? maskedMoney(boxes->coffre.value_or(0), isHidden)
                          : state.isLoading ? "…"
                                            : "—";
    const TextStyle totalStyle{
        .size = theme.text.gigantic, .weight = 700, .color = theme.onAccent, .lineHeight = 1.2, .shrinks = true};
    // Owner or not, the figure is the same field, coffre. The title and the line below it are what
    // changes, and the breakdown is left out for those who may not see margins.
    const View title = Expanded{
        Text{isForOwner ? "Budget total" : "Argent liquide", {.weight = 600, .color = theme.onAccent, .maxLines = 1}}};
    const char* extent = isForOwner ? "Argent et stock réunis" : "Toutes caisses réunies";
    const View breakdown = isForOwner ? View{BudgetBreakdown{boxes.data, isHidden}} : View{};
    const View retry = AppButton{.label = "Réessayer",
                                 .look = ButtonLook::Secondary,
                                 .icon = "refresh-cw",
                                 .onTap = loadingAgain(context, cashBoxesProvider)};
    // A form that opens from within the card would have its colours.
    const auto way = [context](CashGesture gesture) {
        // This takes the context from outside the Provide layers below, which is how the form
        // keeps the usual theme.
        return [context, gesture] { start(showCashMoveForm(context, gesture)); };
    };
    // An error changes two places at once: its text replaces the line on what the total covers,
    // and the retry button replaces the breakdown. The three gestures remain.
    const Column content{
        .children = {Row{.gap = gap8, .children = {Icon{"coins", 20, theme.onAccent}, title, HideSwitch{isHidden}}},
                     Text{total, totalStyle},
                     Text{state.error.isEmpty() ? extent : state.error, {.color = theme.onAccent, .maxLines = 4}},
                     Box{.padding = {0, gap12, 0, gap16}, .child = state.error.isEmpty() ? breakdown : retry},
                     Row{.along = Along::Spread,
                         .children = {GestureButton{"circle-plus", "Ajouter", way(CashGesture::ajouter)},
                                      GestureButton{"circle-minus", "Retirer", way(CashGesture::retirer)},
                                      GestureButton{"arrow-left-right", "Transférer", way(CashGesture::transferer)}}}}};
    const Box card{
        .padding = {20, gap12, 20, gap12}, .fill = theme.accent, .radius = theme.cardRadius, .child = content};
    // Widgets inside the card, such as HideSwitch and GestureButton, ask their context for the
    // theme. These layers make them get the calmer one, with a focus line and tap tints that can
    // be seen on the accent colour.
    return Provide<Theme>{theme,
                          Provide<FocusLine>{{theme.onAccent}, Provide<TapTints>{strongTints(theme.onAccent), card}}};
}

// --- no budget yet

const Provider<bool> isSuggestionPutOffProvider{nothingChosen<bool>};

View BudgetSuggestionCard::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const auto& boxes = context.watch(cashBoxesProvider);
    const bool isForOwner = seesMargins(context.watch(sessionProvider));
    // The order matters: whether a budget is declared can be read only once there is data. While
    // the boxes load or after they fail, the card stays away, so it doesn't flash up for shops
    // that have a budget already.
    if (!isForOwner || context.watch(isSuggestionPutOffProvider) || !boxes.hasData() || boxes->budgetDefini) return {};
    const char* text =
        "Dites combien vous avez pour vos téléphones : Tolvi suit ensuite votre argent à chaque vente et chaque achat. "
        "C’est facultatif.";
    // The choice is kept in a provider and not in the card, so it outlasts a rebuild. As the card
    // watches it, one tap makes it vanish.
    const auto putOff = [context] { context.providers().set(isSuggestionPutOffProvider, true); };
    const BorderedCard card{
        .borderColor = faded(theme.accent, 0.3),
        .isHighlighted = true,
        .child = Column{
            .gap = gap4,
            .children = {Text{"Ajouter un budget ?", {.weight = 600}}, Text{text, {.color = theme.mutedText}},
                         Box{.padding = {0, gap8, 0, 0},
                             .child = buttonRow({{.label = "Plus tard", .look = ButtonLook::Outline, .onTap = putOff},
                                                 {.label = "Ajouter", .onTap = declaringBudget(context)}})}}}};
    // The gap belongs to the card, so that both disappear together.
    return Box{.padding = {0, gap16, 0, 0}, .child = card};
}

// --- the boxes

namespace {

struct CashBoxMark {
    QString icon;
    bool operator==(const CashBoxMark&) const = default;
    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        return Box{.width = 40,
                   .height = 40,
                   .fill = faded(theme.accent, 0.1),
                   .radius = 20,
                   .child = Aligned{.child = Icon{icon, 20, theme.accent}}};
    }
};

View boxRow(const Context& card, const CashBoxModel& box, bool isUndeclared, bool isHidden) {
    // Made for every row but placed only in an undeclared one, at the end of its row.
    const View declare = AppButton{.label = "Saisir", .size = ButtonSize::Small, .onTap = declaringBudget(card)};
    // The id as key ties a row to its box, even when the list changes its order.
    return keyed(quint64(box.id),
                 RecordListRow{.title = box.nom,
                               .subtitle = isUndeclared ? "Touchez « Saisir » : combien aviez-vous ?" : kindOf(box),
                               .amount = isUndeclared ? QString{} : maskedMoney(box.solde, isHidden),
                               .amountColor = box.solde < 0 ? themeOf(card).destructive : QColor{},
                               .leading = CashBoxMark{iconOf(box)},
                               .trailing = isUndeclared ? declare : View{},
                               .onTap = [card, id = box.id] { start(openCashBox(card, id)); }});
}

}  // namespace

View CashBoxesCard::build(Context& context) const {
    const auto& boxes = context.watch(cashBoxesProvider);
    const bool isHidden = context.watch(hideAmountsProvider);
    const SectionTitleRow heading{"Mes caisses"};
    // A failure leaves no trace here, because BudgetTotalCard watches the same provider and
    // already shows the error with a button to retry.
    if (!boxes.hasData()) return boxes.isLoading ? View{PageSection{heading, ListSkeleton{4}}} : View{};
    // Once a budget is declared, or for someone who may not see margins, every box is an ordinary
    // row. Otherwise just the boxes for phones ask for their sum.
    const bool canDeclare = !boxes->budgetDefini && seesMargins(context.watch(sessionProvider));
    TileGroup rows;
    for (const CashBoxModel& box : boxes->caisses)
        rows.tiles.push_back(boxRow(context, box, box.isForPhones() && canDeclare, isHidden));
    const View create = AppButton{.label = "Nouvelle caisse",
                                  .look = ButtonLook::Outline,
                                  .icon = "plus",
                                  .isWide = themeOf(context).isTouch,
                                  .onTap = [context] { start(showNewCashBoxForm(context)); }};
    return PageSection{heading, Column{.gap = gap8, .children = {rows, create}}};
}

// --- expenses

namespace {

// This path is also the key under which a running cancellation is noted. confirmCancelExpense and
// expenseRow must both take it from here, or the row wouldn't notice that it is being cancelled.
QString pathOf(const ExpenseModel& expense) { return QString{"/depenses/%1"}.arg(expense.id); }

// The expense is taken by value, because the row it came from may be rebuilt or gone while the
// dialog is open.
Task<void> confirmCancelExpense(Context from, ExpenseModel expense) {
    const bool isSure = co_await showConfirmDialog(
        from,
        {.title = "Annuler cette dépense ?",
         .message = expense.motif + " · " + formatMoney(expense.montant) + " : le montant revient dans votre budget.",
         .confirmLabel = "Annuler la dépense",
         .isDestructive = true,
         .refusalLabel = "Revenir"});
    // Nothing has been sent yet at this point, so a refusal has nothing to undo.
    if (!isSure) co_return;
    Task<void> cancellation = cancelExpense(from.providers(), expense.id);
    // The cancellation is wrapped twice: the inner call notes it under the expense's path, the
    // outer one tells how it ended.
    co_await tellOutcome(from, notingCancellation(from, pathOf(expense), std::move(cancellation)), "Dépense annulée.");
}

View expenseRow(const Context& card, const ExpenseModel& expense) {
    const bool isRecorded = expense.id != 0;  // an expense without an id is still being recorded
    const bool isBeingCancelled = card.read(pendingCancellationsProvider).contains(pathOf(expense));
    return keyed(quint64(expense.id),
                 MoneyRow{.way = MoneyRow::Way::Out,
                          .title = expense.motif,
                          .facts = {formatDateDayMonthYear(expense.date), labelOf(paymentMethodOf(expense.mode)),
                                    isBeingCancelled ? "annulation…" : ""},
                          .amount = "−" + formatMoney(expense.montant),
                          .onCancel = actionIf(isRecorded && !isBeingCancelled,
                                               [=] { start(confirmCancelExpense(card, expense)); })});
}

}  // namespace

View ExpensesCard::build(Context& context) const {
    const auto& budget = context.watch(budgetProvider);
    const SectionTitleRow heading{
        .title = "Dépenses", .linkLabel = "Ajouter", .onLink = [context] { start(showExpenseForm(context)); }};
    const LoadState state = loadStateOf(budget, "Les dépenses n’ont pas pu être chargées.");
    // The order of these checks counts. Loading is ruled out first, so missing data after it means
    // a failure, and from there on the budget can be read.
    if (state.isLoading) return PageSection{heading, ListSkeleton{4}};
    if (!budget.hasData()) return PageSection{heading, loadFailure(state.error, loadingAgain(context, budgetProvider))};
    TileGroup rows;
    context.watch(pendingCancellationsProvider);  // the rows only read this, so it is watched here for all of them
    for (const ExpenseModel& expense : budget->depenses) rows.tiles.push_back(expenseRow(context, expense));
    // An empty list isn't a failure: a sentence then explains what the card is for, and the link
    // in the heading leads to the form.
    if (!rows.tiles.empty()) return PageSection{heading, rows};
    const char* nothing = "Loyer, transport, repas : notez ce qui sort, votre budget le retire tout seul.";
    return PageSection{heading, Text{nothing, {.color = themeOf(context).mutedText}}};
}

// --- figures

namespace {

struct FigureRow {
    QString title, amount, subtitle, location;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const View note = subtitle.isEmpty()
                              ? View{}
                              : Text{subtitle, {.size = theme.text.small, .color = theme.mutedText, .maxLines = 2}};
        const View first = Row{.gap = gap12,
                               .across = Across::Baseline,
                               .children = {Expanded{Text{title, {.weight = 500, .maxLines = 2}}},
                                            Text{amount, {.weight = 600, .maxLines = 1, .equalFigures = true}}}};
        // The location alone decides whether a row leads somewhere: without one there is neither
        // an arrow here nor a tap below.
        const View arrow = location.isEmpty() ? View{} : Icon{"chevron-right", 16, theme.mutedText};
        const View row =
            Box{.minHeight = theme.controlHeight + gap8,
                .padding = {gap16, gap8},
                .child = Row{.gap = gap12,
                             .children = {Expanded{Column{.children = {first, note}}},
                                          // Rows without it keep its room, so that all amounts stand in one column.
                                          Box{.width = 16, .child = arrow}}}};
        if (location.isEmpty()) return row;
        return Tap{.onTap = wayTo(context, location), .radius = context.find<RowLayout>().radius, .child = row};
    }
};

}  // namespace

View ShopFiguresCard::build(Context& context) const {
    // Those who may not see margins leave before any figure is watched, so none is asked for on
    // their behalf.
    if (!seesMargins(context.watch(sessionProvider))) return {};
    const Periode period = context.watch(statsPeriodProvider);
    // The range of days is the key for the figures. Choosing another period rebuilds this card and
    // watches the figures of that range.
    const StatsDateRange days = rangeOf(period);
    const auto& figures = context.watch(shopFiguresProvider, days);
    const SectionTitleRow heading{.title = "En chiffres"};
    // Without data and without loading, the request has failed. While it is still loading the rows
    // are shown already, with "…" for their values, so the card keeps its shape.
    if (!figures.hasData() && !figures.isLoading)
        return PageSection{heading,
                           whileLoading(context, "Les chiffres n’ont pas pu être chargés.", shopFiguresProvider, days)};
    const bool isKnown = figures.hasData();
    // The empty model lets the sums below be written without tests. Its zeros don't reach the
    // screen, because money and the count of phones check isKnown.
    const TableauDeBord now = isKnown ? *figures : TableauDeBord{};
    // The switch is watched once, when the function is made, and holds for all amounts of the
    // card.
    const auto money = [isKnown, isHidden = context.watch(hideAmountsProvider)](qint64 amount) {
        return isKnown ? maskedMoney(amount, isHidden) : QString{"…"};
    };
    // While loading, the line consists of the period alone. The profit goes through money and is
    // masked with the other amounts, but the number of sales stays readable.
    const QString sales =
        labelOf(period) +
        (isKnown ? " · " + formatCount(now.nombreVentes) + " vente(s) · bénéfice " + money(now.benefice) : QString{});
    // The total value is worked out here: a stock of 500 000, with 80 000 owed to the shop and 30
    // 000 owed by it, gives 550 000. It can fall below zero when the debts outweigh the rest.
    // Having no page of its own, its row has no location.
    return PageSection{
        heading,
        TileGroup{
            .tiles = {FigureRow{"Valeur du stock", money(now.valeurStock), "Au prix d’achat", "/stock"},
                      FigureRow{"Téléphones en stock",
                                isKnown ? formatCount(phonesInStock(context.watch(budgetProvider), figures)) : "…",
                                {},
                                "/stock"},
                      FigureRow{"Ventes", money(now.chiffreAffaires), sales, "/ventes"},
                      FigureRow{"On vous doit", money(now.creances), {}, "/dettes"},
                      FigureRow{"Vous devez", money(now.dettes), {}, "/dettes"},
                      FigureRow{"Valeur totale",
                                money(now.valeurStock + now.creances - now.dettes),
                                "Stock + on vous doit − vous devez",
                                {}}}}};
}
