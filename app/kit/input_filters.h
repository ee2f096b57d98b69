#pragma once

#include <optional>

#include "engine/views/text_formatters.h"

// Filters for the text of fields, while it is typed, pasted or scanned.

// --- for Field::formatters
TextValue upperCaseFormatter(const TextValue& before, TextValue now);

// 1.234.567, for whole francs. Of an amount that is pasted the cents go; what isn't an amount is refused.
TextValue groupedDigitsFormatter(const TextValue& before, TextValue now);

// 12,5: a dot is a comma, too.
TextValue percentFormatter(const TextValue& before, TextValue now);

// The letters that a French keyboard gives for the digits 0 to 9 when Shift isn't held: scan guns type on it blindly.
inline constexpr QStringView azertyDigitKeys = u"à&é\"'(-è_ç";

// For fields that guns may type into. A hyphen stays one where the digits beside it came as digits.
TextValue azertyDigitFormatter(const TextValue& before, TextValue now);
TextValue azertyNumberFormatter(const TextValue& before, TextValue now);  // only where all of it looks like a number

// --- amounts
QString groupDigitsWithDots(const QString& text);
std::optional<qint64> typedNumber(const QString& text);  // of its digits, whatever stands between them
double typedPercent(QString text);                       // 0 for none
