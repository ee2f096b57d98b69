#pragma once

#include "engine/providers.h"

// Writes that are on their way, each under a key such as its path. They are noted on disk as well: the program may
// be ended, or the power cut, before the answer comes.

struct UnansweredWrite {
    qint64 latestBefore;  // the newest identifier in the list, until then
    DateTime date;
    std::optional<qint64> countBefore = {};  // how many there were, if that is told
    bool isTold = false;                     // to the user, who can look whether it has arrived
};

class UnansweredWrites {
public:
    explicit UnansweredWrites(QString path);

    std::optional<UnansweredWrite> takeOfEarlierRun(const QString& key) const;
    QStringList takeUntold(const QString& owner) const;  // the keys of earlier runs that begin so, each once
    void note(const QString& key, const UnansweredWrite& write) const;
    void forget(const QString& key) const;

private:
    struct Notes;
    std::shared_ptr<Notes> notes_;
};
extern const Provider<UnansweredWrites> unansweredWritesProvider;

// The key for this user in this shop, since other users' records are others.
QString ownKey(const Providers& providers, const QString& key);

// Where this user's writes were under way when the program was ended, as "/dettes/7/regler". Each is given once.
QStringList takeInterruptedWrites(const Providers& providers);
