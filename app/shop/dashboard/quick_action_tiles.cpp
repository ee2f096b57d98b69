/*
 * Builds the two cards that lead from the dashboard to the day's work: a grid of shortcut tiles,
 * and a summary for team members. For the tiles, the session decides which shortcuts stay, the
 * habits decide their order, and the measured width decides columns and tile layout. The team card
 * takes its session as a field and offers a button for each module that this session has access
 * to. The tables below fix the wording, paths and rights, so a new shortcut starts there.
 */
#include "app/shop/dashboard/quick_action_tiles.h"

#include "app/kit/screen.h"

namespace {

struct QuickAction {
    QString title, shortLabel, subtitle, path, icon;
    QString module;  // the right that it needs; empty when only the owner has it
};
// The order here is the default one: it stands wherever the habits don't tell two actions apart.
const std::vector<QuickAction> quickActions{
    {"Enregistrer une vente", "Vendre", "Sortie de stock et marge", "/ventes", "shopping-bag", "ventes"},
    {"Entrer du stock", "Stock", "Ce qui arrive en boutique", "/stock", "boxes", "stock"},
    {"Mes clients", "Clients", "Qui achète, et quoi", "/clients", "users", "clients"},
    {"Suivre mes dettes", "Dettes", "Ce qu’on vous doit, ce que vous devez", "/dettes", "hand-coins", ""}};

struct TeamModule {
    QString key, label, path, icon;
};
const std::vector<TeamModule> teamModules{{"ventes", "Ventes", "/ventes", "shopping-bag"},
                                          {"stock", "Stock", "/stock", "boxes"},
                                          {"clients", "Clients", "/clients", "users"},
                                          {"caisse", "Mon budget", "/budget", "wallet"},
                                          {"commandes", "Commandes", "/commandes", "shopping-cart"}};

// Without a session nothing is filtered out, so all four actions are offered. With one, each
// action has to pass the check on its module.
std::vector<QuickAction> actionsFor(const std::optional<SessionModel>& session, const QStringList& habits) {
    std::vector<QuickAction> actions;
    std::ranges::copy_if(quickActions, std::back_inserter(actions), [&](const QuickAction& action) {
        return !session || session->hasModuleAccess(action.module);
    });
    // The sort must be stable, since all paths missing from the habits share one position. With
    // habits {"/clients"}, the clients tile gets 0 and the other three get 1, so the order is
    // clients, sales, stock, debts.
    std::ranges::stable_sort(actions, {},
                             [&](const QuickAction& action) { return habitPosition(habits, action.path); });
    return actions;
}

View iconPlate(const QString& icon, const Theme& theme) {
    return Box{.width = 36,
               .height = 36,
               .fill = faded(theme.accent, 0.1),
               .radius = theme.controlRadius,
               .child = Aligned{.child = Icon{icon, 18, theme.accent}}};
}

View besideIcon(const QuickAction& action, const Theme& theme) {
    const TextStyle subtitle{.size = theme.text.small, .color = theme.mutedText, .maxLines = 3};
    const View texts =
        Column{.children = {Text{action.title, {.weight = 500, .maxLines = 2}}, Text{action.subtitle, subtitle}}};
    return Row{.gap = gap12, .children = {iconPlate(action.icon, theme), Expanded{texts}}};
}

View belowIcon(const QuickAction& action, const Theme& theme) {
    const TextStyle label{.size = theme.text.extraSmall, .weight = 500, .maxLines = 1};
    return Row{.along = Along::Center,
               .children = {Column{.gap = 6,
                                   .across = Across::Center,
                                   .children = {iconPlate(action.icon, theme), Text{action.shortLabel, label}}}}};
}

// Tries the space whose shop is the active one, then the account's first shop, then a neutral
// wording, so the title is not left without a fallback when the account lists no shop.
QString shopName(const SessionModel& session) {
    const auto& spaces = session.espaces;
    const auto active = std::ranges::find(spaces, session.boutiqueActive, &EspaceCompte::boutiqueId);
    if (active != spaces.end()) return active->nom;
    const auto& shops = session.utilisateur.boutiques;
    return shops.empty() ? "Votre boutique" : shops.front().nom;
}

}  // namespace

// A path that isn't listed gets the position after the last one. The raw -1 of indexOf would put
// it in front of every habit.
qsizetype habitPosition(const QStringList& habits, const QString& path) {
    const qsizetype position = habits.indexOf(path);
    return position < 0 ? habits.size() : position;
}

View QuickActionTiles::build(Context& context) const {
    const auto actions = actionsFor(context.watch(sessionProvider).session, habits);
    // The list is captured by value because this function runs once the room is known, when the
    // local variable may be gone.
    return Measured{[actions](Context& context, QSizeF room) -> View {
        // Below 600 there are four small tiles with the icon above the short label. From 600 the
        // icon stands beside the longer texts, which need more width: 650 gives two columns, 700
        // gives four.
        const bool isRoomy = room.width() >= 600, isInOneRow = !isRoomy || room.width() >= 700;
        const double gap = isRoomy ? gap12 : gap8;
        Grid grid{.columns = isInOneRow ? 4 : 2, .gap = gap, .rowGap = gap};
        for (const QuickAction& action : actions)
            grid.children.push_back(
                keyed(action.path, BorderedCard{.padding = isRoomy ? Insets{gap12} : Insets{gap4, gap12},
                                                .onTap = wayTo(context, action.path),
                                                .spokenLabel = action.title,
                                                .hidesChildText = true,
                                                .child = isRoomy ? besideIcon(action, themeOf(context))
                                                                 : belowIcon(action, themeOf(context))}));
        return grid;
    }};
}

// Handles three cases: no team at all, a team without any open module, and a team with buttons to
// its open modules.
View TeamAccessCard::build(Context& context) const {
    const TextStyle muted{.color = themeOf(context).mutedText};
    if (session.espaces.empty())
        return BorderedCard{
            .title = "Vous n’êtes dans aucune équipe",
            .child = Text{"Un patron peut vous ajouter à la sienne avec votre numéro de téléphone.", muted}};
    Wrap ways{.gap = gap8, .rowGap = gap8};
    for (const TeamModule& module : teamModules)
        if (session.hasModuleAccess(module.key))
            ways.children.push_back(AppButton{.label = module.label,
                                              .look = ButtonLook::Outline,
                                              .icon = module.icon,
                                              .onTap = wayTo(context, module.path)});
    const View nothing =
        Text{"Votre patron ne vous a encore rien ouvert. Demandez-lui de cocher vos accès dans Mon équipe.", muted};
    // Any role other than "gerant" reads as an employee.
    const QString role = session.roleEquipe == u"gerant" ? "Gérant" : "Employé";
    return BorderedCard{.title = shopName(session),
                        .subtitle = role + " · ce que votre patron vous a ouvert",
                        .child = ways.children.empty() ? nothing : ways};
}
