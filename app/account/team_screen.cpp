/*
 * Draws the page of a shop's team: who works there, what they may open, and the ways to add,
 * change or remove someone. The state of teamProvider decides between skeleton, failure, a message
 * for no shop and the team itself; teamView then gives each member a card with a copy of the team.
 * Such a copy can age, so editing loads the team again first, while removal asks for confirmation
 * and works from the card's own copy. isRemoving_ belongs to one card and switches off its actions
 * while the removal runs.
 */
#include "app/account/pages.h"
#include "app/account/services/team.h"
#include "app/core/my_shops.h"
#include "app/core/phone_numbers.h"
#include "app/kit/avatars.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"

namespace {

// Decided by the role text, not by the proprietaire flag that the badge colour and the actions go
// by. A role that is neither of the two named ones, even an empty one, reads “Employé”.
QString rankOf(const TeamMember& member) {
    if (member.role == u"proprietaire") return "Propriétaire";
    return member.role == u"gerant" ? "Gérant" : "Employé";
}

// The owner and managers may open every area, whether or not the service lists them all.
bool hasAllAreas(const TeamMember& member, const Team& team) {
    const auto isOpen = [&member](const auto& area) { return member.acces.contains(area.first); };
    const bool isInCharge = member.proprietaire || member.role == u"gerant";
    // all_of is true for an empty list, so without the emptiness test an employee would count as
    // having every area whenever no labels are known.
    return isInCharge || (!team.accessLabels.empty() && std::ranges::all_of(team.accessLabels, isOpen));
}

// Nothing when there are none.
QStringList areasOf(const TeamMember& member, const Team& team) {
    if (hasAllAreas(member, team)) return {"Tous les accès"};
    QStringList areas;
    // The member's keys lead, so the result follows their order, and a key without an entry in the
    // labels is left out. With acces {stock, ancien} and labels for stock (“Stock”) and caisse
    // (“Caisse”), the result is {“Stock”}; were the label of stock empty, the key itself would
    // show.
    for (const QString& key : member.acces)
        for (const auto& [known, label] : team.accessLabels)
            if (known == key) areas << (label.isEmpty() ? key : label);
    return areas;
}

View areaBadges(const QStringList& areas) {
    Wrap badges{.gap = gap4, .rowGap = gap4};
    for (const QString& area : areas) badges.children.push_back(AppBadge{area});
    if (areas.isEmpty()) badges.children = {AppBadge{.label = "Aucun accès", .variant = BadgeVariant::Destructif}};
    return badges;
}

// --- one member

struct MemberCard {
    Context page;
    // The whole team travels with the card: its labels name the areas, its shop is needed for
    // removal, and the editor takes all of it.
    Team team;
    TeamMember member;
    class State;
};

// Another device may have changed the member, or the rights that there are.
Task<MemberCard> asItIsNow(Providers providers, MemberCard card) {
    const auto team = co_await loadTeamNow(providers);
    // No team at all is treated as an empty list, so it ends in the same exception as a member who
    // is no longer found.
    for (const TeamMember& member : team ? team->members : std::vector<TeamMember>{})
        if (member.id == card.member.id) co_return MemberCard{card.page, *team, member};
    throw ApiException{card.member.nom + " ne fait plus partie de l’équipe."};
}

class MemberCard::State : public ViewState<MemberCard> {
    Task<void> edit() {
        // The editor opens on the member as loaded just now, not as drawn; without a result
        // nothing opens.
        const auto latest = co_await awaitForTap(view().page, asItIsNow(providers(), view()));
        if (latest) co_await editMemberOf(latest->page, latest->team, latest->member);
    }

    Task<void> remove() {
        // Copied, not referenced: the task waits for an answer and then for the service, and a
        // rebuild may replace view() meanwhile. build can bind by reference because it does not
        // wait.
        const auto [page, team, member] = view();
        const Question question{.title = "Retirer " + member.nom + " ?",
                                .message = "Son compte Tolvi reste ouvert, mais il perd tout accès à votre boutique.",
                                .confirmLabel = "Retirer",
                                .isDestructive = true};
        if (!co_await showConfirmDialog(page, question)) co_return;
        // Set after the confirmation, so a declined question leaves the buttons as they were. The
        // result needs a name to last until the task ends; an unnamed one would be gone before the
        // removal starts.
        const auto busy = markMeanwhile(isRemoving_);
        co_await tellOutcome(page, removeTeamMember(providers(), team.shop, member),
                             "Membre retiré : " + member.nom + ".");
    }

