#pragma once

#include <QString>

// Accounts open with a code of four digits; a few still have an old password.

bool isFourDigitCode(const QString& text);
QString codeRuleMessage(const QString& newCode);  // why it can't be chosen, or empty
QString makeConfirmationCode();                   // to be copied by who has no code
