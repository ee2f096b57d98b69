/*
 * Sends requests to the service and turns what comes back into JSON, bytes or an ApiException with
 * a text for the user. ApiClient's methods only describe a request; send adds the token and the
 * shop, turns to the offline cache when the service can't be reached or fails, and repeats a
 * request whose token was renewed. On the way it notes in shared providers how old the shown
 * answers are, what troubles the line, and that a write has happened, which makes the providers
 * that watch the revisions load again. The functions around send then judge the status and the
 * shape of the body.
 */
#include "app/core/api_client.h"

#include <QHostAddress>
#include <QRegularExpression>
#include <QUuid>

#include "app/core/app_settings.h"
#include "app/core/loading.h"
#include "app/core/navigation.h"
#include "app/core/old_data.h"
#include "app/core/session.h"
#include "app/core/startup_values.h"
#include "engine/views/picture_source.h"

namespace {

constexpr auto somethingWentWrong = "Une erreur est survenue.";
constexpr auto notReached = "Impossible de joindre Tolvi. Vérifiez votre connexion.";
constexpr auto somethingWentWrongThere = "Tolvi a rencontré un problème. Réessayez dans un instant.";
// Read in the form that has come back with its user.
constexpr auto sessionHadExpired = "Votre session avait expiré : rien n’a été enregistré. Réessayez.";
constexpr auto ownerHasLeft = "Vous avez changé de compte ou de boutique entre-temps : rien n’a été enregistré.";
constexpr auto jsonType = "application/json";
constexpr int largeBody = 64 * 1024;  // worth a trip to another thread

struct ApiRequest {
    QByteArray method;
    QString path;
    Json query = Json::object();
    QByteArray body;
    QByteArray contentType = jsonType;
    Millis limit = usualPatience;
    bool wantsBytes = false;
    bool isFresh = false;             // the offline cache is no answer
    bool isOutsideShopData = false;   // whatever it reads or writes, the shop's pages stay as they were
    std::optional<qint64> shop = {};  // none: the one worked in

    bool isReading() const { return method == "GET"; }
    // Decides whether noteWrite is called, and with it whether the shop's pages load again.
    bool changesShopData() const { return !isReading() && !isOutsideShopData; }
};

struct Body {
    std::optional<Json> json;  // none when the text is no JSON, or was not to be read
    // Such an answer is still given to the caller, but keepForOffline doesn't store it.
    bool hasSecrets = false;
};

struct ApiAnswer {
    int status = 200;
    QByteArray bytes;
    Body body;