    View build(Context& context) override {
        const auto& [page, team, member] = view();
        const Theme& theme = themeOf(context);
        const QStringList areas = areasOf(member, team);
        const TextStyle phoneStyle{
            .size = theme.text.small, .color = theme.mutedText, .maxLines = 1, .equalFigures = true};
        const View who = Column{.children = {Text{member.nom, {.weight = 600, .maxLines = 2}},
                                             Text{formatPhone(member.telephone), phoneStyle}}};
        const AppBadge rank{.label = rankOf(member),
                            .variant = member.proprietaire ? BadgeVariant::Primaire : BadgeVariant::Contour};
        const View head = Row{
            .gap = gap12,
            .children = {InitialsAvatar{.name = member.nom, .photo = member.photo.value_or("")}, Expanded{who}, rank}};
        // The owner's card has no buttons, so outside touch the row is given at least the height
        // of a small icon button and does not shrink there.
        const double besideActions = theme.isTouch ? 0 : IconOnlyButton::side(ButtonSize::Small, theme);
        const View below = Box{.minHeight = besideActions,
                               .child = Row{.gap = gap8, .children = {Expanded{areaBadges(areas)}, actions()}}};
        // Words are needed even when no area is open: an empty join would leave the spoken label
        // ending in a comma.
        const QString access = areas.isEmpty() ? "aucun accès" : areas.join(", ");
        // On touch the whole card leads to the editor; elsewhere the buttons do. Both pass through
        // isReady, so the owner's card stays inert either way.
        return BorderedCard{
            .onTap = actionIf(theme.isTouch && isReady(), [this] { start(edit()); }),
            .spokenLabel =
                QStringList{"Modifier " + member.nom, rankOf(member), formatPhone(member.telephone), access}.join(", "),
            .child = Column{.gap = gap12, .children = {head, below}}};
    }

    // A member who was just added has no id until the team is loaded again.
    bool isReady() const {
        const TeamMember& member = view().member;
        // asItIsNow finds the member by id, so without a real one there is nothing to match.
        return !member.proprietaire && member.id > 0 && !isRemoving_;
    }

    View actions() {
        const TeamMember& member = view().member;
        if (member.proprietaire) return {};
        const AppButton change{.label = "Modifier",
                               .look = ButtonLook::Outline,
                               .size = ButtonSize::Small,
                               .spokenLabel = "Modifier " + member.nom,
                               .onTap = actionIf(isReady(), [this] { start(edit()); })};
        // Within this initializer the name remove already means the button being declared, so the
        // method has to be reached through this->.
        const IconOnlyButton remove{.icon = "user-minus",
                                    .label = "Retirer " + member.nom,
                                    .look = ButtonLook::DestructiveGhost,
                                    .size = ButtonSize::Small,
                                    .isBusy = isRemoving_,
                                    .onTap = actionIf(isReady(), [this] { start(this->remove()); })};
        return Row{.gap = gap4, .children = {change, remove}};
    }

