#include "app/core/openers.h"
#include "app/kit/avatars.h"
#include "app/kit/chips.h"
#include "app/kit/date_field.h"
#include "app/kit/figures.h"
#include "app/kit/list_page.h"
#include "app/network/orders/order_review.h"
#include "app/network/orders/order_steps.h"
#include "app/network/orders/pages.h"
#include "app/network/services/orders.h"

namespace {

using Orders = std::vector<CommandeModel>;
using enum SensCommande;

// --- one order, seen from this shop

struct OtherSide {
    QString name;  // the order's number when nobody is named
    QString photo;
    bool isNamed;
};
OtherSide otherSideOf(const CommandeModel& order, SensCommande direction) {
    const auto& person = direction == recues ? order.acheteur : order.vendeur;
    const bool isShop = direction == envoyees && order.boutiqueVendeur;
    const QString name = isShop ? order.boutiqueVendeur->nom : person ? person->nom : QString{};
    const QString photo = person ? person->photo.value_or(QString{}) : QString{};
    return {name.isEmpty() ? order.numero : name, photo, !name.isEmpty()};
}

QString timeOf(const CommandeModel& order) {
    const auto date = dateIn(order.dateCommande);
    return date ? formatClockTime(*date) : QString{};
}

QString countedPieces(const CommandeModel& order) {
    const qint64 pieces = pieceCount(order);
    return pieces < 1 ? QString{} : formatCountOf(pieces, "article");
}

QString goodsOf(const CommandeModel& order) {
    if (order.articles.empty()) return order.numero;
    const qint64 others = qint64(order.articles.size()) - 1;
    const QString rest = others < 1 ? QString{} : QString{others > 1 ? " + %1 autres" : " + %1 autre"}.arg(others);
    return order.articles.front().designation + rest;
}

// The actions on an order in the list: answer a new one, or review one that was delivered.
std::vector<AppButton> rowButtons(const Context& shown, const Context& page, const CommandeModel& order,
                                  SensCommande direction) {
    std::vector<Action> actions;
    const auto& session = shown.watch(sessionProvider).session;
    if (direction == recues && phaseOf(order) == PhaseCommande::attente) {
        actions = stepActions(shown, page, order, stepsFor(order, RoleCommande::vendeur));
    } else if (session && isDeliveredTo(order, session->utilisateur.id)) {
        actions = {reviewAction(page, order)};
        actions.front().isMain = false;  // a review can wait
    }
    std::vector<AppButton> buttons = buttonsFor(actions);
    for (AppButton& button : buttons) {
        button.size = ButtonSize::Small;
        button.icon.clear();
        button.spokenLabel = button.label + " " + order.numero;
    }
    return buttons;
}

struct RowActions {
    Context page;
    CommandeModel order;
    SensCommande direction;

    View build(Context& context) const {
        Row row{.gap = gap8};
        for (AppButton& button : rowButtons(context, page, order, direction)) row.children.push_back(std::move(button));
        return row.children.empty() ? View{} : row;
    }
};

// --- the tables of a wide window, one a day

// The state of an order, and its actions. Where there isn't room for all, the answers to a new order say what it is.
struct StateCell {
    static constexpr double answersWidth = 156, wholeWidth = 264;
    Context page;
    CommandeModel order;
    SensCommande direction;

