/*
 * Shows one conversation as a column: the head with the partner, a banner for the listing, the
 * messages and the field to write in. State::build gets the detail once and passes it to these
 * parts, which must cope with a missing partner or listing while it loads. Embedded, the screen
 * returns the bare column; as a page of its own it adds a background and FreshConversations.
 * openConversation pushes that page, and writeTo gets there from a user instead of a conversation
 * id.
 */
#include "app/network/messages/message_parts.h"

#include "app/core/openers.h"
#include "app/kit/avatars.h"
#include "app/kit/brand_marks.h"
#include "app/kit/photos.h"
#include "app/kit/screen.h"
#include "app/network/services/listing_facts.h"
#include "engine/views/spoken.h"

namespace {

const QStringList supportQuestions{"Entrer mon stock", "Faire une vente", "Envoyer une facture", "Suivre une dette",
                                   "Ajouter un employé"};

// Until the conversation is loaded, the list of conversations tells what it can.
ConversationDetail detailOf(Context& context, qint64 id) {
    const auto& detail = context.watch(conversationDetailProvider, id);
    if (detail.hasData()) return *detail;
    const auto listed = listedConversation(context, id);
    // partner() is asked for only when the entry has at least one interlocutor.
    if (!listed || listed->interlocuteurs.empty()) return {};
    return {.partner = listed->partner(), .isSupport = listed->estSupport};
}

View head(const Context& context, const ConversationScreen& screen, const ConversationDetail& detail) {
    const Theme& theme = themeOf(context);
    // The title given by the opener serves as the name until a partner is known. For support the
    // fixed name below wins over both.
    const InterlocuteurModel partner = detail.partner.value_or(InterlocuteurModel{.nom = screen.title});
    const QString name = detail.isSupport ? QString{"Support Tolvi"} : partner.nom;
    const QString town = detail.isSupport ? QString{} : partner.shopOrTown();
    const View portrait = detail.isSupport
                              ? View{BrandMark{32}}
                              : InitialsAvatar{.name = name, .photo = partner.photo.value_or(QString{}), .size = 32};
    const View title = Row{.gap = gap4,
                           .children = {Shrinking{PageTitle{Text{name, {.weight = 600, .maxLines = 1}}}},
                                        partner.estVerifie ? View{VerifiedMark{}} : View{}}};
    const TextStyle townStyle{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    const View texts = Column{.children = {title, town.isEmpty() ? View{} : Text{town, townStyle}}};
    // Beside the list there is nothing to go back to, so the back button is left out and the left
    // padding grows from gap4 to gap16 in its place. An embedded screen in a narrow window keeps
    // the button.
    const bool standsBesideList = screen.isEmbedded && isWideLayout(context);
    const std::function<void()> close = [context] { popOrGoDashboard(context); };
    // An embedded screen leaves through its owner's onLeave, since closing the page would take the
    // whole messaging page with it.
    const View back = standsBesideList ? View{}
                                       : IconOnlyButton{.icon = "arrow-left",
                                                        .label = "Retour",
                                                        .onTap = screen.isEmbedded ? screen.onLeave : close};
    return Box{
        .height = 56,
        .padding = {standsBesideList ? gap16 : gap4, 0, gap8, 0},
        .border = {theme.hairline, 1, Qt::BottomEdge},
        .child = Row{.gap = gap8,
                     .children = {back, portrait, Expanded{texts}, ConversationMenuButton{screen.id, screen.onLeave}}}};
}

// The listing that the conversation is about. The list of conversations tells that there is one: it has its room from
// the start.
View listingBanner(const Context& context, qint64 id, const ConversationDetail& detail) {
    constexpr double photoSize = 44;
    const Theme& theme = themeOf(context);
    if (!detail.listing) {
        const auto listed = listedConversation(context, id);
        // The placeholder needs both a publication in the list's entry and a detail still loading.
        // If loading ends without a listing, the empty band goes away.
        const bool isAwaited = listed && listed->publication && context.read(conversationDetailProvider, id).isLoading;
        // The height of the loaded row: the photo of 44 plus the row's padding of gap8 above and
        // below. This keeps the messages from being pushed down when the listing arrives.
        return isAwaited ? View{Box{.height = photoSize + 2 * gap8, .fill = theme.muted}} : View{};
    }
    const PublicationModel& listing = *detail.listing;
    // A sold out listing has its price line muted, with "Épuisé" beside the price.
    const QColor ink = isSoldOut(listing) ? theme.mutedText : theme.accent;
    const View texts =
        Column{.children = {Text{listing.titre, {.weight = 500, .maxLines = 1}},
                            Text{joinKnown({priceText(listing), isSoldOut(listing) ? "Épuisé" : "", townOf(listing)}),
                                 {.size = theme.text.small, .weight = 600, .color = ink, .maxLines = 1}}}};
    const View photo = NetworkPhoto{
        .path = coverOf(listing), .width = photoSize, .height = photoSize, .radius = 6, .emptyIcon = "smartphone"};
    const AppButton orderButton{
        .label = "Commander", .look = ButtonLook::Outline, .size = ButtonSize::Small, .onTap = [context, listing] {
            start(orderListing(context, listing));
        }};
    // The button appears when the partner is known, published this listing, and the reader may
    // order it. Otherwise a chevron stands there, and a tap on the row opens the listing in both
    // cases. The reader is watched, so the button follows a change of rights.
    const bool canOrder =
        detail.partner && isBy(listing, detail.partner->id) && context.watch(readerProvider).canOrder(listing);
    const View atEnd = canOrder ? View{orderButton} : Icon{"chevron-right", 16, theme.mutedText};
    const View row =
        Box{.padding = {gap16, gap8}, .child = Row{.gap = gap12, .children = {photo, Expanded{texts}, atEnd}}};
    return Box{.fill = theme.muted,
               .border = {theme.hairline, 1, Qt::BottomEdge},
               .child = Tap{.onTap = [context, id = listing.id] { start(openListing(context, id)); },
                            .spokenLabel = "Voir l’annonce " + listing.titre,
                            .child = row}};
}

}  // namespace

class ConversationScreen::State final : public ViewState<ConversationScreen> {
    // These keys scroll the messages even while the focus is in the field where one writes.
    bool takesKey(const QKeyEvent& key) const {
        // One press moves by 320: from an offset of 500, Page Up asks for 180 and Page Down for
        // 820.
        constexpr double page = 320;
        const double step = key.key() == Qt::Key_PageUp ? -page : key.key() == Qt::Key_PageDown ? page : 0;
        // A step of 0 means another key. Returning false, also when a modifier is held, leaves the
        // key to the field.
        if (step == 0 || key.modifiers() != Qt::NoModifier) return false;
        thread_.jumpTo(thread_.offset() + step);
        return true;
    }

