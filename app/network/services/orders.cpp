/*
 * Loads orders, moves them from state to state, and makes their invoices, their reviews and new
 * orders. Changes are described to changeOnce or recordOnce together with a way to recognise that
 * they have already happened: a fresh look at the order, or a likeness to a listed record. Steps
 * and reviews then pass through showNewState, which updates the open order, the waiting count and
 * the lists. Placing an order first compares the offers with what the buyer saw, and reports a
 * difference as a result instead of a failure.
 */
#include "app/network/services/orders.h"

#include <set>

#include "app/core/session.h"
#include "app/core/write_once.h"
#include "app/kit/text_format.h"
#include "app/network/services/listings.h"
#include "app/network/services/own_listings.h"

namespace {

QString pathOf(qint64 id) { return QString{"/commandes/%1"}.arg(id); }
QString pathOf(SensCommande direction) {
    return direction == SensCommande::recues ? "/commandes/ventes" : "/commandes/achats";
}

using Orders = PageModel<CommandeModel>;

Task<Orders> fetchOrders(ApiClient client, OrderFilters filters, qint64 page, int most) {
    const Json status = filters.status ? Json(codeOf(*filters.status)) : Json();
    return client.get<Orders>(pathOf(filters.direction), {{"page", page}, {"par_page", most}, {"statut", status}});
}

Task<Orders> fetchOrdersPage(Providers providers, OrderFilters filters, qint64 page) {
    return fetchOrders(ApiClient{providers}, filters, page, 30);
}

qint64 userOf(const Providers& providers) {
    const auto& session = providers.read(sessionProvider).session;
    // 0 when nobody is signed in.
    return session ? session->utilisateur.id : 0;
}

bool isBetween(const CommandeModel& order, qint64 user, qint64 other) {
    const auto isOther = [other](const std::optional<AuteurModel>& person) { return person && person->id == other; };
    // Besides being delivered, the order must name both: the user on one side or the other, and
    // the other person too.
    return isDeliveredTo(order, user) && (isOther(order.acheteur) || isOther(order.vendeur));
}

// The name of the user's other shop that knows the order; empty when none does.
Task<QString> otherShopWith(Providers providers, qint64 order) {
    // A copy, since the loop waits for the service between shops and the session may change
    // meanwhile.
    const auto session = providers.read(sessionProvider).session;
    const auto current = providers.read(currentShopProvider);
    for (const EspaceCompte& shop : session ? session->espaces : std::vector<EspaceCompte>{}) {
        if (shop.boutiqueId == current) continue;
        try {
            // The answer itself isn't used: that the shop may read the order is enough. A failure,
            // whatever its kind, moves on to the next shop.
            co_await ApiClient{providers}.getInShop(shop.boutiqueId, pathOf(order));
            co_return shop.nom;
        } catch (const ApiException&) {
        }
    }
    co_return QString{};
}

}  // namespace

const PagedList<Orders, OrderFilters> ordersListProvider = pagedList<fetchOrdersPage>();

// Notifications tell of the orders of all the user's shops.
const Loader<CommandeModel, qint64> orderProvider{[](Ref ref, qint64 id) -> Task<CommandeModel> {
    constexpr int refused = 403, notFound = 404;
    const ApiClient client = watchShopData(ref);
    // The refusal is kept for later because C++ allows no co_await inside a catch block.
    std::optional<ApiException> refusal;
    try {
        co_return co_await client.get<CommandeModel>(pathOf(id));
    } catch (const ApiException& failure) {
        // Only these two answers can mean that the order belongs to another of the user's shops;
        // other failures go on unchanged.
        if (failure.statusCode != refused && failure.statusCode != notFound) throw;
        refusal = failure;
    }
    const QString shop = co_await otherShopWith(ref, id);
    // When no other shop knows the order either, the caller gets the first refusal, with its own
    // code and message.
    if (shop.isEmpty()) throw *refusal;
    throw ApiException{"Cette commande est celle de " + shop + ". « Changer de compte » vous y mène.", notFound};
}};

const Loader<qint64> waitingOrdersProvider{[](Ref ref) -> Task<qint64> {
    const ApiClient client = ref.watch(apiClientProvider).outsideShopData();
    // Only the total is wanted, so a page of one order is enough.
    const auto page = co_await fetchOrders(client, {SensCommande::recues, StatutCommande::enAttente}, 1, 1);
    co_return page.total;
}};

