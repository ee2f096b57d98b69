#include "app/shop/services/clients.h"

#include <QRegularExpression>

#include <set>

#include "app/records/value.h"

namespace {

Task<PageModel<ClientModel>> fetchClientsPage(Providers providers, QString search, qint64 page) {
    Json query = {{"page", page}};
    if (!search.isEmpty()) query["q"] = search;
    const ApiClient client = providers.read(apiClientProvider);
    co_return parsePaginatedPage<ClientModel>(pageEnvelope(co_await client.getJson("/clients", query)));
}

QString dialledPart(QString phone) { return phone.remove(QRegularExpression{"[^0-9+]"}); }

// A new client is told by what there is; a changed one by everything, so that an emptied field is emptied there too.
Json bodyOf(const ClientEntry& entry, bool isNew) {
    const std::pair<const char*, QString> texts[]{{"nom", entry.name.trimmed()},
                                                  {"telephone", dialledPart(entry.phone)},
                                                  {"email", entry.email.trimmed()},
                                                  {"ville", entry.town.trimmed()},
                                                  {"adresse", entry.address.trimmed()}};
    Json body = Json::object();
    for (const auto& [key, text] : texts)
        if (!text.isEmpty())
            body[key] = text;
        else if (!isNew)
            body[key] = nullptr;
    return body;
}

// A new client whose answer was lost, and the namesakes that were known before.
struct UnansweredClient {
    Json body;
    std::set<qint64> namesakes;
    bool operator==(const UnansweredClient&) const = default;
};
const Provider<std::optional<UnansweredClient>> unansweredClientProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return std::optional<UnansweredClient>{};
}};

void rememberUnanswered(const Providers& providers, const Json& body) {
    UnansweredClient unanswered{body};
    for (const QString& search : {QString{}, jsonText(body["nom"])}) {
        const auto& list = providers.read(clientsListProvider, search);
        if (!list.hasData()) continue;
        for (const ClientModel& each : list->page.elements)
            if (each.nom == jsonText(body["nom"])) unanswered.namesakes.insert(each.id);
    }
    providers.set(unansweredClientProvider, unanswered);
}

// The client that an earlier attempt has created, with what has been typed since.
Task<std::optional<ClientModel>> createdAlready(Providers providers, ClientEntry entry) {
    const auto earlier = providers.read(unansweredClientProvider);
    const QString name = entry.name.trimmed();
    if (!earlier || jsonText(earlier->body["nom"]) != name) co_return std::nullopt;
    const PageModel<ClientModel> found = co_await fetchClientsPage(providers, name, 1);
    expectFreshAnswer(providers);
    providers.set(unansweredClientProvider, {});
    const auto client = std::ranges::find_if(found.elements, [&](const ClientModel& each) {
        return each.nom == name && !earlier->namesakes.contains(each.id);
    });
    if (client == found.elements.end()) co_return std::nullopt;
    noteShopDataChange(providers);
    if (earlier->body == bodyOf(entry, true)) co_return *client;
    co_return co_await saveClient(providers, entry, client->id);
}

}  // namespace

const PagedList<PageModel<ClientModel>, QString> clientsListProvider =
    pagedList<fetchClientsPage>("La suite du fichier n'a pas pu être chargée.");

QString effectiveClientSearch(const QString& typed) {
    const QString search = typed.trimmed();
    return search.size() < 2 ? QString{} : search;
}

const Provider<QString> clientSearchProvider{[](Ref& ref) {
    ref.watch(apiClientProvider);
    return QString{};
}};

const Loader<ClientDetail, qint64> clientDetailProvider{[](Ref ref, qint64 id) -> Task<ClientDetail> {
    ref.watch(shopDataRevisionProvider);
    const ApiClient client = ref.watch(apiClientProvider);
    const Json answer = co_await client.getJson(QString{"/clients/%1"}.arg(id));
    const Json& data = jsonAt(answer, "data");
    co_return readRecord<ClientDetail>(data.is_object() ? data : answer);
}};

std::vector<std::pair<QString, QString>> refusalsOf(const ClientEntry& entry) {
    const qsizetype digits = dialledPart(entry.phone).size();
    return {{"nom", entry.name.trimmed().isEmpty() ? "Donnez au moins un nom à ce client." : ""},
            {"telephone", digits > 0 && digits < 9 ? "Ce numéro de téléphone est trop court." : ""}};
}

Task<ClientModel> saveClient(Providers providers, ClientEntry entry, std::optional<qint64> id) {
    if (!id)
        if (const auto created = co_await createdAlready(providers, entry)) co_return *created;
    const ApiClient client = providers.read(apiClientProvider);
    const Json body = bodyOf(entry, !id);
    Json answer;
    try {
        answer = co_await (id ? client.put(QString{"/clients/%1"}.arg(*id), body) : client.post("/clients", body));
    } catch (const ApiException& failure) {
        if (!id && failure.isInDoubt()) rememberUnanswered(providers, body);
        throw;
    }
    noteShopDataChange(providers);
    co_return readRecord<ClientModel>(jsonAt(answer, "data"));
}
