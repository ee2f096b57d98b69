#include "app/core/paged_list.h"

#include "app/core/navigation.h"

namespace {

struct Reading {
    QString location;
    ListIdentity list = nullptr;
    double noted = 0;
    bool operator==(const Reading&) const = default;
};
const Provider<Reading> readingProvider{[](Ref&) { return Reading{}; }};

}  // namespace

void noteReadFurther(const Providers& providers, ListIdentity list) {
    providers.set(readingProvider, {currentLocation(providers), list, uptime()});
}

void noteLeft(const Providers& providers, ListIdentity list) {
    if (providers.read(readingProvider).list == list) providers.set(readingProvider, {});
}

bool isListReadFurther(const Providers& providers) {
    constexpr double longestReading = 5 * 60'000;  // who is at the top again has to see what others do
    const Reading& reading = providers.read(readingProvider);
    return reading.list && reading.location == currentLocation(providers) && uptime() - reading.noted < longestReading;
}
