/*
 * Lets the owner change the shop's texts, its pictures and whether its stock shows to others.
 * known_ holds the shop as last received, and the form is measured against it: fill() sets both,
 * hasChanges() compares them, and save() sends both along with the picked pictures. The page opens
 * with the shop it was given and takes over a newer one only while nothing has been changed. A
 * successful save refreshes the session and leaves the page.
 */
#include "app/core/my_shops.h"
#include "app/kit/field_pair.h"
#include "app/kit/form_sheet.h"
#include "app/kit/photo_picker.h"
#include "app/kit/screen.h"
#include "app/kit/toggles.h"
#include "app/network/shops/shop_showcase.h"

namespace {

struct ShowcaseEditor {
    BoutiqueModel shop;
    class State;
};

class ShowcaseEditor::State final : public ViewState<ShowcaseEditor> {
    void opened() override {
        // Fills the form at once, so the page is usable while the newest shop is loading. It also
        // sets known_, whose id the search below needs.
        fill(view().shop);
        start(beginFromNewest());
    }

    // Another device may have changed the shop since it was loaded.
    Task<void> beginFromNewest() {
        providers().invalidate(myShopsProvider);
        const std::vector<BoutiqueModel> shops = co_await providers().load(myShopsProvider);
        const auto newest = std::ranges::find(shops, known_.id, &BoutiqueModel::id);
        // All of this is asked after the wait, since the user could type, save or leave in the
        // meantime. Filling the form then would wipe what was typed, or change known_ under a
        // running save.
        if (newest == shops.end() || !isShown() || hasChanges() || form_.isSaving()) co_return;
        fill(*newest);
        rebuild();
    }

    void fill(const BoutiqueModel& shop) {
        // Must come before the loop: texts() reads known_, and would otherwise put the former
        // shop's texts back into the fields.
        known_ = shop;
        isStockVisible_.set(shop.stockVisible);
        for (const auto& [control, text] : texts()) control.setText(text);
    }

    // Pairs each text field with its known value, for fill() and hasChanges() alike. A new text
    // field belongs here and also in save(), which names the fields itself. A missing value reads
    // as empty text, so a shop without a phone and an empty phone field count as equal.
    std::vector<std::pair<TextControl, QString>> texts() const {
        const auto text = [](const std::optional<QString>& known) { return known.value_or(QString{}); };
        return {{name_, known_.nom},
                {phone_, text(known_.telephone)},
                {address_, text(known_.adresse)},
                {town_, text(known_.ville)},
                {district_, text(known_.quartier)}};
    }

    bool hasChanges() const {
        // Texts are compared as typed, so an added space is already a change, though save() trims
        // it away.
        return !images_.isEmpty() || *isStockVisible_ != known_.stockVisible ||
               std::ranges::any_of(texts(), [](const auto& each) { return each.first.text() != each.second; });
    }

    Task<void> save() {
        // Starts from a copy of known_, so what the form doesn't show keeps its value. A cleared
        // field is sent as an empty text, not as a missing one.
        BoutiqueModel shop = known_;
        shop.nom = name_.trimmed();
        shop.telephone = phone_.trimmed();
        shop.adresse = address_.trimmed();
        shop.ville = town_.trimmed();
        shop.quartier = district_.trimmed();
        shop.stockVisible = *isStockVisible_;
        if (!form_.accepts({{name_, shop.nom.isEmpty() ? "Donnez un nom à la boutique." : ""}})) co_return;
        // A failed save ends here and leaves the page open with its entries.
        if (!co_await form_.save([this, shop] { return saveShop(providers(), known_, shop, images_); })) co_return;
        ::start(refreshSession(providers()));  // the session holds the shop's name and logo, too
        // The user may have left during the save. The session is refreshed even so, as that was
        // started before this check, but there is no page left to close.
        if (!isShown()) co_return;
        showToast(context(), {"Boutique mise à jour."});
        popPage(context());
    }

    // The member pointer says which picture is meant, so logo and cover share this code. Closing
    // the picker without a photo keeps an earlier choice.
    Task<void> choose(std::optional<FormPart> ShopImages::*which, int greatestWidth) {
        const auto photo = co_await choosePhoto(context(), greatestWidth);
        if (!photo) co_return;
        images_.*which = photo;
        rebuild();
    }

