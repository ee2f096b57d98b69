/*
 * Reads accounts from the administrators' service and changes them. Providers serve the paged list
 * and the single file. Suspending, reactivating and verifying go through changeAccount, which
 * pairs the request with a small function that makes the same change on an AccountFile. That
 * function serves both to see whether the service already has the change and to show it
 * afterwards. The one-time code goes its own way, because AccountFile has no field in which it
 * could be found again.
 */
#include "app/admin/services/accounts.h"

#include "app/core/write_once.h"

namespace {

constexpr auto accountsPath = "/admin/professionnels";

QString pathOf(qint64 id) { return QString{"%1/%2"}.arg(accountsPath).arg(id); }

Task<PageModel<AccountEntry>> fetchAccountsPage(Providers providers, QString search, qint64 page) {
    return ApiClient{providers}.get<PageModel<AccountEntry>>(accountsPath,
                                                             {{"q", search}, {"par_page", 30}, {"page", page}});
}

// Tells two cases apart: no shop gives no value, while a first shop without a name gives an empty
// text. Further shops are ignored.
std::optional<QString> firstName(const Json& shops) {
    const std::vector<Json> known = objectsIn(shops);
    return known.empty() ? std::nullopt : std::optional{nameIn(known.front()).value_or(QString{})};
}

}  // namespace

// A user may have been active after the last sign-in, so the last field that is known counts.
Fields AccountEntry::fields() const {
    return {"AccountEntry",
            {{"id", id, required},
             {"nom", nom, jsonText},
             {"telephone", telephone, jsonText},
             {"statut", statut, jsonText},
             {"derniere_connexion_a", vu, looseDate},
             {"derniere_activite_a", vu, looseDate}}};
}

Fields ScreenHabit::fields() const {
    return {
        "ScreenHabit",
        {{"ecran", ecran, jsonText}, {"jours", jours, looseWholeNumber}, {"ouvertures", ouvertures, looseWholeNumber}}};
}

Fields AccountFile::fields() const {
    // Names with a dot reach into nested objects. As in AccountEntry, both dates fill vu, so the
    // activity must stay below the sign-in.
    return {"AccountFile",
            {{"utilisateur.nom", nom, jsonText},
             {"utilisateur.telephone", telephone, jsonText},
             {"utilisateur.email", email, jsonText},
             {"utilisateur.ville", ville, jsonText},
             {"utilisateur.statut", statut, jsonText},
             {"utilisateur.est_verifie", estVerifie, isTrue},
             {"utilisateur.inscrit_le", inscritLe, looseDate},
             {"utilisateur.boutiques", boutique, firstName},
             {"derniere_connexion_a", vu, looseDate},
             {"derniere_activite_a", vu, looseDate},
             {"compteurs.ventes", ventes, looseWholeNumber},
             {"compteurs.appareils_en_stock", appareils, looseWholeNumber},
             {"compteurs.clients", clients, looseWholeNumber},
             {"compteurs.factures", factures, looseWholeNumber},
             {"habitudes", habitudes}}};
}

const PagedList<PageModel<AccountEntry>, QString> accountsProvider = pagedList<fetchAccountsPage>();

const Loader<AccountFile, qint64> accountFileProvider{
    [](Ref ref, qint64 id) { return watchShopData(ref).get<AccountFile>(pathOf(id)); }};

namespace {

using Change = void (*)(AccountFile& file);

Task<QString> post(Providers providers, QString path, Json body) {
    const Json answer = co_await ApiClient{providers}.post(path, body);
    co_return looseText(jsonAt(answer, "message")).value_or(QString{});
}

// Applies the change to a copy of the file as the service has it now. If nothing differs, the
// change is already there: with a status of "suspendu", a suspension counts as done and gives an
// empty message. No value means that it wasn't found. So a change must leave a file that already
// has it as it is.
Task<std::optional<QString>> seenChanged(Providers providers, qint64 id, Change change) {
    const auto now = co_await ApiClient{providers}.getFresh<AccountFile>(pathOf(id));
    AccountFile wanted = now;
    change(wanted);
    co_return wanted == now ? std::optional{QString{}} : std::nullopt;
}

Task<QString> changeAccount(Providers providers, qint64 id, QString action, Json body, Change change) {
    const QString path = pathOf(id) + action;
    // The closures copy what they use, because they run inside an awaited task.
    const QString message =
        co_await changeOnce<QString>(providers, {.path = path,
                                                 .send = [=] { return post(providers, path, body); },
                                                 .changed = [=] { return seenChanged(providers, id, change); }});
    // Reached only if changeOnce didn't throw, so a failed change never appears on the page.
    showChange(providers, accountFileProvider, id, change);
    co_return message;
}

}  // namespace

Task<QString> suspendAccount(Providers providers, qint64 id) {
    return changeAccount(providers, id, "/statut", {{"statut", "suspendu"}},
                         [](AccountFile& file) { file.statut = "suspendu"; });
}

Task<QString> reactivateAccount(Providers providers, qint64 id) {
    return changeAccount(providers, id, "/statut", {{"statut", "actif"}}, [](AccountFile& file) {
        // Touches a suspended account only. Any other status stays, so seenChanged finds no
        // difference and takes the account for reactivated.
        if (file.isSuspended()) file.statut = "actif";
    });
}

Task<QString> verifyAccount(Providers providers, qint64 id) {
    return changeAccount(providers, id, "/verifier", {}, [](AccountFile& file) { file.estVerifie = true; });
}

Task<QString> createOneTimeCode(Providers providers, qint64 id) {
    Millis onItsWay = 0ms;
    try {
        const Json answer = co_await ApiClient{providers}.post(pathOf(id) + "/mot-de-passe");
        const QString code = jsonText(jsonAt(jsonAt(answer, "data"), "code"));
        // An answer without a code doesn't count as success: it falls through to the exception at
        // the end.
        if (!code.isEmpty()) co_return code;
    } catch (const ApiException& failure) {
        // A certain failure goes to the caller as it is. Only a doubtful one continues, since the
        // old code may be gone by then.
        if (!failure.isInDoubt) throw;
        // Without a status code no answer came, so the request may still be travelling. With one
        // there is nothing to wait for, and the delay stays zero. The wait itself is below because
        // C++ allows no co_await inside a catch block.
        if (!failure.statusCode) onItsWay = lateArrival;
    }
    co_await delay(onItsWay);  // if the request arrived late, it would make the next code invalid
    throw ApiException{
        "Le nouveau code n’est pas arrivé jusqu’ici, et l’ancien ne marche peut-être plus : créez un autre code."};
}
