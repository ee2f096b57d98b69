/*
 * Lets a form name its client or its supplier, from the shop's own records, by typing or from the
 * phone's contacts. Clients are chosen through a picker that searches, creates or imports them,
 * and the form gets a whole record. A supplier is only a name in a text field, helped by
 * suggestions and by completion on Enter. Imports from the contacts go through pickPhoneContacts()
 * and use the first contact ticked.
 */
#include "app/shop/parts/party_fields.h"

#include "app/core/openers.h"
#include "app/core/phone_numbers.h"
#include "app/core/platform_services.h"
#include "app/kit/chips.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/shop/parts/contacts_picker.h"
#include "app/shop/services/clients.h"
#include "app/shop/services/suppliers.h"
#include "engine/channels/channel_names.h"
#include "engine/views/typed_run.h"

namespace {

using ClientOption = PickerOption<ClientModel>;

std::vector<ClientOption> optionsOf(const std::vector<ClientModel>& clients) {
    std::vector<ClientOption> options;
    std::transform(clients.begin(), clients.end(), std::back_inserter(options), clientOption);
    return options;
}

Task<std::vector<ClientOption>> findClients(Providers providers, QString typed) {
    const QString search = effectiveClientSearch(typed);
    // A failure left from an earlier search is cleared first, so that typing the same words again
    // makes a new attempt.
    if (providers.read(clientsListProvider, search).hasFailed()) providers.invalidate(clientsListProvider, search);
    co_return optionsOf(*(co_await providers.load(clientsListProvider, search)).all);
}

Task<std::optional<ClientOption>> addClient(Context from, QString typed) {
    const auto client = co_await showClientForm(from, typed);
    co_return client ? std::optional{clientOption(*client)} : std::nullopt;
}

// A contact whose number is in the book already is the client there.
Task<std::optional<ClientOption>> clientFromContact(Context from) {
    const auto contacts = co_await pickPhoneContacts(from);
    if (contacts.empty()) co_return std::nullopt;
    const PhoneContact contact = contacts.front();
    // The failure is kept and dealt with after the handler, because the search below needs
    // co_await, which isn't allowed inside a catch.
    std::exception_ptr refusal;
    try {
        co_return clientOption(co_await createClient(from, contact));
    } catch (const ApiException&) {
        refusal = std::current_exception();
    }
    // The search may also find clients who only resemble the contact, so the numbers are compared
    // in full, in their local form. When none is equal, the first refusal is thrown on, whatever
    // its cause was.
    for (const ClientOption& known : co_await findClients(from, contact.phone))
        if (toLocalPhoneDigits(known.value.telephone.value_or(QString{})) == contact.phone) co_return known;
    std::rethrow_exception(refusal);
}

}  // namespace

ClientOption clientOption(const ClientModel& client) {
    return {client, client.nom, joinKnown({formatPhone(client.telephone), client.ville})};
}

Picker<ClientModel> clientPicker(const Context& from) {
    Picker<ClientModel> picker{
        .searchHint = "Nom ou téléphone…",
        .search = [providers = from.providers()](QString typed) { return findClients(providers, typed); },
        .add = [from](QString typed) { return addClient(from, typed); },
        .addLabel = "Nouveau client",
        .addFailure = "Le client n’a pas pu être créé."};
    // Left unset where contacts aren't offered.
    if (isOffered(from, contactsChannel)) picker.contacts = [from] { return clientFromContact(from); };
    return picker;
}

// Gives an empty view to users who may not choose clients. The options come from the list for an
// empty search, and the picker asks for others as the user types. The handlers copy the
// FormChoice, since they may run after this view object is gone.
View ClientPickerField::build(Context& context) const {
    if (!mayChooseClients(context)) return {};
    const auto& clients = context.watch(clientsListProvider, QString{});
    OptionSelectField<ClientModel> field{
        .label = "Client",
        .picker = clientPicker(context),
        .placeholder = placeholder,
        .emptyText = "Aucun client dans votre carnet.",
        .onChanged = [client = client](const ClientOption& option) { client.choose(option.value); },
        .onCleared = actionIf(isOptional, [client = client] { client.choose({}); }),
        .entry = client};
    if (*client) field.selected = clientOption(**client);
    // The order matters: a list that is already there is still offered after a failed reload. The
    // error appears only when there is nothing to offer.
    if (clients.hasData())
        field.picker.options = optionsOf(*clients->all);
    else if (clients.hasFailed())
        field.loadError = failureMessage(clients.failure, "Le carnet client n’a pas pu être chargé.");
    else
        field.isLoading = true;
    field.onRetry = [providers = context.providers()] { providers.invalidate(clientsListProvider, QString{}); };
    return field;
}

