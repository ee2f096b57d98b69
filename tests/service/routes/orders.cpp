/*
 * Handles orders one shop places with another, from placing to invoice and review. placeOrder
 * builds an order from active listings, and bring then makes every later change of state, checking
 * which side is asking and which state the order is in. The usual path is en_attente, acceptee,
 * payee, expediee, livree, with refusee and annulee as ways out. Handlers that work on an existing
 * order get it from ownOrder, so only its buying and selling shops reach it.
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// Orders between shops.
namespace server {

namespace {

Json ownerJson(const World& world, Id shop) {
    const Account& owner = ownerOf(world, shop);
    return professionalJson(owner.id, owner.name, owner.phone, owner.town);
}

Json orderJson(const Call& call, const Order& order) {
    Json lines = Json::array();
    for (const OrderLine& line : order.lines)
        lines.push_back({{"id", line.id},
                         {"designation", line.name},
                         {"quantite", line.quantity},
                         {"prix_unitaire", line.price},
                         {"total", line.quantity * line.price},
                         {"publication_id", orNull(line.listing)}});
    // An order is paid in full or not at all: one of 150000 shows 150000 paid and 0 left, or 0
    // paid and 150000 left.
    const Francs total = order.total(), paid = order.isPaid() ? total : 0;
    // Reviews are kept by account, so each side is shown its own and not the other's.
    const auto review = order.reviews.find(call.account->id);
    // The buyer's details are those stored when the order was placed, while the seller's are
    // looked up anew each time, so the selling shop must still exist.
    return {{"id", order.id},
            {"numero", order.number},
            {"statut", order.state},
            {"sous_total", total},
            {"taxe", 0},
            {"total", total},
            {"montant_paye", paid},
            {"reste_a_payer", total - paid},
            {"date_commande", moment(order.date)},
            {"date_validation", order.accepted ? moment(*order.accepted) : Json()},
            {"notes", orNull(order.notes)},
            {"acheteur", professionalJson(order.buyer.id, order.buyer.name, order.buyer.phone, order.buyer.town)},
            {"vendeur", ownerJson(call.world, order.sellingShop)},
            {"boutique_vendeur", shopJson(*find(call.world.shops, order.sellingShop))},
            {"articles", lines},
            {"mon_avis", review == order.reviews.end() ? Json() : review->second}};
}

Answer list(const Call& call, const std::function<bool(const Order&)>& isMeant) {
    const QString state = call.query("statut");
    std::vector<const Order*> found;
    // placeOrder adds at the end, so going backwards gives the latest first. An empty state lets
    // orders in all states through.
    for (auto order = call.world.orders.rbegin(); order != call.world.orders.rend(); ++order)
        if (isMeant(*order) && (state.isEmpty() || order->state == state)) found.push_back(&*order);
    return {pageOf(call, found, [&](const Order* order) { return orderJson(call, *order); }).withMeta()};
}
Answer listReceived(Call& call) {
    return list(call, [&](const Order& order) { return order.sellingShop == call.shop->id; });
}
Answer listSent(Call& call) {
    return list(call, [&](const Order& order) { return order.buyingShop == call.shop->id; });
}

// Lets in both the buying and the selling shop. What only one of them may do is checked by bring.
Order& ownOrder(Call& call) {
    Order& order = named(call, call.world.orders);
    if (order.sellingShop != call.shop->id && order.buyingShop != call.shop->id)
        throw Refusal{403, "Cette commande n’est pas la vôtre."};
    return order;
}
Answer showOrder(Call& call) { return data(orderJson(call, ownOrder(call))); }

// --- From one state to the next

Answer bring(Call& call, const QString& state, const QStringList& from, bool isForSeller = true) {
    Order& order = ownOrder(call);
    // Seen from the caller's shop: the seller may do what is for the seller, and the buyer the
    // rest. All checks come before the first change, so a refused request leaves the order as it
    // was.
    if ((order.sellingShop == call.shop->id) != isForSeller)
        throw Refusal{403, "Cette réponse revient à l’autre boutique."};
    // The caller may be looking at an outdated order, for instance accepting one that was
    // cancelled meanwhile.
    if (!from.contains(order.state)) throw Refusal{422, "Cette commande a changé entre-temps."};
    order.state = state;
    // Kept through all later states; makeInvoice goes by this time and not by the state.
    if (state == "acceptee") order.accepted = now();
    if (state == "refusee") order.reason = Form{call}.text("motif");
    return data(orderJson(call, order));
}
Answer accept(Call& call) { return bring(call, "acceptee", {"en_attente"}); }
Answer refuse(Call& call) { return bring(call, "refusee", {"en_attente"}); }
// The only step that belongs to the buyer, and possible until the order is shipped.
Answer cancel(Call& call) { return bring(call, "annulee", {"en_attente", "acceptee", "payee"}, false); }
Answer advance(Call& call) {
    // The order of this list is the rule: each state can be reached only from the one before it.
    static const QStringList states{"acceptee", "payee", "expediee", "livree"};
    Form form{call};
    // Leaves out "acceptee", which is reached through accept. The choice is thus never the first
    // of the list, and there is always a state before it.
    const QString state = form.choice("statut", states.mid(1));
    form.finish();
    // For "expediee", at index 2, the order has to be in the state at index 1, "payee", so no step
    // can be skipped.
    return bring(call, state, {states[states.indexOf(state) - 1]});
}

Answer review(Call& call) {
    Order& order = ownOrder(call);
    if (order.state != "livree") throw Refusal{422, "Une commande se note une fois livrée."};
    Form form{call};
    if (form.amount("note") > 5) form.refuse("note", "De une à cinq étoiles.");
    form.finish();
    // The body is stored whole and comes back as "mon_avis". A second review from the same account
    // replaces the first.
    order.reviews[call.account->id] = call.request.body;
    return done("Merci pour votre note.");
}

Answer makeInvoice(Call& call) {
    const Order& order = ownOrder(call);
    if (!order.accepted) throw Refusal{422, "Cette commande n’est pas acceptée."};
    Shop& shop = *call.shop;
    // Numbered by how many documents the shop has: after 12 the next is F-00013. Numbers stay
    // distinct only as long as no document is removed.
    const QString number = QString("F-%1").arg(shop.documents.size() + 1, 5, 10, QChar{'0'});
    // The invoice goes to the documents of the caller's shop and keeps the order's id as its link
    // to it.
    shop.documents.push_back({.id = shop.newId(),
                              .number = number,
                              .type = "facture",
                              .issuer = call.account->id,
                              .date = now(),
                              .order = order.id});
    return created("Facture créée.", {{"id", shop.documents.back().id}});
}

Answer placeOrder(Call& call) {
    const Account& buyer = *call.account;
    // Ids follow the number of orders: with 41 in the list the next is 42, numbered C-00042. This
    // relies on orders never being removed.
    const Id id = Id(call.world.orders.size()) + 1;
    Order order{.id = id,
                .number = QString("C-%1").arg(id, 5, 10, QChar{'0'}),
                .date = now(),
                .buyer = {buyer.id, buyer.name, buyer.phone, {}, buyer.town},
                .buyingShop = call.shop->id,
                .notes = Form{call}.text("notes", 500)};
    // The order stays local until every line has passed, so one bad line refuses the whole order
    // and leaves world.orders untouched.
    for (const Json& each : jsonAt(call.request.body, "lignes")) {
        Form form{each};
        const Id listing = form.id("publication_id").value_or(0);
        const int quantity = int(form.amount("quantite"));
        form.finish();
        const Listing* found = find(call.world.listings, listing);
        if (!found || found->state != "active") throw Refusal{422, "Cette annonce n’existe plus."};
        if (found->quantity < quantity) throw Refusal{422, QString("%1 : il n’en reste pas autant.").arg(found->title)};
        order.sellingShop = found->shop;
        // Title and price are copied, so a later change to the listing does not alter the order. A
        // listing without a final price goes in at 0.
        order.lines.push_back({call.world.newId(), found->title, quantity, found->finalPrice().value_or(0), listing});
    }
    // Also catches a request that has no "lignes" at all, for which the loop does nothing.
    if (order.lines.empty()) throw Refusal{422, "Ajoutez au moins un appareil."};
    call.world.orders.push_back(order);
    return created("Commande envoyée.", orderJson(call, order));
}

}  // namespace

// The handlers read call.shop and call.account without a check, so Member access has to provide
// both. Making an invoice comes under "ventes", the others under "commandes".
const Routes orderRoutes{
    {"GET /commandes/ventes", listReceived, Access::Member, "commandes"},
    {"GET /commandes/achats", listSent, Access::Member, "commandes"},
    {"GET /commandes/:id", showOrder, Access::Member, "commandes"},
    {"POST /commandes", placeOrder, Access::Member, "commandes"},
    {"POST /commandes/:id/accepter", accept, Access::Member, "commandes"},
    {"POST /commandes/:id/refuser", refuse, Access::Member, "commandes"},
    {"POST /commandes/:id/statut", advance, Access::Member, "commandes"},
    {"POST /commandes/:id/annuler", cancel, Access::Member, "commandes"},
    {"POST /commandes/:id/avis", review, Access::Member, "commandes"},
    {"POST /factures/depuis-commande/:id", makeInvoice, Access::Member, "ventes"},
};

}  // namespace server
