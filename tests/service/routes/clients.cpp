/*
 * Lists, shows, creates and changes the clients of the calling shop, and publishes these handlers
 * as one route table. Handlers for a single client look it up with named(). Both writing handlers
 * go through read(), which fills a Client from the form and ends with form.finish(). They store
 * the client only after that, with no check of their own, so they depend on finish() not returning
 * once a field was refused.
 */
#include "tests/service/route.h"
#include "tests/service/wire.h"

namespace server {

namespace {

Answer listClients(Call& call) {
    std::vector<const Client*> found;
    for (const Client& client : call.shop->clients)
        if (isFound(call.query("q"), {client.name, client.phone})) found.push_back(&client);
    // Only the pointers are sorted, so the shop's own list keeps its order.
    std::sort(found.begin(), found.end(),
              [](const Client* a, const Client* b) { return QString::localeAwareCompare(a->name, b->name) < 0; });
    return {pageOf(call, found, [&](const Client* client) { return clientJson(*call.shop, *client); }).flat()};
}

// The client with the latest sales first, and what is still to settle.
Answer showClient(Call& call) {
    const Shop& shop = *call.shop;
    const Client& client = named(call, call.shop->clients);
    Json sales = Json::array(), debts = Json::array();
    for (auto sale = shop.sales.rbegin(); sale != shop.sales.rend(); ++sale)
        if (sale->client == client.id) sales.push_back(saleJson(shop, *sale));
    for (auto debt = shop.debts.rbegin(); debt != shop.debts.rend(); ++debt)
        if (debt->client == client.id && shop.isOpen(*debt)) debts.push_back(debtJson(shop, *debt));
    return data({{"client", clientJson(shop, client)},
                 {"ventes", sales},
                 {"dettes", debts},
                 {"total_du", QString::number(shop.owed(client))}});
}

// The notes are kept when they aren't sent, but the other fields are overwritten on each call.
void read(Call& call, Client& client) {
    Form form{call};
    client.name = form.requiredText("nom", 150);
    client.phone = form.text("telephone", 30);
    client.email = form.text("email");
    client.town = form.text("ville");
    client.address = form.text("adresse");
    if (form.has("notes")) client.notes = form.text("notes", 1000);
    // Phones are compared by localDigits(), not as typed. Without digits there is no clash, and
    // the client's own id is skipped so that saving an unchanged phone isn't refused.
    const QString digits = localDigits(client.phone);
    for (const Client& other : call.shop->clients)
        if (!digits.isEmpty() && other.id != client.id && localDigits(other.phone) == digits)
            form.refuse("telephone", QString("Ce numéro est déjà celui de %1.").arg(other.name));
    form.finish();
}

Answer createClient(Call& call) {
    Client client{.id = call.shop->newId()};
    read(call, client);
    call.shop->clients.push_back(client);
    return created("Client enregistré.", clientJson(*call.shop, client));
}

Answer changeClient(Call& call) {
    Client& client = named(call, call.shop->clients);
    // The form is read into a copy, so a refused form leaves the stored client as it was.
    Client changed = client;
    read(call, changed);
    client = changed;
    return data(clientJson(*call.shop, client));
}

}  // namespace

const Routes clientRoutes{
    {"GET /clients", listClients, Access::Member, "clients ventes"},
    {"POST /clients", createClient, Access::Member, "clients ventes"},
    {"GET /clients/:id", showClient, Access::Member, "clients"},
    {"PUT /clients/:id", changeClient, Access::Member, "clients"},
};

}  // namespace server