    View build(Context&) const {
        return Measured{[cell = *this](Context& context, QSizeF room) -> View {
            const auto& [page, order, direction] = cell;
            const bool isToAnswer = direction == recues && phaseOf(order) == PhaseCommande::attente;
            const RowActions actions{page, order, direction};
            if (isToAnswer && room.width() < wholeWidth) return Aligned{.x = 0, .child = actions};
            const View badge = Aligned{.x = 0, .child = statusBadge(order, themeOf(context))};
            return Row{.gap = gap8, .children = {Expanded{badge}, actions}};
        }};
    }
};

View dayTable(const Context& page, Orders orders, SensCommande direction, bool isFirst) {
    const auto title = [isFirst](const char* text) { return isFirst ? QString{text} : QString{}; };
    const auto who = [direction](const CommandeModel& order) {
        const auto [name, photo, isNamed] = otherSideOf(order, direction);
        return Row{.gap = gap8,
                   .children = {Spoken{.hidesChildText = true,
                                       .child = InitialsAvatar{.name = name, .photo = photo, .size = 28}},
                                Shrinking{TableName{name, isNamed ? order.numero : QString{}}}}};
    };
    const auto goods = [](const CommandeModel& order) { return TableName{goodsOf(order), countedPieces(order)}; };
    const auto time = [](const CommandeModel& order) {
        const QString known = timeOf(order);
        return known.isEmpty() ? QString{"—"} : known;
    };
    const auto total = [muted = themeOf(page).mutedText](const CommandeModel& order) {
        return TextStyle{.weight = 500, .color = phaseOf(order) == PhaseCommande::close ? muted : QColor{}};
    };
    const auto state = [page, direction](const CommandeModel& order) { return StateCell{page, order, direction}; };
    return DataTableView<CommandeModel>{
        .columns =
            {{.title = title(direction == recues ? "Client" : "Boutique"), .cell = who, .share = 4},
             {.title = title("Contenu"), .cell = goods, .share = 3},
             {.title = title("Heure"), .text = time, .width = 48, .givesWay = 1},
             {.title = title("Total"), .amount = std::mem_fn(&CommandeModel::total), .look = total, .width = 100},
             {.title = title("Statut"),
              .cell = state,
              .width = StateCell::wholeWidth,
              .leastWidth = StateCell::answersWidth}},
        .rows = std::make_shared<const Orders>(std::move(orders)),
        .onRowTap = [page](const CommandeModel& order) { start(openOrder(page, order)); }};
}

View tablesByDay(const Context& page, const SharedRecords<CommandeModel>& orders, SensCommande direction) {
    if (orders->empty()) return dayTable(page, {}, direction, true);
    std::vector<std::pair<QString, Orders>> days;
    for (const CommandeModel& order : *orders) {
        const QString day = dayHeading(dateIn(order.dateCommande));
        if (days.empty() || days.back().first != day) days.push_back({day, {}});
        days.back().second.push_back(order);
    }
    return LazyColumn{.count = int(days.size()), .gap = gap16, .row = [=](int index) {
                          const auto& [day, own] = days[index];
                          const View table = dayTable(page, own, direction, index == 0);
                          return keyed(day, Column{.gap = gap8, .children = {SectionCaption{day}, table}});
                      }};
}

// --- the rows of a narrow one

View orderRow(const Context& page, const CommandeModel& order, SensCommande direction) {
    const auto [name, photo, isNamed] = otherSideOf(order, direction);
    const AppBadge status = statusBadge(order, themeOf(page));
    return RecordListRow{
        .title = name,
        .subtitle = joinKnown({countedPieces(order), timeOf(order), isNamed ? order.numero : QString{}}),
        .amount = formatMoney(order.total),
        .badge = status.label,
        .badgeColor = status.color,
        .leading = InitialsAvatar{.name = name, .photo = photo},
        .trailing = RowActions{page, order, direction},
        .onTap = [page, order] { start(openOrder(page, order)); }};
}

// --- totals; what isn't known yet reads "—"

View totals(const std::optional<OrderFigures>& known, bool isWide) {
    const auto [toProcess, inProgress, amount] = known.value_or(OrderFigures{});
    const auto text = [&](auto format, double figure) { return format(known ? std::optional{figure} : std::nullopt); };
    const FigureTone waiting = toProcess > 0 ? FigureTone::Alerte : FigureTone::Neutre;
    const char* note = "Totaux calculés sur les commandes chargées, closes exclues.";
    if (isWide)
        return FigureStrip{
            {{"À traiter", text(formatCount, toProcess), {}, waiting},
             {"En cours", text(formatCount, inProgress)},
             {"Montant", text(formatMoney, amount), {}, known ? FigureTone::Positif : FigureTone::Neutre}},
            note};
    return FigureTilesRow{
        .tiles = {{.label = "À traiter", .value = text(formatCount, toProcess), .tone = waiting},
                  {.label = "En cours", .value = text(formatCount, inProgress)},
                  {.label = "Montant", .value = text(formatMoneyCompact, amount), .tone = FigureTone::Accent}},
        .note = note};
}

struct Texts {
    QString tab, title, subtitle, searchHint, emptyTitle, emptyMessage;
};
Texts textsOf(SensCommande direction, bool isWide) {
    if (direction == recues)
        return {"Reçues (je vends)",
                "Commandes reçues",
                "Ce que les confrères vous ont commandé. Accepter réserve le stock.",
                "Client, numéro ou appareil…",
                "Aucune commande reçue",
                "Quand un confrère commande chez vous, la commande arrive ici."};
    return {"Envoyées (j’achète)",
            "Commandes envoyées",
            "Ce que vous avez commandé chez vos confrères, et où en est chaque dossier.",
            "Boutique, numéro ou appareil…",
            "Aucune commande envoyée",
            isWide ? "Commandez chez un confrère : la commande arrive chez lui, et vous suivez ici où elle en est."
                   : "Touchez « + » pour commander chez un confrère."};
}

}  // namespace

