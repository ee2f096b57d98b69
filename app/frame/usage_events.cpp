#include "app/frame/usage_events.h"

#include "app/core/api_client.h"
#include "app/core/session.h"
#include "app/records/value.h"

const Loader<QStringList> usageHabitsProvider{[](Ref ref) -> Task<QStringList> {
    const ApiClient client = ref.watch(apiClientProvider);
    QStringList paths;
    if (!ref.read(sessionProvider).session) co_return paths;
    try {
        const Json answer = co_await client.getJson("/usage/habitudes");
        for (const Json& habit : objectsIn(jsonAt(answer, "data")))
            if (const auto path = looseText(jsonAt(habit, "ecran"))) paths += *path;
    } catch (...) {
        paths.clear();
    }
    co_return QStringList{paths};
}};