    View pictureButton(const QString& label, std::optional<FormPart> ShopImages::*which, int greatestWidth) {
        // Copies the member pointer and the width, because the tap comes after this function has
        // returned. this is named apart for the state that choose() needs.
        return AppButton{.label = label,
                         .look = ButtonLook::Outline,
                         .size = ButtonSize::Small,
                         .icon = "camera",
                         .onTap = [=, this] { start(choose(which, greatestWidth)); }};
    }

    // Rebuilds at each change because build() works out holdsEntry. Without it the page would go
    // on reporting the state from before the typing.
    View field(const QString& label, const FormText& text, const QString& hint) {
        return LabelledTextField{
            .label = label, .control = text, .hint = hint, .onChanged = [this](const QString&) { rebuild(); }};
    }

    View stockVisibility(const Theme& theme) {
        const LabeledSwitchRow toggle{.label = "Stock visible du réseau",
                                      .isOn = *isStockVisible_,
                                      .onChanged = [this](bool isOn) { isStockVisible_.choose(isOn); },
                                      .spokenLabel = "Dire au réseau ce que j’ai en stock"};
        const Text meaning{
            "Quand un confrère cherche un modèle que personne n’a publié, Tolvi peut lui dire que vous l’avez. Il voit "
            "votre nom et le modèle — jamais la quantité ni le prix d’achat.",
            {.size = theme.text.small, .color = theme.mutedText}};
        return BorderedCard{.padding = {gap16, gap8, gap16, gap12}, .child = Column{.children = {toggle, meaning}}};
    }

    View besideLogo() {
        const View state =
            known_.estVerifiee
                ? View{AppBadge{.label = "Vérifiée", .variant = BadgeVariant::Doux, .icon = "badge-check"}}
                : Text{"En attente de vérification", {.maxLines = 2}};
        return Row{.gap = gap12,
                   .children = {pictureButton("Changer le logo", &ShopImages::logo, 800), Shrinking{state}}};
    }

    View build(Context& context) override {
        // Picked pictures show at once in place of the saved ones. The name comes from known_, so
        // the initials in a missing logo don't follow what is typed.
        const View pictures =
            ShopPictures{.shop = known_,
                         .picked = images_,
                         .onCover = pictureButton("Changer la photo de fond", &ShopImages::cover, 1600),
                         .besideLogo = besideLogo()};
        const View heading = FieldWithError{.label = "Ma vitrine", .help = "Elle porte toutes vos annonces."};
        return FormPage{
            .title = "Modifier ma boutique",
            .subtitle = "Ce que voient les confrères avant de vous contacter.",
            .fields = {Column{.gap = gap12, .children = {heading, pictures}},
                       FieldPair{field("Nom de la boutique", name_, "Sandaga Phones"),
                                 field("Téléphone", phone_, "77 123 45 67")},
                       field("Adresse", address_, "Immeuble B, 1er étage"),
                       FieldPair{field("Ville", town_, "Dakar"), field("Quartier", district_, "Sandaga")},
                       stockVisibility(themeOf(context)),
                       InfoNote{.text = "Ces informations sont ce qu’un confrère lit avant de se déplacer : une "
                                        "adresse fausse coûte une visite."}},
            .form = form_,
            .onSave = [this] { start(save()); },
            .holdsEntry = hasChanges(),
            .maxWidth = readableWidth};
    }

    // The shop as last received, against which changes are measured. A picked picture isn't part
    // of it and waits in images_ until the save.
    BoutiqueModel known_;
    ShopImages images_;
    FormState form_{[this] { rebuild(); }};
    // These are built with form_, so they have to be declared after it.
    const FormText name_{form_, "nom"}, phone_{form_, "telephone"}, address_{form_, "adresse"}, town_{form_, "ville"},
        district_{form_, "quartier"};
    const FormChoice<bool> isStockVisible_{form_, "stock_visible", true};
};

// Takes the shop by value: a coroutine keeps its own copy of such a parameter, so it doesn't
// depend on the button that was tapped.
Task<void> openEditor(Context from, BoutiqueModel shop) { co_await pushPage(from, ShowcaseEditor{shop}); }

}  // namespace

View EditShowcaseButton::build(Context& context) const {
    return AppButton{.label = "Modifier",
                     .look = ButtonLook::Secondary,
                     .icon = "pencil",
                     .isWide = themeOf(context).isTouch,
                     .onTap = [context, shop = shop] { start(openEditor(context, shop)); }};
}
