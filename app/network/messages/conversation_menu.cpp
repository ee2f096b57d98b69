/*
 * Builds the menu of one conversation: ways to reach the partner, to pin or archive the
 * conversation, and to report or block the account. ConversationMenuButton::build watches the
 * detail and hands a loaded copy to MenuOpener, which puts the groups of actions together at the
 * moment of the press, so they follow the session and lists as they are then. showActions lays
 * them out as a popover or a sheet. The coroutines take their arguments by value, because a
 * reference could dangle once they are suspended.
 */
#include "app/network/messages/message_parts.h"

#include "app/core/destinations.h"
#include "app/core/openers.h"
#include "app/core/outside_links.h"
#include "app/core/phone_numbers.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/popovers.h"
#include "app/kit/screen.h"
#include "app/network/parts/reports.h"
#include "app/network/services/community.h"
#include "app/network/services/listing_facts.h"
#include "app/shop/services/clients.h"

namespace {

// showActions starts this without waiting for it, so the title and the actions have to live in the
// coroutine's own frame while the sheet is open.
Task<void> openSheet(Context from, QString title, std::vector<Action> actions) {
    co_await openActionSheet(from, title, actions);
}

// Nothing is sent unless the dialog is confirmed. The request then goes through tellOutcome, with
// the text for its success.
Task<void> block(Context from, InterlocuteurModel partner) {
    const Question question{.title = "Bloquer " + partner.nom + " ?",
                            .message =
                                "Vous ne recevrez plus ses messages, et il n’en sera pas averti. Vous ne pourrez "
                                "pas revenir sur ce choix.",
                            .confirmLabel = "Bloquer",
                            .isDestructive = true};
    if (co_await showConfirmDialog(from, question))
        co_await tellOutcome(from, blockUser(from, partner.id), "Compte bloqué : " + partner.nom + '.');
}

// --- the client book

Task<void> keepContact(Context from, InterlocuteurModel partner) {
    // A phone or town that is not known is saved as an empty string.
    const ClientEntry entry{.name = partner.nom,
                            .phone = partner.telephone.value_or(QString{}),
                            .town = partner.ville.value_or(QString{}),
                            .notes = "Rencontre dans la messagerie Tolvi."};
    // Success is assumed first and overwritten if saveClient throws an ApiException, so both ways
    // end in the single toast below.
    Toast outcome{.title = partner.nom + " est dans vos contacts."};
    try {
        co_await saveClient(from, entry);
    } catch (const ApiException& refusal) {
        // A refusal that carries an error on the "telephone" field is taken to mean that the
        // number is already in the book. That is shown as plain news; another refusal shows its
        // own message as a failure.
        const bool isKnown = !refusal.fieldError("telephone").isEmpty();
        outcome = {.title = isKnown ? QString{"Déjà dans vos contacts."} : refusal.message, .isFailure = !isKnown};
    }
    showToast(from, outcome);
}

// Access to the clients page decides this. The session is read, not watched, so the answer holds
// for the moment of the call.
bool hasClientBook(const Context& from) { return canAccess("/clients", from.read(sessionProvider).session); }

// Loads the clients for this phone, then compares normalized digits, so that two ways of writing
// one number still match. Clients without a number are passed over.
Task<bool> isInClientBook(Providers providers, QString phone) {
    const auto found = co_await providers.load(clientsListProvider, phone);
    const QString digits = normalizePhoneDigits(phone);
    co_return std::ranges::any_of(*found.all, [&digits](const ClientModel& client) {
        return client.telephone && normalizePhoneDigits(*client.telephone) == digits;
    });
}

// --- the menu

std::vector<Action> contactActions(const Context& from, const InterlocuteurModel& partner) {
    const QString phone = partner.telephone.value_or(QString{});
    // Without a number the copy action stays in the menu with the reason why it can't be used, and
    // there is no action to call.
    if (phone.isEmpty()) return {{.label = "Copier le numéro", .icon = "copy", .whyNot = "Numéro non renseigné"}};
    const QString written = formatPhone(phone);
    // The labels show the formatted number, while copying and calling use the number as it was
    // stored.
    return {
        {.label = written,
         .icon = "copy",
         .onTap = [from, phone] { copyWithConfirmation(from, phone, "Numéro copié."); },
         .subtitle = "Toucher pour copier"},
        {.label = "Appeler " + written, .icon = "phone", .onTap = [from, phone] { start(callNumber(from, phone)); }}};
}

// The actions on the listing that the conversation is about.
std::vector<Action> listingActions(const Context& from, const ConversationDetail& detail) {
    // An empty result adds nothing to the group that menuActions is filling.
    if (!detail.listing) return {};
    const PublicationModel& listing = *detail.listing;
    const Reader& reader = from.read(readerProvider);
    // A listing without a shop gets an empty model here, and the test of its id below then leaves
    // out the shop action.
    const BoutiqueAnnonceModel shop = listing.boutique.value_or(BoutiqueAnnonceModel{});
    std::vector<Action> actions;
    // The partner must be the one who published the listing: in a conversation about the reader's
    // own listing there is nothing to order. detail.partner is dereferenced, which relies on the
    // check in ConversationMenuButton::build.
    if (isBy(listing, detail.partner->id) && reader.canOrder(listing))
        actions.push_back({.label = "Passer une commande",
                           .icon = "shopping-cart",
                           .onTap = [from, listing] { start(orderListing(from, listing)); },
                           .subtitle = "Avec cet appareil au panier"});
    // The id is checked before the action is made, so the callback can dereference its own copy
    // later. The reader's own shop is not offered.
    if (shop.id && !reader.ownsShop(*shop.id))
        actions.push_back({.label = "Voir sa boutique", .icon = "store", .onTap = [from, shop] {
                               start(openShopPage(from, *shop.id, shop.nom.value_or(QString{})));
                           }});
    return actions;
}

Action addToClientsAction(const Context& from, const InterlocuteurModel& partner) {
    return {.label = "Ajouter à mes contacts",
            .icon = "user-plus",
            .onTap = [from, partner] { start(keepContact(from, partner)); },
            .subtitle = "Il rejoint votre liste de clients"};
}

std::vector<Action> reportActions(const Context& from, const InterlocuteurModel& partner) {
    return {{.label = "Signaler ce compte",
             .icon = "flag",
             .onTap = [from, partner] { start(openAccountReport(from, partner.id, partner.nom)); },
             .subtitle = "Tolvi examinera le signalement",
             .isDestructive = true},
            {.label = "Bloquer",
             .icon = "ban",
             .onTap = [from, partner] { start(block(from, partner)); },
             .subtitle = "Vous ne recevrez plus ses messages",
             .isDestructive = true}};
}

// Needs detail.partner to be set. Support gets one group, with contact and listing actions;
// another partner gets three: reaching, keeping, then reporting.
std::vector<std::vector<Action>> menuActions(const Context& button, const ConversationMenuButton& menu,
                                             const ConversationDetail& detail) {
    const InterlocuteurModel& partner = *detail.partner;
    std::vector<Action> reaching = contactActions(button, partner);
    std::ranges::copy(listingActions(button, detail), std::back_inserter(reaching));
    if (detail.isSupport) return {reaching};
    if (hasClientBook(button)) reaching.push_back(addToClientsAction(button, partner));
    // Without onLeave the conversation is a page of its own, so leaving means closing that page.
    const auto leave = menu.onLeave ? menu.onLeave : [button] { popOrGoDashboard(button); };
    // When the conversation is in no loaded list, a model with just its id stands in, which is
    // enough for the requests to pin or archive.
    const auto listed = listedConversation(button, menu.id).value_or(ConversationModel{.id = menu.id});
    return {reaching, pinAndArchiveActions(button, listed, leave), reportActions(button, partner)};
}

// Made once the detail is loaded and has a partner, so the callback can use detail.partner without
// a check.
struct MenuOpener {
    ConversationMenuButton menu;
    ConversationDetail detail;
    View build(Context& context) const {
        // It may have been put away, and opened from elsewhere.
        const bool isKnown =
            !context.watch(conversationsProvider, false).hasData() || listedConversation(context, menu.id);
        // Once the main list is loaded and lacks this conversation, the archived list is watched
        // too, so that its entry can be found when the menu opens. While the main list is still
        // loading the conversation counts as known, and the second list is not asked for.
        if (!isKnown) context.watch(conversationsProvider, true);
        const auto open = [context, menu = menu, detail = detail] {
            showActions(context, detail.partner->nom, menuActions(context, menu, detail));
        };
        return IconOnlyButton{.icon = "ellipsis", .label = "Plus d’options", .onTap = open};
    }
};

// Leaving comes before the request, not after its answer. It may close the page that `from`
// belongs to, so the window's context is taken first and carries both the request and its toast.
void moveConversation(const Context& from, const ConversationModel& conversation, const std::function<void()>& leave) {
    const Context window = from.read(windowProvider);
    callSafely(leave);
    start(tellOutcome(window, setArchived(window, conversation.id, !conversation.archive),
                      conversation.archive ? "Conversation restaurée." : "Conversation archivée."));
}

}  // namespace

