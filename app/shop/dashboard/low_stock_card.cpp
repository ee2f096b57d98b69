/*
 * Lists the first articles that stockAlertsProvider reports, with what is left against their
 * minimum, and opens the stock page on them. The banner of the dashboard uses the same
 * openLowStock, so both lead to the same place.
 */
#include "app/shop/dashboard/low_stock_card.h"

#include "app/kit/screen.h"
#include "app/shop/services/stock.h"

constexpr size_t mostListed = 5;

static View articleRow(const ArticleStockModel& article) {
    // produit may be missing, and a general word then takes the place of the name.
    const QString name = article.produit ? article.produit->nom : "Produit";
    const QString left = formatCount(article.quantite) + " / " + formatCount(article.quantiteMinimale);
    return Row{
        .gap = gap12,
        .children = {Expanded{Text{name, {.maxLines = 2}}}, AppBadge{.label = left, .variant = BadgeVariant::Contour}}};
}

void openLowStock(const Context& from) {
    // The filter is set before the page opens, so that it comes up with the articles at their
    // threshold.
    showStockOf(from.providers(), {}, FiltreStock::seuil);
    goOrPush(from, "/stock");
}

View LowStockCard::build(Context& context) const {
    const auto& low = context.watch(stockAlertsProvider);
    // A load that is running or has failed looks the same as no alert: the card is absent.
    if (!low.hasData() || low->empty()) return {};
    const Theme& theme = themeOf(context);
    const TextStyle title{.size = theme.text.large, .weight = 500, .maxLines = 2};
    const View heading = Column{.gap = 2,
                                .children = {Row{.gap = gap8,
                                                 .children = {Icon{"triangle-alert", 18, theme.destructive},
                                                              Expanded{Text{"Stock sous le seuil", title}}}},
                                             Text{formatCountOf(low->size(), "référence") + " à réapprovisionner.",
                                                  {.color = theme.mutedText}}}};
    Column rows{.gap = gap8};
    // Only the rows stop at mostListed. The heading counts the whole list, so 12 alerts give "12"
    // there and five rows here.
    for (size_t i = 0; i < std::min(low->size(), mostListed); ++i) rows.children.push_back(articleRow((*low)[i]));
    const View more =
        Row{.children = {AppButton{
                .label = "Voir le stock", .look = ButtonLook::Outline, .size = ButtonSize::Small, .onTap = [context] {
                    openLowStock(context);
                }}}};
    return BorderedCard{.child = Column{.gap = gap12, .children = {heading, rows, more}}};
}