    bool isSuccess() const { return status >= 200 && status < 300; }
};

// The token travels with every request, so only a private or local line will do.
bool isSafe(const QUrl& url) {
    const QString host = url.host();
    // QHostAddress reads only written-out addresses and never looks a name up, so localhost has to
    // be named apart.
    const bool isLoopback = host == u"localhost" || QHostAddress{host}.isLoopback();
    return !host.isEmpty() && (url.scheme() == u"https" || (url.scheme() == u"http" && isLoopback));
}

QString queryText(const Json& query) {
    QByteArrayList parts;
    for (const auto& each : query.items()) {
        const QByteArray key = formEncoded(QString::fromStdString(each.key()));
        // A list repeats its key with brackets: ids with 3 and 5 becomes ids[]=3&ids[]=5. An empty
        // list leaves no trace in the query.
        if (!each.value().is_array())
            parts += key + '=' + formEncoded(jsonText(each.value()));
        else
            for (const Json& element : each.value()) parts += key + "[]=" + formEncoded(jsonText(element));
    }
    return QString::fromLatin1(parts.join('&'));
}

QUrl addressOf(const ApiRequest& request) {
    QUrl url = apiBaseUrl();
    if (!isSafe(url)) throw ApiException{"L’adresse du service (TOLVI_API_BASE_URL) doit commencer par https://."};
    // The base address may have a path of its own, which is kept in front. In its default mode
    // setPath would take a percent sign literally and escape once more what pathSegment has
    // already escaped.
    url.setPath(url.path() + request.path, QUrl::TolerantMode);
    if (!request.query.empty()) url.setQuery(queryText(request.query));
    return url;
}

Body bodyOf(const QByteArray& text) {
    // An empty text counts as JSON null and not as unreadable, so a success without content passes
    // jsonOrFailure.
    if (text.isEmpty()) return {Json{}};
    auto json = tryParseJson(text);
    const bool hasSecrets = json && containsSensitiveKey(*json);
    return {std::move(json), hasSecrets};
}

// Small texts are read at once, long ones on another thread.
Task<Body> readBody(QByteArray text) {
    if (text.size() < largeBody) co_return bodyOf(text);
    co_return co_await offLoop<Body>([text] { return bodyOf(text); });
}

// --- Around every request: credentials, the offline cache, and the news of a write.

struct Credentials {
    qint64 user = 0;
    QString token;
    // Ready-made header values; an empty one means that its header isn't sent.
    QByteArray authorization, space;
};

// Requests that open a session neither wait for one nor tell it: the key store may be locked.
bool opensSession(const QString& path) {
    static const QRegularExpression signIns{"^/auth/(connexion|inscription|social|qr(/[^/]+)?)$"};
    return signIns.match(path).hasMatch();
}

QByteArray spaceText(std::optional<qint64> shop) {
    // No shop and anyShop come to the same: an empty text, and so no shop header.
    return shop.value_or(anyShop) == anyShop ? QByteArray{} : QByteArray::number(*shop);
}

Task<Credentials> currentCredentials(Providers providers) {
    std::optional<SessionModel> session;
    try {
        session = co_await loadStoredSession(providers);
    } catch (const ChannelFailure&) {
        throw ApiException{somethingWentWrong};  // nothing is sent in nobody's name
    }
    // Nobody being signed in is no failure here; the request then goes out without a token.
    if (!session || session->token.isEmpty()) co_return {};
    // Named also by who has only one: it may be another by now, and what was begun here doesn't belong there.
    const auto shop = co_await loadActiveSpace(providers);
    co_return {session->utilisateur.id, session->token, "Bearer " + session->token.toUtf8(),
               spaceText(shop ? shop : session->boutiqueActive)};
}

// What somebody has begun never goes on in another one's name, nor in another shop. What is no shop's only has to be
// its user's.
bool isForOthers(const Providers& providers, const ApiRequest& request) {
    // A plain read is let through, while a fresh one is held to its owner like a write.
    if (request.isReading() && !request.isFresh) return false;
    // Outside the shop's data only a change of user matters. With an owner of 2 and a count that
    // now stands at 3, the request is somebody else's.
    return request.isOutsideShopData ? providers.owner() < providers.read(userChangesProvider)
                                     : !providers.isOwnerHere();
}

// The same user goes on in the same shop, with another token.
bool isRenewed(const Credentials& before, const Credentials& now) {
    return now.user == before.user && now.space == before.space && !now.token.isEmpty() && now.token != before.token;
}

// Somebody may have signed out meanwhile, or changed the shop.
bool areCurrent(const Providers& providers, const Credentials& credentials) {
    const auto& stored = providers.read(storedSessionProvider);
    // As long as the stored session isn't loaded the token counts as empty, so an answer to a
    // signed-in request isn't taken for current.
    const QString token = stored.hasData() && *stored ? (*stored)->token : QString{};
    return token == credentials.token && spaceText(providers.read(currentShopProvider)) == credentials.space;
}

void keepForOffline(const OfflineCacheStore& cache, const CacheRequest& request, const ApiAnswer& answer) {
    const auto& [json, hasSecrets] = answer.body;
    // Null, single values and unreadable texts stay out of the cache. So do bytes that were asked
    // for as such, since their body is never parsed.
    if (answer.status == 200 && request.isCacheable() && json && json->is_structured() && !hasSecrets)
        cache.writeCacheEntry(request, answer.bytes);
}

// What was answered in this run.
struct Answered {
    struct FromCache {
        QString page;
        DateTime date;
        // In milliseconds of uptime, so correcting the clock doesn't change how long ago it was.
        double given;
        bool operator==(const FromCache&) const = default;
    };
    QHash<QString, FromCache> old;   // by request, until the service answers it again
    QHash<QString, DateTime> pages;  // when they were last read, by location
    std::optional<DateTime> lastWrite;

