/*
 * Shows the formatted count as a badge in the accent colour, or nothing without a counter or below
 * 1.
 */
#include "app/frame/waiting_count.h"

#include "app/kit/badges.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"

View WaitingCount::build(Context& context) const {
    const qint64 waiting = count ? count(context) : 0;
    return waiting < 1 ? View{} : AppBadge{formatCount(waiting), themeOf(context).accent};
}