QStringList searchedTextsOf(const CommandeModel& order) {
    QStringList texts{order.numero, order.acheteur ? order.acheteur->nom : QString{},
                      order.vendeur ? order.vendeur->nom : QString{},
                      order.boutiqueVendeur ? order.boutiqueVendeur->nom : QString{}};
    for (const LigneCommande& line : order.articles) texts += line.designation;
    return texts;
}

OrderFigures figuresOf(const std::vector<CommandeModel>& orders) {
    OrderFigures figures;
    for (const CommandeModel& order : orders) {
        const PhaseCommande phase = phaseOf(order);
        // The comparison adds 1 or 0. With totals of 100 waiting, 50 delivered and 30 refused,
        // toProcess is 1, inProgress 0 and amount 150.
        figures.toProcess += phase == PhaseCommande::attente;
        figures.inProgress += phase == PhaseCommande::enCours;
        if (phase != PhaseCommande::close) figures.amount += order.total;
    }
    return figures;
}

const Loader<std::vector<CommandeModel>, qint64> ordersToReviewProvider{
    [](Ref ref, qint64 other) -> Task<std::vector<CommandeModel>> {
        watchShopData(ref);
        const qint64 user = userOf(ref);
        const auto delivered = [&ref](SensCommande direction) {
            // Takes the first page in each direction, so at most 30 delivered orders sent and 30
            // received are looked through.
            return fetchOrdersPage(ref, {direction, StatutCommande::livree}, 1);
        };
        Task<Orders> sent = delivered(SensCommande::envoyees), received = delivered(SensCommande::recues);
        std::vector<CommandeModel> found = (co_await sent).elements;
        std::ranges::copy((co_await received).elements, std::back_inserter(found));
        std::erase_if(found, [=](const CommandeModel& order) { return !isBetween(order, user, other); });
        std::ranges::stable_sort(found, [](const CommandeModel& a, const CommandeModel& b) {
            const auto rank = [](const CommandeModel& order) {
                const auto date = dateIn(order.dateCommande);
                // Pairs compare from the left, and false comes before true, so orders without a
                // review lead. The negated time puts the newest first within each group, and an
                // undated order, at 0, after those with a positive time. Equal ranks keep sent
                // orders before received ones.
                return std::pair{order.monAvis.has_value(), date ? -date->microseconds() : 0};
            };
            return rank(a) < rank(b);
        });
        co_return found;
    }};

// --- From one state to the next

namespace {

Task<std::optional<CommandeModel>> orderOnceAt(Providers providers, qint64 id, StatutCommande status) {
    const auto now = co_await ApiClient{providers}.getFresh<CommandeModel>(pathOf(id));
    // An order that has gone further counts as well: if it is already shipped, marking it paid has
    // succeeded. A cancelled one doesn't, unless cancelling was wanted.
    co_return hasReached(now, status) ? std::optional{now} : std::nullopt;
}

// Shows the order's new state wherever the order is on the screen.
void showNewState(const Providers& providers, const CommandeModel& order) {
    showChange(providers, orderProvider, order.id, [&order](CommandeModel& known) { known = order; });
    // The step may have taken the order out of those waiting for an answer.
    providers.invalidate(waitingOrdersProvider);
    // A step moves the order from one status list to another, so the lists of all statuses are
    // told, along with the unfiltered one, in both directions.
    for (const SensCommande direction : membersOf<SensCommande>()) {
        showChanged(providers, ordersListProvider, {direction}, order);
        for (const StatutCommande status : membersOf<StatutCommande>())
            showChanged(providers, ordersListProvider, {direction, status}, order);
    }
}

// A refusal may mean that somebody else has changed the order, so the order is loaded again.
template <class T>
Task<T> showingRefusals(Providers providers, Task<T> work) {
    try {
        co_return co_await std::move(work);
    } catch (const ApiException& failure) {
        // Without a status code there is no answer that could hint at a change, so nothing is
        // loaded again. The failure reaches the caller either way.
        if (failure.statusCode) noteShopDataChange(providers);
        throw;
    }
}

}  // namespace

