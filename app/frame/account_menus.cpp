#include "app/frame/account_menus.h"

#include "app/frame/appearance_sheet.h"
#include "app/frame/counter_view.h"
#include "app/frame/menu_model.h"
#include "app/frame/navigation.h"
#include "app/frame/preferences.h"
#include "app/frame/route_table.h"
#include "app/frame/session.h"
#include "app/kit/avatars.h"
#include "app/kit/confirm_dialog.h"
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

// What follows stands on the screen itself, not on the menu.
std::function<void()> afterClosing(const Context& menu, std::function<void()> action) {
    return [menu, action = std::move(action)] {
        closeOverlay(menu);
        action();
    };
}

struct UserMenuPanel {
    double width = 0;
    bool operator==(const UserMenuPanel&) const = default;

    View build(Context& context) const {
        const auto page = [&](const QString& icon, const QString& title, const QString& path) -> View {
            if (!hasScreen(path)) return nullptr;
            return ActionTile{
                .icon = icon, .title = title, .onTap = afterClosing(context, [=] { goOrPush(context, path); })};
        };
        const View leave = ActionTile{.icon = "log-out", .title = "Se deconnecter", .onTap = afterClosing(context, [=] {
                                                                                        start(signOut(context));
                                                                                    })};
        const Column groups{.across = Across::Stretch,
                            .children = {page("circle-user-round", "Mon profil", "/compte"),
                                         page("store", "Ma boutique", "/ma-boutique"), viewSwitch(context), leave}};
        return Box{.width = width, .child = groups};
    }

    static View viewSwitch(Context& context) {
        if (!canAccess("/ventes", context.watch(sessionProvider).session) || !hasScreen("/comptoir")) return nullptr;
        const bool isCounterView = context.watch(counterViewProvider);
        return ActionTile{
            .icon = "shopping-bag",
            .title = isCounterView ? "Vue Tolvi" : "Vue Caisse",
            .subtitle = isCounterView ? "Arriver sur le tableau de bord" : "Arriver sur la grille des modèles",
            .onTap = afterClosing(context, [=] { switchWorkingView(context); })};
    }
};

Task<void> openPage(Providers providers, QString path) { co_await pushLocation(providers, path); }

Task<void> confirmSignOut(Context from) {
    const Question question{.title = "Se deconnecter ?",
                            .message = "Vous devrez ressaisir votre mot de passe.",
                            .confirmLabel = "Se deconnecter",
                            .isDestructive = true};
    if (co_await showConfirmDialog(from, question)) co_await signOut(from);
}

struct AccountMenuPanel {
    Context opener;

    View build(Context& context) const {
        const auto tile = [&](const QString& icon, const QString& title, const QString& subtitle, auto action) -> View {
            return ActionTile{
                .icon = icon, .title = title, .subtitle = subtitle, .onTap = afterClosing(context, action)};
        };
        Column tiles{.across = Across::Stretch};
        for (const auto& [icon, title, path] : {std::tuple{"circle-user-round", "Mon profil", "/compte"},
                                                {"store", "Ma boutique", "/ma-boutique"},
                                                {"messages-square", "Messagerie", "/messagerie"},
                                                {"megaphone", "Mes annonces", "/mes-annonces"},
                                                {"user-plus", "Parrainer un ami", "/parrainage"}})
            if (hasScreen(path) && !isNetworkPath(path))
                tiles.children.push_back(
                    tile(icon, title, {}, [opener = opener, path = path] { start(openPage(opener, path)); }));
        const ModeTheme mode = currentThemeMode(context);
        tiles.children.push_back(tile(mode == ModeTheme::sombre ? "moon" : "sun", "Apparence", labelOf(mode),
                                      [opener = opener] { start(showAppearanceSheet(opener)); }));
        tiles.children.push_back(
            tile("log-out", "Se deconnecter", {}, [opener = opener] { start(confirmSignOut(opener)); }));
        return Box{.width = 220, .child = tiles};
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

View AccountMenu::build(Context& context) const {
    const auto& session = context.watch(sessionProvider).session;
    const UtilisateurModel user = session ? session->utilisateur : UtilisateurModel{};
    const double size = 34;
    return Row{.children = {Tap{
                   .onTap = [context] { showAnchoredPopover(context, AccountMenuPanel{context}); },
                   .spokenLabel = "Mon compte",
                   .hidesChildText = true,
                   .tooltip = "Mon compte",
                   .radius = size / 2,
                   .child = Box{.padding = {gap4, 0},
                                .child = InitialsAvatar{.name = user.nom, .photo = pictureOf(user), .size = size}}}}};
}
