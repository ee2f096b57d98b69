/*
 * Shows the sheet by which articles counted by quantity, not by device number, come into a depot.
 * The typed name leads to an article that the shop knows, or to a new one made at saving; then the
 * photos go up, and one movement records quantity, prices and photo paths. The state keeps the
 * article between attempts, so that saving again after a failure goes on from there. The sheet
 * closes with true only once all of it has succeeded.
 */
#include "app/kit/chips.h"
#include "app/kit/form_sheet.h"
#include "app/kit/photo_picker.h"
#include "app/kit/quantity_field.h"
#include "app/kit/screen.h"
#include "app/shop/services/catalogue.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_movements.h"
#include "app/shop/stock/intake_form.h"
#include "app/shop/stock/stock_actions.h"
#include "app/shop/stock/stock_detail_views.h"

namespace {

QString exampleOf(Rayon kind) {
    switch (kind) {
        case Rayon::montre: return "Apple Watch Série 9 45 mm";
        case Rayon::ecouteurs: return "AirPods Pro 2";
        case Rayon::piece: return "Écran iPhone 11";
        default: return "Chargeur rapide 20W";
    }
}

// The depot is fixed when the sheet opens: photos and movement go there, even if another one is
// selected meanwhile.
struct ArticleEntryForm {
    qint64 stockId;
    Rayon kind;
    class State;
};

class ArticleEntryForm::State final : public ViewState<ArticleEntryForm> {
    void fillFrom(const ArticleStockModel& known) {
        name_.setText(stockArticleLabel(known));
        const bool seesCost = seesMargins(providers().read(sessionProvider));
        // The name is replaced, but a price that stands there already stays: with 5 000 in the
        // field, an average cost of 4 500 changes nothing. The cost is filled in only for those
        // who may see margins, and a zero counts as unknown.
        if (seesCost && price_.text().isEmpty() && known.coutMoyen > 0) price_.setNumber(known.coutMoyen);
        if (salePrice_.text().isEmpty() && known.prixVente > 0) salePrice_.setNumber(known.prixVente);
        askAnew(quantity_);
        rebuild();
    }

    // Enter takes the only known article whose name goes on with what was typed, instead of adding another one.
    void nameSubmitted() {
        const QString typed = searchForm(name_.trimmed());
        const auto& known = providers().read(articlesOfKindProvider, view().kind);
        const auto isMeant = [&](const ArticleStockModel& article) {
            return searchForm(stockArticleLabel(article)).startsWith(typed);
        };
        // An empty text begins every name, so it must not choose even when there is just one
        // article. With "Chargeur 20W" and "Chargeur 45W" known, "charg" fits both and Enter
        // merely goes on to the quantity, while "chargeur 2" fits one and fills the form from it.
        if (typed.isEmpty() || !known.hasData() || std::ranges::count_if(*known, isMeant) != 1)
            return askAnew(quantity_);
        fillFrom(*std::ranges::find_if(*known, isMeant));
    }

    // --- saving

