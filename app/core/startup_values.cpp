/*
 * Remembers the chosen shop and the chosen view between runs. Loaders read both from the key
 * store, providers show what is loaded so far, and the setters change the loaded value first and
 * then store it. Waiting at the start is limited, so that a slow key store doesn't hold up the
 * first screen.
 */
#include "app/core/startup_values.h"

#include "app/core/secure_storage.h"
#include "engine/timeout.h"

constexpr auto spaceKey = "tolvi_espace_actif";
constexpr auto counterViewKey = "tolvi_vue_caisse";
constexpr Millis patience = 2s;

const Loader<std::optional<qint64>> storedSpace{[](Ref) -> Task<std::optional<qint64>> {
    const auto text = co_await storedTextOrNone(spaceKey);
    bool isNumber = false;
    // Missing, empty or otherwise unreadable text leaves isNumber false and gives none, not shop
    // 0.
    const qint64 id = text.value_or(QString{}).toLongLong(&isNumber);
    co_return isNumber ? std::optional{id} : std::nullopt;
}};

const Loader<std::optional<bool>> storedCounterView{[](Ref) -> Task<std::optional<bool>> {
    const auto text = co_await storedTextOrNone(counterViewKey);
    co_return text ? std::optional{*text == u"1"} : std::nullopt;
}};

template <class T>
static std::optional<T> soFar(const Loaded<std::optional<T>>& loaded) {
    return loaded.hasData() ? *loaded : std::nullopt;
}

const Provider<std::optional<qint64>> activeSpaceIdProvider{[](Ref& ref) { return soFar(ref.watch(storedSpace)); }};

Task<std::optional<qint64>> loadActiveSpace(Providers providers) {
    // Two cases become the same none here: the key store didn't answer in time, or it holds no
    // shop.
    co_return (co_await withTimeout(patience, providers.load(storedSpace))).value_or(std::nullopt);
}

void setActiveSpace(const Providers& providers, std::optional<qint64> id) {
    providers.setData(storedSpace, id);
    keepText(spaceKey, id ? std::optional{QString::number(*id)} : std::nullopt);
}

void rereadActiveSpace(const Providers& providers) { providers.invalidate(storedSpace); }

const Provider<std::optional<bool>> counterViewChoiceProvider{
    [](Ref& ref) { return soFar(ref.watch(storedCounterView)); }};

void setCounterViewChoice(const Providers& providers, bool isCounterView) {
    providers.setData(storedCounterView, isCounterView);
    keepText(counterViewKey, isCounterView ? "1" : "0");
}

Task<void> readStartupValues(Providers providers) {
    const auto counterView = withTimeout(patience, providers.load(storedCounterView));
    // The results are dropped: the loaders keep them for the providers above.
    co_await loadActiveSpace(providers);
    co_await counterView;
}