    View build(Context& context) override {
        // The binding takes the fields of ConversationScreen in their declared order, so adding,
        // removing or moving a field there means changing this line.
        const auto& [id, title, isEmbedded, onLeave] = view();
        const ConversationDetail detail = detailOf(context, id);
        // Handed to MessageThread as its callback. It does nothing for support or while the
        // partner is unknown, and offerToKeepContact decides whether there is anything to offer.
        // The partner is copied, as the callback outlives this build.
        const auto firstSent = [context, partner = detail.partner, isSupport = detail.isSupport] {
            if (partner && !isSupport) ::start(offerToKeepContact(context, *partner));
        };
        constexpr double roundButton = 88;  // the round button floats over this corner of other wide pages
        // On the messaging page itself, or in a narrow window, the composer gets no extra space at
        // its end; on other wide pages it keeps 88 free.
        const bool isElsewhere = pathOf(currentLocation(context)) != u"/messagerie";
        const char* invitation = detail.isSupport ? "Écrivez le premier : une question, un souci, une idée."
                                                  : "Proposez votre prix ou posez votre question : tout ce qui se dit "
                                                    "ici reste tracé.";
        const View content =
            Column{.children = {head(context, view(), detail), listingBanner(context, id, detail),
                                Expanded{MessageThread{id, invitation, thread_, firstSent}},
                                MessageComposer{.conversation = id,
                                                .quickReplies = detail.isSupport ? supportQuestions : QStringList{},
                                                .endSpace = isElsewhere && isWideLayout(context) ? roundButton : 0}}};
        const KeyWatch whole{[this](const QKeyEvent& key) { return takesKey(key); }, content};
        // The page around an embedded screen is left to provide the background and the refreshing.
        if (isEmbedded) return whole;
        return FreshConversations{Box{.fill = themeOf(context).background, .child = whole}};
    }

    // Shared by takesKey, which moves it, and MessageThread, which scrolls by it. It is kept in
    // the state so that a rebuild does not lose the position.
    const ScrollControl thread_;
};
OpenedPart ConversationScreen::open() { return openState<ConversationScreen>(); }

// The reload waits for the page to close, so that the list takes in what happened in the
// conversation meanwhile.
Task<void> openConversation(Context from, qint64 id, QString title) {
    co_await pushPage(from, ConversationScreen{.id = id, .title = title});
    reloadConversations(from);
}

// The conversation has to be obtained before there is an id to open. If awaitForTap brings none,
// no page opens. The name serves as the title until the detail is loaded.
Task<void> writeTo(Context from, qint64 user, QString name, std::optional<qint64> listing) {
    const auto conversation = co_await awaitForTap(from, conversationWith(from, user, listing));
    if (conversation) co_await openConversation(from, *conversation, name);
}
