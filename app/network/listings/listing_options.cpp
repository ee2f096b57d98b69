/*
 * Chooses the actions offered on a listing from what the reader may do with it, and carries them
 * out. Whoever can change the listing gets the owner's list; others get sharing actions, then
 * reviewing and reporting if it isn't theirs. The closures hold copies of the context and the
 * listing, since they run on a tap, long after the list was returned. Deletion asks first, and
 * calls onDeleted only once the listing is really gone.
 */
#include "app/network/listings/listing_options.h"

#include "app/core/app_settings.h"
#include "app/core/openers.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/contact_sheet.h"
#include "app/kit/toast.h"
#include "app/network/listings/pages.h"
#include "app/network/parts/reports.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/own_listings.h"

namespace {

// If deleteListing throws, the next line isn't reached and the flag stays false, which is how
// confirmDeletion() learns the result. The parameters are taken by value because a coroutine may
// outlive what its caller refers to.
Task<void> deleteIt(Context from, PublicationModel listing, std::shared_ptr<bool> isDone) {
    co_await deleteListing(from, listing);
    *isDone = true;
}

Task<void> confirmDeletion(Context from, PublicationModel listing, std::function<void()> onDeleted) {
    const Question question{.title = "Supprimer cette annonce",
                            .message = "« " + listing.titre + " » disparaîtra du réseau. Cela ne se rattrape pas.",
                            .confirmLabel = "Supprimer",
                            .isDestructive = true};
    if (!co_await showConfirmDialog(from, question)) co_return;
    const auto isDone = std::make_shared<bool>(false);
    co_await tellOutcome(from, deleteIt(from, listing, isDone), "Annonce supprimée.");
    // onDeleted may be empty, as listingOptions() defaults it to {}. Calling an empty
    // std::function directly throws, so it goes through callSafely.
    if (*isDone) callSafely(onDeleted);
}

}  // namespace

// Gives four or five actions: sharing, editing, hiding or republishing, then marking as sold out
// when that applies, and deleting last.
std::vector<Action> ownListingOptions(const Context& from, const PublicationModel& listing,
                                      const std::function<void()>& onDeleted) {
    using Step = Task<void> (*)(Providers, PublicationModel);
    // Makes the tap handler for a step that needs no question first. Nothing is sent until the
    // tap; [=] copies the success text, which is only a reference to a temporary here.
    const auto run = [from, listing](Step step, const QString& success) {
        return [=] { start(tellOutcome(from, step(from, listing), success)); };
    };
    // A shop without an id counts as no shop: the edit action stays in the list, with the reason
    // in whyNot.
    const bool hasShop = listing.boutique && listing.boutique->id, isOnline = listing.statut == u"active";
    std::vector<Action> options{{.label = "Publier sur mes réseaux",
                                 .icon = "image",
                                 .onTap = [from, listing] { start(openListingPicture(from, listing)); },
                                 .subtitle = "Une image pour WhatsApp, Insta, TikTok, Snap"},
                                {.label = "Modifier l’annonce",
                                 .icon = "pencil",
                                 .onTap = [from, id = listing.id] { start(openListingEdit(from, id)); },
                                 .subtitle = "Corriger le prix, le texte, la quantité",
                                 .whyNot = hasShop ? "" : "Cette annonce n’est rattachée à aucune boutique."}};
    if (isOnline)
        options.push_back({.label = "Masquer du réseau",
                           .icon = "eye-off",
                           .onTap = run(hideListing, "Annonce masquée : le réseau ne la voit plus."),
                           .subtitle = "Elle sort du fil, vous la gardez"});
    else
        options.push_back({.label = "Republier",
                           .icon = "eye",
                           .onTap = run(republishListing, "Annonce republiée : le réseau la voit."),
                           .subtitle = "La remettre sous les yeux du réseau"});
    // Offered only while the listing is online and not yet marked, so a hidden listing must be
    // republished first.
    if (isOnline && !isSoldOut(listing))
        options.push_back({.label = "Marquer « stock épuisé »",
                           .icon = "package-x",
                           .onTap = run(markSoldOut, "Marquée « stock épuisé »."),
                           .subtitle = "L’appareil est parti, l’annonce le dit"});
    options.push_back({.label = "Supprimer définitivement",
                       .icon = "trash-2",
                       .onTap = [from, listing, onDeleted] { start(confirmDeletion(from, listing, onDeleted)); },
                       .subtitle = "Elle disparaît pour de bon",
                       .isDestructive = true});
    return options;
}

namespace {

// Not a coroutine: the message is put together before the function returns, so a reference to the
// listing is enough. Listing 42 gives the site's address followed by "/annonces/42".
Task<void> shareLink(const Context& from, const PublicationModel& listing) {
    const QString address = siteAddress() + QString{"/annonces/%1"}.arg(listing.id);
    return shareWithOthers(from, listing.titre + " — à voir sur Tolvi\n" + address);
}

}  // namespace

// The order of the tests matters: canChange() comes first, then owns(). An owner who can't change
// the listing therefore gets the two sharing actions and nothing else.
std::vector<Action> listingOptions(const Context& from, const PublicationModel& listing,
                                   const std::function<void()>& onDeleted) {
    const Reader& reader = from.read(readerProvider);
    if (reader.canChange(listing)) return ownListingOptions(from, listing, onDeleted);
    std::vector<Action> options{{.label = "Publier sur mes réseaux",
                                 .icon = "image",
                                 .onTap = [from, listing] { start(openListingPicture(from, listing)); },
                                 .subtitle = "Une image, sans lien ni prix revendeur"},
                                {.label = "Envoyer à un confrère",
                                 .icon = "share-2",
                                 .onTap = [from, listing] { start(shareLink(from, listing)); },
                                 .subtitle = "Le lien de l’annonce sur Tolvi"}};
    // Past this point the listing is someone else's; nobody is asked to review or report their
    // own.
    if (reader.owns(listing)) return options;
    // A listing may come without its author, and then there is nobody to review. The id and the
    // name are copied into the closure because listing is only a reference.
    if (const auto& author = listing.auteur)
        options.push_back(
            {.label = "Donner un avis",
             .icon = "star",
             .onTap = [from, id = author->id, name = author->nom] { start(openOrdersToReview(from, id, name)); },
             .subtitle = "Sur une commande livrée avec lui"});
    options.push_back({.label = "Signaler",
                       .icon = "flag",
                       .onTap = [from, id = listing.id] { start(openListingReport(from, id)); },
                       .isDestructive = true});
    return options;
}

// Passes no onDeleted, so nothing further is called after a deletion made from this sheet. The
// coroutine holds its own copy of the listing while the sheet is open.
Task<void> openListingOptions(Context from, PublicationModel listing) {
    co_await openActionSheet(from, listing.titre, listingOptions(from, listing));
}