    bool operator==(const Answered&) const = default;
};
const Provider<Answered> answeredProvider{[](Ref& ref) {
    // When the client is made anew after a change of session, the notes start empty again.
    ref.watch(apiClientProvider);
    return Answered{};
}};

// When the service last did what it should, and the first path that it has failed on since.
struct ServiceHealth {
    double answeredAt = 0;
    QString failing = {};
    bool operator==(const ServiceHealth&) const = default;
};
const Provider<ServiceHealth> serviceHealthProvider{[](Ref&) { return ServiceHealth{}; }};

// A part of the service may fail while others answer.
bool isFailingWholly(const Providers& providers, const QString& path, double asked) {
    // Remembers the first path that failed. An outage is believed only when another path fails too
    // and nothing was answered after this request was sent: /ventes failing twice gives false,
    // /ventes and then /stock gives true.
    ServiceHealth health = providers.read(serviceHealthProvider);
    if (health.failing.isEmpty()) health.failing = path;
    providers.set(serviceHealthProvider, health);
    return health.failing != path && health.answeredAt <= asked;
}

void countUp(const Providers& providers, const Provider<int>& revision) {
    providers.set(revision, providers.read(revision) + 1);
}

// /ventes/12/annuler matches, /achats/12 alone doesn't. A path that is missing here leaves the
// providers that watch goods as they were after such a write.
bool mayMoveGoods(const QString& path) {
    static const QRegularExpression moving{
        "^/(ventes(/\\d+/(annuler|modifier))?|achats/\\d+/(annuler|valider)|stocks/.+)$"};
    return moving.match(path).hasMatch();
}

void noteWrite(const Providers& providers, bool hasMovedGoods) {
    Answered answered = providers.read(answeredProvider);
    answered.lastWrite = now();
    providers.set(answeredProvider, std::move(answered));
    countUp(providers, shopDataRevisionProvider);
    if (hasMovedGoods) countUp(providers, goodsRevisionProvider);
}

void noteRead(const Providers& providers, const QString& signature, const std::optional<QString>& page) {
    Answered answered = providers.read(answeredProvider);
    // A live answer ends the note that this request was served from the cache.
    answered.old.remove(signature);
    if (page) answered.pages.insert(*page, now());
    providers.set(answeredProvider, std::move(answered));
}

void noteOld(const Providers& providers, const QString& signature, const QString& page, const DateTime& date) {
    Answered answered = providers.read(answeredProvider);
    answered.old.insert(signature, {page, date, uptime()});
    providers.set(answeredProvider, std::move(answered));
}

// After a write, a cached answer from before it is no help to who has one in hand.
Task<std::optional<ApiAnswer>> answerFromCache(Providers providers, CacheRequest request, bool mayBeOld,
                                               bool isOutsideShopData, bool isOutage, QString page) {
    // Set whenever a read went without a live answer, even if the cache can stand in for it.
    if (mayBeOld) providers.set(isMissingAnswersProvider, true);
    std::optional<CacheEntry> entry;
    if (mayBeOld && request.isCacheable())
        entry = co_await providers.read(offlineCacheStoreProvider).readCacheEntry(request);
    const Answered& answered = providers.read(answeredProvider);
    // When providers load again after a write at 10:05, an entry from 10:00 would put back what
    // was true before it.
    const bool isOutdated =
        entry && providers.areAskedAgain() && answered.lastWrite && entry->date.isBefore(*answered.lastWrite);
    // Answers for the frame tell nothing of how old the page is.
    const auto read = answered.pages.find(page);
    // The age to be shown: that of the entry, or else the time when this page was last read live.
    // It stays empty when neither is known.
    std::optional<DateTime> shown;
    if (entry && !isOutsideShopData)
        shown = entry->date;
    else if (read != answered.pages.end())
        shown = *read;
    if (isOutage) markServedOffline(providers, shown, page);
    if (!entry) co_return std::nullopt;
    // Noted even when the entry is then held back as outdated, since the page still shows data
    // that is no newer than the last live answer.
    if (!isOutsideShopData) noteOld(providers, request.signature, page, entry->date);
    if (isOutdated) co_return std::nullopt;
    // The status keeps its default of 200, so callers take a cached body for a success.
    co_return ApiAnswer{.body = {std::move(entry->body)}};
}

ApiException failureOf(const HttpFailure& http) {
    using enum HttpFailure::Reason;
    const auto reason = http.reason;
    if (reason == Other) return ApiException::inDoubt(somethingWentWrong);
    if (reason == AnswerTooLong) return ApiException::inDoubt("La réponse de Tolvi est trop longue pour être lue.");
    const bool isSlow = reason == ConnectingTooSlow || reason == AnsweringTooSlow;
    ApiException failure{isSlow                 ? QString{"La connexion est trop lente. Réessayez."}
                         : reason == NotTrusted ? QString{"Connexion non sûre. "} + untrustedLineAdvice
                                                : notReached};
    // A slow answer isn't among these: the connection was made, so the service may have acted on
    // the request.
    failure.isConnectivity = reason == ConnectingTooSlow || reason == NotReached || reason == NotTrusted;
    // A success status that came before the line failed proves that the request was carried out;
    // send then notes the write although the caller gets a failure.
    failure.isDone = http.status >= 200 && http.status < 300;
    failure.mayStillCome = reason == AnsweringTooSlow && !http.status;
    if (http.status >= 400) failure.statusCode = http.status;
    // Doubt means that the request may have been carried out. After a slow answer without a status
    // it stays, after a 404 it doesn't, after a 503 it does.
    failure.isInDoubt = !failure.isConnectivity && (http.status < 400 || http.status >= 500);
    return failure;
}

HttpRequest httpRequest(const ApiRequest& request, const Credentials& credentials) {
    HttpRequest made{request.method, addressOf(request), {}, request.body, request.limit};
    made.headers = {{"Accept", jsonType}, {"Accept-Language", "fr"}, {"Content-Type", request.contentType}};
    if (!credentials.authorization.isEmpty()) made.headers.emplace_back("Authorization", credentials.authorization);
    if (!credentials.space.isEmpty()) made.headers.emplace_back("X-Boutique", credentials.space);
    return made;
}

Task<ApiAnswer> send(Providers providers, ApiRequest request) {
    const QString page = currentLocation(providers);  // the answer may come on another one, or after the last
    const bool isSignIn = opensSession(request.path);
    Credentials credentials;
    if (!isSignIn) credentials = co_await currentCredentials(providers);
    // Checked after the credentials were loaded, as the user or the shop may have changed during
    // that wait.
    if (!isSignIn && isForOthers(providers, request)) throw ApiException{ownerHasLeft};
    // Changes the header and the cache key of this request alone. If it isn't the shop worked in,
    // areCurrent gives false further down, and the answer doesn't count for the access there.
    if (request.shop) credentials.space = spaceText(request.shop);
    const HttpRequest sent = httpRequest(request, credentials);
    const double asked = uptime();
    const OfflineCacheStore cache = providers.read(offlineCacheStoreProvider);
    const CacheRequest cached{request.path, request.query, credentials.authorization, credentials.space};

    HttpResponse http;
    std::optional<HttpFailure> failure;
    try {
        http = co_await sendHttpRequest(sent);
    } catch (const HttpFailure& known) {
        failure = known;
    }
    // These two failures come from a service that was reached, so the cache isn't asked in their
    // place.
    const bool hasAnswered =
        !failure || failure->reason == HttpFailure::Other || failure->reason == HttpFailure::AnswerTooLong;
    const bool isOutOfReach = !hasAnswered || http.status >= 500;
    const bool isUntrusted = failure && failure->reason == HttpFailure::NotTrusted;
    providers.set(lineTroubleProvider, hasAnswered   ? LineTrouble::OfService
                                       : isUntrusted ? LineTrouble::Untrusted
                                                     : LineTrouble::Unreached);
    if (isOutOfReach) {
        // A broken line is an outage at once, a 5xx only when other paths fail as well.
        const bool isOutage = !hasAnswered || isFailingWholly(providers, request.path, asked);
        // Writes and fresh reads also pass through here, so that an outage is marked, but they get
        // nothing from the cache.
        auto kept = co_await answerFromCache(providers, cached, request.isReading() && !request.isFresh,
                                             request.isOutsideShopData, isOutage, page);
        if (kept) co_return *std::move(kept);
    }
    if (failure) {
        const ApiException told = failureOf(*failure);
        // The service has confirmed the write and only its answer was lost, so the pages must load
        // again even though the caller gets a failure.
        if (told.isDone && request.changesShopData()) noteWrite(providers, mayMoveGoods(request.path));
        throw told;
    }

    // Comes before the notes below, so that their times follow the corrected clock.
    if (http.date) correctClock(*http.date);
    ApiAnswer answer{http.status, http.body, {}};
    // A failed answer is read even when bytes were wanted, because its body holds the message for
    // the user.
    if (!request.wantsBytes || !answer.isSuccess()) answer.body = co_await readBody(http.body);
    // A 5xx with nothing in the cache goes back as it is. It must not reach the lines below, which
    // would mark the service as healthy.
    if (isOutOfReach) co_return answer;
    if (answer.status == 401 && !credentials.token.isEmpty()) {
        co_await onTokenRefused(providers, credentials.token);
        const Credentials now = co_await currentCredentials(providers);
        // Sent again only with a different token for the same user and shop, so a refusal without
        // a new token isn't repeated. The repeated call goes through all the checks anew.
        if (isRenewed(credentials, now)) co_return co_await send(providers, request);
        // The user was signed out: the cached pages go, and the answer keeps its 401 but gets a
        // text that explains it.
        if (now.token.isEmpty()) {
            cache.clearCacheFolder();
            answer.body.json = Json{{"message", sessionHadExpired}};
        }
    }
    markOnline(providers);
    // Also empties the failing path, so a suspected outage has to begin anew.
    providers.set(serviceHealthProvider, {uptime()});
    if (!isSignIn && answer.isSuccess() && areCurrent(providers, credentials)) cache.noteCacheSession(cached.session);
    if (request.isReading()) {
        keepForOffline(cache, cached, answer);
        if (!request.isFresh)  // that is for the program's own use
            noteRead(providers, cached.signature, request.isOutsideShopData ? std::nullopt : std::optional{page});
    }
    // Also when it is refused: somebody else may have been quicker.
    if (request.changesShopData()) noteWrite(providers, mayMoveGoods(request.path));
    // An answer to a session that was left meanwhile says nothing about what the present one may
    // open.
    if (!isSignIn && areCurrent(providers, credentials)) reviewAccess(providers, request.path, answer.status);
    co_return answer;
}

// --- For callers: a body, or a failure with a text for the user.

Task<ApiAnswer> answerOrFailure(Providers providers, ApiRequest request) {
    ApiAnswer answer = co_await send(std::move(providers), std::move(request));
    // A body that can't be read becomes null, and fromResponse then falls back to its general
    // sentences.
    if (!answer.isSuccess()) throw ApiException::fromResponse(answer.status, answer.body.json.value_or(Json{}));
    co_return answer;
}

Task<Json> jsonOrFailure(Providers providers, ApiRequest request) {
    ApiAnswer answer = co_await answerOrFailure(std::move(providers), std::move(request));
    // The status was a success, so a write has probably been done although its answer can't be
    // read; hence the doubt.
    if (!answer.body.json) throw ApiException::inDoubt(somethingWentWrong);
    co_return *std::move(answer.body.json);
}

Task<Json> objectOrFailure(Providers providers, ApiRequest request) {
    // Read before the request is moved away in the next statement.
    const bool isFresh = request.isFresh;
    Json body = co_await jsonOrFailure(std::move(providers), std::move(request));
    if (!body.is_object()) throw JsonFailure{"the answer is no object"};
    // A plain read may come without data, which is left to the caller; a fresh one may not.
    if (isFresh && jsonAt(body, "data").is_null()) throw JsonFailure{"the answer tells nothing"};
    co_return body;
}

Task<QByteArray> bytesOrFailure(Providers providers, ApiRequest request) {
    co_return (co_await answerOrFailure(std::move(providers), std::move(request))).bytes;
}

// A null body sends no bytes at all and not the word null.
QByteArray bodyText(const Json& body) { return body.is_null() ? QByteArray{} : writeJson(body); }

// The messages of the service's own tools are none for users.
bool isForDevelopers(const QString& message) {
    // Matches at the start only, by case and whole words: a text that begins with "No" is caught,
    // one that begins with "Nom" isn't.
    static const QRegularExpression beginning{
        "^(The|This|Too|No|Not|Server Error|Service Unavailable|Internal|Bad|Gateway|Page Expired|Payload|Forbidden|"
        "Unauthori[sz]ed|Unauthenticated|CSRF|SQLSTATE|Undefined|Call to|Attempt to|Maximum exec|Invalid|These|Your?|"
        "Unprocessable|Method|Request|Whoops|Something|validation\\.\\w+)\\b"};
    return beginning.match(message).hasMatch();
}
QString messageFor(int status, const QString& told) {
    constexpr int tooMany = 429, brokenFrom = 500;
    // A text meant for users wins whatever the status. A 500 with "Server Error" gives the
    // sentence about trouble at the service, a 500 without any text the general one.
    if (!told.isEmpty() && !isForDevelopers(told)) return told;
    if (status == tooMany) return "Trop de demandes à la suite. Patientez une minute, puis réessayez.";
    return status >= brokenFrom && !told.isEmpty() ? somethingWentWrongThere : somethingWentWrong;
}

// Some answers give one text instead of a list. However a refusal is written, it stays a refusal.
QStringList messagesIn(const Json& told) {
    QStringList messages = told.is_array() ? textsOf(told) : QStringList{jsonText(told)};
    std::ranges::replace_if(messages, isForDevelopers, QString{"Cette valeur est refusée."});
    return messages;
}

QString exceptionText(const QString& message, std::optional<int> statusCode) {
    return QString{"ApiException(%1): %2"}.arg(statusCode ? QString::number(*statusCode) : "null", message);
}

}  // namespace

