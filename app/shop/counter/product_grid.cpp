/*
 * Shows the stock that can be sold as a grid of tiles beside a sale, and adds a product to that
 * sale when its tile is clicked. The grid watches the loaded stock, narrows it by the search text
 * and the chosen kind, and cuts the result into rows that fit the width. Rows are built lazily,
 * and loading, failure or an empty result is shown below or in place of them. The search text
 * belongs to the sale, whereas the chosen kind and the scroll position belong to the grid. A
 * change to either filter goes through one method, which scrolls back to the first results and
 * rebuilds.
 */
#include "app/shop/counter/product_grid.h"

#include <cmath>

#include "app/kit/chips.h"
#include "app/kit/landmark.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "app/kit/search_field.h"
#include "app/shop/counter/basket_line_card.h"
#include "app/shop/counter/stock_in_sight.h"
#include "app/shop/counter/trade_in.h"
#include "engine/views/spoken.h"
#include "engine/views/tab_stops.h"

namespace {

// Tiles have fixed heights, so that the lazy column knows what to expect of a row and the waiting
// tiles are as high as the real ones.
constexpr double tileHeight = 236, lowTileHeight = 96, widestTile = 190, gapBetweenTiles = gap12, besideTiles = gap12;

using Sellable = std::shared_ptr<const SellableArticle>;

// Two tiles are equal only if they point to the same sale and the same article object; an article
// loaded anew makes a different tile, even with equal contents. The tile doesn't own the sale,
// which has to outlive it.
struct ProductTile {
    OpenSale* sale;
    Sellable sellable;
    bool isLow;  // without its picture
    bool operator==(const ProductTile&) const = default;
    class State;
};

class ProductTile::State : public ViewState<ProductTile> {
    // `add` and `build` both dereference the article's `produit` without a test, so only articles
    // that have one may be given to a tile.
    const ArticleStockModel& article() const { return view().sellable->article; }

    Task<void> add() {
        // The mark lasts as long as this variable, thus until the sale has finished adding. It
        // needs its name: a temporary would be gone before the wait begins.
        const auto adding = markMeanwhile(isBeingAdded_);
        // `addFromGrid` takes the product by value, so it keeps its own copy even if the stock is
        // loaded again meanwhile.
        co_await view().sale->addFromGrid(*article().produit);
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const ProduitModel& product = *article().produit;
        const auto [name, storage] = titleOf(product);
        // The spaces within the storage part don't break: "iPhone 12" with "128 Go" can wrap
        // before the dash, but the dash, 128 and Go stay together.
        const QString title = storage.isEmpty() ? name : name + " " + QString{"— " + storage}.replace(' ', QChar::Nbsp);
        const QString count = formatCount(article().available());
        const TextStyle small{
            .size = theme.text.extraSmall, .weight = 600, .color = theme.mutedText, .maxLines = 2, .lineHeight = 1.2};
        TextStyle tag = small;
        tag.color = theme.accent;
        const View mark = isBeingAdded_ ? View{Spinner{16, theme.accent}} : Icon{"plus", 16, theme.accent};
        const View texts =
            Column{.gap = gap4,
                   .across = Across::Start,
                   .children = {product.marque ? View{Text{product.marque->nom.toUpper(), small}} : View{},
                                Text{title, {.weight = 600, .maxLines = 4, .lineHeight = 1.25}},
                                product.suiviImei ? View{Text{"IMEI", tag}} : View{}}};
        // An article without a usual price, or with a negative one, is shown at 0.
        const qint64 usual = std::max<qint64>(article().usualPrice().value_or(0), 0);
        const View price =
            Row{.gap = gap4,
                .children = {Expanded{Text{formatMoney(usual), {.weight = 700, .equalFigures = true, .shrinks = true}}},
                             mark}};
        // The card around both layouts; the whole of it is one button. Its inner radius is smaller
        // by 1 because the padding of 1 sets the content inside the border. The references it
        // captures are good only during this build, while the tap handler keeps nothing but
        // `this`.
        const auto frame = [&](double height, const View& content) {
            return Box{.height = height,
                       .padding = 1,
                       .fill = theme.card,
                       .border = {theme.hairline},
                       .radius = theme.cardRadius,
                       .child = Tap{.onTap = [this] { start(add()); },
                                    .spokenLabel = title + ", " + count + " en stock, ajouter au panier",
                                    .hidesChildText = true,
                                    .radius = theme.cardRadius - 1,
                                    .child = content}};
        };
        // The low tile does without picture, brand and IMEI tag. The count, otherwise on the
        // picture, moves beside the name.
        if (view().isLow) {
            const View name = Text{title, {.size = theme.text.small, .weight = 600, .maxLines = 3, .lineHeight = 1.25}};
            const View top =
                Row{.gap = gap4, .across = Across::Start, .children = {Expanded{name}, pill(count, theme)}};
            return frame(lowTileHeight,
                         Box{.padding = {gap12, gap8}, .child = Column{.children = {Expanded{top}, price}}});
        }
        const View content = Column{.children = {picture(count, theme),
                                                 Expanded{Box{.padding = {gap12, gap8, gap12, 0}, .child = texts}},
                                                 Box{.padding = {gap12, gap4, gap12, gap12}, .child = price}}};
        return frame(tileHeight, content);
    }

