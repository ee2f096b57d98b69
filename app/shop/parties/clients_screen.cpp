#include "app/shop/parties/pages.h"

#include "app/core/openers.h"
#include "app/core/phone_numbers.h"
#include "app/core/platform_services.h"
#include "app/kit/avatars.h"
#include "app/kit/figures.h"
#include "app/kit/list_page.h"
#include "app/shop/parties/client_detail.h"
#include "app/shop/services/clients.h"
#include "app/shop/services/phone_contacts.h"
#include "engine/channels/channel_names.h"

namespace {

Task<void> addClient(Context page) {
    const auto client = co_await showClientForm(page);
    if (client) showToast(page, {"Client enregistré : " + client->nom + "."});
}

Task<void> copyToPhone(Context page) {
    int count = 0;
    try {
        count = co_await copyClientsToPhoneContacts(page);
    } catch (const ContactsRefused&) {
        throw ApiException{"Autorisez l’accès aux contacts dans les réglages du téléphone."};
    } catch (...) {
        throw ApiException{failureMessage(std::current_exception(), "Les contacts n’ont pas pu être enregistrés.")};
    }
    showToast(page, {count > 0 ? QString{"%1 client(s) ajouté(s) à vos contacts."}.arg(count)
                               : "Tous vos clients sont déjà dans vos contacts."});
}

// True while contacts are copied. A second copy beside the first would add the same clients once more.
const Provider<bool> isCopyingProvider{[](Ref&) { return false; }};

Task<void> copyToPhoneOnce(Context page) {
    const Providers providers = page;
    providers.set(isCopyingProvider, true);
    co_await tellFailure(page, copyToPhone(page));
    providers.set(isCopyingProvider, false);
}

std::vector<Action> waysToPhone(const Context& page) {
    if (!isOffered(page, contactsChannel)) return {};
    return {{.label = "Copier dans mes contacts",
             .icon = "book-user",
             .onTap = [page] { start(copyToPhoneOnce(page)); },
             .subtitle = "Les clients absents du téléphone y sont ajoutés.",
             .isBusy = page.watch(isCopyingProvider)}};
}

// A figure that isn't known yet reads "—".
View figuresOf(const Listed<ClientModel>& clients, bool isWide) {
    std::optional<double> count, bought;
    if (clients.records) {
        count = clients.source.paging.total;
        bought = 0;
        for (const ClientModel& client : *clients.records) *bought += client.totalAchete;
    }
    const char* note = "Total acheté calculé sur les clients chargés.";
    if (isWide)
        return FigureStrip{
            {{"Clients", formatCount(count)}, {"Total acheté", formatMoney(bought), {}, FigureTone::Accent}}, note};
    return FigureTilesRow{
        .tiles = {{.label = "Clients", .value = formatCount(count)},
                  {.label = "Total acheté", .value = formatMoneyCompact(bought), .tone = FigureTone::Accent}},
        .note = note};
}

QString orDash(const std::optional<QString>& text) { return text.value_or("").isEmpty() ? "—" : *text; }

View clientsTable(const Context& page, const SharedRecords<ClientModel>& clients) {
    const auto name = [](const ClientModel& client) { return TableName{client.nom, client.ville.value_or("")}; };
    const auto phone = [](const ClientModel& client) {
        return Text{orDash(formatPhone(client.telephone)), {.maxLines = 1, .equalFigures = true, .shrinks = true}};
    };
    return DataTableView<ClientModel>{
        .columns = {{.title = "Client", .cell = name, .share = 3},
                    {.title = "Téléphone", .cell = phone, .width = 112},
                    {.title = "Adresse",
                     .text = [](const ClientModel& client) { return orDash(client.adresse); },
                     .share = 2},
                    {.title = "Total acheté", .amount = std::mem_fn(&ClientModel::totalAchete)}},
        .rows = clients,
        .onRowTap = [page](const ClientModel& client) { openClientDetail(page, client.id, client); }};
}

View clientRow(const Context& page, const ClientModel& client) {
    return RecordListRow{.title = client.nom,
                         .subtitle = joinKnown({formatPhone(client.telephone), client.ville}, " - "),
                         .amount = client.totalAchete < 1 ? "" : formatMoneyCompact(client.totalAchete),
                         .leading = InitialsAvatar{.name = client.nom},
                         .onTap = [page, client] { openClientDetail(page, client.id, client); }};
}

}  // namespace

View ClientsScreen::build(Context& context) const {
    const auto search = chosenIn(context, clientSearchProvider);
    const auto clients = listed(context, clientsListProvider, effectiveClientSearch(search.value),
                                "Le fichier client n’a pas pu être chargé.");
    return ListPage{
        .title = "Clients",
        .subtitle = "Votre carnet : qui achète chez vous, comment le joindre, combien il a pris.",
        .search = {"Chercher un nom ou un numéro…", search},
        .add = {"Nouveau client", [context] { start(addClient(context)); }},
        .otherActions = waysToPhone(context),
        .summary = figuresOf(clients, isWideLayout(context)),
        .rows = rowsOf(context, clients, clientsTable, clientRow),
        .empty = {
            .icon = "book-user",
            .title = "Aucun client",
            .message = "Enregistrez vos clients pour retrouver leur numéro et savoir ce qu’ils vous ont acheté."}};
}
