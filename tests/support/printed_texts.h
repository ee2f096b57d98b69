#pragma once

// Read before every test, so that all print what differs in the same way: texts as texts.

#include <ostream>
#include <QString>

inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
