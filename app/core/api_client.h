#pragma once

#include "app/core/http_transport.h"
#include "app/records/page.h"
#include "engine/providers.h"

// All requests to the service go through here. Each carries the session's token and the active shop; without a line it
// is answered from the offline cache; every failure tells the user what happened, in French.

struct ApiException : std::runtime_error {
    explicit ApiException(QString message, std::optional<int> statusCode = std::nullopt);
    static ApiException fromResponse(int status, const Json& body);
    static ApiException inDoubt(QString message);

    QString message;
    std::optional<int> statusCode;                        // none when no answer came
    std::vector<std::pair<QString, QStringList>> errors;  // by form field, in the order of the answer
    bool isConnectivity = false;                          // the service was not reached, so nothing was done there
    bool isInDoubt = false;                               // nobody can tell what became of the request
    bool isDone = false;                                  // it has said yes, though the rest of its answer was lost
    bool mayStillCome = false;  // the line was silent, not cut: the request may be on its way for long

    QString fieldError(const QString& field) const;  // the first one, or empty
};

struct ApiWrite {
    QByteArray method;  // "POST", "PUT" or "DELETE"
    QString path;
    Json body = nullptr;
    bool isOutsideShopData = false;  // see ApiClient::outsideShopData
};

// Paths begin with "/" and are relative to the API. They fail with ApiException, or with JsonFailure when an answer is
// of another kind than expected. A query is an object; what is null or an empty text in it is not sent, a list is sent
// as "key[]".
//
// With a type, the answer is read as `dataIn` reads it:
//     const auto debts = co_await ApiClient{providers}.get<PageModel<DetteModel>>("/dettes", {{"page", 2}});
//
// After every write, screens read the shop's data again. A write that no list of the shop shows, such as a message or a
// read mark, goes through `outsideShopData()`, which spares them that. Nor do answers to such a client tell how old the
// page's data is.
class ApiClient {
public:
    explicit ApiClient(Providers providers) : providers_{std::move(providers)} {}

    template <class T>
    Task<T> get(QString path, Json query = Json::object()) const;
    template <class T>
    Task<T> post(QString path, Json body = nullptr) const;

    // The present state: never from the offline cache, and a failure when nothing is told.
    template <class T>
    Task<T> getFresh(QString path, Json query = Json::object()) const;

    // The answers as they are.
    Task<Json> getJson(QString path, Json query = Json::object()) const;
    Task<Json> getFresh(QString path, Json query = Json::object()) const;
    Task<Json> getInShop(qint64 shop, QString path) const;  // while another one stays the active one
    Task<Json> post(QString path, Json body = nullptr) const;
    Task<Json> put(QString path, Json body) const;
    Task<Json> deleteJson(QString path, Json body = nullptr) const;
    Task<Json> send(ApiWrite write) const;
    Task<Json> postMultipart(QString path, std::vector<FormPart> form, Millis limit = usualPatience) const;
    Task<QByteArray> getBytes(QString path, Millis limit = usualPatience) const;

    ApiClient outsideShopData() const;  // for requests that don't concern it

private:
    Providers providers_;
    bool isOutsideShopData_ = false;
};

// The client of the present session. Providers that watch it load again when another session replaces it.
extern const Provider<ApiClient> apiClientProvider;

// For loaders of shop data: they load again with another session, and after every write, which the revision counts.
ApiClient watchShopData(Ref& ref);
extern const Provider<int> shopDataRevisionProvider;

// Made by somebody else, or one whose answer was lost. Where its path is known, it may have moved no goods.
void noteShopDataChange(const Providers& providers, const QString& path = {});

// A text from outside (a scanned code, an identifier) as one part of a path.
QString pathSegment(const QString& text);

// ---

template <class T>
Task<T> readData(Task<Json> answer) {
    co_return dataIn<T>(co_await std::move(answer));
}

template <class T>
Task<T> ApiClient::get(QString path, Json query) const {
    return readData<T>(getJson(std::move(path), std::move(query)));
}

template <class T>
Task<T> ApiClient::getFresh(QString path, Json query) const {
    return readData<T>(getFresh(std::move(path), std::move(query)));
}

template <class T>
Task<T> ApiClient::post(QString path, Json body) const {
    return readData<T>(post(std::move(path), std::move(body)));
}
