#pragma once

#include "tests/service/received_request.h"
#include "tests/service/world.h"

// The parts of a family of routes: a table of paths, and a function for each that reads the call and answers.
namespace server {

struct Answer {
    Json body;
    int status = 200;
};

// Thrown by a route instead of an answer.
struct Refusal {
    int status;
    QString message;
    Json errors;  // messages by field
};

struct Call {
    const ReceivedRequest& request;
    World& world;
    QStringList parameters;  // what the path's names stood for
    Account* account = nullptr;
    Shop* shop = nullptr;  // the one worked in

    QString token() const { return request.header("Authorization").mid(int(strlen("Bearer "))); }
    Id id(int position = 0) const { return parameters[position].toLongLong(); }
    QString query(const char* name) const { return jsonText(jsonAt(request.query, name)).trimmed(); }
    bool isSet(const char* name) const { return query(name) == "true" || query(name) == "1"; }
};

enum class Access {
    Anybody,
    SignedIn,
    Member,  // of the shop worked in, with one of the areas when any are named
    Owner,
    Administrator,
};

struct Route {
    const char* line;  // "GET /dettes/:id"; ":id" is a number, any other name any text
    Answer (*handle)(Call&);
    Access access = Access::Member;
    const char* areas = "";
};

using Routes = std::vector<Route>;

extern const Routes accountRoutes, adminRoutes, assistantRoutes, cashRoutes, clientRoutes, debtRoutes, documentRoutes,
    listingRoutes, marketRoutes, messageRoutes, orderRoutes, paymentRoutes, purchaseRoutes, saleRoutes, sessionRoutes,
    statisticsRoutes, stockEditRoutes, stockRoutes, teamRoutes;

Answer sampleDocument(Call& call);  // of the shop worked in, as a PDF

// --- for the routes' functions

inline Answer data(Json value) { return {{{"data", std::move(value)}}}; }
inline Answer created(const char* message, Json value) {
    return {{{"message", message}, {"data", std::move(value)}}, 201};
}
inline Answer done(const char* message) { return {{{"message", message}}}; }

// The record the path names, or a 404.
template <class Record>
Record& named(Call& call, std::vector<Record>& records, int position = 0) {
    if (Record* record = find(records, call.id(position))) return *record;
    throw Refusal{404, "Cet élément n’existe pas ou plus."};
}

// The shop the path names, when the account runs it.
Shop& ownShop(Call& call);

// One page of a list. Lists differ in where they put the page's numbers: under "meta", or beside "data".
struct Page {
    Json rows = Json::array();
    qint64 number, last, total, size;

    Json withMeta() const;
    Json flat() const;
};

template <class Record, class Write>
Page pageOf(const Call& call, const std::vector<Record>& found, Write write, int size = 20);

// The days from "du" to "au", both included; without them, all there are.
struct Period {
    QDate first, last;

    bool holds(const DateTime& time) const { return first <= time.date() && time.date() <= last; }
};
Period periodOf(const Call& call);

// Whether the search text is in one of `texts`, whatever the case and the accents, or blanks within a number.
bool isFound(const QString& search, std::initializer_list<QString> texts);

// Reads a body and gathers what is wrong with it, field by field.
class Form {
public:
    explicit Form(const Call& call);
    explicit Form(const Json& body, bool isAllText = false) : body_{body}, isAllText_{isAllText} {}

    QString text(const char* field, int longest = 255);  // trimmed; empty when absent
    QString requiredText(const char* field, int longest = 255);
    QString choice(const char* field, const QStringList& choices);
    Francs amount(const char* field, Francs least = 1);
    MaybeId id(const char* field);
    std::optional<int> number(const char* field, int least, int most);  // none when it isn't told
    std::optional<QDate> date(const char* field);
    std::optional<bool> truth(const char* field);
    bool has(const char* field) const { return !jsonAt(body_, field).is_null(); }

    void refuse(const char* field, const QString& message);
    void finish() const;  // a 422 when anything was refused

private:
    std::optional<qint64> wholeNumber(const char* field) const;

    const Json& body_;
    bool isAllText_;  // numbers and truths are told as texts, as by any form with files
    Json errors_ = Json::object();
};

// Of a payment: today's is dated now.
DateTime paymentDate(Form& form);
extern const QStringList paymentMethods;

// ---

Page pageNumbers(const Call& call, size_t total, int size);

template <class Record, class Write>
Page pageOf(const Call& call, const std::vector<Record>& found, Write write, int size) {
    Page page = pageNumbers(call, found.size(), size);
    const size_t begin = (page.number - 1) * page.size;
    for (size_t i = begin; i < std::min<size_t>(begin + page.size, found.size()); ++i)
        page.rows.push_back(write(found[i]));
    return page;
}

}  // namespace server
