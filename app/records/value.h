#pragma once

#include "engine/record_fields.h"

// Lenient ways to read a value, for the tables of records that the service sends less strictly. Nothing means that the
// value cannot be read.
std::optional<qint64> looseWholeNumber(const Json& value);  // a number or the text of one, cut toward zero
std::optional<qint64> looseInteger(const Json& value);      // the same, but a text may hold digits only
std::optional<DateTime> looseDate(const Json& value);
std::optional<DateTime> looseLocalDate(const Json& value);
std::optional<QString> looseText(const Json& value);  // only a text
bool isTrue(const Json& value);                       // only true

std::optional<QString> nameIn(const Json& someone);  // the "nom" of an object
QStringList textsOf(const Json& list);               // each element as text

// The usable entries of a list, without whatever else it holds.
QStringList textsIn(const Json& list);
std::vector<Json> objectsIn(const Json& list);

// Records keep most dates as the text that was sent.
std::optional<DateTime> dateIn(const std::optional<QString>& text);

Json withoutNulls(const Json& object);

// A request body: the record without keys that hold null, an empty text or an empty list.
Json withoutEmpty(const Json& value);
template <Record T>
Json bodyOf(const T& record) {
    return withoutEmpty(writeRecord(record));
}
