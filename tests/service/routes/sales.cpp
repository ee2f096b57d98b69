/*
 * Lists, records, replaces and cancels sales. Recording reads the lines, takes the goods out,
 * settles discount, tax and exchange, then notes a payment for what is paid and a debt for the
 * rest. Cancelling does the reverse: goods come back, and the sale, its payments and its debts are
 * marked. Replacing is a cancellation followed by a new recording at the old date, and the sales
 * stay sorted by date throughout.
 */
#include "engine/clock.h"
#include "tests/service/goods.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

namespace server {

namespace {

bool matches(const Shop& shop, const Sale& sale, const QString& search) {
    if (search.isEmpty()) return true;
    const Client* client = find(shop.clients, sale.client);
    if (isFound(search, {sale.number, client ? client->name : QString()})) return true;
    // An IMEI has to be given whole: contains compares complete strings, so part of a number finds
    // nothing.
    return std::any_of(sale.lines.begin(), sale.lines.end(),
                       [&](const SaleLine& line) { return line.imeis.contains(search); });
}

Answer listSales(Call& call) {
    const Shop& shop = *call.shop;
    const Period period = periodOf(call);
    const QString state = call.query("statut");
    std::vector<const Sale*> found;
    // Read backwards, as the sales are kept in date order and the latest should come first. The
    // statut "annulee" selects cancelled sales, any other non-empty value those that stand.
    for (auto sale = shop.sales.rbegin(); sale != shop.sales.rend(); ++sale)
        if (period.holds(sale->date) && (state.isEmpty() || (state == "annulee") == sale->isCancelled) &&
            matches(shop, *sale, call.query("q")))
            found.push_back(&*sale);
    return {pageOf(call, found, [&](const Sale* sale) { return saleJson(shop, *sale); }).withMeta()};
}

Answer showSale(Call& call) { return data(saleJson(*call.shop, named(call, call.shop->sales))); }

// --- Writing

SaleLine lineIn(Shop& shop, const Json& body, bool isExchange) {
    Form form{body};
    SaleLine line{.id = shop.newId(),
                  .product = form.id("produit_id").value_or(0),
                  .quantity = int(form.amount("quantite")),
                  .imeis = jsonAt(body, "imeis").is_array() ? body["imeis"].get<QStringList>() : QStringList{},
                  .isOffStock = form.truth("hors_stock").value_or(false),
                  .supplier = form.text("fournisseur_nom", 150)};
    const Product* product = find(shop.products, line.product);
    if (!product) form.refuse("produit_id", "Ce produit n’existe pas.");
    // Goods sold from outside the stock have no cost on record here, so the form must give it.
    if (line.isOffStock) line.cost = form.amount("prix_achat_unitaire");
    // In an exchange the price sent is not read: the product's own price is the starting point,
    // which priceExchange may then raise.
    if (!isExchange)
        line.price = form.amount("prix_vente_unitaire");
    else if (product)
        line.price = product->price;
    // Fewer numbers than devices are accepted, more are not.
    if (line.imeis.size() > line.quantity) form.refuse("imeis", "Il y a plus de numéros que d’appareils.");
    form.finish();
    return line;
}

// The client pays the complement; the phones given cover the rest of what the shop asks.
void priceExchange(Sale& sale, Francs complement) {
    // If the complement exceeds the total, the first line's price is raised, rounding up per piece
    // so that the total doesn't fall short. With 2 pieces, a total of 90000 and a complement of
    // 95001, 5001 is missing, each piece gains 2501 and the total becomes 95002. The total is then
    // read again, which gives 1 as exchanged. The caller has made sure that there is a first line.
    SaleLine& first = sale.lines.front();
    const Francs missing = complement - sale.total();
    if (missing > 0) first.price += (missing + first.quantity - 1) / first.quantity;
    sale.exchanged = sale.total() - complement;
}

// Takes the goods out, and notes the money and what is still owed.
Sale& record(Shop& shop, const Call& call, const DateTime& date) {
    // Must be given a copy of the shop, because goods are sold before the amounts are checked and
    // a late refusal doesn't put them back.
    Form form{call};
    const Json& body = call.request.body;
    const bool isExchange = form.has("complement_echange");
    Sale sale{.id = shop.newId(), .date = date, .seller = call.account->id, .client = form.id("client_id")};
    // Cancelled and replaced sales stay in the list, so the count only grows: after 12 sales comes
    // V-00013.
    sale.number = QString("V-%1").arg(shop.sales.size() + 1, 5, 10, QChar{'0'});
    const Client* client = find(shop.clients, sale.client);
    if (sale.client && !client) form.refuse("client_id", "Ce client n’existe pas.");
    if (!jsonAt(body, "lignes").is_array() || body["lignes"].empty())
        form.refuse("lignes", "Une vente porte au moins une ligne.");
    const QString method = form.choice("mode_paiement", paymentMethods);
    sale.notes = form.text("notes", 1000);
    form.finish();

    // All lines are read before the first one is sold.
    for (const Json& line : body["lignes"]) sale.lines.push_back(lineIn(shop, line, isExchange));
    for (SaleLine& line : sale.lines) sell(shop, line, becauseOf("sortie", "Vente", sale.number, sale.client));
    if (form.has("remise")) sale.discount = form.amount("remise");
    if (sale.discount > sale.subtotal()) form.refuse("remise", "La remise dépasse le montant de la vente.");
    if (form.has("taux_tva")) sale.taxRate = body["taux_tva"].get<double>();
    // Follows discount and tax, because it compares the complement with the final total.
    if (isExchange) priceExchange(sale, form.amount("complement_echange", 0));
    // In an exchange this comes down to the complement: a total of 90000 with a complement of
    // 50000 gives 40000 exchanged and 50000 due. Paying 20000 then leaves a debt of 30000.
    const Francs paid = form.amount("montant_paye", 0), due = sale.total() - sale.exchanged;
    if (paid > due) form.refuse("montant_paye", "Le montant payé dépasse le total de la vente.");
    // A rest needs somebody who owes it, so a sale without client must be paid in full.
    if (paid < due && !client) form.refuse("client_id", "Choisissez le client qui doit le reste.");
    form.finish();

    if (paid > 0)
        shop.payments.push_back({.id = shop.newId(),
                                 .isIncoming = true,
                                 .amount = paid,
                                 .method = method,
                                 .date = date,
                                 .client = sale.client,
                                 .sale = sale.id});
    if (paid < due)
        shop.debts.push_back({.id = shop.newId(),
                              .isOwedToShop = true,
                              .amount = due - paid,
                              .date = date.date(),
                              .client = sale.client,
                              .sale = sale.id});
    // Finds the first sale with a later date and goes in before it, so a sale re-entered at an old
    // date keeps the list sorted. Sales of the same moment stay in order of entry. The insertion
    // may move the others, so earlier references into shop.sales no longer hold.
    const auto later = std::find_if(shop.sales.begin(), shop.sales.end(),
                                    [&](const Sale& other) { return date.isBefore(other.date); });
    return *shop.sales.insert(later, sale);
}

void cancel(Shop& shop, Sale& sale) {
    // Tested before anything changes, or the goods would come back twice.
    if (sale.isCancelled) throw Refusal{422, "Cette vente est déjà annulée."};
    for (const SaleLine& line : sale.lines)
        takeBack(shop, line, becauseOf("retour", "Vente annulée", sale.number, sale.client));
    // Every payment that names the sale is marked, including those added later through the
    // payments route.
    for (Payment& payment : shop.payments)
        if (payment.sale == sale.id) payment.isCancelled = true;
    for (Debt& debt : shop.debts)
        if (debt.sale == sale.id) debt.isCancelled = true;
    sale.isCancelled = true;
}

// A copy is changed: a refusal half way leaves the shop as it was.
Answer createSale(Call& call) {
    Shop shop = *call.shop;
    const Json told = saleJson(shop, record(shop, call, now()));
    *call.shop = std::move(shop);
    return created("Vente enregistrée.", told);
}

Answer replaceSale(Call& call) {
    Shop shop = *call.shop;
    Sale& old = named(call, shop.sales);
    // Comes before the new recording, so that the phones of the old sale are back and can be sold
    // again. The old sale stays as cancelled, and the new one gets its own id and number.
    cancel(shop, old);
    // The date is copied because record inserts into the list that holds old.
    const Json told = saleJson(shop, record(shop, call, DateTime{old.date}));
    *call.shop = std::move(shop);
    return created("Vente modifiée.", told);
}

Answer cancelSale(Call& call) {
    // Works on the shop itself and not on a copy: cancel makes its own refusal before its first
    // change.
    Sale& sale = named(call, call.shop->sales);
    cancel(*call.shop, sale);
    return data(saleJson(*call.shop, sale));
}

}  // namespace

const Routes saleRoutes{
    {"GET /ventes", listSales, Access::Member, "ventes"},
    {"POST /ventes", createSale, Access::Member, "ventes"},
    {"GET /ventes/:id", showSale, Access::Member, "ventes clients"},
    {"POST /ventes/:id/modifier", replaceSale, Access::Member, "ventes"},
    {"POST /ventes/:id/annuler", cancelSale, Access::Member, "ventes"},
};

}  // namespace server
