#pragma once

#include <QByteArray>

// Tells which session is valid. The key store alone can't tell: if it was locked or failed while somebody signed in or
// out, it still holds the former session at the next start. So the program keeps a fingerprint of the valid one in a
// file.

void setValidSession(const QString& token);  // no other holds from now on; none at all for an empty token
bool isValidSession(const QString& token);
QByteArray validSessionMark();  // another one for every session
