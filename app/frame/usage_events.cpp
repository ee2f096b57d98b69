/*
 * Queues an event for each newly shown screen that counts and posts the queue in batches; in the
 * other direction it loads the user's habitual paths, giving an empty list on failure. Page
 * changes fill events_, and a long enough queue or the minute timer starts send(), which empties
 * it. A batch that fails returns to the queue, unless the session has changed meanwhile.
 */
#include "app/core/destinations.h"
#include "app/core/loading.h"
#include "app/core/navigation.h"
#include "app/frame/frame_parts.h"

const Loader<QStringList> usageHabitsProvider{[](Ref ref) -> Task<QStringList> {
    QStringList paths;
    // Watched before the early return, so that a later change of session runs the loader again
    // even if there was none.
    ref.watch(sessionRevisionProvider);
    if (!ref.read(sessionProvider).session) co_return paths;
    try {
        for (const Json& habit : objectsIn(co_await loadHourly<Json>(ref, "/usage/habitudes")))
            if (const auto path = looseText(jsonAt(habit, "ecran"))) paths += *path;
    } catch (...) {
        // A failure halfway would otherwise leave a part of the list.
        paths.clear();
    }
    co_return paths;
}};

class UsageRecorder::State final : public ViewState<UsageRecorder> {
    void opened() override {
        pageChange_ = providers().listen([this] { noteScreen(); }, openPagesProvider);
        userChange_ =
            providers().listen([this] { events_.clear(); }, sessionRevisionProvider);  // they are nobody else's
        everyMinute_ = every(1min, [this] { start(send()); });
        noteScreen();
    }

    void noteScreen() {
        const Destination* shown = destinationAt(pathOf(currentLocation(providers())));
        // The tests stop at the first that holds, so last_ changes only for screens that count:
        // going from one to a visitors' page and back adds no second event.
        if (!shown || shown->audience == Audience::Visitors || std::exchange(last_, shown->path) == shown->path) return;
        events_.push_back({{"ecran", shown->path}, {"a", now().toUtc().iso()}});
        keepNewest();
        constexpr size_t enoughToSend = 20;
        if (events_.size() >= enoughToSend) start(send());
    }
    void keepNewest() {
        constexpr size_t most = 100;
        if (events_.size() > most) events_.erase(events_.begin(), events_.end() - most);
    }

    Task<void> send() {
        if (isSending_ || events_.empty() || !providers().read(sessionProvider).session) co_return;
        isSending_ = true;
        // Screens noted during the post gather in the emptied queue. After a failure the batch
        // goes in front of them: 95 and 10 make 105, of which keepNewest() drops the oldest 5.
        const std::vector<Json> batch = std::exchange(events_, {});
        const int session = providers().read(sessionRevisionProvider);
        try {
            const ApiClient client = providers().read(apiClientProvider);
            co_await client.outsideShopData().post("/usage", {{"evenements", batch}});
        } catch (const std::exception&) {
            if (providers().read(sessionRevisionProvider) == session)
                events_.insert(events_.begin(), batch.begin(), batch.end());
            keepNewest();
        }
        isSending_ = false;
    }

    View build(Context&) override { return nullptr; }

    std::vector<Json> events_;  // not told yet, oldest first
    QString last_;
    bool isSending_ = false;
    Subscription pageChange_, userChange_;
    Timer everyMinute_;
};

OpenedPart UsageRecorder::open() { return openState<UsageRecorder>(); }
