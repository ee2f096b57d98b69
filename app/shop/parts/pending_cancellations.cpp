/*
 * Keeps the paths of running cancellations in one shared set: each is entered before its
 * cancellation is awaited and taken out once that ends.
 */
#include "app/shop/parts/pending_cancellations.h"

#include <QScopeGuard>

const Provider<std::set<QString>> pendingCancellationsProvider{[](Ref&) { return std::set<QString>{}; }};

Task<void> notingCancellation(Providers providers, QString path, Task<void> cancellation) {
    const auto change = [&providers](const std::function<void(std::set<QString>&)>& how) {
        std::set<QString> all = providers.read(pendingCancellationsProvider);
        how(all);
        providers.set(pendingCancellationsProvider, std::move(all));
    };
    change([&path](auto& all) { all.insert(path); });
    // Runs on an exception, too; otherwise the record would stay marked as being cancelled.
    const auto end = qScopeGuard([&] { change([&path](auto& all) { all.erase(path); }); });
    co_await cancellation;
}