// The base is initialised before the members, so exceptionText reads the message before it is
// moved from.
ApiException::ApiException(QString message, std::optional<int> statusCode)
    : std::runtime_error{exceptionText(message, statusCode).toStdString()},
      message{std::move(message)},
      statusCode{statusCode} {}

ApiException ApiException::fromResponse(int status, const Json& body) {
    std::vector<std::pair<QString, QStringList>> errors;
    if (const Json& told = jsonAt(body, "errors"); told.is_object())
        for (const auto& each : told.items())
            errors.emplace_back(QString::fromStdString(each.key()), messagesIn(each.value()));

    QString message = looseText(jsonAt(body, "message")).value_or(QString{});
    // A field's own message says more than the general sentence.
    const auto telling = std::find_if(errors.begin(), errors.end(), [](const auto& field) {
        return !field.second.isEmpty() && !field.second.first().trimmed().isEmpty();
    });
    // Only a 422 lists refused fields. If its message is general and the field telephone says
    // "Numéro déjà pris.", the user reads the latter; a 422 without a field text keeps its
    // message.
    if (status == 422 && telling != errors.end()) message = telling->second.first().trimmed();

    ApiException failure{messageFor(status, message), status};
    failure.isInDoubt = status >= 500;
    failure.errors = std::move(errors);
    return failure;
}

