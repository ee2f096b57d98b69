#include "app/frame/account_menus.h"

#include "app/core/counter_view.h"
#include "app/core/menu_model.h"
#include "app/core/navigation.h"
#include "app/core/preferences.h"
#include "app/core/screens.h"
#include "app/core/session.h"
#include "app/frame/appearance_sheet.h"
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

// A row of a menu, which closes before it acts.
ActionTile tile(const Context& menu, const QString& icon, const QString& title, std::function<void()> action) {
    return {.icon = icon, .title = title, .onTap = [menu, action = std::move(action)] {
                closeOverlay(menu);
                action();
            }};
}

View pageTile(const Context& menu, const QString& icon, const QString& title, const QString& path) {
    return tile(menu, icon, title, [menu, path] { goOrPush(menu, path); });
}

View groupLine(const Context& context) {
    return Box{.padding = {0, gap4}, .child = Box{.height = 1, .fill = themeOf(context).hairline}};
}

struct UserMenuPanel {
    double width = 0;
    bool operator==(const UserMenuPanel&) const = default;

    View build(Context& context) const {
        const View otherView = viewSwitch(context);
        const Column groups{
            .across = Across::Stretch,
            .children = {pageTile(context, "circle-user-round", "Mon profil", "/compte"),
                         pageTile(context, "store", "Ma boutique", "/ma-boutique"),
                         otherView ? groupLine(context) : View{}, otherView, groupLine(context),
                         tile(context, "log-out", "Se deconnecter", [context] { signOutFromPages(context); })}};
        return Box{.width = width, .child = groups};
    }

    static View viewSwitch(Context& context) {
        if (!canAccess("/ventes", context.watch(sessionProvider).session) || !hasScreen("/comptoir")) return nullptr;
        const bool isCounterView = context.watch(counterViewProvider);
        ActionTile choice = tile(context, "shopping-bag", isCounterView ? "Vue Tolvi" : "Vue Caisse",
                                 [context] { switchWorkingView(context); });
        choice.subtitle = isCounterView ? "Arriver sur le tableau de bord" : "Arriver sur la grille des modèles";
        return choice;
    }
};

struct AccountMenuPanel {
    Context opener;  // asks and shows what follows the menu

    View build(Context& context) const {
        const ModeTheme mode = currentThemeMode(context);
        ActionTile look = tile(context, mode == ModeTheme::sombre ? "moon" : "sun", "Apparence",
                               [opener = opener] { start(showAppearanceSheet(opener)); });
        look.subtitle = labelOf(mode);
        const Column list{
            .across = Across::Stretch,
            .children = {
                pageTile(context, "circle-user-round", "Mon profil", "/compte"),
                pageTile(context, "store", "Ma boutique", "/ma-boutique"),
                pageTile(context, "messages-square", "Messagerie", "/messagerie"),
                pageTile(context, "user-plus", "Parrainer un ami", "/parrainage"), look, groupLine(context),
                tile(context, "log-out", "Se deconnecter", [opener = opener] { start(confirmSignOut(opener)); })}};
        return Box{.width = 240, .child = list};
    }

    static Task<void> confirmSignOut(Context from) {
        const Question question{.title = "Se deconnecter ?",
                                .message = "Vous devrez ressaisir votre mot de passe.",
                                .confirmLabel = "Se deconnecter",
                                .isDestructive = true};
        if (co_await showConfirmDialog(from, question)) signOutFromPages(from);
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
        .name = user.nom, .photo = userPhotoPath(user), .size = 32, .fill = faded(theme.foreground, 0.1)};
    const auto open = [context] {
        constexpr double panelEdges = 2 * gap4;
        const UserMenuPanel panel{context.bounds().width() - panelEdges};
        showAnchoredPopover(context, panel, {0.5, 0}, {0.5, 1});
    };
    return Tap{.onTap = open,
               .spokenLabel = "Mon compte",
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
    return Row{.children = {Tap{.onTap = [context] { showAnchoredPopover(context, AccountMenuPanel{context}); },
                                .spokenLabel = "Mon compte",
                                .hidesChildText = true,
                                .tooltip = "Mon compte",
                                .radius = size / 2,
                                .child = Box{.padding = {gap4, 0},
                                             .child = InitialsAvatar{
                                                 .name = user.nom, .photo = userPhotoPath(user), .size = size}}}}};
}

QString userPhotoPath(const UtilisateurModel& user) {
    const bool hasLogo = !user.boutiques.empty() && user.boutiques.front().logo;
    return (hasLogo ? user.boutiques.front().logo : user.photo).value_or(QString{});
}
