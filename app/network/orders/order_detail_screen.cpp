/*
 * Shows one order and runs what the user can do with it. The free functions turn a loaded order
 * into page sections and keep nothing between calls; the State class watches orderProvider, the
 * session and the current shop, works out the user's role, and from it the actions. openOrder()
 * stores the order it was given in orderProvider before it moves to the page, and opened() then
 * invalidates that entry, so the first picture comes from the caller's copy and the full record
 * follows. Making an invoice is written out here, while the other actions come from stepActions()
 * and reviewAction().
 */
#include "app/core/openers.h"
#include "app/kit/avatars.h"
#include "app/kit/cards.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/date_field.h"
#include "app/kit/screen.h"
#include "app/network/orders/order_review.h"
#include "app/network/orders/order_steps.h"
#include "app/network/orders/pages.h"
#include "app/network/services/market.h"
#include "app/network/services/orders.h"
#include "engine/views/awaited.h"

namespace {

// A missing time gives a dash. The weekday is taken from the local date, since a moment near
// midnight can fall on another day for the user than in the stored time.
QString momentText(const std::optional<DateTime>& time) {
    if (!time) return "—";
    return weekdayLabel(time->toLocal().date()) + " à " + formatClockTime(*time);
}

View summary(const CommandeModel& order, std::optional<RoleCommande> role, const Theme& theme) {
    const View total = Text{formatMoney(order.total), {.size = theme.text.large, .weight = 700, .equalFigures = true}};
    const TextStyle secondary{.size = theme.text.small, .color = theme.mutedText};
    return BorderedCard{
        .child = Column{
            .gap = gap8,
            .children = {Row{.gap = gap12, .along = Along::Spread, .children = {statusBadge(order, theme), total}},
                         Text{statusExplanation(order, role)},
                         Text{"Passée le " + momentText(dateIn(order.dateCommande)), secondary}}}};
}

// --- how far it has come

struct Milestone {
    QString label;
    std::optional<DateTime> date = {};
    bool isDone = false, isCurrent = false, isFailure = false;
};

// There are two shapes. An order in the phase "close" gets two rows, its placing and the way it
// ended, the latter marked as a failure; other orders get the five steps of the normal path,
// reached or not.
std::vector<Milestone> milestonesOf(const CommandeModel& order) {
    using enum StatutCommande;
    const auto placed = dateIn(order.dateCommande);
    if (phaseOf(order) == PhaseCommande::close)
        return {{.label = labelOf(enAttente), .date = placed},
                {.label = statusLabel(order), .isDone = true, .isCurrent = true, .isFailure = true}};
    std::vector<Milestone> milestones;
    // A status that can't be read counts as enAttente, so the first step is shown as the current
    // one and none after it as done.
    const StatutCommande now = statusOf(order).value_or(enAttente);
    // The comparison needs the values of StatutCommande to rise in the order of this list. With
    // payee as the present status, enAttente, acceptee and payee are done, payee is current, and
    // expediee and livree are still open.
    for (const StatutCommande status : {enAttente, acceptee, payee, expediee, livree})
        milestones.push_back({.label = labelOf(status), .isDone = status <= now, .isCurrent = status == now});
    // The two positions follow the list in the loop above: 0 is enAttente and 1 is acceptee. The
    // other three steps get no date, and their rows leave that text out.
    milestones[0].date = placed;
    milestones[1].date = dateIn(order.dateValidation);
    return milestones;
}

View milestoneRow(const Milestone& milestone, bool isLast, const Theme& theme) {
    // Failure is tested first, because a failed end is also marked as done and would otherwise get
    // the check mark.
    const View mark = milestone.isFailure ? Icon{"x", 16, theme.accents.rose}
                      : milestone.isDone  ? Icon{"check", 16, theme.accent}
                                          : Icon{"circle", 16, theme.mutedText};
    const View line = Box{.width = 2, .fill = milestone.isDone ? faded(theme.accent, 0.35) : theme.border};
    // The line is expanded, so it fills the height that the texts beside it give the row, and the
    // marks appear joined. The last row has nothing below it to join.
    const View rail =
        Column{.gap = 2,
               .across = Across::Center,
               .children = {Box{.height = 20, .child = Aligned{.child = mark}}, isLast ? View{} : Expanded{line}}};
    const TextStyle label{.weight = milestone.isCurrent ? 600 : 400,
                          .color = milestone.isDone ? theme.foreground : theme.mutedText};
    const View date = !milestone.date
                          ? View{}
                          : Text{momentText(milestone.date), {.size = theme.text.extraSmall, .color = theme.mutedText}};
    // A row without a date would be too low for a visible line, hence the minimum of 36. The last
    // row has no line and needs neither the height nor the gap.
    const View texts = Box{.minHeight = isLast ? 0.0 : 36.0,
                           .padding = {0, 0, 0, isLast ? 0 : gap8},
                           .child = Column{.across = Across::Start, .children = {Text{milestone.label, label}, date}}};
    return Row{.gap = gap12, .across = Across::Stretch, .children = {Box{.width = 16, .child = rail}, Expanded{texts}}};
}

View progress(const CommandeModel& order, const Theme& theme) {
    Column steps{};
    const std::vector<Milestone> milestones = milestonesOf(order);
    // The last row is found by comparing addresses. This works because the loop variable is a
    // reference into the vector; with a copy, no row would be recognised as the last.
    for (const Milestone& milestone : milestones)
        steps.children.push_back(milestoneRow(milestone, &milestone == &milestones.back(), theme));
    return PageSection{{.title = "Où en est la commande"}, BorderedCard{.child = steps}};
}

// --- who

View partyRow(const Context& page, const QString& role, const std::optional<AuteurModel>& person,
              const std::optional<BoutiqueModel>& shop, const QString& otherwise) {
    const Theme& theme = themeOf(page);
    const QString name = person ? person->nom : otherwise;
    const QString phone = person ? person->telephone.value_or("").trimmed() : QString{};
    // The shop's address comes first, and the person's own town stands in when there is no shop or
    // its address is empty.
    QString town = shop ? addressOf(*shop) : QString{};
    if (town.isEmpty() && person) town = person->ville.value_or("");

    const TextStyle secondary{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1};
    // The text can shrink, so a long name gives way to the mark instead of pushing it out of the
    // row.
    const auto marked = [](View text, bool isVerified) -> View {
        return Row{.gap = gap4, .children = {Shrinking{std::move(text)}, isVerified ? View{VerifiedMark{}} : View{}}};
    };
    const View texts =
        Column{.children = {Text{role, secondary},
                            marked(Text{name, {.weight = 600, .maxLines = 2}}, person && person->estVerifie),
                            shop ? marked(Text{shop->nom, secondary}, shop->estVerifiee) : View{},
                            town.isEmpty() ? View{} : Text{town, secondary}}};
    // The session is read without watching it here. The page still follows its changes, because
    // role() and actionsOn() watch the same provider during build().
    const auto& session = page.read(sessionProvider).session;
    const bool isUser = person && session && person->id == session->utilisateur.id;
    // There is no call button without a number, nor on the user's own row. A number of blanks was
    // trimmed to nothing above and counts as missing. The lambda takes copies, since the tap comes
    // long after this function has returned.
    const View call = phone.isEmpty() || isUser
                          ? View{}
                          : IconOnlyButton{.icon = "phone", .label = "Appeler " + name, .onTap = [page, name, phone] {
                                               start(showContactSheet(page, name, phone));
                                           }};
    const InitialsAvatar photo{.name = name, .photo = person ? person->photo.value_or("") : ""};
    const View avatar = Spoken{.hidesChildText = true, .child = photo};
    return Box{.padding = {gap16, gap12, gap8, gap12},
               .child = Row{.gap = gap12, .children = {avatar, Expanded{texts}, call}}};
}

// The buyer is given no shop, so that row shows at most the person's own town, while the seller's
// row can also show the shop and its address.
View parties(const Context& page, const CommandeModel& order) {
    return PageSection{
        {.title = "Les deux parties"},
        TileGroup{.tiles = {partyRow(page, "Passée par", order.acheteur, {}, "Acheteur inconnu"),
                            partyRow(page, "Chez", order.vendeur, order.boutiqueVendeur, "Vendeur inconnu")}}};
}

// --- what, and for how much

std::function<void()> wayToListing(const Context& page, const LigneCommande& line) {
    // A line without a publicationId has no listing to open and gets an empty function. Otherwise
    // the id is copied, so the tap doesn't depend on the order still being in memory.
    if (!line.publicationId) return {};
    return [page, id = *line.publicationId] { start(openListing(page, id)); };
}

View goods(const Context& page, const CommandeModel& order) {
    // Orders of no line or one line keep the plain title; with two, it becomes "2 lignes".
    const size_t count = order.articles.size();
    const QString title = count < 2 ? QString{"La commande"} : QString{"%1 lignes"}.arg(count);
    TileGroup lines;
    for (const LigneCommande& line : order.articles)
        lines.tiles.push_back(
            RecordListRow{.title = line.designation,
                          .subtitle = formatCountOf(line.quantite, "pièce") + " × " + formatMoney(line.prixUnitaire),
                          .amount = formatMoney(line.total),
                          .onTap = wayToListing(page, line)});
    const View nothing = Text{"Aucune ligne sur cette commande.", {.color = themeOf(page).mutedText}};
    return PageSection{{.title = title}, count == 0 ? nothing : lines};
}

// An order that ended without a delivery shows no remaining amount, since nothing is owed on it.
View amounts(const CommandeModel& order, const Theme& theme) {
    // The default colour is an invalid QColor, which here means that the row asks for no colour of
    // its own.
    const auto row = [&theme](const char* label, qint64 amount, int weight = 500, const QColor& colour = {}) -> View {
        return Row{.gap = gap12,
                   .children = {Expanded{Text{label, {.color = theme.mutedText}}},
                                Text{formatMoney(amount), {.weight = weight, .color = colour, .equalFigures = true}}}};
    };
    const bool isOver = phaseOf(order) == PhaseCommande::close;
    // The amount is coloured while something remains to be paid. At 0 it looks like the other
    // amounts.
    const QColor owed = order.resteAPayer > 0 ? readableOn(theme.card, theme.accents.rose) : QColor{};
    return PageSection{
        {.title = "Montants"},
        BorderedCard{.child = Column{
                         .gap = gap8,
                         .children = {row("Sous-total", order.sousTotal),
                                      order.taxe > 0 ? row("Taxe", order.taxe) : View{}, row("Total", order.total, 700),
                                      Box{.height = 1, .fill = theme.hairline}, row("Déjà payé", order.montantPaye),
                                      isOver ? View{} : row("Reste à payer", order.resteAPayer, 700, owed)}}}};
}

std::vector<View> sectionsOf(const Context& page, const CommandeModel& order, std::optional<RoleCommande> role) {
    const Theme& theme = themeOf(page);
    // Notes made of blanks are trimmed to nothing, so they don't bring up an empty section.
    const QString notes = order.notes.value_or("").trimmed();
    const View message = notes.isEmpty() ? View{} : PageSection{{.title = "Notes"}, BorderedCard{.child = Text{notes}}};
    const auto stacked = [](std::vector<View> sections) -> View {
        return Column{.gap = gap16, .children = std::move(sections)};
    };
    return {summary(order, role, theme),
            ResponsiveColumns{.children = {stacked({progress(order, theme), parties(page, order)}),
                                           stacked({goods(page, order), amounts(order, theme), message})}}};
}

}  // namespace