Task<CommandeModel> takeStep(Providers providers, qint64 order, SuiteCommande step, QString reason) {
    const StatutCommande status = detailsOf(step).status;
    // These steps have a path of their own; the others share one and name the new status in the
    // body. Accepting order 7 posts to /commandes/7/accepter, while marking it paid posts "payee"
    // to /commandes/7/statut.
    static const std::map<SuiteCommande, QString> verbs{{SuiteCommande::accepter, "accepter"},
                                                        {SuiteCommande::refuser, "refuser"},
                                                        {SuiteCommande::annuler, "annuler"}};
    const auto verb = verbs.find(step);
    const QString path = pathOf(order) + '/' + (verb == verbs.end() ? "statut" : verb->second);
    Json body = Json::object();
    if (verb == verbs.end()) body["statut"] = codeOf(status);
    if (!reason.isEmpty()) body["motif"] = reason;

    // The functions capture copies, as they may run after this call has been suspended and must
    // not depend on its caller's variables.
    const RecordChange<CommandeModel> change{
        .path = path,
        .send = [=] { return ApiClient{providers}.post<CommandeModel>(path, body); },
        .changed = [=] { return orderOnceAt(providers, order, status); }};
    // A failure leaves here, so showNewState gets only an order that has really reached its new
    // state.
    const CommandeModel now = co_await showingRefusals(providers, changeOnce(providers, change));
    showNewState(providers, now);
    co_return now;
}

// --- Its invoice

namespace {

constexpr auto invoicesPath = "/factures";

FactureModel invoiceIn(const Json& answer) {
    const auto id = readValue<qint64>(jsonAt(answer, "data"), "id");
    // Without its id the new invoice couldn't be opened, so an answer lacking it is a failure. The
    // other fields keep their defaults.
    if (!id) throw JsonFailure{"the invoice has no identifier"};
    FactureModel made;
    made.id = *id;
    return made;
}

// Invoices don't name their order, so the goods and the buyer are compared.
Likeness likeness(const CommandeModel& order, const FactureModel& found) {
    // A different total rules an invoice out. With the same total, the buyer's name makes it
    // unmistakable; another name, or an order without a buyer, leaves it merely similar.
    if (found.total != order.total) return Likeness::None;
    return order.acheteur && order.acheteur->nom == found.recipientName() ? Likeness::Unmistakable : Likeness::Similar;
}

}  // namespace

Task<FactureModel> makeInvoice(Providers providers, CommandeModel order) {
    return showingRefusals(
        providers,
        recordOnce<FactureModel>(
            providers,
            {.path = QString{"%1/depuis-commande/%2"}.arg(invoicesPath).arg(order.id),
             .likeness = [=](const FactureModel& found) { return likeness(order, found); },
             .text = [](const FactureModel& found) { return found.numero + " · " + formatMoney(found.total); },
             .begun = dateIn(order.dateCommande),  // an invoice whose answer was lost earlier is the one that is wanted
             .read = invoiceIn,
             .listedAt = invoicesPath}));
}

// --- Its review

namespace {

Task<CommandeModel> postReview(Providers providers, CommandeModel order, AvisCommande review) {
    co_await ApiClient{providers}.post(pathOf(order.id) + "/avis", bodyOf(review));
    // The service's answer isn't read; the order handed in gets the new review and is passed on
    // for showing.
    order.monAvis = review;
    co_return order;
}

// Null stands for no review, which differs from the body of a written one.
Json reviewOf(const CommandeModel& order) { return order.monAvis ? bodyOf(*order.monAvis) : Json{}; }

Task<std::optional<CommandeModel>> orderOnceReviewed(Providers providers, qint64 id, Json review) {
    const auto now = co_await ApiClient{providers}.getFresh<CommandeModel>(pathOf(id));
    // The whole content is compared, so an earlier review that says something else isn't taken for
    // this one.
    co_return reviewOf(now) == review ? std::optional{now} : std::nullopt;
}

}  // namespace

Task<void> reviewOrder(Providers providers, CommandeModel order, AvisCommande review) {
    const Json body = bodyOf(review);
    const RecordChange<CommandeModel> change{.path = pathOf(order.id) + "/avis",
                                             .send = [=] { return postReview(providers, order, review); },
                                             .changed = [=] { return orderOnceReviewed(providers, order.id, body); }};
    showNewState(providers, co_await showingRefusals(providers, changeOnce(providers, change)));
}

// --- Ordering

qint64 NewOrder::total() const {
    // A listing without a price adds 0. Two pieces at 500 and one at 300 give 1300.
    qint64 sum = 0;
    for (const Line& line : lines) sum += line.total();
    return sum;
}