// The flags are taken from the conversation as it was given. Each action asks for the opposite of
// the state its label was made from, even if the list has changed since.
std::vector<Action> pinAndArchiveActions(const Context& from, const ConversationModel& conversation,
                                         const std::function<void()>& leave) {
    const bool isPinned = conversation.epingle, isArchived = conversation.archive;
    const auto turnPin = [from, id = conversation.id, isPinned] {
        const char* done = isPinned ? "Épingle retirée." : "Conversation épinglée.";
        start(tellOutcome(from, setPinned(from, id, !isPinned), done));
    };
    const Action pin{
        .label = isPinned ? "Retirer l’épingle" : "Épingler en haut",
        .icon = isPinned ? "pin-off" : "pin",
        .onTap = turnPin,
        .subtitle = isPinned ? "La discussion reprend sa place par date" : "Elle restera en tête de votre liste"};
    const Action move{
        .label = isArchived ? "Restaurer" : "Archiver",
        .icon = isArchived ? "archive-restore" : "archive",
        .onTap = [=] { moveConversation(from, conversation, leave); },
        .subtitle = isArchived ? "Elle revient parmi vos conversations" : "Elle quitte la liste, sans rien effacer"};
    // An archived conversation can be restored but not pinned; another one offers the pin first,
    // then the archive.
    return isArchived ? std::vector{move} : std::vector{pin, move};
}