class OrderDetailScreen::State : public ViewState<OrderDetailScreen> {
    void opened() override { reload(); }  // the list may have told only a part of the order
    // Also given to the loading view in build() as its callback, so a failed load can be tried
    // again.
    void reload() { providers().invalidate(orderProvider, view().id); }

    // The order is taken by value because a coroutine keeps its own parameters. A reference to the
    // provider's record might no longer hold after the dialog or the request.
    Task<void> invoice(CommandeModel order) {
        const QString buyer = order.acheteur ? order.acheteur->nom : "l’acheteur";
        const Question question{.title = "Facturer la commande",
                                .message = "Une facture au nom de " + buyer +
                                           " sera ajoutée à vos factures. Chaque appui en crée une nouvelle.",
                                .confirmLabel = "Facturer"};
        // The tests run from left to right: while an invoice is being made, no second dialog
        // opens, and isShown() comes last because the page may have been left while the question
        // was open.
        if (isInvoicing_ || !co_await showConfirmDialog(context(), question) || !isShown()) co_return;
        // The result is kept in a variable so that it lives until the coroutine ends, including
        // when makeInvoice() throws. The button reads the same flag for its busy look.
        const auto busy = markMeanwhile(isInvoicing_);
        Awaited page{context()};
        try {
            const qint64 made = (co_await makeInvoice(providers(), order)).id;
            showToast(context(), {"Facture créée."});
            // The toast comes first and doesn't depend on this test; opening the invoice does.
            if (page.arrives()) openInvoice(context(), made);
        } catch (...) {
            const char* otherwise = "La facture n’a pas pu être créée. Vérifiez la connexion.";
            showToast(context(), {.title = "Facture",
                                  .description = failureMessage(std::current_exception(), otherwise),
                                  .isFailure = true});
        }
    }

