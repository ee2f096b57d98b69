/*
 * Builds the counter's basket panel: a head with the client and number entry, the lines in a
 * scrolling middle, and a foot with the sums and the checkout button. The panel's state reads the
 * draft from the OpenSale and passes plain values down to small views, whose buttons call back
 * into the same sale. The panel keeps no copy of the sale, so all changes go through that object,
 * which must outlive the panel. On a low panel the layout tightens, and the trade-ins move from
 * the foot into the scrolling middle.
 */
#include "app/shop/counter/basket_panel.h"

#include "app/core/phone_numbers.h"
#include "app/kit/landmark.h"
#include "app/kit/screen.h"
#include "app/kit/spoken_sum.h"
#include "app/shop/counter/basket_line_card.h"
#include "app/shop/counter/discount_and_tax.h"
#include "app/shop/counter/sale_lines.h"
#include "app/shop/counter/scanned_imei_entry.h"
#include "engine/views/spoken.h"

namespace {

// Shared by the head, the lines and the foot, so that their side edges line up.
constexpr double panelPadding = gap12;

// Holds the figures it shows as plain values, not just the sale pointer: the pointer stays equal
// when the draft changes, so without them the default comparison could not tell an old header from
// a new one. The other views below follow the same rule.
struct BasketHeader {
    OpenSale* sale;
    // Units, not lines: 2 of one product and 1 of another make 3. Below 1 the pill is left out
    // instead of showing 0.
    qint64 units = 0;
    bool canClear = false;
    bool operator==(const BasketHeader&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const TextStyle figure{.size = theme.text.extraSmall, .weight = 700, .color = theme.onAccent, .lineHeight = 1};
        const View pill = units < 1 ? View{}
                                    : Box{.padding = {gap8, gap4},
                                          .fill = theme.accent,
                                          .radius = 10,
                                          .child = Text{formatCount(units), figure}};
        const View clear = !canClear ? View{}
                                     : AppButton{.label = "Vider",
                                                 .look = ButtonLook::DestructiveGhost,
                                                 .size = ButtonSize::Small,
                                                 .icon = "trash-2",
                                                 .onTap = [sale = sale] { sale->clear(); }};
        const View title = Text{"Panier", {.size = theme.text.large, .weight = 600}};
        // The empty Expanded takes the spare width and pushes the clear button to the far edge.
        // The fixed height keeps what is below from moving when the pill or the button appears.
        return Box{
            .height = theme.controlHeight - 8,
            .child = Row{.gap = gap8, .children = {Icon{"shopping-basket", 18}, title, pill, Expanded{Box{}}, clear}}};
    }
};

// Shows the client of the draft or an invitation to pick one. The whole card opens the choice,
// also when a client is already set; the small button only takes the client off.
struct ClientBlock {
    OpenSale* sale;
    std::optional<ClientModel> client;
    bool isMissing = false;
    bool operator==(const ClientBlock&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const QString text = !client ? "Client de passage — cliquez pour associer"
                                     : joinKnown({client->nom, formatPhone(client->telephone)});
        // Goes through changeDraft because the client shown here is a copy: resetting that would
        // leave the sale as it was.
        const auto takeOff = [sale = sale] { sale->changeDraft([](SaleDraft& draft) { draft.client.reset(); }); };
        const View end =
            !client ? View{}
                    : IconOnlyButton{
                          .icon = "x", .label = "Retirer le client", .size = ButtonSize::Small, .onTap = takeOff};
        const View line =
            Row{.gap = gap8,
                .children = {
                    Icon{"user-round", 16, theme.mutedText},
                    Expanded{Text{text, {.color = client ? theme.foreground : theme.mutedText, .maxLines = 1}}}, end}};
        // The height is that of the small icon button, so the card is equally tall with and
        // without it.
        const View card =
            BorderedCard{.padding = {gap12, 1, gap4, 1},
                         .borderColor = isMissing ? theme.destructive : QColor{},
                         .onTap = [sale = sale] { sale->chooseClient(); },
                         .spokenLabel = client ? "Changer de client : " + client->nom : "Associer un client",
                         .child = Box{.height = IconOnlyButton::side(ButtonSize::Small, theme), .child = line}};
        // The warning is a live region, so that a screen reader can announce it when it appears
        // without the focus moving there.
        const View warning = !isMissing ? View{}
                                        : LiveRegion{Text{"Associez le client : il repart en vous devant de l’argent.",
                                                          {.size = theme.text.small, .color = theme.destructive}}};
        return Column{.gap = gap4, .children = {Landmark{sale->clientCard, card}, warning}};
    }
};

// A low panel has little room, so the icon and title are left blank and only the instruction
// remains.
struct EmptyBasket {
    bool isLow = false;
    bool operator==(const EmptyBasket&) const = default;
    View build(Context&) const {
        return Aligned{.child = MessageState{.icon = isLow ? "" : "shopping-basket",
                                             .title = isLow ? "" : "Panier vide",
                                             .message = "Cliquez sur un produit dans la grille pour l’ajouter."}};
    }
};

// Lists the phones taken in exchange, each with a button to remove it, and ends with the row that
// adds another. That last row is there even without phones, so the list is never blank.
struct TradeInRows {
    OpenSale* sale;
    std::vector<TradeInPhone> phones;
    bool canAdd = false;
    bool operator==(const TradeInRows&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        Column rows{};
        for (const TradeInPhone& phone : phones) {
            // An absent number and an empty one are shown alike, without the separating dot.
            const QString imei = phone.imei.value_or(QString{});
            const QString text =
                "Reprise : " + formatProductLabel(phone.product) + (imei.isEmpty() ? "" : " · " + imei);
            // The phone is captured by value, as the loop variable refers to an element of this
            // view, which may be gone when the button is pressed.
            const View remove = IconOnlyButton{
                .icon = "x", .label = "Retirer la reprise", .size = ButtonSize::Small, .onTap = [sale = sale, phone] {
                    sale->remove(phone);
                }};
            const Row row{.gap = gap8,
                          .children = {Icon{"arrow-left-right", 16, theme.mutedText},
                                       Expanded{Text{text, {.size = theme.text.small, .maxLines = 2}}}, remove}};
            // The key ties a row to its phone, so that after a removal the rows below keep their
            // identity instead of taking over that of the row before.
            rows.children.push_back(keyed(phone.key, row));
        }
        const QColor ink = canAdd ? theme.foreground : theme.mutedText;
        const View line =
            Row{.gap = gap8,
                .children = {Icon{"arrow-left-right", 16, theme.mutedText},
                             Expanded{Text{"Ajouter une reprise / échange", {.color = ink, .maxLines = 1}}},
                             Icon{"chevron-right", 16, theme.mutedText}}};
        // Without permission to add, the row stays visible in muted ink but has no action. The
        // spoken label replaces the text inside, which would otherwise be read as well.
        rows.children.push_back(Tap{.onTap = actionIf(canAdd, [sale = sale] { sale->editTradeIn(); }),
                                    .spokenLabel = "Ajouter une reprise ou un échange",
                                    .hidesChildText = true,
                                    .radius = theme.controlRadius,
                                    .child = Box{.height = theme.controlHeight - 4, .child = line}});
        return rows;
    }
};

struct SummaryRow {
    QString label;
    qint64 amount = 0;
    bool isEmphasised = false;
    bool operator==(const SummaryRow&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        TextStyle style{.size = theme.text.small, .color = theme.mutedText, .maxLines = 2, .equalFigures = true};
        // Emphasis replaces size, weight and colour only; the line limit and the equal figures
        // from above still hold.
        if (isEmphasised) style.size = theme.text.extraLarge, style.weight = 700, style.color = theme.accent;
        return Row{.gap = gap8,
                   .across = Across::Baseline,
                   .children = {Expanded{Text{label, style}}, Text{formatMoney(amount), style}}};
    }
};

// The checkout button is off for an empty basket or a sale that is ending. isLookedFor changes the
// words, their size and the key hint, but does not disable the button by itself.
struct CheckoutButton {
    OpenSale* sale;
    qint64 net = 0;
    bool isEmpty = false, isBusy = false, isLookedFor = false;
    bool operator==(const CheckoutButton&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const bool isEnabled = !isEmpty && !isBusy;
        const QColor fill = isEnabled ? theme.accent : disabledFill(theme.accent, theme);
        const QColor ink = isEnabled ? theme.onAccent : theme.mutedText;
        // The key hint goes when there is nothing to check out or when the longer message needs
        // the room. It stays while the sale is ending, in muted ink.
        const View key = isEmpty || isLookedFor
                             ? View{}
                             : Box{.padding = {6, 3},
                                   .fill = faded(ink, 0.2),
                                   .radius = 4,
                                   .child = Text{"F2", {.size = 12, .weight = 700, .color = ink, .lineHeight = 1}}};
        // The order matters: the message about a lost sale comes first, even if the basket is
        // empty. The amount is only named when neither case holds.
        const QString label = isLookedFor ? lostSaleIsLookedFor
                              : isEmpty   ? "Panier vide"
                                          : "Encaisser · " + formatMoney(net);
        const TextStyle style{.size = isLookedFor ? theme.text.small : theme.text.large,
                              .weight = 600,
                              .color = ink,
                              .maxLines = 2,
                              .lineHeight = 1.2};
        const View content =
            Row{.gap = gap8,
                .along = Along::Center,
                .children = {isBusy ? View{Spinner{16, ink}} : View{}, Shrinking{Text{label, style}}, key}};
        const View button = Tap{.onTap = actionIf(isEnabled, [sale = sale] { sale->checkOut(); }),
                                .spokenLabel = label,
                                .hidesChildText = true,
                                .tints = strongTints(theme.foreground),
                                .radius = theme.controlRadius,
                                .child = Box{.height = 48, .padding = {gap12, 0}, .child = content}};
        // The fill is on the outer box, behind the tappable part, whose tints can then lie over
        // it.
        return Box{
            .fill = fill, .radius = theme.controlRadius, .child = Provide<FocusLine>{{theme.foreground}, button}};
    }
};

}  // namespace

