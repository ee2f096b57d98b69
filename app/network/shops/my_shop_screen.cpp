#include "app/network/shops/my_shop_screen.h"

#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/kit/badges.h"
#include "app/kit/buttons.h"
#include "app/kit/collapsible.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/network/services/shops.h"
#include "app/network/shops/shop_pictures.h"
#include "app/network/shops/showcase_editor.h"
#include "app/openers/shops.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"

namespace {

struct Showcase {
    VitrineModel page;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const BoutiqueModel& shop = page.boutique;
        const View name =
            Row{.gap = gap4,
                .children = {Shrinking{Text{shop.nom, {.size = theme.text.extraLarge, .weight = 700, .maxLines = 2}}},
                             shop.estVerifiee ? View{VerifiedMark{VerifiedMark::Size::Entete}} : View{}}};
        const QString owner = page.proprietaire ? page.proprietaire->nom : QString{};
        const QString about = page.proprietaire ? page.proprietaire->description.value_or(QString{}) : QString{};
        const View texts = Column{
            .gap = gap4, .children = {name, owner.isEmpty() ? View{} : Text{owner, {.maxLines = 2}}, place(theme)}};
        const View edit = AppButton{.label = "Modifier",
                                    .look = ButtonLook::Secondary,
                                    .icon = "pencil",
                                    .isWide = theme.isTouch,
                                    .onTap = [context, shop] { start(openShowcaseEditor(context, shop)); }};
        return Column{.gap = gap16,
                      .across = Across::Stretch,
                      .children = {ShopPictures{shop}, texts, about.isEmpty() ? View{} : ExpandableText{about}, edit}};
    }

private:
    View place(const Theme& theme) const {
        QStringList names{page.boutique.quartier.value_or(QString{}), page.boutique.ville.value_or(QString{})};
        names.removeAll({});
        if (names.isEmpty()) return {};
        return Row{.gap = gap4,
                   .children = {Icon{"map-pin", 14, theme.mutedText},
                                Shrinking{Text{names.join(", "), {.color = theme.mutedText, .maxLines = 2}}}}};
    }
};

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
    return *page ? View{PageBody{Showcase{**page}}} : noShop(context);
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
