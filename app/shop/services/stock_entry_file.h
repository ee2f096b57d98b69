#pragma once

#include <functional>

#include "app/records/stock.h"

// Stock entries that wait on disk. Even when the program is killed, the file holds them as they were before a change or
// after it. Several windows of the program may change it: each change begins with what is there. It blocks while it
// reads and writes, so it belongs off the event loop.

using PendingStockEntries = std::vector<PendingStockEntry>;

class StockEntryFile {
public:
    explicit StockEntryFile(QString path) : path_{std::move(path)} {}
    const QString& path() const { return path_; }

    PendingStockEntries read() const;  // without what can't be understood
    bool repair() const;               // true when there was such: the file as it was is kept beside the new one

    // Gives them as they are from now on. Fails when they can't be written; then nothing has changed.
    PendingStockEntries changeEntries(const std::function<void(PendingStockEntries& entries)>& change) const;

private:
    void write(const PendingStockEntries& entries) const;

    QString path_;
};
