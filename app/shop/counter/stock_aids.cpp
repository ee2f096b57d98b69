/*
 * Draws what the stock can tell beside a sale: articles to pick, single devices, other shops that
 * hold a model, margins, and the noted condition of devices. The article panel keeps state: a
 * search text, and a StockInSight that filters the list and holds its order; the other parts work
 * their view out afresh from their fields and the providers they watch. Picks go back through the
 * owner's callbacks, so nothing here changes the sale itself. The margin and the condition of a
 * line both rest on devicesOnLine, which matches the line's numbers with the devices in the lots.
 */
#include "app/shop/counter/stock_aids.h"

#include "app/core/openers.h"
#include "app/kit/chips.h"
#include "app/kit/screen.h"
#include "app/kit/search_field.h"
#include "app/network/services/market.h"
#include "app/shop/counter/stock_in_sight.h"
#include "app/shop/counter/trade_in.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/services/basket_lines.h"
#include "engine/views/scroll.h"
#include "engine/views/stage.h"
#include "engine/views/tab_stops.h"

namespace {

View titled(const QString& title, View content) {
    return Column{.gap = gap8, .children = {Text{title, {.weight = 600}}, std::move(content)}};
}

View chips(std::vector<View> all) { return Wrap{.gap = gap8, .rowGap = gap8, .children = std::move(all)}; }

}  // namespace

// --- Models in stock

class InStockModelPanel::State final : public ViewState<InStockModelPanel> {
    void opened() override { search_ = view().search; }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        // This must be a copy: articles() returns a reference to the list kept in inSight_, which
        // matching() clears and fills again when the search has changed, while articles.empty() is
        // still asked after that.
        const SellableArticles articles = inSight_.articles(context);
        const bool isAskedFor = bool(view().whenEmpty);
        if (articles.empty() && !isAskedFor) return {};
        constexpr size_t fewArticles = 6;  // so few articles need no search
        // Six articles show no search field, seven do. Once something is typed the field stays
        // however few articles are left, or the user couldn't clear the text again.
        const bool isLong = isAskedFor || articles.size() > fewArticles || !search_.text().isEmpty();
        const SellableArticles found = inSight_.matching(context, search_.text());
        const View search = SearchField{.hint = "Chercher un modèle…",
                                        .control = search_,
                                        .text = search_.text(),
                                        .onChanged = [this](const QString&) { showFound(); },
                                        .isSearching = inSight_.isSearching()};
        // The order matters: while a search runs it is too early to say that nothing matches. An
        // empty stock gets here only when the owner has given whenEmpty, because of the return
        // above; what remains is a search without a match.
        const View none = inSight_.isSearching() ? View{LoadingView{}}
                          : articles.empty()     ? view().whenEmpty
                                             : Text{"Aucun modèle en stock ne répond.", {.color = theme.mutedText}};
        const QString depot = otherDepot(context);
        return titled(depot.isEmpty() ? view().title : "Dans le dépôt « " + depot + " »",
                      Column{.gap = gap8, .children = {isLong ? search : View{}, list(theme, found, none, isLong)}});
    }

    // In a low window the list stands below the edge.
    void showFound() {
        // The reveal waits until the frame is done, since only then does the rebuilt list have its
        // new place and height.
        rebuild();
        afterFrame([this] { reveal(*context().part()); });
    }

    // A long list keeps its height while the user searches, so that nothing below it moves. In a low window it leaves
    // room for the next field.
    View list(const Theme& theme, const SellableArticles& found, const View& none, bool isLong) {
        // At the usual row height of 56, 226 holds four rows (4 × 56 + 2) and 142 two and a half
        // (2.5 × 56 + 2); the 2 is the padding of 1 above and below.
        const double longHeight = context().part()->stage().height() < 600 ? 142 : 226;
        // The lazy column asks for rows after this method has returned, so the function holds its
        // own copy of the found articles instead of a reference to the parameter.
        const auto row = [this, found](int i) { return groupedRow(tile(*found[i]), i, int(found.size())); };
        const View rows =
            TabGroup{Scroll{.child = LazyColumn{.count = int(found.size()), .usualHeight = 56, .row = row}}};
        // The height is fixed only for a long list with rows. Without any, the minimum height
        // alone applies, so the box stays as high but can grow with the message; a short list is
        // as high as its rows.
        return Box{.height = isLong && !found.empty() ? std::optional{longHeight} : std::nullopt,
                   .minHeight = isLong ? longHeight : 0,
                   .padding = 1,
                   .fill = theme.card,
                   .border = {theme.hairline},
                   .radius = theme.cardRadius,
                   .child = found.empty() ? View{Box{.padding = gap16, .child = none}} : rows};
    }

    View tile(const SellableArticle& sellable) {
        const ArticleStockModel& article = sellable.article;
        const std::optional<qint64> price = article.prixVenteConseille;
        // The tap keeps its own copy of the article, because the list that this tile was made from
        // may have been replaced by then. An article without a recommended price can be picked too
        // and just shows no value.
        return ActionTile{.icon = lookOf(sellable.kind).icon,
                          .title = sellable.label,
                          .subtitle = formatCount(article.available()) + " en stock",
                          .value = price ? formatMoney(*price) : "",
                          .hasChevron = true,
                          .onTap = [this, article] { view().onPick(article); }};
    }

    TextControl search_;
    StockInSight inSight_{[this] { rebuild(); }};
};
OpenedPart InStockModelPanel::open() { return openState<InStockModelPanel>(); }

