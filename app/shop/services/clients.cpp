/*
 * Finds, saves and changes clients, and loads their files by id. One function, bodyOf, turns a
 * form's entry into JSON, and its result serves both for sending and for comparing. saveClient
 * uses it to judge whether a found client is the one being sent; changeClient builds it three
 * times, for what was typed, what was shown and what the service holds now. After a change the
 * merged record is put into the list under the search in use and into the client's file, so both
 * show it before they are loaded again.
 */
#include "app/shop/services/clients.h"

#include <QRegularExpression>

#include "app/core/destinations.h"
#include "app/core/phone_numbers.h"
#include "app/core/write_once.h"
#include "app/kit/text_format.h"
#include "app/records/edits.h"

namespace {

QString pathOf(qint64 id) { return QString{"/clients/%1"}.arg(id); }

Task<PageModel<ClientModel>> clientsLike(Providers providers, QString search, qint64 page) {
    return ApiClient{providers}.get<PageModel<ClientModel>>("/clients", {{"page", page}, {"q", search}});
}

// Blanks go in from the right, so that the places further left still fit: 771234567 becomes
// 7712345 67, then 77123 45 67, then 77 123 45 67. A shorter number gets only the blanks that have
// digits after them: 77123 becomes 77 123.
QString withBlanks(QString number) {  // 77 123 45 67
    for (const int place : {7, 5, 2})
        if (number.size() > place) number.insert(place, ' ');
    return number;
}

// Numbers are kept as they were typed, with blanks or without.
Task<PageModel<ClientModel>> fetchClientsPage(Providers providers, QString search, qint64 page) {
    const QString number = toLocalPhoneDigits(search);
    // One letter anywhere makes the search a name, so "Awa 77" goes out as typed and not as its
    // digits.
    const bool isNumber = !number.isEmpty() && std::ranges::none_of(search, [](QChar each) { return each.isLetter(); });
    auto found = co_await clientsLike(providers, isNumber ? number : search, page);
    // A second request is made only when a number finds nothing in its plain form; names cost one
    // request.
    if (isNumber && found.isEmpty()) found = co_await clientsLike(providers, withBlanks(number), page);
    co_return found;
}

// The plus sign stays, for numbers with a country code. The text is taken by value because
// remove() edits it in place.
QString dialledPart(QString phone) { return phone.remove(QRegularExpression{"[^0-9+]"}); }

// For a new client only filled fields are sent. For a changed one all are sent, so that an emptied field is emptied at
// the service, too.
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
    // A change leaves notes out altogether. entryOf does not carry them over, so comparing or
    // sending them there would set an empty text against the client's real notes.
    if (isNew && !entry.notes.isEmpty()) body["notes"] = entry.notes;
    return body;
}

// Another name is None; the same name with, say, another town is Similar. When all five fields
// agree, the result is Unmistakable with a telephone and Equal without one. `sent` must hold
// "nom", which bodyOf puts in only for an entry with a name; the other keys may be missing, and
// then count as empty.
Likeness likeness(const Json& sent, const ClientModel& found) {
    if (found.nom != jsonText(sent["nom"])) return Likeness::None;
    const auto isSame = [&](const char* key, const std::optional<QString>& known) {
        return known.value_or(QString{}) == (sent.contains(key) ? jsonText(sent[key]) : QString{});
    };
    const bool isWhole = isSame("telephone", found.telephone) && isSame("email", found.email) &&
                         isSame("ville", found.ville) && isSame("adresse", found.adresse);
    if (!isWhole) return Likeness::Similar;
    return found.telephone ? Likeness::Unmistakable : Likeness::Equal;  // two clients may have one name
}

QString described(const ClientModel& client) { return joinKnown({client.nom, formatPhone(client.telephone)}); }

}  // namespace

const PagedList<PageModel<ClientModel>, QString> clientsListProvider =
    pagedList<fetchClientsPage>("La suite du fichier n’a pas pu être chargée.");