ApiException ApiException::inDoubt(QString message) {
    ApiException failure{std::move(message)};
    failure.isInDoubt = true;
    return failure;
}

QString ApiException::fieldError(const QString& field) const {
    for (const auto& [name, messages] : errors)
        if (name == field && !messages.isEmpty()) return messages.first();
    // Empty both for a field that wasn't refused and for one refused without a text.
    return {};
}

Task<Json> ApiClient::getJson(QString path, Json query) const {
    return objectOrFailure(
        providers_,
        {.method = "GET", .path = path, .query = withoutEmpty(query), .isOutsideShopData = isOutsideShopData_});
}

Task<Json> ApiClient::getFresh(QString path, Json query) const {
    return objectOrFailure(providers_, {.method = "GET",
                                        .path = path,
                                        .query = withoutEmpty(query),
                                        .isFresh = true,
                                        .isOutsideShopData = isOutsideShopData_});
}

Task<Json> ApiClient::getInShop(qint64 shop, QString path) const {
    return objectOrFailure(providers_, {.method = "GET", .path = path, .shop = shop});
}

Task<Json> ApiClient::post(QString path, Json body) const { return send({"POST", path, std::move(body)}); }

Task<Json> ApiClient::put(QString path, Json body) const { return send({"PUT", path, std::move(body)}); }

