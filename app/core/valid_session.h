#pragma once

#include <QByteArray>

// Which session holds, whatever the key store tells: one that was locked or failed while somebody signed in or out
// still has the session of before at a later start. A file of the program's own knows the valid one by a fingerprint.

void setValidSession(const QString& token);  // no other holds from now on; none at all for an empty token
bool isValidSession(const QString& token);
QByteArray validSessionMark();  // another one for every session
