#include "app/core/paged_list.h"

#include "app/core/navigation.h"

namespace {

struct Reading {
    QString location;
    ListIdentity list = nullptr;
    bool operator==(const Reading&) const = default;
};
const Provider<Reading> readingProvider{[](Ref&) { return Reading{}; }};

}  // namespace

void noteReadFurther(const Providers& providers, ListIdentity list) {
    providers.set(readingProvider, {currentLocation(providers), list});
}

void noteBegun(const Providers& providers, ListIdentity list) {
    if (providers.read(readingProvider).list == list) providers.set(readingProvider, {});
}

bool isListReadFurther(const Providers& providers) {
    const Reading& reading = providers.read(readingProvider);
    return reading.list && reading.location == currentLocation(providers);
}
