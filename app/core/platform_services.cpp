/*
 * Asks a channel, through a loader keyed by its name, whether its service is offered; a
 * ChannelFailure counts as no, and so does an answer still awaited while a view is built.
 */
#include "app/core/platform_services.h"

const Loader<bool, QString> offerProvider{[](Ref, QString channel) -> Task<bool> {
    try {
        co_return co_await askPlatform(channel, "isOffered") == true;
    } catch (const ChannelFailure&) {
        co_return false;
    }
}};

bool isOffered(const Context& context, const char* channel) {
    const auto& offer = context.watch(offerProvider, QString{channel});
    return offer.hasData() && *offer;
}

Task<bool> isOffered(Providers providers, QString channel) { return providers.load(offerProvider, channel); }
