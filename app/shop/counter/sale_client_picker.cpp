/*
 * Lets the user choose the client of a sale, or create one from the text typed into the search.
 * createClient decides whether that text is a name, a phone number or both, saves the client and
 * hands it back as an option of the picker. Closing the picker without a choice gives an empty
 * result.
 */
#include "app/shop/counter/sale_client_picker.h"

#include "app/core/phone_numbers.h"
#include "app/kit/message_state.h"
#include "app/shop/parts/party_fields.h"
#include "app/shop/services/clients.h"
#include "engine/views/awaited.h"

namespace {

View noClients(const QString& typed) {
    // Nothing typed means that there are no clients to list; otherwise it is the search that found
    // none.
    if (typed.isEmpty())
        return MessageState{
            .icon = "book-user",
            .title = "Aucun client enregistré",
            .message = "Touchez « Nouveau client » pour en créer un, ou enregistrez la vente sans client."};
    return MessageState{
        .icon = "search", .title = "Aucun client trouvé", .message = "Vérifiez le nom ou le numéro, ou ajoutez-le."};
}

Task<std::optional<PickerOption<ClientModel>>> createClient(Context from, QString typed, DateTime begun) {
    const bool isName = std::ranges::any_of(typed, [](QChar each) { return each.isLetter(); });
    // Text without letters is taken as a number, however short, so that a wrong one is refused
    // below. Text with letters needs nine digits as well: "Boutique 2" is a name alone.
    const bool isNumber = !isName || toLocalPhoneDigits(typed).size() >= 9;
    const ClientEntry entry{.name = typed, .phone = isNumber ? typed : "", .begun = begun};
    if (const QString refusal = refusalsOf(entry).phone; !refusal.isEmpty()) throw ApiException{refusal};
    const auto client = co_await awaited(from, saveClient(from, entry));
    co_return client ? std::optional{clientOption(*client)} : std::nullopt;
}

}  // namespace

Task<std::optional<ClientModel>> openSaleClientPicker(Context from) {
    Picker<ClientModel> picker = clientPicker(from);
    picker.title = "Choisir un client";
    picker.searchHint = "Nom ou téléphone";
    // The time is taken once, when the picker is set up, so repeated attempts send the same one.
    picker.addAsTyped = [from, begun = now()](QString typed) { return createClient(from, typed, begun); };
    picker.whenEmpty = noClients;
    const auto chosen = co_await pickOption(from, std::move(picker));
    co_return chosen ? std::optional{chosen->value} : std::nullopt;
}
