/*
 * Shows the user's own shop as others see it, with a button to edit it and, for those who publish
 * for the shop, its hidden listings. build() watches showcaseProvider and hands the same result to
 * content() for the body and, in a wide layout, to pageActions() for the header. content() has a
 * view for each case: not loaded, loaded without a shop, and loaded with one. pageActions() offers
 * nothing until there is a shop. In a narrow layout the ways to publish float over the page
 * instead.
 */
#include "app/network/shops/my_shop_screen.h"

#include "app/core/openers.h"
#include "app/core/redirect_guard.h"
#include "app/kit/round_button.h"
#include "app/kit/screen.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/own_listings.h"
#include "app/network/shops/shop_showcase.h"

namespace {

MessageState noShop(const Context& context) {
    const auto open = [context] { start(openNewShopDialog(context)); };
    MessageState none{
        .icon = "store", .title = "Aucune boutique", .message = "Aucune boutique n’est encore liée à votre compte."};
    const auto& session = context.read(sessionProvider).session;
    // Whoever has an access list and at least one space works in a shop held by another account,
    // and is told so instead.
    if (session && session->hasAccessList() && !session->espaces.empty())
        none.message = "La boutique où vous travaillez est celle de votre patron : sa page s’ouvre depuis son compte.";
    if (mayOpenShop(session))
        none.actions = {AppButton{.label = "Ajouter une boutique", .icon = "plus", .onTap = open}};
    return none;
}

// No value means that this reader isn't shown hidden listings at all. An empty list means that
// there are none, or that they aren't loaded yet. Shelves decides by this difference whether to
// show its tabs, so the two mustn't be merged.
HiddenListings hiddenListings(Context& context) {
    if (!context.watch(readerProvider).publishesForShop) return std::nullopt;
    const auto& hidden = context.watch(hiddenListingsProvider);
    return hidden.hasData() ? *hidden : std::vector<PublicationModel>{};
}

View content(Context& context, const Loaded<std::optional<VitrineModel>>& page) {
    if (!page.hasData())
        return showcaseWhileLoading(loadStateOf(page, "Votre boutique n’a pas pu être chargée."),
                                    loadingAgain(context, showcaseProvider));
    if (!*page) return noShop(context);
    const BoutiqueModel& shop = (*page)->boutique;
    return PageBody{
        ShopShowcase{.page = **page, .actions = EditShowcaseButton{shop}, .hidden = hiddenListings(context)}};
}

// Offers the ways to publish while the editor is open to this user.
std::vector<Action> publishing(const Context& context) {
    // The redirect guard decides: where it would lead this path elsewhere, the button isn't
    // offered.
    const char* editor = "/publier";
    if (redirectedLocation(context, editor) != editor) return {};
    return {{.label = "Publier", .icon = "circle-plus", .onTap = wayTo(context, editor), .isMain = true}};
}

std::vector<View> pageActions(const Context& context, const Loaded<std::optional<VitrineModel>>& page) {
    if (!page.hasData() || !*page) return {};
    const BoutiqueModel& shop = (*page)->boutique;
    // The id and the name are copied, since the tap comes long after this call has returned.
    const auto open = [context, id = shop.id, name = shop.nom] { start(openShopPage(context, id, name)); };
    std::vector<View> actions{
        AppButton{.label = "Vitrine publique", .look = ButtonLook::Outline, .icon = "eye", .onTap = open}};
    std::ranges::copy(buttonsFor(publishing(context)), std::back_inserter(actions));
    return actions;
}

}  // namespace

View MyShopScreen::build(Context& context) const {
    const auto& page = context.watch(showcaseProvider);
    const char* title = "Ma boutique";
    if (isWideLayout(context))
        return HeaderPage{.header = PageHeader{.title = title,
                                               .subtitle = "Le nom, le logo et la bannière de votre entreprise.",
                                               .actions = pageActions(context, page)},
                          .body = content(context, page),
                          .maxWidth = readableWidth};
    const QString name = page.hasData() && *page ? (*page)->boutique.nom : title;
    return FloatingActions{TitledSection{.title = name, .body = content(context, page)}, publishing(context)};
}
