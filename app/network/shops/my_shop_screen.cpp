#include "app/network/shops/my_shop_screen.h"

#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/kit/buttons.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/network/services/shops.h"
#include "app/network/shops/shop_showcase.h"
#include "app/network/shops/showcase_editor.h"
#include "app/openers/shops.h"

namespace {

View editButton(const Context& context, const BoutiqueModel& shop) {
    return AppButton{.label = "Modifier",
                     .look = ButtonLook::Secondary,
                     .icon = "pencil",
                     .isWide = themeOf(context).isTouch,
                     .onTap = [context, shop] { start(openShowcaseEditor(context, shop)); }};
}

MessageState noShop(const Context& context) {
    const auto open = [context] { start(openNewShopDialog(context)); };
    MessageState none{
        .icon = "store", .title = "Aucune boutique", .message = "Aucune boutique n’est encore liée à votre compte."};
    if (mayOpenShop(context.read(sessionProvider).session))
        none.actions = {AppButton{.label = "Ajouter une boutique", .icon = "plus", .onTap = open}};
    return none;
}

View content(const Context& context, const Loaded<std::optional<VitrineModel>>& page) {
    if (!page.hasData())
        return whileLoading(loadStateOf(page, "Votre boutique n’a pas pu être chargée."),
                            [context] { context.providers().invalidate(showcaseProvider); });
    if (!*page) return noShop(context);
    return PageBody{ShopShowcase{**page, editButton(context, (*page)->boutique)}};
}

}  // namespace

View MyShopScreen::build(Context& context) const {
    const auto& page = context.watch(showcaseProvider);
    const char* title = "Ma boutique";
    if (isWideLayout(context))
        return HeaderPage{.header = PageHeader{title, "Le nom, le logo et la bannière de votre entreprise."},
                          .body = content(context, page),
                          .maxWidth = 720};
    const QString name = page.hasData() && *page ? (*page)->boutique.nom : title;
    return TitledSection{.title = name, .body = content(context, page)};
}
