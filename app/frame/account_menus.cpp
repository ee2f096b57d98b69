#include "app/frame/account_menus.h"

#include "app/frame/counter_view.h"
#include "app/frame/menu_model.h"
#include "app/frame/navigation.h"
#include "app/frame/route_table.h"
#include "app/frame/session.h"
#include "app/kit/avatars.h"
#include "app/kit/popovers.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/overlay.h"
#include "engine/views/tap.h"

namespace {

// A shop's logo says more than its owner's face.
QString pictureOf(const UtilisateurModel& user) {
    const bool hasLogo = !user.boutiques.empty() && user.boutiques.front().logo;
    return (hasLogo ? user.boutiques.front().logo : user.photo).value_or(QString{});
}

struct UserMenuPanel {
    double width = 0;
    bool operator==(const UserMenuPanel&) const = default;

    View build(Context& context) const {
        const auto closing = [context](std::function<void()> action) {
            return [context, action = std::move(action)] {
                closeOverlay(context);
                action();
            };
        };
        const auto page = [&](const QString& icon, const QString& title, const QString& path) -> View {
            if (!hasScreen(path)) return nullptr;
            return ActionTile{
                .icon = icon, .title = title, .onTap = closing([context, path] { goOrPush(context, path); })};
        };
        const View leave = ActionTile{
            .icon = "log-out", .title = "Se deconnecter", .onTap = closing([context] { start(signOut(context)); })};
        const Column groups{
            .across = Across::Stretch,
            .children = {page("circle-user-round", "Mon profil", "/compte"),
                         page("store", "Ma boutique", "/ma-boutique"), viewSwitch(context, closing), leave}};
        return Box{.width = width, .child = groups};
    }

    template <class Closing>
    static View viewSwitch(Context& context, const Closing& closing) {
        if (!canAccess("/ventes", context.watch(sessionProvider).session) || !hasScreen("/comptoir")) return nullptr;
        const bool isCounterView = context.watch(counterViewProvider);
        return ActionTile{
            .icon = "shopping-bag",
            .title = isCounterView ? "Vue Tolvi" : "Vue Caisse",
            .subtitle = isCounterView ? "Arriver sur le tableau de bord" : "Arriver sur la grille des modèles",
            .onTap = closing([context] { switchWorkingView(context); })};
    }
};

}  // namespace

View UserMenu::build(Context& context) const {
    const auto& session = context.watch(sessionProvider).session;
    if (!session) return nullptr;
    const UtilisateurModel& user = session->utilisateur;
    const Theme& theme = themeOf(context);
    const Column names{
        .children = {Text{user.nom, {.weight = 500, .maxLines = 1}},
                     Text{user.telephone, {.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1}}}};
    const InitialsAvatar avatar{
        .name = user.nom, .photo = pictureOf(user), .size = 32, .fill = faded(theme.foreground, 0.1)};
    const auto open = [context] {
        const UserMenuPanel panel{context.bounds().width()};
        showAnchoredPopover(context, panel, {0.5, 0}, {0.5, 1});
    };
    return Tap{.onTap = open,
               .spokenLabel = "Mon compte",
               .hoverTint = theme.hoverTint,
               .pressTint = theme.pressTint,
               .radius = theme.controlRadius,
               .child = Box{
                   .padding = 8,
                   .child = Row{.gap = gap8,
                                .children = {avatar, Expanded{names}, Icon{"chevrons-up-down", 16, theme.mutedText}}}}};
}
