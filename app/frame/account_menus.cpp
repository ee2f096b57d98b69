/*
 * Builds two menus about the signed-in user: one opens from a row with name and phone number, the
 * other from an avatar alone. Both views watch the session, so they are rebuilt when it changes,
 * while the entries are put together from what the providers hold at the tap. Entries that lead to
 * a page take their icon and way from its destination. Signing out comes last in each menu, in a
 * group of its own.
 */
#include "app/frame/frame_parts.h"

#include "app/core/counter_view.h"
#include "app/core/destinations.h"
#include "app/core/phone_numbers.h"
#include "app/core/preferences.h"
#include "app/frame/sign_out.h"
#include "app/kit/avatars.h"
#include "app/kit/popovers.h"
#include "app/kit/screen.h"

namespace {

// The path must be one that `destinationAt` knows, since its result is dereferenced at once. The
// account page goes by another name here than its destination's label.
Action entryFor(const Context& opener, const QString& path) {
    const Destination& destination = *destinationAt(path);
    return {path == u"/compte" ? "Mon profil" : destination.label, destination.icon, wayTo(opener, path)};
}

// Names the view that a tap leads to, not the one in use: while the counter view is on, the entry
// reads « Vue Tolvi ». Who can't open the counter gets an empty group.
std::vector<Action> viewSwitch(const Context& opener) {
    if (!canAccess(counterPath, opener.read(sessionProvider).session)) return {};
    const bool isCounterView = opener.read(counterViewProvider);
    return {{.label = isCounterView ? "Vue Tolvi" : "Vue Caisse",
             .icon = "shopping-bag",
             .onTap = [opener] { switchWorkingView(opener); },
             .subtitle = isCounterView ? "Arriver sur le tableau de bord" : "Arriver sur la grille des modèles"}};
}

MenuList userMenu(const Context& opener) {
    constexpr double panelEdges = 2 * gap4;
    return {.groups = {{entryFor(opener, "/compte"), entryFor(opener, "/ma-boutique")},
                       viewSwitch(opener),
                       {{"Se déconnecter", "log-out", [opener] { signOutFromPages(opener); }}}},
            .width = opener.bounds().width() - panelEdges};
}

MenuList accountMenu(const Context& opener) {
    const auto& chosen = opener.read(themeModeProvider);
    // While the provider has no data, the light mode stands in for it. The sun also stands for the
    // mode that follows the system, as just `sombre` gets the moon.
    const ModeTheme mode = chosen.hasData() ? *chosen : ModeTheme::clair;
    std::vector<Action> pages;
    for (const char* path : {"/compte", "/ma-boutique", "/messagerie", "/parrainage"})
        if (canAccess(path, opener.read(sessionProvider).session)) pages.push_back(entryFor(opener, path));
    pages.push_back({.label = "Apparence",
                     .icon = mode == ModeTheme::sombre ? "moon" : "sun",
                     .onTap = [opener] { start(showAppearanceSheet(opener)); },
                     .subtitle = labelOf(mode)});
    return {.groups = {pages, {{"Se déconnecter", "log-out", [opener] { start(confirmSignOut(opener)); }}}},
            .width = 240};
}

}  // namespace

View UserMenu::build(Context& context) const {
    const auto& session = context.watch(sessionProvider).session;
    if (!session) return nullptr;
    const UtilisateurModel& user = session->utilisateur;
    const Theme& theme = themeOf(context);
    const Column names{.children = {Text{user.nom, {.weight = 500, .maxLines = 1}},
                                    Text{formatPhone(user.telephone),
                                         {.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1}}}};
    const InitialsAvatar avatar{.name = user.nom,
                                .photo = userPhotoPath(user),
                                .size = 32,
                                .fill = faded(theme.foreground, 0.1),
                                .ink = theme.foreground};
    // The menu is made inside the lambda, so its width and the name of the other view are those at
    // the tap, not those of the last build.
    const auto open = [context] { showAnchoredPopover(context, "Mon compte", userMenu(context), {0.5, 0}, {0.5, 1}); };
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
    // Without a session an empty user keeps the avatar in its place, whereas `UserMenu` then gives
    // no view.
    const UtilisateurModel user = session ? session->utilisateur : UtilisateurModel{};
    const double size = 34;
    return Row{
        .children = {
            Tap{.onTap = [context] { showAnchoredPopover(context, "Mon compte", accountMenu(context)); },
                .spokenLabel = "Mon compte",
                .hidesChildText = true,
                .tooltip = "Mon compte",
                .radius = size / 2,
                .child = Box{.padding = {gap4, 0},
                             .child = InitialsAvatar{.name = user.nom, .photo = userPhotoPath(user), .size = size}}}}};
}

QString userPhotoPath(const UtilisateurModel& user) {
    // Looks at the first shop alone: if just the second has a logo, the user's photo is taken. A
    // logo that is set but empty still wins over the photo, and where neither is set the path is
    // empty.
    const bool hasLogo = !user.boutiques.empty() && user.boutiques.front().logo;
    return (hasLogo ? user.boutiques.front().logo : user.photo).value_or(QString{});
}