Task<Json> ApiClient::deleteJson(QString path, Json body) const { return send({"DELETE", path, std::move(body)}); }

Task<Json> ApiClient::send(ApiWrite write) const {
    return jsonOrFailure(providers_, {.method = write.method,
                                      .path = write.path,
                                      .body = bodyText(write.body),
                                      .isOutsideShopData = isOutsideShopData_ || write.isOutsideShopData});
}

Task<Json> ApiClient::postMultipart(QString path, std::vector<FormPart> form, Millis limit) const {
    // Random for each upload: a boundary that occurred within a file's bytes would end that part
    // too early.
    const QByteArray boundary = "tolvi-" + QUuid::createUuid().toByteArray(QUuid::Id128);
    return jsonOrFailure(providers_, {.method = "POST",
                                      .path = path,
                                      .body = uploadBody(form, boundary),
                                      .contentType = "multipart/form-data; boundary=" + boundary,
                                      .limit = limit,
                                      .isOutsideShopData = isOutsideShopData_});
}

Task<QByteArray> ApiClient::getBytes(QString path, Millis limit) const {
    return bytesOrFailure(providers_, {.method = "GET", .path = path, .limit = limit, .wantsBytes = true});
}

ApiClient ApiClient::outsideShopData() const {
    // Works on a copy, so writes of the client it was called on still count as changes to the
    // shop's data.
    ApiClient client = *this;
    client.isOutsideShopData_ = true;
    return client;
}

