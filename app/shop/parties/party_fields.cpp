#include "app/shop/parties/party_fields.h"

#include "app/kit/option_picker.h"
#include "app/kit/screen_state.h"
#include "app/shop/parties/client_form.h"
#include "app/shop/services/clients.h"

namespace {

using ClientOption = PickerOption<ClientModel>;

ClientOption optionOf(const ClientModel& client) { return {client, client.nom, client.telephone.value_or(QString{})}; }

std::vector<ClientOption> optionsOf(const std::vector<ClientModel>& clients) {
    std::vector<ClientOption> options;
    std::transform(clients.begin(), clients.end(), std::back_inserter(options), optionOf);
    return options;
}

Task<std::vector<ClientOption>> findClients(Providers providers, QString typed) {
    co_return optionsOf((co_await providers.load(clientsListProvider, effectiveClientSearch(typed))).page.elements);
}

Task<std::optional<ClientOption>> addClient(Context from, QString typed) {
    const auto client = co_await showClientForm(from, typed);
    co_return client ? std::optional{optionOf(*client)} : std::nullopt;
}

}  // namespace

View ClientPickerField::build(Context& context) const {
    const auto& clients = context.watch(clientsListProvider, QString{});
    OptionSelectField<ClientModel> field{
        .label = "Client",
        .picker = {.searchHint = "Nom ou téléphone...",
                   .search = [providers = context.providers()](QString typed) { return findClients(providers, typed); },
                   .add = [context](QString typed) { return addClient(context, typed); },
                   .addLabel = "Nouveau client"},
        .placeholder = placeholder,
        .emptyText = "Aucun client dans votre carnet.",
        .error = error,
        .onChanged = [onChanged = onChanged](const ClientOption& option) { onChanged(option.value); }};
    if (client) field.selected = optionOf(*client);
    if (clients.hasData())
        field.picker.options = optionsOf(clients->page.elements);
    else if (clients.hasFailed())
        field.loadError = failureMessage(clients.failure, "Le fichier client n'a pas pu être chargé.");
    else
        field.isLoading = true;
    field.onRetry = [providers = context.providers()] { providers.invalidate(clientsListProvider, QString{}); };
    return field;
}
