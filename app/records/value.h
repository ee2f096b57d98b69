#pragma once

#include "engine/fields.h"

// Lenient ways to read a value, for the tables of records that the service sends less strictly. Nothing means that the
// value cannot be read.
std::optional<qint64> looseWholeNumber(const Json& value);  // a number or the text of one, cut toward zero
std::optional<DateTime> looseDate(const Json& value);
std::optional<DateTime> looseLocalDate(const Json& value);
bool isTrue(const Json& value);  // only the JSON value true

// Records keep most dates as the text that was sent.
std::optional<DateTime> dateIn(const std::optional<QString>& text);

// For request bodies: without the keys that hold null, an empty text or an empty list.
Json withoutEmpty(Json object);
