#pragma once

#include <QtGlobal>

class Context;

// One account: who it is, what they do, and what the support can do for them.
void openAccount(const Context& from, qint64 id);
