/*
 * Lists, shows, makes and deletes the shop's documents, and builds a sample PDF by hand. A
 * Document holds little more than its number, type, date and the ids of its sale or order.
 * documentJson() fills in the amounts and lines on each request through one of the two billed()
 * functions, so a later change to the sale shows in documents already made. New documents are made
 * from sales only, and nextNumber() numbers them.
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// Receipts, invoices and proformas.
namespace server {

namespace {

// A line for each piece with a number of its own.
Json linesJson(const Shop& shop, const Sale& sale) {
    Json lines = Json::array();
    const auto add = [&](const SaleLine& line, int quantity, const Json& imei) {
        // The result of find() is used at once, so a sale line must name a product that is in the
        // shop's list.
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
        // A line with IMEIs is split into pieces of quantity 1 and its own quantity isn't read:
        // two IMEIs at 100 000 give two lines of 100 000. Without IMEIs it stays one line with its
        // full quantity.
        for (const QString& imei : line.imeis) add(line, 1, imei);
        if (line.imeis.isEmpty()) add(line, line.quantity, nullptr);
    }
    return lines;
}

Json billed(const Shop& shop, const Sale& sale) {
    // The status follows the sale, so cancelling the sale also turns its documents to "annulee".
    return {{"statut", sale.isCancelled ? "annulee" : "emise"},
            {"sous_total", sale.subtotal()},
            {"remise", sale.discount},
            {"taxe", sale.tax()},
            {"total", sale.total()},
            {"montant_paye", shop.paid(sale)},
            {"reste_a_payer", shop.rest(sale)},
            {"notes", orNull(sale.notes)},
            {"client", personJson(find(shop.clients, sale.client))},
            {"acheteur", nullptr},
            {"articles", linesJson(shop, sale)}};
}

// An order names a buyer instead of a client and is shown as paid in full or not at all. It has no
// discount, tax or rest, so those keys are left out.
Json billed(const Order& order) {
    Json lines = Json::array();
    for (const OrderLine& line : order.lines)
        lines.push_back({{"id", line.id},
                         {"description", line.name},
                         {"quantite", line.quantity},
                         {"prix_unitaire", line.price},
                         {"total", line.quantity * line.price}});
    return {{"statut", "emise"},
            {"sous_total", order.total()},
            {"total", order.total()},
            {"montant_paye", order.isPaid() ? order.total() : 0},
            {"acheteur", personJson(&order.buyer)},
            {"articles", lines}};
}

Json documentJson(const Call& call, const Document& document) {
    const Shop& shop = *call.shop;
    const Order* order = find(call.world.orders, document.order);
    const Account* issuer = find(call.world.accounts, document.issuer);
    // shopJson() gives a value of its own, which is trimmed here without touching the shop.
    Json issuingShop = shopJson(shop);
    issuingShop.erase("statistiques");
    issuingShop["note_moyenne"] = QString::number(shop.rating, 'f', 2);  // a decimal column comes as text
    Json told = {{"id", document.id},        {"numero", document.number},
                 {"type", document.type},    {"date_emission", moment(document.date)},
                 {"date_echeance", nullptr}, {"boutique", issuingShop},
                 {"utilisateur", nullptr}};
    // update() adds the billed keys to those above. The order wins if there is one; otherwise the
    // document's sale must exist, as the pointer is used unchecked.
    told.update(order ? billed(*order) : billed(shop, *find(shop.sales, document.sale)));
    // The comma puts both assignments under the one condition. This has to follow update(), which
    // would otherwise bring back the sums paid on the sale.
    if (document.type == "proforma") told["montant_paye"] = 0, told["reste_a_payer"] = nullptr;
    if (issuer) told["utilisateur"] = {{"id", issuer->id}, {"nom", issuer->name}, {"telephone", issuer->phone}};
    return told;
}

Answer listDocuments(Call& call) {
    const QString type = call.query("type");
    std::vector<const Document*> found;
    for (auto document = call.shop->documents.rbegin(); document != call.shop->documents.rend(); ++document) {
        const Sale* sale = find(call.shop->sales, document->sale);
        const Order* order = find(call.world.orders, document->order);
        // Without an order the sale must be found, because its client is read here. The client
        // itself may be missing, and then the search has just the number to match.
        const Client* client = order ? &order->buyer : find(call.shop->clients, sale->client);
        if ((type.isEmpty() || document->type == type) &&
            isFound(call.query("q"), {document->number, client ? client->name : QString()}))
            found.push_back(&*document);
    }
    return {pageOf(call, found, [&](const Document* document) { return documentJson(call, *document); }).flat()};
}

Answer showDocument(Call& call) { return data(documentJson(call, named(call, call.shop->documents))); }

// One count runs through all types. The part after the last dash is read as a number, and text
// that isn't one counts as 0. With F-00012 as the highest, a "recu" becomes R-00013; with no
// documents the count starts at 00001.
QString nextNumber(const Shop& shop, const QString& type) {
    int last = 0;
    for (const Document& document : shop.documents) last = std::max(last, document.number.section('-', -1).toInt());
    return QString("%1-%2").arg(type.left(1).toUpper()).arg(last + 1, 5, 10, QChar{'0'});
}

Answer makeDocument(Call& call) {
    Form form{call};
    const QString type = form.choice("type", {"recu", "facture", "proforma"});
    form.finish();
    // In this route the id is that of a sale, not of a document.
    const Sale& sale = named(call, call.shop->sales);
    if (sale.isCancelled) throw Refusal{422, "Cette vente est annulée."};
    Shop& shop = *call.shop;
    // The values go in by position, so they must keep the order of Document's fields. The number
    // is worked out before the document joins the list.
    shop.documents.push_back({shop.newId(), nextNumber(shop, type), type, sale.id, call.account->id, now()});
    return created("Document créé.", documentJson(call, shop.documents.back()));
}

Answer deleteDocument(Call& call) {
    // The id is copied first, because erase_if() moves the list's elements while it compares and a
    // reference into the list would change under it.
    const Id id = named(call, call.shop->documents).id;
    std::erase_if(call.shop->documents, [id](const Document& document) { return document.id == id; });
    return done("Document supprimé.");
}

// The program then draws it.
Answer refusePdf(Call& call) {
    named(call, call.shop->documents);
    throw Refusal{404, "Ce document n’a pas de PDF."};
}

}  // namespace

// One page in the shop's name, written by hand: the service has no fonts.
Answer sampleDocument(Call& call) {
    const Shop& shop = *call.shop;
    // The text starts at 56, 760 with a line step of 30. T* moves down one step after each line,
    // so the three lines stand at heights 760, 730 and 700.
    QByteArray text = "BT /F1 24 Tf 56 760 Td 30 TL";
    for (const QString& line : {shop.name, QString("FACTURE DE DÉMO"), QString("TOTAL 275 000 F")})
        text += " (" + line.toLatin1() + ") Tj T*";
    text += " ET";
    // An object's number is its place in this array, from 1. The references such as "4 0 R" rely
    // on that order, and /Size 6 is these five and the free entry 0. /Length counts the text
    // alone, without the line breaks around it.
    const QByteArray objects[]{
        "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>",
        "<</Length " + QByteArray::number(text.size()) + ">>stream\n" + text + "\nendstream",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"};
    QByteArray pdf = "%PDF-1.4\n", offsets = "xref\n0 6\n0000000000 65535 f \n";
    int number = 0;
    for (const QByteArray& object : objects) {
        // The offset is taken before the object is added, so it points at the object's first byte:
        // the first one is 0000000009, after the nine bytes of the header. The padding and the
        // space before the line break give each entry the 20 bytes a PDF reader expects.
        offsets += QByteArray::number(pdf.size()).rightJustified(10, '0') + " 00000 n \n";
        pdf += QByteArray::number(++number) + " 0 obj" + object + "endobj\n";
    }
    // Taken before the table is joined on, so it is the position of the word "xref".
    const QByteArray start = QByteArray::number(pdf.size());
    return {pdf + offsets + "trailer<</Size 6/Root 1 0 R>>\nstartxref\n" + start + "\n%%EOF"};
}

const Routes documentRoutes{
    {"GET /factures", listDocuments, Access::Member, "ventes"},
    {"GET /factures/apercu", sampleDocument, Access::Member, "ventes"},
    {"GET /factures/:id", showDocument, Access::Member, "ventes"},
    {"GET /factures/:id/pdf", refusePdf, Access::Member, "ventes"},
    {"POST /factures/depuis-vente/:id", makeDocument, Access::Member, "ventes"},
    {"DELETE /factures/:id", deleteDocument, Access::Member, "ventes"},
};

}  // namespace server
