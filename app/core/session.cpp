#include "app/core/session.h"

#include <QDebug>

#include "app/core/api_client.h"
#include "app/core/navigation.h"
#include "app/core/startup_values.h"
#include "engine/channels/channel_names.h"

namespace {

// A key store that does not answer by then lets the program start without a session. A later answer still counts.
const Loader<Nothing> patience{[](Ref) -> Task<Nothing> {
    co_await delay(3s);
    co_return {};
}};

// Asks once a run whether the session of the last run is still valid.
const Loader<Nothing> revalidation{[](Ref ref) -> Task<Nothing> {
    co_await refreshSession(ref);
    co_return {};
}};

constexpr auto ownAccount = "/auth/moi";
constexpr int refused = 403;

const Provider<double> lastLookProvider{[](Ref&) { return uptime(); }};  // at the session on the service
const Provider<QSet<QString>> refusedPathsProvider{[](Ref& ref) {        // under the session as it is known now
    ref.watch(storedSessionProvider);
    return QSet<QString>{};
}};

SessionModel sessionFrom(const Json& answer, const QString& token) {
    Json told = jsonAt(answer, "data");
    if (!told.is_object()) throw JsonFailure{"the account is no object"};
    told["token"] = token;
    if (Json& modules = told["acces"]; modules.is_array())
        for (Json& module : modules) module = jsonText(module);
    return readRecord<SessionModel>(told);
}

// The session as the service gives it for that shop, or for the active one. None when it refuses the token.
Task<std::optional<SessionModel>> askForSession(Providers providers, QString token, std::optional<qint64> shop) {
    const ApiClient client = providers.read(apiClientProvider).outsideShopData();
    providers.set(lastLookProvider, uptime());
    try {
        co_return sessionFrom(co_await (shop ? client.getInShop(*shop, ownAccount) : client.getJson(ownAccount)),
                              token);
    } catch (const ApiException& failure) {
        if (failure.statusCode != 401) throw;
        co_return std::nullopt;
    }
}

Task<std::optional<SessionModel>> reloadSessionIn(Providers providers, std::optional<qint64> newShop,
                                                  StillWanted isWanted = {}) {
    const auto before = co_await loadStoredSession(providers);
    if (!before) co_return std::nullopt;
    const auto shop = co_await loadActiveSpace(providers);
    const auto told = co_await askForSession(providers, before->token, newShop);
    const auto after = co_await loadStoredSession(providers);
    const bool isSameSession = after && after->token == before->token;
    const bool isSameShop = newShop || co_await loadActiveSpace(providers) == shop;
    if (!told || !isSameSession || !isSameShop) co_return after;  // ended, replaced or switched meanwhile
    if (isWanted && !isWanted()) co_return after;
    const bool isFirstChoice = !shop && after->espaces.size() == 1 && told->espaces.size() > 1;
    if (newShop) setActiveSpace(providers, newShop == anyShop ? std::nullopt : newShop);
    if (!newShop && isFirstChoice) setActiveSpace(providers, told->boutiqueActive);  // they stay where they work
    if (*told != *after) storeSession(providers, *told);
    const bool hasLeftShop = after->boutiqueActive && told->boutiqueActive != after->boutiqueActive;
    if (newShop || hasLeftShop) bumpSessionRevision(providers);  // the user may no longer see that shop's data
    co_return told;
}

}  // namespace

const Provider<SessionState> sessionProvider{[](Ref& ref) {
    ref.read(revalidation);
    const auto& stored = ref.watch(storedSessionProvider);
    if (stored.hasData()) return SessionState{.session = *stored};
    return SessionState{.isLoading = stored.isLoading && ref.watch(patience).isLoading};
}};

Task<std::optional<SessionModel>> reloadSession(Providers providers) {
    const auto shop = co_await loadActiveSpace(providers);
    try {
        co_return co_await reloadSessionIn(providers, std::nullopt);
    } catch (const ApiException& failure) {
        if (failure.statusCode != refused) throw;
    }
    // They were removed from it, and may have gone on to another by themselves.
    co_return co_await reloadSessionIn(providers, anyShop,
                                       [=] { return providers.read(activeSpaceIdProvider) == shop; });
}

Task<void> switchSpace(Providers providers, qint64 shop, StillWanted isWanted) {
    try {
        co_await reloadSessionIn(providers, shop, isWanted);
    } catch (const ApiException& failure) {
        if (failure.statusCode == refused) start(refreshSession(providers));  // the user's shops are others by now
        throw;
    }
}

Task<void> refreshSession(Providers providers) {
    try {
        co_await reloadSession(providers);
    } catch (...) {
        qDebug().noquote() << "Session non relue : " + failureText(std::current_exception());
    }
}

namespace {

const Provider<bool> isAccessReadProvider{[](Ref&) { return false; }};  // at the moment

// A screen that asks for much is refused much: one look tells all.
Task<void> readAccess(Providers providers) {
    if (providers.read(isAccessReadProvider)) co_return;
    providers.set(isAccessReadProvider, true);
    std::exception_ptr failure;
    try {
        co_await reloadSession(providers);
    } catch (...) {
        failure = std::current_exception();
    }
    providers.set(isAccessReadProvider, false);
    if (!failure) co_return;
    providers.set(refusedPathsProvider, {});  // the next refusal leads to another look
    std::rethrow_exception(failure);
}

}  // namespace

void reviewAccess(const Providers& providers, const QString& path, int status) {
    constexpr Millis period = 1min;
    const auto& session = providers.read(storedSessionProvider);
    if (path == ownAccount || !session.hasData() || !*session) return;
    QSet<QString> refusedPaths = providers.read(refusedPathsProvider);
    const bool isNews = status == refused && !refusedPaths.contains(path);
    const bool isOld = uptime() - providers.read(lastLookProvider) > double(period.count());
    if (isNews) providers.set(refusedPathsProvider, refusedPaths << path);
    if (isNews || (isOld && (*session)->hasAccessList())) start(readAccess(providers), "Session non relue : ");
}

bool isRefused(const Providers& providers, const QString& path) {
    return providers.read(refusedPathsProvider).contains(path);
}

Task<void> signOut(Providers providers) {
    Task<Json> told =
        providers.read(apiClientProvider).outsideShopData().post("/auth/deconnexion");  // in the session's name still
    endSession(providers);
    try {
        co_await std::move(told);
    } catch (const ApiException&) {
    }
}

// Where the user looks after the money, as far as the program knows; null for an owner without a choice of shops.
static Json shopsWithDebts(const std::optional<SessionModel>& session) {
    if (!session || (session->espaces.empty() && !session->hasAccessList())) return {};
    Json shops = Json::array();
    for (const EspaceCompte& shop : session->espaces)
        if (shop.boutiqueId != session->boutiqueActive || session->hasModuleAccess("caisse"))
            shops.push_back(shop.boutiqueId);
    return shops;
}

Task<void> claimNotifications(Providers providers) {
    const auto& stored = providers.read(storedSessionProvider);
    if (!stored.hasData()) co_return;                              // the key store may still tell
    const auto& expired = providers.read(expiredSessionProvider);  // its user hasn't left
    const Json user = *stored ? Json((*stored)->utilisateur.id) : expired ? Json(expired->user) : Json();
    const auto known = clockDelay();
    const Json delay = known ? Json(known->count()) : Json();
    try {
        co_await askPlatform(notificationsChannel, "showFor",
                             {{"user", user}, {"shops", shopsWithDebts(*stored)}, {"clockDelay", delay}});
    } catch (const ChannelFailure& failure) {
        if (failure.code != notAvailable) throw;
    }
}