    // The user's actions on the order: take it a step further or review it, and make an invoice of it.
    struct OrderActions {
        // Two lists, because build() puts them in different places depending on the width.
        std::vector<Action> next, invoice;
    };
    OrderActions actionsOn(const CommandeModel& order, std::optional<RoleCommande> role) {
        const auto& session = context().watch(sessionProvider).session;
        if (!session) return {};
        OrderActions actions{stepActions(context(), context(), order, stepsFor(order, role))};
        // A review is offered once no step is left for this user and the order was delivered to
        // them, so it never competes with a step.
        if (actions.next.empty() && isDeliveredTo(order, session->utilisateur.id))
            actions.next = {reviewAction(context(), order)};
        // An invoice takes three things together: the user is the seller, the order has got at
        // least as far as acceptee, and the session has access to "ventes".
        if (role == RoleCommande::vendeur && hasReached(order, StatutCommande::acceptee) &&
            session->hasModuleAccess("ventes"))
            actions.invoice = {{.label = "Facturer la commande",
                                .icon = "receipt-text",
                                .onTap = [this, order] { start(invoice(order)); },
                                .isBusy = isInvoicing_}};
        return actions;
    }

    // Both providers are watched, so signing in or changing shop works out the role again. Without
    // a session there is no role.
    std::optional<RoleCommande> role(const CommandeModel& order) {
        const auto& session = context().watch(sessionProvider).session;
        return session ? roleIn(order, *session, context().watch(currentShopProvider)) : std::nullopt;
    }