class OrdersScreen::State : public ViewState<OrdersScreen> {
    struct Narrowing {
        std::optional<StatutCommande> status;
        QString search;
    };
    template <class T>
    Chosen<T> kept(T Narrowing::*part) {
        Narrowing& own = narrowings_[int(direction_)];
        return {own.*part, [this, &own, part](const T& value) {
                    own.*part = value;
                    rebuild();
                }};
    }

    // After an order the page shows those that the user has sent.
    Task<void> placeOrder() {
        if (!co_await openNewOrder(context()) || !isShown()) co_return;
        direction_ = envoyees;
        rebuild();
    }
    std::function<void()> ordering() {
        return [this] { start(placeOrder()); };
    }

    View directions(bool isWide) {
        return SegmentTabs{
            {textsOf(recues, isWide).tab, textsOf(envoyees, isWide).tab}, int(direction_), [this](int chosen) {
                direction_ = SensCommande(chosen);
                rebuild();
            }};
    }

    ListRows rowsOn(const Listed<CommandeModel>& orders) {
        const auto direction = direction_;
        const auto table = [direction](const Context& page, const SharedRecords<CommandeModel>& orders) {
            return tablesByDay(page, orders, direction);
        };
        const auto row = [direction](const Context& page, const CommandeModel& order) {
            return orderRow(page, order, direction);
        };
        ListRows rows = rowsOf(context(), orders, table, row);
        rows.heading = [kept = orders.records](int index) { return dayHeading(dateIn((*kept)[index].dateCommande)); };
        return rows;
    }

    View build(Context& context) override {
        const bool isWide = isWideLayout(context);
        const auto status = kept(&Narrowing::status);
        const auto search = kept(&Narrowing::search);
        const auto orders =
            listed(context, ordersListProvider, {direction_, status.value}, "Les commandes n’ont pas pu être chargées.")
                .matching(search.value, searchedTextsOf);
        Choices<std::optional<StatutCommande>> states{{"Toutes", std::nullopt}};
        for (const StatutCommande each : membersOf<StatutCommande>()) states.push_back({labelOf(each), each});
        const Texts texts = textsOf(direction_, isWide);
        const char *first = "Passer une commande", *next = isWide ? first : "Nouvelle commande";
        const ListAdd sending{next, ordering(), first};
        return ListPage{.side = int(direction_),
                        .title = isWide ? texts.title : "Commandes",
                        .subtitle = texts.subtitle,
                        .lead = directions(isWide),
                        .search = {texts.searchHint, search},
                        .add = direction_ == envoyees ? sending : ListAdd{},
                        .otherActions = direction_ == recues
                                            ? std::vector{Action{"Nouvelle commande", "plus", ordering()}}
                                            : std::vector<Action>{},
                        .filters = {filterBy(context, status, states)},
                        .summary = totals(orders.summed(figuresOf), isWide),
                        .rows = rowsOn(orders),
                        .empty = {.icon = "shopping-cart", .title = texts.emptyTitle, .message = texts.emptyMessage},
                        .countedAs = "commande"};
    }

    SensCommande direction_ = recues;
    Narrowing narrowings_[2];  // the filters of received and of sent orders
};

OpenedPart OrdersScreen::open() { return openState<OrdersScreen>(); }
