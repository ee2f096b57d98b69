#pragma once

#include <optional>
#include <QString>

// Telephone numbers, however they were typed.

// As it is dialled from abroad, digits only: "77 123 45 67" becomes 221771234567.
QString normalizePhoneDigits(const QString& phone);

// As it is dialled in Senegal, so that all writings of a number agree: "+221 77 123 45 67" becomes 771234567.
QString toLocalPhoneDigits(const QString& phone);

// As people read it: a number of Senegal is 77 123 45 67, any other stays as it is stored. What is edited, copied,
// dialled or sent keeps what is stored.
QString formatPhone(const std::optional<QString>& phone);
