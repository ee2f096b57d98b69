#include "app/core/paged_list.h"

namespace {

struct Reading {
    ListIdentity list = nullptr;
    std::function<void(const Providers&)> keep = {};  // has the list in hand stand for what is asked now
    double noted = 0;
};
const Provider<Reading> readingProvider{[](Ref&) { return Reading{}; }};

}  // namespace

void noteReadFurther(const Providers& providers, ListIdentity list, std::function<void(const Providers&)> keep) {
    providers.set(readingProvider, {list, std::move(keep), uptime()});
}

void noteLeft(const Providers& providers, ListIdentity list) {
    if (providers.read(readingProvider).list == list) providers.set(readingProvider, {});
}

void refreshAroundReader(const Providers& providers) {
    constexpr double longestReading = 5 * 60'000;  // who is at the top again has to see what others do
    providers.flush();                             // what the shop itself has changed is loaded again all the same
    providers.loadAgainWhatIsOld();
    const Reading& reading = providers.read(readingProvider);
    if (reading.list && uptime() - reading.noted < longestReading) reading.keep(providers);
}
