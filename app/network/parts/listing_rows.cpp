/*
 * Lays out many listings, either as a column of rows or as a strip that scrolls sideways.
 * ListingRows first works out where each row begins, then builds a row when LazyColumn asks for
 * its index. The strips build all their cards at once, so they suit short lists.
 */
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "app/network/parts/listing_parts.h"
#include "app/network/services/listing_facts.h"

namespace {

// Shared with the skeleton, so that the cards keep their width when they replace it.
constexpr double narrowCard = 168;

View strip(std::vector<View> cards, double cardWidth) {
    Row row{.gap = gap12, .across = Across::Stretch};
    for (View& card : cards) row.children.push_back(Box{.width = cardWidth, .child = std::move(card)});
    return Scroll{.direction = Qt::Horizontal, .child = row};
}

template <class Card>
std::vector<View> cardsOf(const std::vector<PublicationModel>& listings) {
    std::vector<View> cards;
    // The key is the listing's id, so ids must differ within a strip. The number of cards so far
    // gives each entrance its turn, from 0.
    for (const PublicationModel& listing : listings)
        cards.push_back(keyed(quint64(listing.id), StaggeredEntrance{int(cards.size()), Card{listing}}));
    return cards;
}

// The index at which each row begins, and the one at which the last row ends.
std::vector<size_t> cutIntoRows(const std::vector<PublicationModel>& listings, size_t columns) {
    // With 3 columns, four sales, an arrival and a sale give 0, 3, 4, 5, 6: four rows. An empty
    // list gives only 0, hence no row.
    std::vector<size_t> cuts{0};
    for (size_t i = 1; i < listings.size(); ++i)
        if (i - cuts.back() == columns || isArrival(listings[i]) || isArrival(listings[i - 1])) cuts.push_back(i);
    if (!listings.empty()) cuts.push_back(listings.size());
    return cuts;
}

}  // namespace

View ListingRows::build(Context& context) const {
    const size_t columns = themeOf(context).isTouch ? 2 : 3;
    const std::vector<size_t> cuts = cutIntoRows(*listings, columns);
    const int count = int(cuts.size()) - 1;
    // Called after build has returned, so it holds copies and a share in the list.
    const auto row = [all = listings, columns, cuts](int index) -> View {
        const size_t begin = cuts[size_t(index)], end = cuts[size_t(index) + 1];
        if (isArrival((*all)[begin])) return ArrivalCard{(*all)[begin]};
        Row cards{.gap = gap12, .across = Across::Stretch};
        // Runs to the full number of columns, not to end: empty boxes fill a short row, so its
        // cards don't widen.
        for (size_t i = begin; i < begin + columns; ++i)
            cards.children.push_back(Expanded{i < end ? View{ListingCard{(*all)[i]}} : Box{}});
        return cards;
    };
    return LazyColumn{.count = count, .gap = gap12, .usualHeight = 360, .row = row};
}

View ListingStrip::build(Context&) const { return strip(cardsOf<ListingCard>(listings), narrowCard); }

View ArrivalStrip::build(Context&) const { return strip(cardsOf<ArrivalCard>(listings), 280); }

View ListingStripSkeleton::build(Context&) const {
    return strip(std::vector<View>(4, ListingCardSkeleton{}), narrowCard);
}

View SectionFailure::build(Context& context) const {
    const Theme& theme = themeOf(context);
    return Row{.gap = gap8,
               .children = {Icon{"triangle-alert", 16, theme.mutedText},
                            Shrinking{Text{message, {.color = theme.mutedText, .maxLines = 2}}},
                            AppButton{.label = "Réessayer",
                                      .look = ButtonLook::Outline,
                                      .size = ButtonSize::Small,
                                      .spokenLabel = what.isEmpty() ? QString{} : "Réessayer : " + what,
                                      .onTap = onRetry}}};
}