const Provider<ApiClient> apiClientProvider{[](Ref& ref) {
    ref.markRemote();
    // At a revision of 0 the cache of an earlier run is kept. From the first change of session on,
    // the pages and pictures of the session before are dropped.
    if (ref.watch(sessionRevisionProvider) > 0) {
        ref.read(offlineCacheStoreProvider).clearCacheFolder();
        ref.read(pictureSourceProvider)->forget();
    }
    return ApiClient{ref};
}};

const Provider<int> shopDataRevisionProvider{countedChanges}, goodsRevisionProvider{countedChanges},
    hourProvider{countedChanges};

const Provider<std::optional<DateTime>> restingSinceProvider{[](Ref&) { return std::optional<DateTime>{}; }};

const Provider<std::optional<DateTime>> oldDataProvider{[](Ref& ref) {
    constexpr double untilAskedAgain = 150'000;  // what isn't by then is no longer shown
    // The location is only read below, so this watch is what brings the date up to date when the
    // user changes pages.
    ref.watch(openPagesProvider);
    const QString page = currentLocation(ref);
    std::optional<DateTime> oldest = ref.watch(oldestShownProvider);
    // Looks for the oldest answer on the present page. One given 100 seconds ago counts, one given
    // 160 seconds ago no longer does.
    for (const auto& each : ref.watch(answeredProvider).old)
        if (each.page == page && uptime() - each.given < untilAskedAgain && (!oldest || each.date.isBefore(*oldest)))
            oldest = each.date;
    const auto& resting = ref.watch(restingSinceProvider);
    // The resting time is taken only when it is older than all that was found, or when nothing
    // was.
    return resting && (!oldest || resting->isBefore(*oldest)) ? resting : oldest;
}};

void loadOldDataAgain(const Providers& providers) {
    Answered answered = providers.read(answeredProvider);
    answered.old.clear();  // what is still missing is noted again
    providers.set(answeredProvider, std::move(answered));
    providers.loadAgainWhatIsWatched();
}

const Provider<QDate> todayProvider{[](Ref&) { return now().date(); }};

ApiClient watchShopData(Ref& ref) {
    // Ties the caller's provider to the count: each write raises it, and the provider loads again.
    ref.watch(shopDataRevisionProvider);
    ref.watch(apiClientProvider);
    return ApiClient{ref};
}

// Follows the narrower count, so writes that can't move goods don't make the caller load again.
ApiClient watchGoods(Ref& ref) {
    ref.watch(goodsRevisionProvider);
    ref.watch(apiClientProvider);
    return ApiClient{ref};
}

void noteShopDataChange(const Providers& providers, const QString& path) {
    countUp(providers, shopDataRevisionProvider);
    // An empty path doesn't tell what has changed, so goods count as moved too.
    if (path.isEmpty() || mayMoveGoods(path)) countUp(providers, goodsRevisionProvider);
}

// The slash is escaped as well, so a/b becomes a%2Fb and stays one segment.
QString pathSegment(const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); }