// --- Devices and shops to choose from

View StockDeviceChips::build(Context& context) const {
    const auto& stock = context.watch(articleDetailProvider, productId);
    if (!stock.hasData()) return {};
    std::vector<View> offered;
    for (const AppareilModel& device : freeDevices(*stock, {{.imeis = taken}})) {
        const QString colour = device.couleur.value_or(QString{});
        // The callback and the number are copied into the tap, which comes long after this build
        // and its list of devices are gone. The colour is only added to the label; the owner gets
        // the bare number.
        offered.push_back(
            ChoicePill{.label = formatImeiGroups(device.numeroImei) + (colour.isEmpty() ? "" : " · " + colour),
                       .icon = "plus",
                       .onTap = [onPick = onPick, number = *device.numeroImei] { onPick(number); }});
    }
    if (offered.empty()) return {};
    constexpr double fourRows = 4 * 34 + 3 * gap8 + 16;  // four rows and a half, which shows that there are more
    return titled("En stock : touchez celui qui part",
                  Box{.maxHeight = fourRows, .child = Scroll{.child = chips(std::move(offered))}});
}

View NetworkStockChips::build(Context& context) const {
    // Holders are looked up by the product's formatted label, not by its id, so the wording of
    // that label decides what is found.
    const auto& holders = context.watch(stockHoldersProvider, formatProductLabel(product));
    if (!holders.hasData() || holders->empty()) return {};
    // The first four in the order in which the provider gives them are shown; further holders are
    // left out without a hint.
    constexpr size_t mostShown = 4;
    std::vector<View> shops;
    for (const StockHolderRow& holder : *holders | std::views::take(mostShown))
        shops.push_back(ChoicePill{.label = holder.boutique.nom,
                                   .icon = "store",
                                   .onTap = [onPick = onPick, name = holder.boutique.nom] { onPick(name); }});
    const Theme& theme = themeOf(context);
    return Column{.gap = gap8,
                  .children = {Text{"L’ont en stock sur Tolvi", {.size = theme.text.small, .color = theme.mutedText}},
                               chips(std::move(shops))}};
}

// --- Margins

namespace {

View marginNote(const Theme& theme, bool isLoss, const QString& text) {
    const TextStyle style{
        .size = theme.text.small, .weight = isLoss ? 600 : 400, .color = isLoss ? theme.destructive : theme.mutedText};
    return Row{
        .gap = gap8,
        .children = {Icon{isLoss ? "trending-down" : "trending-up", 16, isLoss ? theme.destructive : theme.accent},
                     Expanded{Text{text, style}}}};
}

// The average cost of one unit. It is 0 when the stock doesn't tell it.
qint64 averageCost(const StockToSell& stock, qint64 productId) {
    // Only stock.articles is searched. A product that isn't listed there gives 0, which
    // LineMarginNote takes for an unknown cost and then shows nothing.
    const auto isMeant = [productId](const auto& sellable) { return sellable->article.produitId == productId; };
    const auto found = std::ranges::find_if(stock.articles, isMeant);
    return found == stock.articles.end() ? 0 : (*found)->article.coutMoyen;
}

// The devices come in the order of the lots, not of the numbers. A number without a device in the
// lots is passed over, so the result can be shorter than the numbers; costOf relies on that to
// notice a missing one.
std::vector<AppareilModel> devicesOnLine(const DetailArticleModel& stock, const QStringList& numbers) {
    std::vector<AppareilModel> devices;
    for (const LotModel& lot : stock.lots)
        std::ranges::copy_if(lot.appareils, std::back_inserter(devices), [&numbers](const AppareilModel& device) {
            return device.hasImei() && numbers.contains(*device.numeroImei);
        });
    return devices;
}

// The average cost of these devices. It is 0 unless that of each is known.
qint64 costOf(const Loaded<DetailArticleModel>& stock, const QStringList& numbers) {
    // The numbers must not be empty. While the stock isn't loaded there are no devices, and the
    // comparison of sizes at the end then returns 0 before anything is divided by their count.
    const auto devices = stock.hasData() ? devicesOnLine(*stock, numbers) : std::vector<AppareilModel>{};
    qint64 cost = 0;
    for (const AppareilModel& device : devices) {
        // One unknown price makes the whole average unknown. Counted as 0 beside a device bought
        // for 50000, it would give a cost of 25000 and a margin that is far too high.
        if (device.prixAchat.value_or(0) < 1) return 0;
        cost += *device.prixAchat;
    }
    // Whole numbers are divided, so a fraction is dropped: 50000 and 60001 give 55000.
    return std::ssize(devices) < numbers.size() ? 0 : cost / std::ssize(devices);
}

}  // namespace