// --- suppliers

static Task<void> takeSupplier(Context field, FormText name) {
    // The name goes into the form before the supplier is saved. If saving fails, the name stays,
    // and a toast tells that the number wasn't noted.
    const auto contacts = co_await pickPhoneContacts(field);
    if (contacts.empty() || !field.isShown()) co_return;
    const PhoneContact contact = contacts.front();
    name.setText(contact.title());
    noteEntry(field);
    try {
        co_await saveSupplier(field, {contact.title(), contact.phone, now()});
    } catch (...) {
        const QString why = failureMessage(std::current_exception(), "Le numéro du fournisseur n’a pas pu être noté.");
        showToast(field, {.title = why, .isFailure = true});
    }
}

View supplierContactButton(const Context& field, const FormText& name) {
    if (!isOffered(field, contactsChannel)) return {};
    return FieldButton{"book-user", "Choisir dans mes contacts", [=] { start(takeSupplier(field, name)); }};
}

class SupplierNameField::State final : public ViewState<SupplierNameField> {
    void opened() override {
        // Each change of the name rebuilds the view, because the suggestions depend on it.
        typing_ = view().name.listen([this] { rebuild(); });
    }
    void closed() override { typing_ = {}; }

    // Enter takes the only supplier whose name goes on with the words that were typed, instead of noting a second one.
    // The names may come after the hand has gone on.
    Task<void> complete() {
        // Held until this coroutine ends, so the name counts as pending while the supplier names
        // load.
        const PendingInput whole = view().name.pendingLookUp();
        const QString typed = searchForm(view().name.trimmed());
        QStringList names, meant;
        try {
            names = co_await providers().load(stockSupplierNamesProvider);
        } catch (const ApiException&) {  // then it stays as it was typed
        }
        for (const QString& name : names)
            if ((searchForm(name) + ' ').startsWith(typed + ' ')) meant += name;
        // Replaces the text only if it is still what was typed before the wait. An empty text
        // never completes.
        const bool isSame = isShown() && !typed.isEmpty() && searchForm(view().name.trimmed()) == typed;
        if (isSame && meant.size() == 1) view().name.setText(meant.front());
    }

    View build(Context& context) override {
        const View field = LabelledTextField{.label = "Fournisseur",
                                             .control = view().name,
                                             .hint = "Grossiste Sandaga, confrère…",
                                             .help = "Facultatif. Pour savoir où vous avez acheté ces appareils.",
                                             .trailing = supplierContactButton(context, view().name),
                                             .onSubmitted = view().onSubmitted};
        // False even for Enter: completing runs beside the field's own handling of the key and
        // doesn't replace it.
        const auto completes = [this](const QKeyEvent& key) {
            if (isEnter(key)) start(complete());
            return false;
        };
        return Column{.gap = gap8, .children = {KeyWatch{completes, field}, known(context)}};
    }

    View known(Context& context) {
        // While the names load there are no chips and no message. A failure adds only a small
        // line, since the name can still be typed.
        const auto& names = context.watch(stockSupplierNamesProvider);
        std::vector<View> chips;
        if (names.hasData())
            for (const QString& name : namesLike(view().name.text(), *names))
                chips.push_back(ChoicePill{.label = name, .onTap = [this, name] { view().name.setText(name); }});
        else if (names.hasFailed())
            chips.push_back(Text{"Les fournisseurs déjà notés n’ont pas pu être chargés.",
                                 {.size = themeOf(context).text.extraSmall, .color = themeOf(context).mutedText}});
        return suggestionRow(std::move(chips));
    }

    // Finds the typed text anywhere in a name, unlike complete(), which needs the beginning. A
    // name equal to the text is left out, as there is nothing to add. With an empty text the first
    // names of the list are offered.
    static QStringList namesLike(const QString& typed, const QStringList& names) {
        constexpr int mostOffered = 5;
        const QString wanted = searchForm(typed.trimmed());
        QStringList alike;
        for (const QString& name : names)
            if (const QString form = searchForm(name); form != wanted && form.contains(wanted)) alike += name;
        // first() must not be asked for more entries than there are, hence the minimum: 3 matches
        // give 3, and 8 give 5.
        return alike.first(std::min<qsizetype>(alike.size(), mostOffered));
    }

    Subscription typing_;
};
OpenedPart SupplierNameField::open() { return openState<SupplierNameField>(); }
