#pragma once

#include <QFont>
#include <QString>
#include <vector>

// Breaks a text into lines within a width. The last of `maxLines` holds all that is left.
std::vector<QString> breakLines(const QString& text, const QFont& font, double width, int maxLines);