namespace {

Json bodyOf(const NewOrder& order) {
    Json body = {{"lignes", Json::array()}};
    for (const NewOrder::Line& line : order.lines)
        body["lignes"].push_back({{"publication_id", line.listing.id}, {"quantite", line.quantity}});
    // A message of blanks only is left out, and likeness trims in the same way before it compares.
    if (const QString message = order.message.trimmed(); !message.isEmpty()) body["notes"] = message;
    return body;
}

// Compares the lines in any order. They may not name their listings.
Likeness likeness(const NewOrder& sent, const CommandeModel& found) {
    // One line without its listing is enough to compare all of them by price, on both sides alike;
    // otherwise ids would be set against prices.
    const bool areNamed =
        std::ranges::all_of(found.articles, [](const LigneCommande& line) { return line.publicationId.has_value(); });
    // Multisets ignore the order of the lines but keep duplicates: two lines of (500, 2) don't
    // match a single one.
    std::multiset<std::pair<qint64, qint64>> sentGoods, foundGoods;
    for (const NewOrder::Line& line : sent.lines)
        sentGoods.insert({areNamed ? line.listing.id : priceOf(line.listing).value_or(0), line.quantity});
    for (const LigneCommande& line : found.articles)
        foundGoods.insert({line.publicationId && areNamed ? *line.publicationId : line.prixUnitaire, line.quantite});
    if (sentGoods != foundGoods) return Likeness::None;
    // Equal needs the listings named and the same message. Goods matched by price alone stay
    // Similar, since different listings can cost the same.
    return areNamed && found.notes.value_or("") == sent.message.trimmed() ? Likeness::Equal : Likeness::Similar;
}

QString described(const CommandeModel& order) {
    return order.numero + " · " + (order.boutiqueVendeur ? order.boutiqueVendeur->nom : "—") + " · " +
           formatCountOf(pieceCount(order), "pièce") + " · " + formatMoney(order.total) +
           clockSuffix(dateIn(order.dateCommande));
}

// As it is now. The seller may have sold it, or taken it off the network.
Task<PublicationModel> newest(Providers providers, PublicationModel listing) {
    constexpr int notFound = 404;
    try {
        // Without this, the load could return the listing as it was already known.
        providers.invalidate(listingProvider, listing.id);
        listing = co_await providers.load(listingProvider, listing.id);
        if (!isHidden(listing)) co_return listing;
    } catch (const ApiException& failure) {
        if (failure.statusCode != notFound) throw;
    }
    // Reached when the listing is hidden or no longer found. With nothing available, canBeHad
    // fails for a quantity of 1 or more, so the order isn't sent.
    listing.quantiteDisponible = 0;
    co_return listing;
}

Task<CommandeModel> sendAsSeen(Providers providers, NewOrder order, std::shared_ptr<OrderOutcome> outcome) {
    constexpr int conflict = 409;
    std::vector<Task<PublicationModel>> looks;
    for (const NewOrder::Line& line : order.lines) looks.push_back(newest(providers, line.listing));
    std::vector<NewOrder::Line> now = order.lines;
    // The looks were added in the order of the lines, so each result belongs to the line with the
    // same index.
    for (size_t i = 0; i < now.size(); ++i) now[i].listing = co_await looks[i];
    // Compares line by line what the buyer would pay: 2 pieces that went from 500 to 600 make 1200
    // instead of 1000. Stock is checked apart, since a smaller stock leaves the total as it was.
    const bool isAsSeen = std::ranges::equal(now, order.lines, {}, &NewOrder::Line::total, &NewOrder::Line::total);
    if (!isAsSeen || !std::ranges::all_of(now, &NewOrder::Line::canBeHad)) {
        // Must be filled before the throw: placeOrder recognises this failure by it.
        outcome->changed = now;
        throw ApiException{"Le vendeur a changé son offre.", conflict};
    }
    co_await sendUnread(providers, {"POST", "/commandes", bodyOf(order)});
    // An order just sent comes back without an id, which placeOrder tells from one that was found.
    co_return CommandeModel{};
}

}  // namespace

// An earlier attempt is looked for before the offers are: what it has ordered may be gone since.
Task<OrderOutcome> placeOrder(Providers providers, NewOrder order) {
    // Shared with sendAsSeen, which can return its findings only this way, since it ends by
    // throwing.
    const auto outcome = std::make_shared<OrderOutcome>();
    try {
        const CommandeModel found = co_await recordOnce<CommandeModel>(
            providers, {.path = "/commandes",
                        .body = bodyOf(order),
                        .likeness = [=](const CommandeModel& found) { return likeness(order, found); },
                        .text = described,
                        .begun = order.begun,
                        .send = [=] { return sendAsSeen(providers, order, outcome); },
                        .listedAt = pathOf(SensCommande::envoyees)});
        // Only an order with an id was found among those already placed; for one just sent,
        // arrived stays empty.
        if (found.id) outcome->arrived = described(found);
    } catch (const ApiException&) {
        // With changed lines the failure becomes a normal result, so that the caller can show the
        // new offers. Other failures go on.
        if (outcome->changed.empty()) throw;
    }
    co_return *outcome;
}