// Reads everything from the sale on each build, so there is nothing here to keep in step with it.
// The sale pointer is dereferenced without a check, so a panel must be given one.
class CounterBasketPanel::State : public ViewState<CounterBasketPanel> {
    OpenSale& sale() const { return *view().sale; }
    const SaleDraft& draft() const { return sale().draft(); }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const bool isEmpty = draft().lines.empty();
        ScannedImeiEntry entry{&sale()};
        double gap = gap8, below = panelPadding;
        // A low panel drops the label of the number entry and narrows both gaps from their normal
        // values to gap4, leaving more height to the lines.
        if (view().isLow) entry.label = {}, gap = gap4, below = gap4;
        const View top = Column{.gap = gap,
                                .children = {BasketHeader{&sale(), unitCount(draft().lines), sale().isBegun()},
                                             ClientBlock{&sale(), draft().client, sale().needsClient()}, entry}};
        // Only the middle part is expanded, so the head and the foot keep their own height, and
        // the checkout button stays in view however many lines there are.
        return Box{.fill = theme.card,
                   .border = {theme.border},
                   .radius = theme.cardRadius,
                   .child = Column{
                       .children = {Box{.padding = {panelPadding, panelPadding, panelPadding, below}, .child = top},
                                    Expanded{isEmpty ? View{EmptyBasket{view().isLow}} : lines()},
                                    Box{.padding = {panelPadding, gap8, panelPadding, panelPadding},
                                        .border = {theme.hairline, 1, Qt::TopEdge},
                                        .child = footer()}}}};
    }

    // SaleLines calls this function to make the card of a line. It reads the open state and the
    // missing-price mark from the sale, and counts a line as exchanged as soon as the draft has a
    // deal, so that holds for all lines at once.
    View lines() {
        const auto card = [this](const BasketLine& line) -> View {
            return BasketLineCard{&sale(), line, sale().fieldsOf(line).isOpen, draft().deal.has_value(),
                                  sale().marksMissingPrices()};
        };
        // The trade-ins stand here only on a low panel; otherwise the footer shows them, so they
        // never appear twice. A low panel with an empty basket has neither, since build then puts
        // EmptyBasket in place of these lines.
        const Column lines{
            .gap = gap8,
            .children = {SaleLines{&sale(), card}, view().isLow ? tradeIns() : View{}, discountSection(sale())}};
        return Scroll{.child = Box{.padding = {panelPadding, 0, panelPadding, gap8}, .child = lines}};
    }

    // A trade-in can only be added once the basket has a line, though phones already in the draft
    // are listed either way.
    View tradeIns() { return TradeInRows{&sale(), tradeInsWithValues(draft()), !draft().lines.empty()}; }

    View footer() {
        const bool isEmpty = draft().lines.empty();
        const SaleTotals totals = saleFormTotals(draft());
        // With a deal, the client pays what amountDueNow works out and not the total of the lines.
        // The same figure goes to the summary and to the button, so the two cannot differ.
        const qint64 net = draft().deal ? amountDueNow(draft()) : totals.total();
        // While the client is missing, ClientBlock already shows its own warning, so the sale's
        // error is held back to avoid two messages at once.
        const QString warning = sale().needsClient() ? QString{} : sale().error();
        const CheckoutButton button{&sale(), net, isEmpty, sale().isEnding(), sale().isLookedFor()};
        const View above = Column{
            .gap = gap4,
            .children = {tradeIns(), SummaryRow{"Sous-total", totals.subtotal}, SummaryRow{"Net à payer", net, true}}};
        // On a low panel the trade-ins and both sums are left out, and the net amount is then read
        // from the button alone.
        return Column{
            .gap = gap4,
            .children = {view().isLow ? View{} : above, warning.isEmpty() ? View{} : DestructiveAlert{warning},
                         Box{.height = gap4}, SpokenSum{button}}};
    }
};
OpenedPart CounterBasketPanel::open() { return openState<CounterBasketPanel>(); }