    bool isRemoving_ = false;
};

// --- the team

QString countSentence(int others) {
    // Begins with a space because it is joined to the sentence before it.
    const QString most = " Vos marges restent à vous ; vos dettes ne s’ouvrent qu’avec l’accès « Caisse ».";
    if (others == 0) return "Donnez à chaque personne son propre compte, et choisissez ce qu’elle ouvre." + most;
    // arg fills in the number before the second part is appended: 1 gives “1 personne travaille
    // avec vous.”, 3 gives “3 personnes travaillent avec vous.”
    return QString{others == 1 ? "%1 personne travaille avec vous." : "%1 personnes travaillent avec vous."}.arg(
               others) +
           most;
}

View addButton(const Context& page, const Team& team, const QString& label) {
    return AppButton{.label = label, .icon = "plus", .onTap = [page, team] { start(addMemberTo(page, team)); }};
}

// Users who work in several shops are told to which of them the team belongs.
View shopName(Context& page) {
    const auto& session = page.watch(sessionProvider).session;
    const auto& shop = page.watch(myShopProvider);
    // The order matters: *shop is read after hasData has said yes, and the value may still be
    // null.
    const bool isNeeded = session && session->espaces.size() > 1 && shop.hasData() && *shop;
    return isNeeded ? View{Text{"Boutique : " + (*shop)->nom, {.weight = 600}}} : View{};
}

// Takes its own copy of the team because it reorders the members; what is watched stays as it was.
View teamView(Context& page, Team team) {
    const auto isOwner = [](const TeamMember& member) { return member.proprietaire; };
    // Puts the owner first; being stable, it keeps the others in the order they came.
    std::ranges::stable_partition(team.members, isOwner);
    // Owners do not count: four members of whom one is the owner make 3.
    const int others = int(team.members.size() - std::ranges::count_if(team.members, isOwner));

    const bool isAlone = others == 0;
    // With nobody else in the team, the add button moves to the message at the bottom, so it
    // appears once.
    const View count = Row{.gap = gap16,
                           .children = {Expanded{Text{countSentence(others), {.color = themeOf(page).mutedText}}},
                                        isAlone ? View{} : addButton(page, team, "Ajouter")}};
    const View journal = TileGroup{.tiles = {ActionTile{.icon = "history",
                                                        .title = "Activité de l’équipe",
                                                        .subtitle = "Qui a fait quoi, jour par jour",
                                                        .hasChevron = true,
                                                        .onTap = wayTo(page, "/equipe/activite")}}};
    Grid cards{.columns = isWideLayout(page) ? 2 : 1, .gap = gap16, .rowGap = gap16};
    // Keyed by phone number, not by id: the id of a new member changes at the next load, and a
    // changed key would discard the card's state.
    for (const TeamMember& member : team.members)
        cards.children.push_back(keyed(member.telephone, MemberCard{page, team, member}));
    const View alone =
        others > 0
            ? View{}
            : MessageState{.icon = "users",
                           .title = "Vous travaillez seul pour le moment",
                           .message = "Ajoutez votre vendeur par son numéro : sans compte Tolvi, il en reçoit un.",
                           .actions = {addButton(page, team, "Ajouter quelqu’un")}};
    return Column{.gap = gap16, .children = {shopName(page), count, journal, cards, alone}};
}

// Repeats the order, gaps and columns of teamView so that little moves when the data arrives; a
// change of layout there needs its match here.
View teamWhileLoading(const Context& page) {
    const View count =
        Box{.height = themeOf(page).controlHeight, .child = Aligned{.x = 0, .child = PulsingPlaceholder{320, 14, 4}}};
    const Grid cards{.columns = isWideLayout(page) ? 2 : 1,
                     .gap = gap16,
                     .rowGap = gap16,
                     .children = std::vector<View>(4, CardSkeleton{128})};
    return PageBody{Column{.gap = gap16, .children = {count, ListSkeleton{1}, cards}}};
}

View content(Context& page) {
    const auto& team = page.watch(teamProvider);
    // A reload that still holds data passes both of these tests, so the team stays visible instead
    // of giving way to the skeleton.
    if (!team.hasData() && team.isLoading) return teamWhileLoading(page);
    if (!team.hasData()) return whileLoading(page, "L’équipe n’a pas pu être chargée.", teamProvider);
    // The first star gives the loaded value, which is empty for a user without a shop; the second
    // gives the team.
    if (*team) return PageBody{teamView(page, **team)};
    return MessageState{.icon = "store",
                        .title = "Aucune boutique",
                        .message = "Ouvrez d’abord votre boutique : c’est elle qui porte l’équipe."};
}

}  // namespace

class TeamScreen::State : public ViewState<TeamScreen> {
    View build(Context& context) override {
        const View body = content(context);
        if (!isWideLayout(context)) return TitledSection{.title = "Mon équipe", .body = body};
        const PageHeader header{
            .title = "Équipe",
            .subtitle = "Ajoutez un employé par son numéro de téléphone : sans compte Tolvi, il en reçoit un."};
        return HeaderPage{.header = header, .body = body, .maxWidth = widestPage};
    }
};
OpenedPart TeamScreen::open() { return openState<TeamScreen>(); }
