#include "app/network/parts/listing_rows.h"

#include "app/kit/buttons.h"
#include "app/kit/loading_effects.h"
#include "app/kit/theme.h"
#include "app/network/parts/listing_card.h"
#include "app/network/services/listing_facts.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"

namespace {

View cardOf(const PublicationModel& listing) {
    return isArrival(listing) ? View{ArrivalCard{listing}} : View{ListingCard{listing}};
}

View strip(std::vector<View> cards) {
    constexpr double cardWidth = 168;
    Row row{.gap = gap12, .across = Across::Stretch};
    for (View& card : cards) row.children.push_back(Box{.width = cardWidth, .child = std::move(card)});
    return Scroll{.direction = Qt::Horizontal, .child = row};
}

}  // namespace

View ListingRows::build(Context& context) const {
    const int columns = themeOf(context).isTouch ? 2 : 3;
    const auto row = [all = listings, columns](int index) -> View {
        Row cards{.gap = gap12, .across = Across::Stretch};
        for (size_t i = size_t(index) * columns; i < size_t(index + 1) * columns; ++i)
            cards.children.push_back(Expanded{i < all->size() ? cardOf((*all)[i]) : Box{}});
        return cards;
    };
    const int count = (int(listings->size()) + columns - 1) / columns;
    return Rows{.count = count, .gap = gap12, .usualHeight = 360, .row = row};
}

View ListingStrip::build(Context&) const {
    std::vector<View> cards;
    for (const PublicationModel& listing : listings) cards.push_back(keyed(quint64(listing.id), ListingCard{listing}));
    return strip(std::move(cards));
}

View ListingStripSkeleton::build(Context&) const { return strip(std::vector<View>(4, ListingCardSkeleton{})); }

View SectionFailure::build(Context& context) const {
    const Theme& theme = themeOf(context);
    return Row{
        .gap = gap8,
        .children = {
            Icon{"triangle-alert", 16, theme.mutedText},
            Shrinking{Text{message, {.color = theme.mutedText, .maxLines = 2}}},
            AppButton{.label = "Réessayer", .look = ButtonLook::Outline, .size = ButtonSize::Small, .onTap = onRetry}}};
}
