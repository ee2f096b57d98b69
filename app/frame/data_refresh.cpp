/*
 * Works without showing anything: it renews old data while the user is active, and asks after the
 * service when it is offline or answers are missing. Two timers drive this: one ticks each minute,
 * the other is set for a single check and set again after it. Input after a pause renews at once,
 * and changes of the offline and missing-answer providers lead to planNextCheck. A change of the
 * date builds the whole tree of views again.
 */
#include "app/core/loading.h"
#include "app/core/old_data.h"
#include "app/core/paged_list.h"
#include "app/core/unread_notifications.h"
#include "app/frame/frame_parts.h"
#include "app/kit/input_watch.h"
#include "engine/views/stage.h"

// The lightest question there is. Any answer will do.
static Task<bool> isServiceThere(Providers providers) {
    // Without this the load could be met by the value already there, and nothing would be asked.
    providers.invalidate(unreadNotificationsProvider);
    try {
        // An error is swallowed because even a refusal proves that somebody answered. Only the
        // offline state decides the result.
        co_await providers.load(unreadNotificationsProvider);
    } catch (const std::exception&) {
    }
    co_return !providers.read(offlineStateProvider).isOffline;
}

class DataRefresh::State final : public ViewState<DataRefresh> {
    void opened() override {
        line_ = providers().listen([this] { planNextCheck(); }, offlineStateProvider);
        answers_ = providers().listen([this] { planNextCheck(); }, isMissingAnswersProvider);
        refreshEveryMinute();
        day_ = providers().listen([this] { buildAgain(context().part()->stage().root()); }, todayProvider);
    }

    void refreshEveryMinute() {
        // Assigning a new timer replaces the running one, so a call from noteInput starts a full
        // minute afresh.
        everyMinute_ = every(1min, [this] {
            turnDay();
            refreshUnlessLeftAlone();
        });
    }

    // "Aujourd'hui" and "Hier" may stand on any page.
    void turnDay() { providers().set(todayProvider, now().date()); }
    static void buildAgain(Part& part) {
        part.buildLater();
        for (Part* child : part.children()) buildAgain(*child);
    }

    // Others have sold meanwhile, here or elsewhere.
    void noteInput() {
        constexpr double aWhile = 30'000;
        // Each input moves lastInput_, even when the function ends here, so the gap between two
        // inputs is measured. Steady typing never gets past this line and leaves the renewal to
        // the minute timer; a click after 40 seconds does.
        if (uptime() - std::exchange(lastInput_, uptime()) < aWhile) return;
        turnDay();
        refreshOldData();
        refreshEveryMinute();  // from now on
    }
    // A program that is left alone burdens nobody's line. Whoever only looks at it then is told from when its data are.
    void refreshUnlessLeftAlone() {
        constexpr double leftAlone = 5 * 60'000;
        const bool isAway = providers().read(offlineStateProvider).isOffline;
        if (isAway) return;
        // Input 4 minutes ago still renews the data. After 6 minutes the time of the last renewal
        // is published instead.
        if (uptime() - lastInput_ < leftAlone) return refreshOldData();
        providers().set(restingSinceProvider, std::optional{refreshed_});
    }
    void refreshOldData() {
        refreshed_ = now();
        providers().set(restingSinceProvider, std::optional<DateTime>{});
        // Whole hours of running time, so the value changes once an hour: 7,500,000 ms give 2.
        providers().set(hourProvider, int(uptime() / 3'600'000));
        refreshAroundReader(providers());
    }

    // A part of the service may stay away while all others answer: then it is asked less and less often.
    void planNextCheck() {
        const bool isAway = providers().read(offlineStateProvider).isOffline;
        if (!isAway && !providers().read(isMissingAnswersProvider)) {
            nextCheck_.stop();
            // The interval falls back to 2 seconds only after two minutes without trouble. A
            // service that keeps coming and going is thus not asked at the fastest pace each time.
            if (!calm_.isRunning()) calm_ = after(2 * longest, [this] { checkInterval_ = shortest; });
        } else {
            calm_.stop();
            // The check itself can change the providers that lead here, so neither a waiting nor a
            // running check may be joined by a second one.
            if (!nextCheck_.isRunning() && !isLooking_)
                nextCheck_ = after(checkInterval_, [this] { start(checkService()); });
        }
    }
    Task<void> checkService() {
        isLooking_ = true;
        const bool isBack = co_await isServiceThere(providers());
        isLooking_ = false;
        // The part may have gone during the wait, and then nothing more is planned.
        if (!isShown()) co_return;
        // While answers are missing the waits grow as 4, 8, 16, 32 and 60 seconds. Offline they
        // stop at 8, and a longer wait from before is cut to 8 too, so a returning line is noticed
        // soon.
        checkInterval_ = std::min<Millis>(2 * checkInterval_, isBack ? longest : longestWhileAway);
        if (isBack && providers().read(isMissingAnswersProvider)) {
            // Lowered before loading, so that a load that fails again can raise it anew and bring
            // the next check.
            providers().set(isMissingAnswersProvider, false);
            loadOldDataAgain(providers());
        }
        planNextCheck();
    }

    View build(Context&) override { return nullptr; }

    static constexpr Millis shortest = 2s, longestWhileAway = 8s, longest = 1min;
    const InputWatch input_{[this](const QEvent&) { noteInput(); }};
    double lastInput_ = uptime();
    DateTime refreshed_ = now();
    Subscription line_, answers_, day_;
    Millis checkInterval_ = shortest;
    Timer nextCheck_, calm_, everyMinute_;
    bool isLooking_ = false;
};
OpenedPart DataRefresh::open() { return openState<DataRefresh>(); }