    Task<void> save() {
        const bool hasName = name_.trimmed().size() >= 2;
        // An empty quantity is refused like a zero, since no number compares as less than any
        // number. The purchase price only has to be there, so 0 passes this check, and the sale
        // price may stay empty.
        if (!form_.accepts({{name_, hasName ? "" : "Donnez un nom, par exemple « Chargeur 20W »."},
                            {quantity_, quantity_.number() > 0 ? "" : "Combien en entrez-vous ?"},
                            {price_, price_.number() ? "" : "Le prix d’achat d’une unité."}}))
            co_return;
        // Asked only once the fields are accepted. A no leaves the sheet open with all that was
        // typed.
        if (!co_await isQuantityMeant(context(), quantity_)) co_return;
        const bool isSaved = co_await form_.save([this] { return enter(); });
        // The sheet may have been closed while the saving went on, and then there is nothing left
        // to close.
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    // After a failure, the next attempt only does what the earlier one hasn't done yet.
    Task<void> enter() {
        // Say "Chargeur 20W" was created and a photo then failed: the next attempt finds the name
        // unchanged and goes straight on to the photos. If the name was changed in between, the
        // kept article no longer fits and is looked for anew. Without this check the goods would
        // be added to the wrong article.
        if (!isOfName(article_)) article_ = co_await findArticle();
        if (!article_) article_ = co_await createArticle();
        // The photos go first because the movement carries their paths.
        const QStringList photos = co_await uploadAdded(
            photos_, [this](const FormPart& photo) { return uploadStockPhoto(providers(), view().stockId, photo); });
        const StockMovement entry{.produitId = article_->id,
                                  .quantite = *quantity_.number(),
                                  .prixUnitaire = price_.number(),
                                  .prixVente = salePrice_.number(),
                                  .photos = photos};
        // The kind is left at its default, which is an entry.
        const NewMovement movement{.stockId = view().stockId, .movement = entry, .begun = form_.begun()};
        co_await recordStockMovement(providers(), movement);
    }

    // Either the bare name or the whole label will do, both in their search form, so it doesn't
    // matter which of the two stands in the field. No article at all is never of the name.
    bool isOfName(const std::optional<ProduitModel>& article) const {
        const QString typed = searchForm(name_.trimmed());
        return article && (searchForm(article->nom) == typed || searchForm(formatProductLabel(*article)) == typed);
    }

    // An article that the shop has had before isn't a new one, in whichever depot it was.
    Task<std::optional<ProduitModel>> findArticle() {
        // The list already loaded for the suggestions spares a request when the article is in it.
        // If it isn't loaded or has no such name, the catalogue is asked.
        const auto& offered = providers().read(articlesOfKindProvider, view().kind);
        if (offered.hasData())
            for (const ArticleStockModel& article : *offered)
                if (isOfName(article.produit)) co_return article.produit;
        co_return co_await findInCatalogue(providers(), name_.trimmed(), [this](const ProduitModel& article) {
            // The catalogue also holds other kinds, and articles followed by device number. Those
            // can't be used even under the same name, as this form sends no device numbers.
            return !article.suiviImei && kindOf(article) == view().kind && isOfName(article);
        });
    }

    Task<ProduitModel> createArticle() {
        const std::optional<qint64> category = co_await categoryOf(providers(), view().kind);
        // Stops the saving before any photo or movement is sent, since a new article needs its
        // category.
        if (!category) throw ApiException{"Ce rayon n’existe pas encore chez Tolvi. Réessayez."};
        // Having no device numbers is also what findArticle asks for, so the article made here can
        // be found by a later entry.
        const NewProduct article{
            .name = name_.trimmed(), .categoryId = category, .hasDeviceNumbers = false, .begun = form_.begun()};
        co_return co_await createProduct(providers(), article);
    }

    // --- look

    View build(Context& context) override {
        // The suggestions depend on the typed name, so each change of it has to build the sheet
        // again.
        const View name = LabelledTextField{.label = "Nom",
                                            .control = name_,
                                            .hint = exampleOf(view().kind),
                                            .takesFocus = true,
                                            .onChanged = [this](const QString&) { rebuild(); },
                                            .onSubmitted = [this] { nameSubmitted(); }};
        // The prices of a known article stand there already: Enter leads to them all the same.
        const View quantity =
            QuantityField{.label = "Quantité", .control = quantity_, .onSubmitted = [this] { askAnew(price_); }};
        const View price = AmountInputField{
            .label = "Prix d’achat (unité)", .control = price_, .onSubmitted = [this] { askAnew(salePrice_); }};
        const View salePrice = AmountInputField{.label = "Prix de vente (facultatif)",
                                                .control = salePrice_,
                                                .help = "Proposé à la vente, toujours modifiable."};
        constexpr double roomForRefusal = 20;
        return FormSheet{
            .title = entryOf(view().kind).title,
            .subtitle = joinKnown({entryOf(view().kind).description, depotNote(context)}),
            .fields = {Column{.gap = roomForRefusal, .children = {name, suggestions(context)}},
                       Row{.gap = gap12, .across = Across::Start, .children = {Expanded{quantity}, Expanded{price, 2}}},
                       salePrice, PhotoPicker{.photos = photos_, .most = 6, .label = "Photos (facultatif)"}},
            .form = &form_,
            .saveLabel = "Entrer en stock",
            .onSave = [this] { start(save()); }};
    }

    // Offers articles that the depot has had before, and says when the typed one is among them.
    View suggestions(Context& context) {
        constexpr size_t mostOffered = 6;
        const auto& articles = context.watch(articlesOfKindProvider, view().kind);
        // Until the articles are there the row is empty, and the form can be filled in and saved
        // without them.
        if (!articles.hasData()) return suggestionRow({});
        const QString typed = searchForm(name_.trimmed());
        std::vector<View> chips;
        // Goes on after the sixth pill, because an article of exactly the typed name may come
        // later and its note then replaces all the pills. An empty text is contained in every
        // label, so the first six are offered before anything is typed.
        for (const ArticleStockModel& article : *articles) {
            if (isOfName(article.produit))
                return suggestionRow(
                    {Text{formatCount(article.quantite) + " en stock : cette entrée s’y ajoute.",
                          {.size = themeOf(context).text.small, .color = themeOf(context).mutedText}}});
            const QString label = stockArticleLabel(article);
            // The pill keeps a copy of the article, as the list may have been loaded again by the
            // time it is tapped.
            if (chips.size() < mostOffered && searchForm(label).contains(typed))
                chips.push_back(ChoicePill{.label = label, .onTap = [this, article] { fillFrom(article); }});
        }
        return suggestionRow(std::move(chips));
    }

    // Belongs to the name it was found under: enter checks it with isOfName before using it again.
    std::optional<ProduitModel> article_;  // once it is found or created
    // Has to stand before the fields below, which are built with it: members are initialised in
    // the order of their declaration.
    FormState form_{[this] { rebuild(); }};
    const FormText name_{form_, "nom"};
    const FormNumber quantity_{form_, "quantite", 1}, price_{form_, "prix_unitaire"}, salePrice_{form_, "prix_vente"};
    const FormChoice<PickedPhotos> photos_{form_, "photos"};
};

}  // namespace

Task<bool> openArticleEntryForm(Context from, qint64 stockId, Rayon kind) {
    const ArticleEntryForm form{stockId, kind};
    // A sheet dismissed without saving gives no value, which counts as false.
    co_return (co_await showAdaptiveSheet<bool>(from, form, {.dialogWidth = 480})).value_or(false);
}
