#pragma once

#include <QString>

// Whole francs as a document writes them out: "Deux cent mille".
QString amountInWordsCapitalised(qint64 amount);
