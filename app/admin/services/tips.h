#pragma once

#include "app/records/value.h"
#include "engine/providers.h"

// The tips that the shops' dashboards show in turn, as their authors see them.

struct WrittenTip {
    qint64 id = 0;  // none yet when 0
    QString titre, texte;
    std::optional<bool> active;

    bool isShown() const { return active.value_or(false); }
    Fields fields() const;
};
extern const Loader<std::vector<WrittenTip>> writtenTipsProvider;

// Both fail with ApiException.
Task<void> addTip(Providers providers, WrittenTip tip, DateTime begun);
Task<void> deleteTip(Providers providers, WrittenTip tip);

// The tip as another administrator has changed it, when it is none of those that its author has `known`, that is read
// or sent: then nothing was saved.
Task<std::optional<WrittenTip>> changeTip(Providers providers, WrittenTip tip, std::vector<WrittenTip> known);
