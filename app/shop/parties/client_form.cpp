#include "app/core/openers.h"

#include <QRegularExpression>

#include "app/kit/form_sheet.h"
#include "app/shop/parts/contacts_picker.h"
#include "app/shop/services/clients.h"

namespace {

struct ClientForm {
    std::optional<ClientModel> changed = {};
    ClientEntry entry = {};
    class State;
};

class ClientForm::State : public ViewState<ClientForm> {
    void opened() override {
        name_.setText(view().entry.name);
        phone_.setText(view().entry.phone);
        address_.setText(view().entry.address);
    }

    View build(Context& context) override {
        const bool isNew = !view().changed;
        const View address =
            LabelledTextField{.label = "Adresse", .control = address_, .hint = "Marché Sandaga, allée 3"};
        const View contacts = isNew ? contactsButton(context, [this] { start(takeContacts()); }) : View{};
        return FormSheet{
            .title = isNew ? "Nouveau client" : "Modifier le client",
            .subtitle = isNew ? "Le nom suffit : le reste se complète plus tard."
                              : "Privé : aucun autre professionnel n’y a accès.",
            .fields = {contacts, LabelledTextField{.label = "Nom", .control = name_, .hint = "Coumba Diallo"},
                       LabelledTextField{.label = "Téléphone", .control = phone_, .hint = "77 123 45 67"},
                       isNew ? View{} : address},
            .form = &form_,
            .saveLabel = isNew ? "Enregistrer le client" : "Enregistrer",
            .onSave = [this] { start(save()); }};
    }

    Task<void> save() {
        ClientEntry entry = view().entry;
        entry.name = name_.text();
        entry.phone = phone_.text();
        entry.address = address_.text();
        entry.begun = form_.begun();
        const auto [ofName, ofPhone] = refusalsOf(entry);
        if (!form_.accepts({{name_, ofName}, {phone_, ofPhone}})) co_return;
        const auto client = co_await form_.save([this, entry] {
            return view().changed ? changeClient(providers(), *view().changed, entry) : saveClient(providers(), entry);
        });
        if (client && isShown()) closeOverlay(context(), *client);
    }

    Task<void> takeContacts() {
        const auto contacts = co_await pickPhoneContacts(context());
        if (contacts.empty() || !isShown()) co_return;
        if (contacts.size() == 1) co_return fillIn(context(), contacts.front(), name_, phone_);
        firstSaved_.reset();
        const auto saveEach = [this](PhoneContact contact) { return save(contact); };
        const bool areSaved = co_await form_.save([=] { return recordContacts(contacts, saveEach); });
        if (areSaved && isShown()) closeOverlay(context(), *firstSaved_);
    }
    Task<void> save(PhoneContact contact) {
        const ClientModel client = co_await createClient(providers(), contact);
        if (!firstSaved_) firstSaved_ = client;
    }

    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"}, phone_{form_, "telephone"}, address_{form_, "adresse"};
    std::optional<ClientModel> firstSaved_;  // the first client that was saved, when several contacts were chosen
};

bool looksLikePhoneNumber(const QString& text) {
    static const QRegularExpression number{"^[+\\d\\s.-]{6,}$"};
    return number.match(text.trimmed()).hasMatch();
}

}  // namespace

Task<std::optional<ClientModel>> showClientForm(Context from, QString typed) {
    ClientForm form;
    (looksLikePhoneNumber(typed) ? form.entry.phone : form.entry.name) = typed.trimmed();
    return showAdaptiveSheet<ClientModel>(from, form);
}

Task<std::optional<ClientModel>> showClientEditForm(Context from, ClientModel client) {
    return showAdaptiveSheet<ClientModel>(from, ClientForm{client, entryOf(client)});
}