// The two corners matter to the popover alone. In a narrow window the groups are joined in their
// order: groups of 3, 2 and 2 actions become one sheet of 7.
void showActions(const Context& button, const QString& title, const std::vector<std::vector<Action>>& groups,
                 QPointF buttonCorner, QPointF menuCorner) {
    if (isWideLayout(button))
        return showAnchoredPopover(button, title, MenuList{groups, 296}, buttonCorner, menuCorner);
    std::vector<Action> all;
    for (const auto& group : groups) all.insert(all.end(), group.begin(), group.end());
    start(openSheet(button, title, all));
}

// Shows nothing until the detail is loaded, nor for support without a phone, where there would be
// no number to copy or call. Other partners can at least be reported or blocked, so they get the
// button even without a number.
View ConversationMenuButton::build(Context& context) const {
    const auto& detail = context.watch(conversationDetailProvider, id);
    if (!detail.hasData()) return {};
    const bool hasActions = detail->partner && (!detail->isSupport || detail->partner->telephone);
    return hasActions ? View{MenuOpener{*this, *detail}} : View{};
}

// An unasked offer, so it stays silent when there is no number, no access to the client book, or
// the number is already in it.
Task<void> offerToKeepContact(Context from, InterlocuteurModel partner) {
    const QString phone = partner.telephone.value_or(QString{});
    if (phone.isEmpty() || !hasClientBook(from)) co_return;
    try {
        if (co_await isInClientBook(from, phone)) co_return;
    } catch (const ApiException&) {
        // If the check fails, it is unknown whether the contact is already kept. The offer is
        // dropped without an error, since the reader asked for nothing.
        co_return;
    }
    showToast(from, {.title = "Garder " + partner.nom + " dans vos contacts ?",
                     .description = "Pour le retrouver dans votre liste de clients.",
                     .actionLabel = "Ajouter",
                     .onAction = [from, partner] { start(keepContact(from, partner)); },
                     .time = 8s});
}