    View build(Context& context) override {
        const auto& order = context.watch(orderProvider, view().id);
        if (!order.hasData())
            return recordWhileLoading("Commande", loadStateOf(order, "La commande n’a pas pu être chargée."),
                                      [this] { reload(); });
        // Written with this-> because the local variable hides the method of the same name.
        const auto role = this->role(*order);
        const OrderActions actions = actionsOn(*order, role);
        RecordPage page{.title = order->numero, .sections = sectionsOf(context, *order, role)};
        // On a wide page the invoice buttons go to the page's actions and the next steps to the
        // record's. On a narrow one the next steps move to a bottom bar, which is left out when
        // there are none, and the invoice takes their place in the record's actions.
        if (isWideLayout(context)) {
            for (AppButton& button : buttonsFor(actions.invoice)) page.actions.push_back(button);
            page.recordActions = actions.next;
        } else {
            page.recordActions = actions.invoice;
            if (!actions.next.empty()) page.bottom = buttonRow(buttonsFor(actions.next));
        }
        return page;
    }

    bool isInvoicing_ = false;
};

OpenedPart OrderDetailScreen::open() { return openState<OrderDetailScreen>(); }

// The entry is set before the move, so it is already there when the page first builds. Both
// parameters are copies, because the coroutine outlives the tap that started it.
Task<void> openOrder(Context from, CommandeModel order) {
    from.providers().setData(orderProvider, order.id, order);  // the page shows this until the whole order is loaded
    co_await pushLocation(from.providers(), QString{"/commandes/%1"}.arg(order.id));
}