View LineMarginNote::build(Context& context) const {
    // This comes first, so that the costs aren't even watched for a user who may not see margins.
    if (!seesMargins(context.watch(sessionProvider))) return {};
    // With numbers on the line only the cost of those devices counts. If one of them is missing,
    // the note disappears rather than fall back on the product's average.
    const qint64 cost = numbers.isEmpty() ? averageCost(context.watch(stockInHandProvider), productId)
                                          : costOf(context.watch(articleDetailProvider, productId), numbers);
    if (cost < 1 || salePrice < 1) return {};
    // A price equal to the cost isn't a loss but a margin of 0. At a cost of 55000, a price of
    // 50000 is told as 5000 less.
    const bool isLoss = salePrice < cost;
    const QString bought = "acheté " + formatMoney(cost);
    return marginNote(themeOf(context), isLoss,
                      isLoss ? "Vendu à perte : " + bought + ", soit " + formatMoney(cost - salePrice) + " de moins."
                             : "Marge " + formatMoney(salePrice - cost) + " par appareil (" + bought + ").");
}

// Both prices come from the owner, and 0 stands for one that isn't known yet; the note then stays
// away.
View DeviceMarginNote::build(Context& context) const {
    if (purchasePrice < 1 || salePrice < 1) return {};
    const bool isLoss = salePrice < purchasePrice;
    return marginNote(themeOf(context), isLoss,
                      isLoss
                          ? "Vendu à perte : " + formatMoney(purchasePrice - salePrice) + " de moins que le prix payé."
                          : "Marge " + formatMoney(salePrice - purchasePrice) + " par appareil.");
}

// --- The state of devices

View DeviceConditionSummary::build(Context& context) const {
    if (line.offStock || line.imeis.isEmpty()) return {};
    const auto& stock = context.watch(articleDetailProvider, line.product.id);
    if (!stock.hasData()) return Box{.height = themeOf(context).controlHeight - 8};  // nothing moves when it comes
    const std::vector<AppareilModel> devices = devicesOnLine(*stock, line.imeis);
    if (devices.empty()) return {};
    // Only devices with a described condition are named, each by its number when the line has
    // several. So one known condition out of two shows alone, and “État non précisé” means that
    // none is known.
    QStringList known;
    for (const AppareilModel& device : devices)
        if (const QString condition = describeDeviceCondition(device); !condition.isEmpty())
            known += (devices.size() > 1 ? formatImeiGroups(device.numeroImei) + " : " : "") + condition;
    const Theme& theme = themeOf(context);
    const View text = Text{known.isEmpty() ? "État non précisé" : known.join(" — "),
                           {.size = theme.text.small, .color = theme.mutedText, .maxLines = 4}};
    const View tell = AppButton{.label = known.isEmpty() ? "Préciser" : "Modifier",
                                .look = ButtonLook::Ghost,
                                .size = ButtonSize::Small,
                                .spokenLabel = known.isEmpty() ? "Préciser l’état" : "Modifier l’état",
                                .onTap = [context, product = line.product, devices] {
                                    start(openDeviceConditions(context, product, devices));
                                }};
    // Everyone sees the condition, but the button to change it appears only for users with access
    // to the stock.
    return Row{.gap = gap8, .children = {Expanded{text}, entersStock(context) ? tell : View{}}};
}
