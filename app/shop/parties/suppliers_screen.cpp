#include "app/shop/parties/pages.h"

#include "app/core/outside_links.h"
#include "app/core/phone_numbers.h"
#include "app/kit/form_sheet.h"
#include "app/kit/list_page.h"
#include "app/shop/parts/contacts_picker.h"
#include "app/shop/services/suppliers.h"

namespace {

constexpr auto nothingBought = "Aucun achat noté pour l’instant";

QString lastPurchaseOf(const Supplier& supplier) {
    return supplier.dernierAchat ? "dernier achat " + formatRelativeTime(supplier.dernierAchat) : QString{};
}

QString summaryOf(const Supplier& supplier) {
    if (supplier.entrees < 1) return nothingBought;
    return joinKnown(
        {formatCount(supplier.appareils) + " appareil(s)", formatMoney(supplier.montant), lastPurchaseOf(supplier)});
}

// --- adding one, or putting one right

struct SupplierForm {
    std::optional<Supplier> supplier;
    class State;
};

class SupplierForm::State final : public ViewState<SupplierForm> {
    void opened() override {
        if (!view().supplier) return;
        const SupplierEntry known = entryOf(*view().supplier);
        name_.setText(known.name);
        phone_.setText(known.phone);
    }

    Task<void> save() {
        const SupplierEntry entry{name_.text(), phone_.text(), form_.begun()};
        if (!form_.accepts({{name_, name_.trimmed().isEmpty() ? "Indiquez le nom." : ""}})) co_return;
        const bool isSaved = co_await form_.save([this, entry] {
            return view().supplier ? changeSupplier(providers(), *view().supplier, entry)
                                   : saveSupplier(providers(), entry);
        });
        if (isSaved && isShown()) closeOverlay(context(), entry.name.trimmed());
    }

    Task<void> takeContacts() {
        const auto contacts = co_await pickPhoneContacts(context());
        if (contacts.empty() || !isShown()) co_return;
        if (contacts.size() == 1) co_return fillIn(context(), contacts.front(), name_, phone_);
        const auto saveEach = [providers = providers()](const PhoneContact& contact) {
            return saveSupplier(providers, {contact.title(), contact.phone, now()});
        };
        const bool areSaved = co_await form_.save([=] { return recordContacts(contacts, saveEach); });
        if (areSaved && isShown()) closeOverlay(context(), contacts.front().title());
    }

