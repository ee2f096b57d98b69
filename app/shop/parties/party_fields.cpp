/*
 * Lets a form pick a client from the book, or add one on the way. clientPicker() joins the search
 * and the form for a new client into a Picker, and ClientPickerField puts that into a select field
 * with the list from clientsListProvider. Found, chosen and new clients all pass through
 * clientOption(), so they look the same everywhere.
 */
#include "app/shop/parties/party_fields.h"

#include "app/kit/screen_state.h"
#include "app/shop/parties/client_form.h"
#include "app/shop/services/clients.h"

namespace {

using ClientOption = PickerOption<ClientModel>;

std::vector<ClientOption> optionsOf(const std::vector<ClientModel>& clients) {
    std::vector<ClientOption> options;
    std::transform(clients.begin(), clients.end(), std::back_inserter(options), clientOption);
    return options;
}

Task<std::vector<ClientOption>> findClients(Providers providers, QString typed) {
    // The same cleaned text has to serve as the key for reading, invalidating and loading, or a
    // failure would be cleared under one key and met again under another.
    const QString search = effectiveClientSearch(typed);
    if (providers.read(clientsListProvider, search).hasFailed()) providers.invalidate(clientsListProvider, search);
    co_return optionsOf((co_await providers.load(clientsListProvider, search)).page.elements);
}

// Gives nullopt when the client form ends without a client.
Task<std::optional<ClientOption>> addClient(Context from, QString typed) {
    const auto client = co_await showClientForm(from, typed);
    co_return client ? std::optional{clientOption(*client)} : std::nullopt;
}

}  // namespace

ClientOption clientOption(const ClientModel& client) {
    return {client, client.nom, client.telephone.value_or(QString{})};
}

Picker<ClientModel> clientPicker(const Context& from) {
    // The picker is used after this call has returned, so its lambdas hold copies of the providers
    // and the context.
    return {.searchHint = "Nom ou téléphone...",
            .search = [providers = from.providers()](QString typed) { return findClients(providers, typed); },
            .add = [from](QString typed) { return addClient(from, typed); },
            .addLabel = "Nouveau client"};
}

View ClientPickerField::build(Context& context) const {
    // This key has to match the one in onRetry, or a retry would renew another list than the one
    // shown.
    const auto& clients = context.watch(clientsListProvider, QString{});
    OptionSelectField<ClientModel> field{
        .label = "Client",
        .picker = clientPicker(context),
        .placeholder = placeholder,
        .emptyText = "Aucun client dans votre carnet.",
        .error = error,
        .onChanged = [onChanged = onChanged](const ClientOption& option) { onChanged(option.value); }};
    if (client) field.selected = clientOption(*client);
    // Data is asked for before failure, so a list that is at hand is shown even if a failure is
    // noted beside it.
    if (clients.hasData())
        field.picker.options = optionsOf(clients->page.elements);
    else if (clients.hasFailed())
        field.loadError = failureMessage(clients.failure, "Le fichier client n'a pas pu être chargé.");
    else
        field.isLoading = true;
    field.onRetry = [providers = context.providers()] { providers.invalidate(clientsListProvider, QString{}); };
    return field;
}