    static View pill(const QString& count, const Theme& theme) {
        const TextStyle figure{.size = theme.text.extraSmall, .weight = 700, .lineHeight = 1, .equalFigures = true};
        return Box{.padding = {gap8, gap4},
                   .fill = theme.card,
                   .border = {theme.hairline},
                   .radius = 10,
                   .child = Text{count, figure}};
    }

    View picture(const QString& count, const Theme& theme) const {
        // The same inner radius as in the frame, so that the upper corners of the picture follow
        // the card. The lower ones are square, as the text comes right below.
        const double round = theme.cardRadius - 1;
        return Box{.height = 80,
                   .fill = theme.muted,
                   .radius = {round, round, 0, 0},
                   .child = Stack{{Aligned{.child = Icon{lookOf(view().sellable->kind).icon, 28, theme.mutedText}},
                                   Pinned{.top = gap8, .right = gap8, .child = pill(count, theme)}}}};
    }

    bool isBeingAdded_ = false;
};

// There are as many columns as are needed to keep every tile below its greatest width.
int columnsIn(double width) {
    // For n columns, n tiles and n - 1 gaps fill the width, hence the gap added to both sides of
    // the division. With a gap of 12, a width of 796 gives 808 / 202 = 4 columns of exactly 190;
    // at 800 it takes 5, of 150.4 each. There is at least one, since `TileRows` divides by the
    // result.
    return std::max(1, int(std::ceil((width + gapBetweenTiles) / (widestTile + gapBetweenTiles))));
}

// Two rows of placeholders. They use the same column count as the real tiles, so the grid keeps
// its shape when those arrive.
struct WaitingTiles {
    double height;
    View build(Context&) const {
        return Measured{[height = height](Context&, QSizeF room) -> View {
            const int columns = columnsIn(room.width());
            return Grid{.columns = columns,
                        .gap = gapBetweenTiles,
                        .rowGap = gapBetweenTiles,
                        .children = std::vector<View>(2 * columns, CardSkeleton{height})};
        }};
    }
};

// The found articles, cut into rows once the width is known.
struct TileRows {
    OpenSale* sale;
    SellableArticles articles;
    bool isLow;

    View build(Context&) const {
        // Works on a copy, and the function for the rows copies that again, because rows are asked
        // for after this view is gone.
        return Measured{[all = *this](Context&, QSizeF room) -> View {
            const int columns = columnsIn(room.width());
            // Division rounded up: 11 articles in 4 columns make (11 + 3) / 4 = 3 rows, beginning
            // with articles 0, 4 and 8.
            const int count = (int(all.articles.size()) + columns - 1) / columns;
            return LazyColumn{.count = count,
                              .gap = gapBetweenTiles,
                              .usualHeight = all.isLow ? lowTileHeight : tileHeight,
                              .row = [=](int row) { return all.rowOf(row * columns, columns); }};
        }};
    }

    // Another article is another tile: a click that was meant for the last one isn't taken.
    View tileOf(const Sellable& article) const {
        return keyed(article->article.produitId, ProductTile{sale, article, isLow});
    }