    View build(Context& context) override {
        const bool isNew = !view().supplier;
        const View contacts = isNew ? contactsButton(context, [this] { start(takeContacts()); }) : View{};
        return FormSheet{.title = isNew ? "Nouveau fournisseur" : "Modifier le fournisseur",
                         .subtitle = isNew ? "Le nom suffit : le numéro se complète plus tard." : "",
                         .fields = {contacts,
                                    LabelledTextField{.label = "Nom",
                                                      .control = name_,
                                                      .hint = "Grossiste Sandaga, confrère…",
                                                      .formatters = {atMost(150)}},
                                    LabelledTextField{.label = "Téléphone",
                                                      .control = phone_,
                                                      .hint = "77 123 45 67",
                                                      .formatters = {atMost(30)}}},
                         .form = &form_,
                         .onSave = [this] { start(save()); }};
    }

    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"}, phone_{form_, "telephone"};
};

Task<void> openForm(Context page, std::optional<Supplier> supplier) {
    const auto name = co_await showAdaptiveSheet<QString>(page, SupplierForm{std::move(supplier)});
    if (name) showToast(page, {"Fournisseur enregistré : " + *name + "."});
}

// --- what can be done with one

Task<void> call(Context page, QString phone) {
    if (!co_await callPhoneNumber(phone))
        showToast(page,
                  {.title = "L’appel n’a pas pu partir d’ici.", .description = formatPhone(phone), .isFailure = true});
}

Task<void> write(Context page, QString phone) {
    if (!co_await openWhatsAppChat(phone))
        showToast(page,
                  {.title = "WhatsApp n’a pas pu s’ouvrir.", .description = formatPhone(phone), .isFailure = true});
}

Task<void> confirmDeletion(Context page, Supplier supplier) {
    const bool isSure = co_await showConfirmDialog(
        page, {.title = "Supprimer " + supplier.nom + " ?",
               .message = "Seule la fiche part : ce que vous lui avez acheté reste dans votre stock.",
               .confirmLabel = "Supprimer",
               .isDestructive = true});
    if (isSure) co_await tellOutcome(page, deleteSupplier(page, supplier), "Fournisseur supprimé.");
}

Task<void> openActions(Context page, Supplier supplier) {
    const QString phone = supplier.telephone.value_or(QString{}).trimmed();
    std::vector<Action> actions;
    if (!phone.isEmpty())
        actions = {{.label = "Appeler",
                    .icon = "phone",
                    .onTap = [=] { start(call(page, phone)); },
                    .subtitle = formatPhone(phone)},
                   {"WhatsApp", "message-circle", [=] { start(write(page, phone)); }}};
    actions.push_back({"Modifier", "pencil", [=] { start(openForm(page, supplier)); }});
    actions.push_back({.label = "Supprimer",
                       .icon = "trash-2",
                       .onTap = [=] { start(confirmDeletion(page, supplier)); },
                       .isDestructive = true});
    const FormSheet sheet{.title = supplier.nom, .subtitle = summaryOf(supplier), .fields = {ActionRows{actions}}};
    co_await showAdaptiveSheet<Nothing>(page, sheet, {.guardsInput = false});
}

// --- the list

std::function<void()> actingOn(const Context& page, const Supplier& supplier) {
    return [page, supplier] { start(openActions(page, supplier)); };
}

View suppliersTable(const Context& page, const SharedRecords<Supplier>& suppliers) {
    const auto name = [](const Supplier& supplier) {
        return TableName{supplier.nom, supplier.entrees < 1 ? nothingBought : lastPurchaseOf(supplier)};
    };
    const auto phone = [](const Supplier& supplier) {
        return Text{formatPhone(supplier.telephone.value_or("—")),
                    {.maxLines = 1, .equalFigures = true, .shrinks = true}};
    };
    return DataTableView<Supplier>{
        .columns = {{.title = "Fournisseur", .cell = name, .share = 3},
                    {.title = "Téléphone", .cell = phone, .width = 112},
                    {.title = "Appareils",
                     .text = [](const Supplier& supplier) { return formatCount(supplier.appareils); },
                     .width = 72,
                     .isAmount = true},
                    {.title = "Acheté", .amount = std::mem_fn(&Supplier::montant), .share = 2}},
        .rows = suppliers,
        .onRowTap = [page](const Supplier& supplier) { actingOn(page, supplier)(); }};
}

View supplierRow(const Context& page, const Supplier& supplier) {
    return RecordListRow{.title = supplier.nom,
                         .subtitle = summaryOf(supplier),
                         .leading = Icon{"truck", 20, themeOf(page).mutedText},
                         .onTap = actingOn(page, supplier)};
}

const Provider<QString> supplierSearchProvider{nothingChosen<QString>};

}  // namespace

View SupplierListScreen::build(Context& context) const {
    const auto search = chosenIn(context, supplierSearchProvider);
    const auto suppliers =
        listed(context, suppliersProvider, search.value, "Les fournisseurs n’ont pas pu être chargés.");
    return ListPage{.title = "Fournisseurs",
                    .subtitle = "Chez qui vous achetez, et combien.",
                    .search = {"Nom ou téléphone…", search},
                    .add = {"Nouveau fournisseur", [context] { start(openForm(context, {})); }},
                    .rows = rowsOf(context, suppliers, suppliersTable, supplierRow),
                    .empty = {.icon = "truck",
                              .title = "Aucun fournisseur",
                              .message = "Ceux que vous notez à l’entrée en stock viennent ici tout seuls."},
                    .noMatch = "Aucun fournisseur ne répond à « " + search.value + " ».",
                    .countedAs = "fournisseur"};
}