// The result is the key of a list, so a reader of clientsListProvider has to pass the typed text
// through here to reach the same one. Trimming comes first: "a " counts as one letter and gives
// the unfiltered list.
QString effectiveClientSearch(const QString& typed) {
    const QString search = typed.trimmed();
    return search.size() < 2 ? QString{} : search;
}

const Provider<QString> clientSearchProvider{nothingChosen<QString>};

static Task<ClientDetail> fileIn(Task<Json> request) {
    // The record may come wrapped in "data" or as the answer itself; both forms are read alike.
    const Json answer = co_await request;
    const Json& data = jsonAt(answer, "data");
    co_return readRecord<ClientDetail>(data.is_object() ? data : answer);
}

const Loader<ClientDetail, qint64> clientDetailProvider{
    [](Ref ref, qint64 id) { return fileIn(watchShopData(ref).getJson(pathOf(id))); }};

Task<ClientDetail> clientFileNow(Providers providers, qint64 id) {
    return fileIn(ApiClient{providers}.getFresh(pathOf(id)));
}

bool mayChooseClients(const Providers& providers) {
    const auto& session = providers.read(sessionProvider).session;
    return canAccess("/clients", session) || canAccess("/ventes", session);
}

ClientRefusals refusalsOf(const ClientEntry& entry) {
    // Counts a plus sign as well: 771234567 has 9 and +221771234567 has 13, and both pass. Two
    // numbers in one field make 18 and are refused. No number at all is accepted.
    const qsizetype digits = dialledPart(entry.phone).size();
    return {.name = entry.name.trimmed().isEmpty() ? "Donnez au moins un nom à ce client." : "",
            .phone = digits > 16                ? "Un seul numéro de téléphone."
                     : digits > 0 && digits < 9 ? "Ce numéro de téléphone est trop court."
                                                : ""};
}

ClientEntry entryOf(const ClientModel& client) {
    const auto text = [](const std::optional<QString>& known) { return known.value_or(QString{}); };
    // The order must follow the fields of ClientEntry. They are all texts, so a swapped town and
    // email would still compile.
    return {client.nom, text(client.telephone), text(client.ville), text(client.adresse), text(client.email)};
}

Task<ClientModel> saveClient(Providers providers, ClientEntry entry) {
    // Built once and captured by the comparison, so found clients are measured against exactly
    // what is sent, after trimming.
    const Json body = bodyOf(entry, true);
    return recordOnce<ClientModel>(providers,
                                   {.path = "/clients",
                                    .body = body,
                                    .likeness = [=](const ClientModel& found) { return likeness(body, found); },
                                    .text = described,
                                    .begun = entry.begun,
                                    .query = {{"q", entry.name.trimmed()}}});
}

// The service's present state in the same form as `typed` and `shown`, so that the three can be
// compared key by key.
static Task<Json> factsNow(Providers providers, qint64 id) {
    co_return bodyOf(entryOf((co_await clientFileNow(providers, id)).client), false);
}

Task<ClientModel> changeClient(Providers providers, ClientModel shown, ClientEntry entry) {
    // Because bodyOf makes both sides, mere spelling is no change: a telephone shown as 77 123 45
    // 67 and typed as 771234567 gives the same text.
    const Json facts = co_await editOnce(providers, {.write = {"PUT", pathOf(shown.id)},
                                                     .typed = bodyOf(entry, false),
                                                     .shown = bodyOf(entryOf(shown), false),
                                                     .now = [=] { return factsNow(providers, shown.id); }});
    // Starts from the whole shown record, so that fields outside the form, such as the id, are
    // kept. A null among the facts replaces the old text, which is how an emptied field arrives
    // here.
    Json told = writeRecord(shown);
    told.update(facts);
    const auto changed = readRecord<ClientModel>(told);
    showChanged(providers, clientsListProvider, effectiveClientSearch(providers.read(clientSearchProvider)), changed);
    showChange(providers, clientDetailProvider, shown.id, [&changed](ClientDetail& file) { file.client = changed; });
    co_return changed;
}