    View rowOf(int first, int columns) const {
        Row tiles{.gap = gapBetweenTiles};
        // The last row is filled up with empty boxes, so that its tiles are as wide as those
        // above: with 11 articles in 4 columns it holds three tiles and one blank.
        for (int i = first; i < first + columns; ++i)
            tiles.children.push_back(Expanded{i < int(articles.size()) ? tileOf(articles[i]) : Box{}});
        return tiles;
    }
};

}  // namespace

class ProductGrid::State : public ViewState<ProductGrid> {
    void opened() override {
        // Listens to the control and not to the field, so a text that the sale sets itself narrows
        // the grid as well. That is why the search field's own `onChanged` does nothing.
        searching_ = search().listen([this] { narrow(); });
    }
    const TextControl& search() const { return view().sale->stockSearch; }

    // The kind is set before the text, as a change of text may call `narrow` at once through the
    // listener. The call at the end is for a text that stays the same, as when a chip is clicked.
    void narrowTo(const QString& text, std::optional<Rayon> kind) {
        kind_ = kind;
        search().setText(text);
        narrow();
    }
    void narrow() {
        // Scrolls up at most to where the title is just out of sight, and never down: with a title
        // 80 high, an offset of 600 becomes 80 and one of 30 stays.
        scroll_.jumpTo(std::min(scroll_.offset(), title_->bounds().height()));  // what is found begins there
        rebuild();
    }

    View build(Context& context) override {
        const auto& stock = context.watch(stockToSellProvider);
        const SellableArticles articles = inSight_.articles(context);
        // Comes before the search field, which asks `isSearching` only after the matches for the
        // current text have been requested.
        const View found = products(context, stock, articles);
        const View field = SearchField{.hint = "Rechercher un produit (iPhone 12, S23…)",
                                       .control = search(),
                                       .text = search().text(),
                                       .onChanged = [](const QString&) {},
                                       .isSearching = inSight_.isSearching()};
        const View filters = kinds(articles, stock);
        // The padding gives the scroll bar room beside the tiles, and the search field room for its halo.
        const auto part = [](const View& child, double above, double below, const QBrush& fill = {}) {
            return Box{.padding = {gap4, above, besideTiles, below}, .fill = fill, .child = child};
        };
        const bool isLow = view().isLow;
        // In a low window the button for new stock stands beside the search field; otherwise it is
        // in the page header.
        const View search =
            isLow ? View{Row{.gap = gap8, .children = {Expanded{field}, newStock(ButtonLook::Outline)}}} : field;
        const View head = Column{.gap = isLow ? gap8 : gap12, .children = {search, filters}};
        // The head stays in place while tiles scroll beneath it, so it needs the background fill
        // to cover them.
        const StickyHeader articlesBelowHead{part(head, isLow ? gap4 : gap8, gap12, themeOf(context).background),
                                             part(found, 0, gap16)};
        // The title stands outside the sticky head and scrolls away. `title_` marks it so that
        // `narrow` can ask for its height.
        const View all =
            Column{.children = {Landmark{title_, part(isLow ? lowHeader() : header(), 0, isLow ? 0 : gap4)},
                                articlesBelowHead}};
        // The negative padding takes back what `part` adds at the sides: the tiles line up with
        // the rest of the page, while the halo and the scroll bar reach beyond them.
        return Box{.padding = {-gap4, isLow ? -gap4 : 0.0, -besideTiles, 0},
                   .child = Scroll{.control = scroll_, .child = all}};
    }

    Task<void> enterNewStock() {
        if (co_await openNewStockForm(context()))
            showToast(context(), {"Nouveau stock entré. Les IMEI se tapent à la vente."});
    }
    // Gives an empty view to users who don't enter stock, so callers can place it without asking.
    // In a low window only the outlined button shrinks to an icon; the primary one, in the message
    // for an empty stock, keeps its label.
    View newStock(ButtonLook look) {
        if (!entersStock(providers())) return {};
        const char* label = "Nouveau stock";
        const auto enter = [this] { start(enterNewStock()); };
        if (view().isLow && look == ButtonLook::Outline)
            return IconOnlyButton{.icon = "package-plus", .label = label, .look = look, .onTap = enter};
        return AppButton{.label = label, .look = look, .icon = "plus", .onTap = enter};
    }

