#include "app/kit/adaptive_sheet.h"
#include "app/kit/chips.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/photo_picker.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/shop/services/catalogue.h"
#include "app/shop/services/stock.h"
#include "app/shop/services/stock_movements.h"
#include "app/shop/stock/intake_form.h"
#include "app/shop/stock/stock_detail_views.h"
#include "engine/views/layout.h"

namespace {

QString exampleOf(Rayon kind) {
    switch (kind) {
        case Rayon::montre: return "Apple Watch Série 9 45 mm";
        case Rayon::ecouteurs: return "AirPods Pro 2";
        case Rayon::piece: return "Écran iPhone 11";
        default: return "Chargeur rapide 20W";
    }
}

struct ArticleEntryForm {
    qint64 stockId;
    Rayon kind;
    class State;
};

class ArticleEntryForm::State final : public ViewState<ArticleEntryForm> {
    QString name() const { return name_.text().trimmed(); }

    void take(const ArticleStockModel& known) {
        name_.setText(stockArticleLabel(known));
        if (price_.text().isEmpty() && known.coutMoyen > 0) price_.setText(typedAmount(known.coutMoyen));
        if (salePrice_.text().isEmpty() && known.prixVente > 0) salePrice_.setText(typedAmount(*known.prixVente));
        form_.forget("nom");
        form_.forget("prix_unitaire");
        quantity_.focus();
        rebuild();
    }
    static QString typedAmount(qint64 amount) { return groupDigitsWithDots(QString::number(amount)); }

    // --- saving

    Task<void> save() {
        const bool hasPrice = typedNumber(price_.text()).has_value();
        const bool hasQuantity = quantity_.text().toLongLong() > 0;
        if (!form_.accepts({{"nom", name().size() < 2 ? "Donnez un nom, par exemple « Chargeur 20W »." : ""},
                            {"quantite", hasQuantity ? "" : "Combien en entrez-vous ?"},
                            {"prix_unitaire", hasPrice ? "" : "Le prix d’achat d’une unité."}}))
            co_return;
        const bool isSaved = co_await form_.save([this] { return enter(); });
        if (isSaved && isShown()) closeOverlay(context(), true);
    }

    // What an earlier attempt has done already stays done.
    Task<void> enter() {
        if (!created_ || created_->nom != name()) created_ = co_await createArticle();
        while (!photos_.added.empty()) {
            photos_.kept += co_await uploadStockPhoto(providers(), view().stockId, photos_.added.front());
            photos_.added.erase(photos_.added.begin());
        }
        const StockMovement entry{.produitId = created_->id,
                                  .quantite = quantity_.text().toLongLong(),
                                  .prixUnitaire = typedNumber(price_.text()),
                                  .prixVente = typedNumber(salePrice_.text()),
                                  .photos = photos_.kept};
        const NewMovement movement{.stockId = view().stockId, .movement = entry, .begun = form_.begun()};
        co_await recordStockMovement(providers(), movement);
    }

    Task<ProduitModel> createArticle() {
        const QHash<QString, qint64> categories = co_await providers().load(categoryIdsProvider);
        const auto category = categories.find(nameOf(view().kind));
        if (category == categories.end()) throw ApiException{"Ce rayon n’existe pas encore sur le serveur. Réessayez."};
        const NewProduct article{
            .name = name(), .categoryId = *category, .hasDeviceNumbers = false, .begun = form_.begun()};
        co_return co_await createProduct(providers(), article);
    }

    // --- look

    View build(Context& context) override {
        const auto forgets = [this](const char* field) {
            return [this, field](const QString&) { form_.forget(field), rebuild(); };
        };
        const View name = LabelledTextField{.label = "Nom",
                                            .control = name_,
                                            .hint = exampleOf(view().kind),
                                            .error = form_.errorOf("nom"),
                                            .takesFocus = true,
                                            .onChanged = forgets("nom")};
        const View quantity = LabelledTextField{.label = "Quantité",
                                                .control = quantity_,
                                                .error = form_.errorOf("quantite"),
                                                .formatters = {azertyDigitFormatter, keepDigits(), atMost(6)},
                                                .onChanged = forgets("quantite")};
        const View price = AmountInputField{.label = "Prix d’achat (unité)",
                                            .control = price_,
                                            .error = form_.errorOf("prix_unitaire"),
                                            .onChanged = forgets("prix_unitaire")};
        const View salePrice = AmountInputField{.label = "Prix de vente (facultatif)",
                                                .control = salePrice_,
                                                .help = "Proposé à la vente, toujours modifiable."};
        const View photos = PhotoPicker{.photos = photos_,
                                        .most = 5,
                                        .label = "Photos",
                                        .error = form_.errorOf("photos"),
                                        .onChanged = [this](PickedPhotos photos) {
                                            photos_ = std::move(photos);
                                            rebuild();
                                        }};
        return FormSheet{
            .title = entryOf(view().kind).title,
            .subtitle = entryOf(view().kind).description,
            .fields = {Column{.gap = gap12, .across = Across::Stretch, .children = {name, suggestions(context)}},
                       Row{.gap = gap12, .across = Across::Start, .children = {Expanded{quantity}, Expanded{price, 2}}},
                       salePrice, photos},
            .error = form_.error(),
            .saveLabel = "Entrer en stock",
            .isSaving = form_.isSaving(),
            .onSave = [this] { start(save()); }};
    }

    // What the depot has had before.
    View suggestions(Context& context) {
        constexpr size_t mostOffered = 6;
        const auto& articles = context.watch(articlesOfKindProvider, view().kind);
        if (!articles.hasData()) return {};
        const QString typed = searchForm(name());
        Wrap chips{.gap = gap8, .rowGap = gap8};
        for (const ArticleStockModel& article : *articles) {
            const QString label = stockArticleLabel(article);
            if (label == name()) return {};
            if (chips.children.size() < mostOffered && searchForm(label).contains(typed))
                chips.children.push_back(ChoicePill{.label = label, .onTap = [this, article] { take(article); }});
        }
        return chips.children.empty() ? View{} : chips;
    }

    TextControl name_, quantity_, price_, salePrice_;
    PickedPhotos photos_;
    std::optional<ProduitModel> created_;
    OldFormState form_{[this] { rebuild(); },
                       {{"nom", name_}, {"quantite", quantity_}, {"prix_unitaire", price_}, "photos"}};
};

}  // namespace

Task<bool> openArticleEntryForm(Context from, qint64 stockId, Rayon kind) {
    const ArticleEntryForm form{stockId, kind};
    co_return (co_await showAdaptiveSheet<bool>(from, form, {.dialogWidth = 480})).value_or(false);
}
