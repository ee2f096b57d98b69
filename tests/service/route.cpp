/*
 * Gives the functions of the routes their common tools: pages, periods and searches read from the
 * query, and a Form that checks the body. The Form's readers don't throw at a bad field; they note
 * a message and go on, so that one answer can tell everything that is wrong. A route therefore
 * reads its fields, calls finish(), and only then relies on the values. A Refusal thrown here ends
 * the route, and the router makes it the answer.
 */
#include "tests/service/route.h"

#include "engine/clock.h"

namespace server {

namespace {

// "Économie " and "economie" are the same to a search; a phone number is, with or without blanks.
QString searchForm(const QString& text) {
    QString form;
    // This form splits "É" into "E" and a separate accent. The accent is neither letter nor
    // number, so it drops out like blanks and punctuation.
    for (const QChar character : text.normalized(QString::NormalizationForm_D))
        if (character.isLetterOrNumber()) form += character.toLower();
    return form;
}

}  // namespace

// Goes by the shop in the path, not by call.shop: a 404 when there is none, a 403 when the account
// doesn't own it. It needs call.account, which a route open to anybody doesn't have.
Shop& ownShop(Call& call) {
    Shop& shop = named(call, call.world.shops);
    const Membership* membership = call.world.membership(*call.account, shop.id);
    if (!membership || membership->role != "proprietaire")
        throw Refusal{403, "Seul le patron de cette boutique peut le faire."};
    return shop;
}

Json Page::withMeta() const {
    return {{"data", rows},
            {"meta", {{"current_page", number}, {"last_page", last}, {"per_page", size}, {"total", total}}}};
}

Json Page::flat() const {
    return {{"current_page", number}, {"data", rows}, {"last_page", last}, {"per_page", size}, {"total", total}};
}

Page pageNumbers(const Call& call, size_t total, int size) {
    const qint64 asked = call.query("par_page").toInt();
    // A missing or unreadable size counts as 0 and gives the list's own; more than 100 is cut to
    // 100.
    const qint64 perPage = asked > 0 ? std::min<qint64>(asked, 100) : size;
    // A page past the last keeps its number, and pageOf() then finds no rows for it.
    return {.number = std::max<qint64>(call.query("page").toInt(), 1),
            .last = std::max<qint64>((qint64(total) + perPage - 1) / perPage, 1),
            .total = qint64(total),
            .size = perPage};
}

Period periodOf(const Call& call) {
    const auto day = [&](const char* name, const QDate& otherwise) {
        // The first ten characters are enough, so a full timestamp counts by its day. A day that
        // can't be read is treated as absent.
        const QDate day = QDate::fromString(call.query(name).left(10), "yyyy-MM-dd");
        return day.isValid() ? day : otherwise;
    };
    return {day("du", QDate(2000, 1, 1)), day("au", now().date())};
}

bool isFound(const QString& search, std::initializer_list<QString> texts) {
    if (search.isEmpty()) return true;
    // Both sides take the same form, so "dieme" finds "Diémé" and "7712" finds "77 123 45 67".
    const QString wanted = searchForm(search);
    return std::any_of(texts.begin(), texts.end(),
                       [&](const QString& text) { return searchForm(text).contains(wanted); });
}

// The Form refers to the request's body without copying it, so the request has to outlive it.
Form::Form(const Call& call)
    : Form{call.request.body, call.request.header("Content-Type").startsWith("multipart/form-data")} {}

std::optional<qint64> Form::wholeNumber(const char* field) const {
    const Json& value = jsonAt(body_, field);
    if (value.is_number_integer()) return value.get<qint64>();
    bool isNumber = false;
    // A number in quotes counts only in a form with files: there "1500" is 1500, while in JSON it
    // is no number, and neither is 1500.5.
    const qint64 number = isAllText_ ? jsonText(value).toLongLong(&isNumber) : 0;
    return isNumber ? std::optional{number} : std::nullopt;
}

QString Form::text(const char* field, int longest) {
    const Json& value = jsonAt(body_, field);
    if (value.is_null()) return {};
    if (!value.is_string()) refuse(field, "Ce champ doit être un texte.");
    const QString text = jsonText(value).trimmed();
    // Measured after trimming. The text is returned even when it is too long.
    if (text.size() > longest) refuse(field, QString("Pas plus de %1 caractères.").arg(longest));
    return text;
}

QString Form::requiredText(const char* field, int longest) {
    const QString text = this->text(field, longest);
    if (text.isEmpty()) refuse(field, "Ce champ est obligatoire.");
    return text;
}

QString Form::choice(const char* field, const QStringList& choices) {
    const QString text = requiredText(field);
    // An empty text has already been refused by requiredText(), so it doesn't get a second
    // message.
    if (!text.isEmpty() && !choices.contains(text)) refuse(field, "Ce choix n’existe pas.");
    return text;
}

// A refused amount comes back as 0, which means nothing until finish() has passed.
Francs Form::amount(const char* field, Francs least) {
    const auto amount = wholeNumber(field);
    if (!has(field))
        refuse(field, "Ce champ est obligatoire.");
    else if (!amount)
        refuse(field, "Indiquez un montant en francs, sans décimales.");
    else if (*amount < least)
        refuse(field, QString("Le montant doit être d’au moins %1 F.").arg(least));
    else
        return *amount;
    return 0;
}

MaybeId Form::id(const char* field) {
    const auto id = wholeNumber(field);
    // An absent id is no error here; one that isn't a whole number is. Whether the record exists
    // is for the caller to check.
    if (has(field) && !id) refuse(field, "Ce choix n’existe pas.");
    return id;
}

std::optional<int> Form::number(const char* field, int least, int most) {
    if (!has(field)) return std::nullopt;
    const auto number = wholeNumber(field);
    // Both limits are included, and the range is checked before the value is narrowed to int.
    if (number && *number >= least && *number <= most) return int(*number);
    // None is returned for a refused number as for an absent one; only finish() tells them apart.
    refuse(field, QString("Indiquez un nombre de %1 à %2.").arg(least).arg(most));
    return std::nullopt;
}

std::optional<QDate> Form::date(const char* field) {
    const Json& value = jsonAt(body_, field);
    if (value.is_null()) return std::nullopt;
    const QDate date = QDate::fromString(jsonText(value), "yyyy-MM-dd");
    if (date.isValid()) return date;
    refuse(field, "Cette date n’est pas valide.");
    return std::nullopt;
}

std::optional<bool> Form::truth(const char* field) {
    const Json& value = jsonAt(body_, field);
    if (value.is_null()) return std::nullopt;
    if (value.is_boolean()) return value.get<bool>();
    if (value == "1" || value == "0") return value == "1";  // how a form with files says it
    refuse(field, "Répondez par oui ou par non.");
    return std::nullopt;
}

// A field can gather several messages, kept in the order in which they were found.
void Form::refuse(const char* field, const QString& message) { errors_[field].push_back(message); }

void Form::finish() const {
    if (!errors_.empty()) throw Refusal{422, "Les données envoyées ne sont pas valides.", errors_};
}

}  // namespace server
