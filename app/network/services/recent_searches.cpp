/*
 * Keeps each user's last searches in stored text under a key of their own, and in a provider for
 * display. Adding or removing one goes through changeSearches, which loads the known list, applies
 * a function to it and stores the result if it differs. Forgetting them all stores an empty list
 * directly.
 */
#include "app/network/services/recent_searches.h"

#include "app/core/secure_storage.h"
#include "app/core/session_store.h"
#include "app/network/services/feed.h"

namespace {

constexpr int mostKept = 8;

QString keyOf(qint64 user) { return QString{"tolvi_recherches_recentes_%1"}.arg(user); }

// The provider is set first, so the list shows without waiting for storage. An empty list is
// passed on as no text at all, not as "[]".
void storeSearches(const Providers& providers, const QStringList& searches) {
    providers.setData(recentSearchesProvider, searches);
    keepText(keyOf(providers.read(currentUserProvider)),
             searches.isEmpty() ? std::nullopt : std::optional{QString::fromUtf8(writeJson(searches))});
}

// The searches of earlier days may still be loading, so they are waited for and not overwritten.
// Another user may have signed in by then, and doesn't get this one's search.
Task<void> changeSearches(Providers providers, std::function<QStringList(const QStringList& known)> changed) {
    const qint64 user = providers.read(currentUserProvider);
    // If the load fails with ChannelFailure, the change is applied to an empty list.
    QStringList known;
    try {
        known = co_await providers.load(recentSearchesProvider);
    } catch (const ChannelFailure&) {
    }
    if (providers.read(currentUserProvider) != user) co_return;
    const QStringList searches = changed(known);
    if (searches != known) storeSearches(providers, searches);
}

}  // namespace

const Loader<QStringList> recentSearchesProvider{[](Ref ref) -> Task<QStringList> {
    const auto stored = co_await readStoredText(keyOf(ref.watch(currentUserProvider)));
    // Missing or unreadable text gives an empty list, and a longer one is cut to mostKept.
    const auto searches = stored ? tryParseJson(stored->toUtf8()) : std::nullopt;
    co_return searches ? textsIn(*searches).mid(0, mostKept) : QStringList{};
}};

QStringList withSearch(const QStringList& known, const QString& text) {
    const QString search = text.trimmed();
    // A single character, or nothing after trimming, leaves the list as it is.
    if (search.size() < 2) return known;
    // With "iph" and "samsung" known, "iphone" gives "iphone", "samsung"; searching "iph" again
    // then drops "iphone". Case is ignored.
    QStringList searches{search};
    for (const QString& each : known)
        if (!each.startsWith(search, Qt::CaseInsensitive) && !search.startsWith(each, Qt::CaseInsensitive))
            searches += each;
    return searches.mid(0, mostKept);
}

void searchFor(const Providers& providers, const QString& text) {
    FeedChoice choice = providers.read(feedChoiceProvider);
    choice.text = text;
    // The feed gets the text as typed, at once; remembering it goes on in the background.
    providers.set(feedChoiceProvider, choice);
    start(changeSearches(providers, [text](const QStringList& known) { return withSearch(known, text); }));
}

void forgetSearch(const Providers& providers, const QString& text) {
    start(changeSearches(providers, [text](QStringList known) {
        known.removeAll(text);
        return known;
    }));
}

void forgetAllSearches(const Providers& providers) { storeSearches(providers, {}); }
