/*
 * Turns stock records into a table. modelName, QuantityCell and menuOf each build one kind of cell
 * from an article, and stockTable binds them to columns and opens the reference on a row tap.
 * Nothing here changes stock or keeps state: taps and menu entries start tasks on the page's
 * context. The table is first built in full, then loses its money columns when the session may not
 * see margins.
 */
#include "app/shop/stock/stock_table.h"

#include "app/kit/device_condition.h"
#include "app/kit/popovers.h"
#include "app/kit/screen.h"
#include "app/shop/stock/stock_actions.h"

namespace {

using Article = const ArticleStockModel&;

TableName modelName(Article article) {
    // The product can be absent from a record, and all code below dereferences it, so a
    // placeholder name stands in.
    if (!article.produit) return {"Produit", "—"};
    const ProduitModel& product = *article.produit;
    const QString notes = joinKnown({storageText(product.stockage, product.uniteStockage), product.couleur});
    const QString brand = product.marque ? product.marque->nom : QString{};
    // Avoids naming the brand twice: with brand "Abc", "abc X2" stays as it is and "X2" becomes
    // "Abc X2". Without a brand the text searched for is empty, which every string contains, so
    // the name stands alone with no leading space.
    const bool isNamed = product.nom.contains(brand, Qt::CaseInsensitive);
    return {isNamed ? product.nom : brand + ' ' + product.nom, notes};
}

struct QuantityCell {
    qint64 quantity, threshold;
    bool isLow;
    bool operator==(const QuantityCell&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // Zero and negative quantities take the warning colour. The badge is decided apart from
        // this by isLow, so a low but positive quantity shows the badge beside a normal figure.
        const TextStyle style{
            .weight = 500, .color = quantity > 0 ? QColor{} : theme.destructive, .maxLines = 1, .equalFigures = true};
        const AppBadge low{
            .label = "Seuil " + formatCount(threshold), .color = theme.accents.amber, .icon = "triangle-alert"};
        return Row{.gap = gap8, .children = {isLow ? View{low} : View{}, Text{formatCount(quantity), style}}};
    }
};

View menuOf(const Context& page, Article article) {
    const auto moving = [&](const char* label, const char* icon, SensMouvement way) {
        // The action runs long after this function has returned, so it copies the page, the
        // direction and the product; only the outer lambda, used up right here, may capture by
        // reference.
        return Action{label, icon, [page, way, product = article.produit] { start(moveStock(page, way, product)); }};
    };
    return ActionsMenuButton{{moving("Entrée", "package-plus", SensMouvement::entrer),
                              moving("Sortie", "package-minus", SensMouvement::sortir),
                              moving("Inventaire", "clipboard-check", SensMouvement::ajuster),
                              {"Seuil d’alerte", "bell", [page, article] { start(changeThreshold(page, article)); }}}};
}

}  // namespace

View stockTable(const Context& page, const SharedRecords<ArticleStockModel>& articles) {
    const Theme& theme = themeOf(page);
    const auto reserved = [](Article article) { return formatCount(article.quantiteReservee); };
    // Both factors become doubles before the multiplication, so a large stock can't overflow an
    // integer product.
    const auto value = [](Article article) { return double(article.quantite) * double(article.coutMoyen); };
    // The style is stored in the lambda by value, so it doesn't depend on the theme reference when
    // cells are drawn later.
    const auto muted = [style = TextStyle{.color = theme.mutedText}](Article) { return style; };
    const auto strong = [](Article) { return TextStyle{.weight = 500}; };
    const DataTableView<ArticleStockModel> table{
        .columns =
            {{.title = "Modèle", .cell = modelName, .share = 2.5},
             {.title = "En stock",
              .cell =
                  [](Article article) {
                      return QuantityCell{article.quantite, article.quantiteMinimale, article.isBelowThreshold()};
                  },
              .width = 128,
              .isAmount = true},
             {.title = "Réservé", .text = reserved, .look = muted, .width = 64, .isAmount = true, .givesWay = 1},
             {.title = "Coût moyen", .amount = std::mem_fn(&ArticleStockModel::coutMoyen), .givesWay = 2},
             {.title = "Valeur", .amount = value, .look = strong},
             {.cell = [page](Article article) { return menuOf(page, article); }, .width = 28}},
        .rows = articles,
        .onRowTap = [page](Article article) { start(openStockReference(page, article.produitId)); }};
    // Columns are picked out by their titles: whoever renames one of these two above must rename
    // it here as well, or it stays visible without the right to see margins.
    return seesMargins(page.read(sessionProvider)) ? table : table.without({"Coût moyen", "Valeur"});
}
