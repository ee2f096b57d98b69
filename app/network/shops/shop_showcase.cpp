#include "app/network/shops/shop_showcase.h"

#include "app/kit/badges.h"
#include "app/kit/collapsible.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/network/parts/listing_card.h"
#include "app/network/shops/shop_pictures.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"

namespace {

View place(const BoutiqueModel& shop, const Theme& theme) {
    QStringList names{shop.quartier.value_or(QString{}), shop.ville.value_or(QString{})};
    names.removeAll({});
    if (names.isEmpty()) return {};
    return Row{.gap = gap4,
               .children = {Icon{"map-pin", 14, theme.mutedText},
                            Shrinking{Text{names.join(", "), {.color = theme.mutedText, .maxLines = 2}}}}};
}

// There may be hundreds: only those in sight are built.
View listings(const std::vector<PublicationModel>& all, int columns) {
    const auto shared = std::make_shared<const std::vector<PublicationModel>>(all);
    const auto row = [shared, columns](int index) -> View {
        Row cards{.gap = gap12, .across = Across::Stretch};
        for (size_t i = size_t(index) * columns; i < size_t(index + 1) * columns; ++i)
            cards.children.push_back(Expanded{i < shared->size() ? View{ListingCard{(*shared)[i]}} : Box{}});
        return cards;
    };
    const int count = (int(all.size()) + columns - 1) / columns;
    return PageSection{{.title = "Ses annonces"}, Rows{.count = count, .gap = gap12, .usualHeight = 360, .row = row}};
}

}  // namespace

View ShopShowcase::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const BoutiqueModel& shop = page.boutique;
    const View name =
        Row{.gap = gap4,
            .children = {Shrinking{Text{shop.nom, {.size = theme.text.extraLarge, .weight = 700, .maxLines = 2}}},
                         shop.estVerifiee ? View{VerifiedMark{VerifiedMark::Size::Entete}} : View{}}};
    const QString owner = page.proprietaire ? page.proprietaire->nom : QString{};
    const QString about = page.proprietaire ? page.proprietaire->description.value_or(QString{}) : QString{};
    const View texts = Column{
        .gap = gap4, .children = {name, owner.isEmpty() ? View{} : Text{owner, {.maxLines = 2}}, place(shop, theme)}};
    return Column{
        .gap = gap16,
        .across = Across::Stretch,
        .children = {ShopPictures{shop}, texts, about.isEmpty() ? View{} : ExpandableText{about}, ways,
                     page.publications.empty() ? View{} : listings(page.publications, theme.isTouch ? 2 : 3)}};
}
