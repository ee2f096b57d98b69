/*
 * Turns accounts, shops, stock and dealings into JSON objects with French keys. Larger objects
 * nest smaller ones: a session holds an account, which holds the shops it owns, and a sale holds
 * its lines, each with its product. Rests, states and stock counts are asked of the shop at each
 * call, so an answer reflects the records as they stand. Absent values mostly become null through
 * orNull, which keeps their keys in place. Only sessionJson needs a world it can change, because
 * it makes a token.
 */
#include "tests/service/wire.h"

namespace server {

namespace {

Json saleLineJson(const Shop& shop, const SaleLine& line) {
    // Margin and total are those of the line before any discount on the sale: 2 pieces bought at
    // 80000 and sold at 100000 give a unit margin of 20000 and a total of 200000.
    return {{"id", line.id},
            {"quantite", line.quantity},
            {"prix_achat_unitaire", line.cost},
            {"prix_vente_unitaire", line.price},
            {"marge_unitaire", line.price - line.cost},
            {"total", line.quantity * line.price},
            {"produit", productJson(shop, line.product)},
            {"hors_stock", line.isOffStock},
            {"fournisseur_nom", orNull(line.supplier)},
            {"imeis", line.imeis}};
}

// A plain date without time or zone; a debt that has no due date gets null.
Json day(const std::optional<QDate>& date) { return date ? Json(isoDate(*date)) : Json(); }

}  // namespace

// Converted to UTC first, so that the final Z is true. The time has milliseconds only, and three
// fixed zeros fill it up to six decimals: .123 is written .123000Z.
Json moment(const DateTime& time) { return time.toUtc().qt().toString("yyyy-MM-ddTHH:mm:ss.zzz000Z"); }

// Only an absent identifier becomes null; a 0 would go out as a number.
Json orNull(const MaybeId& id) { return id ? Json(*id) : Json(); }

Json orNull(const QString& text) { return text.isEmpty() ? Json() : Json(text); }

const Account& ownerOf(const World& world, Id shop) {
    // The result is dereferenced unchecked, so the shop must have an owner among the accounts. The
    // first match wins, and the reference points into the world's own record, not to a copy.
    return *std::find_if(world.accounts.begin(), world.accounts.end(), [&](const Account& account) {
        const Membership* membership = world.membership(account, shop);
        return membership && membership->role == "proprietaire";
    });
}

// The verified mark depends on the identifier alone: 899 has it, 900 does not.
Json professionalJson(Id id, const QString& name, const QString& phone, const QString& town) {
    return {{"id", id},
            {"nom", name},
            {"telephone", orNull(phone)},
            {"ville", orNull(town)},
            {"photo", nullptr},
            {"est_verifie", id < 900},
            {"badges", Json::array()}};
}

// Reputation and badges come from the shops that the account owns, not from those where it only
// works. Without such a shop, reputation stays null, while the shops and badges are empty arrays.
Json accountJson(const World& world, const Account& account) {
    Json ownShops = Json::array(), reputation, badges = Json::array();
    for (const Membership& membership : account.memberships) {
        if (membership.role != "proprietaire") continue;
        // Each membership must name a shop that exists, as the pointer is not tested.
        const Shop& shop = *find(world.shops, membership.shop);
        ownShops.push_back(shopJson(shop));
        // Adds up sale totals, so discounts are off and tax is included.
        Francs sold = 0;
        for (const Sale& sale : shop.sales)
            if (!sale.isCancelled) sold += sale.total();
        reputation = {{"note_moyenne", shop.rating},
                      {"nombre_avis", shop.reviews},
                      {"nombre_ventes", shop.sales.size()},
                      {"volume_ventes", sold}};
        // A rating of exactly 4 is enough. The badge also counts below: it makes est_verifie true
        // even for an account that is not marked verified itself.
        if (shop.rating >= 4) badges.push_back({{"code", "vendeur_fiable"}, {"libelle", "Vendeur fiable"}});
    }
    return {{"id", account.id},
            {"nom", account.name},
            {"telephone", account.phone},
            {"email", orNull(account.email)},
            {"photo", orNull(account.photo)},
            {"ville", orNull(account.town)},
            {"quartier", orNull(account.district)},
            {"description", orNull(account.description)},
            {"est_verifie", account.isVerified || !badges.empty()},
            {"role", account.role},
            {"mot_de_passe_provisoire", account.mustChangeSecret},
            {"connexion_sociale", orNull(account.socialProvider)},
            {"boutiques", ownShops},
            {"reputation", reputation},
            {"vues_profil", account.profileViews},
            {"afficher_vues", account.showsViews},
            {"badges", badges}};
}

// The same object serves alone and inside accountJson, so a change here shows in both. Statistics
// that the shop keeps no facts for are fixed at 0 or null.
Json shopJson(const Shop& shop) {
    return {{"id", shop.id},
            {"nom", shop.name},
            {"ville", orNull(shop.town)},
            {"quartier", orNull(shop.district)},
            {"adresse", orNull(shop.address)},
            {"telephone", orNull(shop.phone)},
            {"logo", orNull(shop.logo)},
            {"couverture", orNull(shop.cover)},
            {"couleur_marque", orNull(shop.brandColour)},
            {"modele_facture", shop.invoiceTemplate},
            {"est_verifiee", true},
            {"stock_visible", shop.isStockVisible},
            {"statistiques",
             {{"note_moyenne", shop.rating},
              {"nombre_avis", shop.reviews},
              {"nombre_ventes", shop.sales.size()},
              {"nombre_abonnes", shop.followers},
              {"nombre_publications", 0},
              {"nombre_transactions", 0},
              {"nombre_avis_verifies", shop.reviews},
              {"pct_produits_conformes", nullptr},
              {"pct_engagements_respectes", nullptr},
              {"pct_reponses_rapides", nullptr}}}};
}

// Lists all the account's shops, then describes its place in the given one. If it has no
// membership there, boutique_active stays null and the keys role_equipe and acces are left out
// altogether.
Json membershipJson(const World& world, const Account& account, Id shop) {
    Json spaces = Json::array();
    for (const Membership& membership : account.memberships)
        spaces.push_back({{"boutique_id", membership.shop},
                          {"nom", find(world.shops, membership.shop)->name},
                          {"logo", orNull(find(world.shops, membership.shop)->logo)},
                          {"role", membership.role}});
    Json told = {{"espaces", spaces}, {"boutique_active", nullptr}};
    const Membership* active = world.membership(account, shop);
    if (!active) return told;
    told["boutique_active"] = shop;
    told["role_equipe"] = active->role;
    // A manager has every area of the shop. What is open without any is the owner's alone.
    if (active->role == "gerant") told["acces"] = {"ventes", "stock", "clients", "caisse", "commandes", "publications"};
    // Must come after the manager's default, because a list set on the membership itself replaces
    // it. An owner without such a list gets no acces key.
    if (active->access) told["acces"] = *active->access;
    return told;
}

Json sessionJson(World& world, const Account& account) {
    // Each call asks the world for a new token, so this is not a plain read like the other
    // functions here.
    Json session = {{"utilisateur", accountJson(world, account)}, {"token", world.newToken(account)}};
    // The first membership becomes the active shop, and 0 is passed when there is none. The update
    // puts these keys beside utilisateur and token, not in an object of their own.
    session.update(membershipJson(world, account, account.memberships.empty() ? 0 : account.memberships.front().shop));
    return session;
}

// The product must exist in this shop. Brand and category may be absent: find() matches no record
// for an empty identifier, and the null set at first then stays.
Json productJson(const Shop& shop, Id id) {
    const Product& product = *find(shop.products, id);
    const Brand* brand = find(shop.brands, product.brand);
    const Category* category = find(shop.categories, product.category);
    Json told = {{"id", product.id},
                 {"nom", product.name},
                 {"modele", orNull(product.model)},
                 {"stockage", product.storage ? Json(*product.storage) : Json()},
                 {"unite_stockage", product.storage ? Json("Go") : Json()},
                 {"couleur", nullptr},
                 {"couleurs", product.colours},
                 {"suivi_imei", product.hasImei},
                 {"marque", nullptr},
                 {"categorie", nullptr}};
    if (brand) told["marque"] = {{"id", brand->id}, {"nom", brand->name}, {"logo", nullptr}};
    if (category) told["categorie"] = {{"id", category->id}, {"nom", category->name}, {"slug", category->slug}};
    return told;
}

// Here stock_id is the depot, not the item. A product with numbered pieces has a null prix_vente,
// since each device carries its own price; the product's price is still given as the advised one.
Json itemJson(const Shop& shop, const StockItem& item) {
    const Product& product = *find(shop.products, item.product);
    return {{"id", item.id},
            {"stock_id", item.depot},
            {"produit_id", item.product},
            {"quantite", shop.quantity(item)},
            {"quantite_reservee", shop.reserved(item)},
            {"quantite_minimale", item.threshold},
            {"cout_moyen", shop.averageCost(item)},
            {"prix_vente_conseille", product.price},
            {"prix_vente", product.hasImei ? Json() : Json(product.price)},
            {"photos", item.photos},
            {"produit", productJson(shop, item.product)}};
}

// A cost of 0 goes out as null, while a selling price of 0 stays 0.
Json deviceJson(const Device& device) {
    return {{"couleur", orNull(device.colour)},
            {"type_sim", nullptr},
            {"id", device.id},
            {"numero_imei", orNull(device.imei)},
            {"imei_secondaire", nullptr},
            {"etat", orNull(device.condition)},
            {"batterie", device.battery ? Json(*device.battery) : Json()},
            {"defauts", device.defects},
            {"photo", orNull(device.photo)},
            {"statut", device.state},
            {"prix_achat", device.cost ? Json(device.cost) : Json()},
            {"prix_vente", device.price},
            {"date_entree", moment(device.entered)},
            {"notes", nullptr}};
}

// The total leaves out cancelled sales and is whole francs with fixed decimals: 75000 becomes the
// text 75000.00.
Json clientJson(const Shop& shop, const Client& client) {
    return {{"id", client.id},
            {"nom", client.name},
            {"telephone", orNull(client.phone)},
            {"email", orNull(client.email)},
            {"ville", orNull(client.town)},
            {"adresse", orNull(client.address)},
            {"notes", orNull(client.notes)},
            {"total_achete", QString("%1.00").arg(shop.bought(client))}};  // a decimal column comes as text
}

// The total includes tax but the margin does not. A subtotal of 100000 less 10000, at 18 percent
// and with a cost of 60000, gives a tax of 16200, a total of 106200 and a margin of 30000. A
// cancelled sale keeps these amounts, and only its rest drops to 0.
Json saleJson(const Shop& shop, const Sale& sale) {
    Json lines = Json::array();
    for (const SaleLine& line : sale.lines) lines.push_back(saleLineJson(shop, line));
    return {{"id", sale.id},
            {"numero", sale.number},
            {"statut", sale.isCancelled ? "annulee" : "terminee"},
            {"total_achat", sale.cost()},
            {"total_vente", sale.total()},
            {"sous_total", sale.subtotal()},
            {"remise", sale.discount},
            {"taux_tva", sale.taxRate > 0 ? Json(sale.taxRate) : Json()},
            {"montant_tva", sale.tax()},
            {"marge", sale.margin()},
            {"montant_paye", shop.paid(sale)},
            {"reste_a_payer", shop.rest(sale)},
            {"date_vente", moment(sale.date)},
            {"notes", orNull(sale.notes)},
            {"client", personJson(find(shop.clients, sale.client))},
            {"acheteur", nullptr},
            {"articles", lines}};
}

// A linked client's present name and phone win over those noted on the debt. If that client has no
// phone, the answer is null even when the debt has one.
Json debtJson(const Shop& shop, const Debt& debt) {
    const Client* client = find(shop.clients, debt.client);
    return {{"id", debt.id},
            {"type", debt.isOwedToShop ? "creance" : "dette"},
            {"montant", debt.amount},
            {"montant_paye", shop.paid(debt)},
            {"reste_a_payer", shop.rest(debt)},
            {"statut", shop.state(debt)},
            {"echue", shop.isLate(debt)},
            {"date_dette", day(debt.date)},
            {"date_echeance", day(debt.due)},
            {"tiers", client ? Json(client->name) : orNull(debt.party)},
            {"client_id", orNull(debt.client)},
            {"telephone", orNull(client ? client->phone : debt.phone)},
            {"notes", orNull(debt.notes)},
            {"vente_id", orNull(debt.sale)},
            {"achat_id", orNull(debt.purchase)}};
}

Json personJson(const Client* client) {
    // Empty braces make a null, so a sale without a client can pass the result of find() straight
    // in.
    if (!client) return {};
    return {{"id", client->id}, {"nom", client->name}, {"telephone", orNull(client->phone)}};
}

// The two directions are kept apart and never set off against each other.
Json balancesJson(const Shop& shop) {
    const Balance owedToShop = shop.openDebts(true), owedByShop = shop.openDebts(false);
    return {{"creances", owedToShop.amount},
            {"nombre_creances", owedToShop.count},
            {"dettes", owedByShop.amount},
            {"nombre_dettes", owedByShop.count}};
}

// A cancelled payment is still described in full, with its amount; only statut tells that it no
// longer counts in the sums.
Json paymentJson(const Shop& shop, const Payment& payment) {
    const Client* client = find(shop.clients, payment.client);
    return {{"id", payment.id},
            {"sens", payment.isIncoming ? "entrant" : "sortant"},
            {"montant", payment.amount},
            {"mode", payment.method},
            {"statut", payment.isCancelled ? "annule" : "valide"},
            {"reference", orNull(payment.reference)},
            {"date_paiement", moment(payment.date)},
            {"notes", orNull(payment.notes)},
            {"client", client ? Json{{"id", client->id}, {"nom", client->name}} : Json()},
            {"vente_id", orNull(payment.sale)},
            {"achat_id", orNull(payment.purchase)},
            {"dette_id", orNull(payment.debt)},
            {"commande_id", nullptr}};
}

}  // namespace server
