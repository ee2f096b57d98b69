/*
 * Turns a record's photo path into a media URL and shows it as a picture, with themed views for
 * loading and failure.
 */
#include "app/kit/photos.h"

#include "app/core/media_url.h"
#include "app/kit/loading_effects.h"
#include "app/kit/theme.h"

View NetworkPhoto::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View none =
        Box{.fill = theme.muted, .radius = radius, .child = Aligned{.child = Icon{emptyIcon, 34, theme.mutedText}}};
    // A path that gives no URL becomes an empty address, not an error; the box keeps its size
    // either way.
    return Box{.width = width,
               .height = height,
               .child = Picture{.address = resolveMediaUrl(path).value_or(QString{}),
                                .fit = fit,
                                .decodeSize = decodeSize,
                                .radius = radius,
                                .placeholder = PulsingPlaceholder{.radius = radius},
                                .failure = none,
                                .spokenLabel = spokenLabel}};
}