    QString depotNote() {
        const QString depot = otherDepot(context());
        return depot.isEmpty() ? depot : "Vous voyez le dépôt « " + depot + " ».";
    }
    // A low window shows the page's name in its bar alone. Screen readers say it as the page opens.
    View lowHeader() {
        const QString note = depotNote();
        return Column{.children = {PageTitle{Spoken{.label = "Caisse", .child = Box{}}},
                                   note.isEmpty() ? View{} : Text{note, {.color = themeOf(context()).mutedText}}}};
    }

    View header() {
        const QString note = depotNote();
        // When another depot is in view, saying so takes the place of the usual hint.
        return PageHeader{.title = "Caisse",
                          .subtitle = note.isEmpty() ? "Cliquez sur un produit ou scannez un IMEI, puis F2." : note,
                          .actions = {newStock(ButtonLook::Outline)}};
    }

    View kinds(const SellableArticles& articles, const Loaded<StockToSell>& stock) {
        // A plus follows the count while the service has more stock than was loaded: 200 loaded
        // articles are shown as "200+". The counts are of the articles before search and kind
        // narrow them.
        const QString number = stock.hasData() && stock->hasMore ? "%1+" : "%1";
        std::vector<View> chips;
        const auto add = [&](const QString& label, std::optional<Rayon> kind, qsizetype count) {
            // Only a label with a placeholder is given the count, since `arg` warns when it finds
            // none to replace.
            chips.push_back(ChoicePill{.label = label.contains('%') ? label.arg(formatCount(double(count))) : label,
                                       .isSelected = kind_ == kind,
                                       .look = ChipLook::Filter,
                                       .onTap = [this, kind] { narrowTo(search().text(), kind); }});
        };
        // Until something is loaded, the first chip has no number, because "(0)" would say that
        // the stock is empty.
        const bool isKnown = stock.hasData() || !articles.empty();
        add(isKnown ? "Tous (" + number + ')' : "Tous", std::nullopt, std::ssize(articles));
        for (const auto& [kind, count] : countByKind(articles)) add(lookOf(kind).label + ' ' + number, kind, count);
        if (view().isLow) return ChipRow{.chips = chips, .isChoice = true};
        return TabGroup{.child = Wrap{.gap = gap8, .rowGap = gap8, .children = chips}, .isChoice = true};
    }

    View products(Context& context, const Loaded<StockToSell>& stock, const SellableArticles& articles) {
        const LoadState state = loadStateOf(stock, "Le stock n’a pas pu être chargé.");
        const SellableArticles found = inSight_.matching(context, search().text(), kind_);
        // Whatever is found already stays in sight above the placeholders or the failure message.
        const View tiles = found.empty() ? View{} : TileRows{view().sale, found, view().isLow};
        const auto tilesAnd = [&tiles](const View& rest) -> View {
            return Column{.gap = gapBetweenTiles, .children = {tiles, rest}};
        };
        if (state.isLoading || inSight_.isSearching())
            return tilesAnd(WaitingTiles{view().isLow ? lowTileHeight : tileHeight});
        if (!state.error.isEmpty())
            return tilesAnd(loadFailure(state.error, loadingAgain(context, stockToSellProvider)));
        // Has to come before the test for no matches, which an empty stock would meet too: the
        // user would be told to check the name when there is nothing to sell.
        if (articles.empty())
            return MessageState{
                .icon = "package-open",
                .title = "Rien à vendre en stock",
                .message = "Entrez votre nouveau stock : le modèle et le nombre, les IMEI se tapent à la vente.",
                .actions = {newStock(ButtonLook::Primary)}};
        // The way out clears both the text and the kind, as either may be what hides the products.
        if (found.empty())
            return MessageState{
                .icon = "search",
                .title = "Aucun produit trouvé",
                .message = "Vérifiez le nom, ou scannez l’IMEI à droite.",
                .actions = {AppButton{
                    .label = "Tout afficher", .look = ButtonLook::Outline, .onTap = [this] { narrowTo({}, {}); }}}};
        return tilesAnd({});
    }

    const ScrollControl scroll_;
    const std::shared_ptr<Context> title_ = std::make_shared<Context>();
    Subscription searching_;
    // Nothing stands for all kinds.
    std::optional<Rayon> kind_;
    // Calls back when it has something new to show, and the grid then rebuilds where it stands,
    // without the scrolling of `narrow`.
    StockInSight inSight_{[this] { rebuild(); }};
};
OpenedPart ProductGrid::open() { return openState<ProductGrid>(); }
