#include "tests/service/route.h"
#include "tests/service/wire.h"

// Receipts, invoices and proformas.
namespace server {

namespace {

// A line for each piece with a number of its own.
Json linesJson(const Shop& shop, const Sale& sale) {
    Json lines = Json::array();
    const auto add = [&](const SaleLine& line, int quantity, const Json& imei) {
        const Product& product = *find(shop.products, line.product);
        lines.push_back({{"id", line.id * 10 + Id(lines.size())},
                         {"description", product.name},
                         {"imei", imei},
                         {"couleur", nullptr},
                         {"quantite", quantity},
                         {"prix_unitaire", line.price},
                         {"total", quantity * line.price},
                         {"produit", {{"id", product.id}, {"nom", product.name}}}});
    };
    for (const SaleLine& line : sale.lines) {
        for (const QString& imei : line.imeis) add(line, 1, imei);
        if (line.imeis.isEmpty()) add(line, line.quantity, nullptr);
    }
    return lines;
}

Json documentJson(const Call& call, const Document& document) {
    const Shop& shop = *call.shop;
    const Sale& sale = *find(shop.sales, document.sale);
    const Account* issuer = find(call.world.accounts, document.issuer);
    Json issuingShop = shopJson(shop);
    issuingShop.erase("statistiques");
    issuingShop["note_moyenne"] = QString::number(shop.rating, 'f', 2);  // a decimal column comes as text
    Json told = {{"id", document.id},
                 {"numero", document.number},
                 {"type", document.type},
                 {"statut", document.isCancelled ? "annulee" : "emise"},
                 {"sous_total", sale.subtotal()},
                 {"remise", sale.discount},
                 {"taxe", sale.tax()},
                 {"total", sale.total()},
                 {"montant_paye", document.type == "proforma" ? 0 : shop.paid(sale)},
                 {"date_emission", moment(document.date)},
                 {"date_echeance", nullptr},
                 {"notes", orNull(sale.notes)},
                 {"client", personJson(find(shop.clients, sale.client))},
                 {"acheteur", nullptr},
                 {"articles", linesJson(shop, sale)},
                 {"boutique", issuingShop},
                 {"utilisateur", nullptr}};
    if (issuer) told["utilisateur"] = {{"id", issuer->id}, {"nom", issuer->name}, {"telephone", issuer->phone}};
    return told;
}

Answer listDocuments(Call& call) {
    const QString type = call.query("type");
    std::vector<const Document*> found;
    for (auto document = call.shop->documents.rbegin(); document != call.shop->documents.rend(); ++document) {
        const Client* client = find(call.shop->clients, find(call.shop->sales, document->sale)->client);
        if ((type.isEmpty() || document->type == type) &&
            isFound(call.query("q"), {document->number, client ? client->name : QString()}))
            found.push_back(&*document);
    }
    return {pageOf(call, found, [&](const Document* document) { return documentJson(call, *document); }).flat()};
}

Answer showDocument(Call& call) { return data(documentJson(call, named(call, call.shop->documents))); }

}  // namespace

const Routes documentRoutes{
    {"GET /factures", listDocuments, Access::Member, "ventes"},
    {"GET /factures/:id", showDocument, Access::Member, "ventes"},
};

}  // namespace server
