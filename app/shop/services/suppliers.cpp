/*
 * Reads the shop's suppliers and creates, changes and deletes them. Record and form meet in
 * SupplierEntry: entryOf makes one from a supplier and bodyOf turns it into JSON, so that what was
 * typed, what was shown and what holds now can be compared in one shape.
 */
#include "app/shop/services/suppliers.h"

#include "app/core/phone_numbers.h"
#include "app/core/write_once.h"
#include "app/kit/text_format.h"
#include "app/records/edits.h"
#include "app/shop/services/stock.h"

constexpr auto suppliersPath = "/fournisseurs";

static QString pathOf(qint64 id) { return QString{"%1/%2"}.arg(suppliersPath).arg(id); }

Fields Supplier::fields() const {
    return {"Supplier",
            {{"id", id, required},
             {"nom", nom, jsonText},
             {"telephone", telephone, jsonText},
             {"entrees", entrees, looseWholeNumber},
             {"appareils", appareils, looseWholeNumber},
             {"montant", montant, looseWholeNumber},
             {"dernier_achat", dernierAchat, looseDate}}};
}

// The space belongs to the prefix and case doesn't count: "CHEZ Bamba" gives "Bamba", while
// "Chezal" comes back whole, like any name without the prefix.
QString afterChez(const QString& supplier) {
    const QString chez = "chez ";
    return supplier.startsWith(chez, Qt::CaseInsensitive) ? supplier.mid(chez.size()) : supplier;
}

const Loader<std::vector<Supplier>, QString> suppliersProvider{[](Ref ref, QString search) {
    return watchShopData(ref).get<std::vector<Supplier>>(suppliersPath, {{"q", search}});
}};

const Loader<QStringList> stockSupplierNamesProvider{[](Ref ref) -> Task<QStringList> {
    const ApiClient client = watchShopData(ref);
    const std::optional<StockModel> stock = co_await ref.watchLoaded(selectedStockProvider);
    QStringList names;
    if (!stock) co_return names;
    const Json answer = co_await client.getJson(QString{"/stocks/%1/fournisseurs"}.arg(stock->id));
    // An answer whose data is no list leaves the names empty, just as having no depot does.
    if (const Json& told = jsonAt(answer, "data"); told.is_array())
        for (const Json& name : told) names += jsonText(name);
    co_return names;
}};

namespace {

Json bodyOf(const SupplierEntry& entry) {
    const QString phone = entry.phone.trimmed();
    // A phone of nothing but blanks is sent as null, so clearing the field removes the number
    // instead of storing an empty text. Both values are trimmed here, so blanks around them don't
    // count as a change.
    return {{"nom", entry.name.trimmed()}, {"telephone", phone.isEmpty() ? Json() : Json(phone)}};
}

// The name must be the same to the letter, apart from blanks around the typed one. With the same
// phone, or none on either side, it is the supplier that was sent; with another phone it may be a
// namesake.
Likeness likeness(const SupplierEntry& typed, const Supplier& found) {
    if (found.nom != typed.name.trimmed()) return Likeness::None;
    return found.telephone.value_or(QString{}) == typed.phone.trimmed() ? Likeness::Unmistakable : Likeness::Similar;
}

QString described(const Supplier& supplier) { return joinKnown({supplier.nom, formatPhone(supplier.telephone)}); }

}  // namespace

SupplierEntry entryOf(const Supplier& supplier) { return {supplier.nom, supplier.telephone.value_or(QString{})}; }

Task<void> saveSupplier(Providers providers, SupplierEntry entry) {
    // The search by name narrows the list in which an earlier attempt is looked for.
    co_await recordOnce<Supplier>(providers, {.path = suppliersPath,
                                              .body = bodyOf(entry),
                                              .likeness = [=](const Supplier& found) { return likeness(entry, found); },
                                              .text = described,
                                              .begun = entry.begun,
                                              .isInAnswer = false,
                                              .query = {{"q", entry.name.trimmed()}}});
}

static Task<Json> factsNow(Providers providers, Supplier shown) {
    // Asked without a search text: a search for the shown name could miss a supplier that somebody
    // has renamed meanwhile.
    const auto suppliers = co_await ApiClient{providers}.getFresh<std::vector<Supplier>>(suppliersPath);
    co_return bodyOf(entryOf(newestOf(shown, suppliers)));
}

Task<void> changeSupplier(Providers providers, Supplier shown, SupplierEntry entry) {
    // Typed against shown tells what the user changed, and now against shown what others did. All
    // three have to come from bodyOf, or a mere difference in form would look like a change.
    co_await editOnce(providers, {.write = {"PUT", pathOf(shown.id)},
                                  .typed = bodyOf(entry),
                                  .shown = bodyOf(entryOf(shown)),
                                  .now = [=] { return factsNow(providers, shown); }});
}

Task<void> deleteSupplier(Providers providers, Supplier supplier) {
    return changeOnce(providers, {"DELETE", pathOf(supplier.id)});
}
