#pragma once

// What nearly every test includes, read once for all of them. It also has all of them print what differs in the same
// way: texts as texts.

#include <gmock/gmock.h>
#include <QTest>

#include "engine/precompiled.h"

inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }

inline void compareJson() { EXPECT_EQ(Json{}, 0); }
