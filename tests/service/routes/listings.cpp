#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// What shops publish, and the shops themselves as the others see them.
namespace server {

namespace {

Json told(const Call& call, const Listing& listing) { return listingJson(call.world, listing, call.account->id); }

// The latest first.
std::vector<const Listing*> listingsWhere(const World& world, const std::function<bool(const Listing&)>& isMeant) {
    std::vector<const Listing*> found;
    for (const Listing& listing : world.listings)
        if (isMeant(listing)) found.push_back(&listing);
    std::ranges::stable_sort(found,
                             [](const Listing* a, const Listing* b) { return b->published.isBefore(a->published); });
    return found;
}

Answer showListing(Call& call) {
    Listing& listing = named(call, call.world.listings);
    if (listing.author != call.account->id) ++listing.views;
    return data(told(call, listing));
}

// --- marks

Answer like(Call& call) {
    Listing& listing = named(call, call.world.listings);
    listing.likes.insert(call.account->id);
    return data({{"reactions", listing.earlierLikes + listing.likes.size()}});
}
Answer unlike(Call& call) {
    Listing& listing = named(call, call.world.listings);
    listing.likes.erase(call.account->id);
    return data({{"reactions", listing.earlierLikes + listing.likes.size()}});
}
Answer putAside(Call& call) {
    named(call, call.world.listings).favourites.insert(call.account->id);
    return done("C’est fait.");
}
Answer putBack(Call& call) {
    named(call, call.world.listings).favourites.erase(call.account->id);
    return done("C’est fait.");
}
Answer follow(Call& call) {
    const Shop& shop = named(call, call.world.shops);
    const Account& owner = ownerOf(call.world, shop.id);
    if (owner.id == call.account->id) throw Refusal{422, "C’est votre boutique."};
    if (call.world.follows.insert({call.account->id, shop.id}).second)
        call.world.notifications.push_back({.id = call.world.newId(),
                                            .account = owner.id,
                                            .title = "Nouvel abonné",
                                            .message = call.account->name + " vous suit.",
                                            .type = "nouvel_abonne",
                                            .created = now()});
    return done("Vous suivez cette boutique.");
}
Answer unfollow(Call& call) {
    call.world.follows.erase({call.account->id, named(call, call.world.shops).id});
    return done("Vous ne suivez plus cette boutique.");
}

// --- the shop's own

Listing& ownListing(Call& call) {
    Listing& listing = named(call, call.world.listings);
    if (listing.shop != call.shop->id) throw Refusal{403, "Cette annonce n’est pas la vôtre."};
    return listing;
}
Answer listOwn(Call& call) {
    const auto found = listingsWhere(call.world, [&](const Listing& listing) { return listing.shop == call.shop->id; });
    return {pageOf(call, found, [&](const Listing* listing) { return told(call, *listing); }).withMeta()};
}
Answer bring(Call& call, const char* state) {
    Listing& listing = ownListing(call);
    listing.state = state;
    return data(told(call, listing));
}
Answer edit(Call& call) {
    Listing& listing = ownListing(call);
    Form form{call};
    Listing edited = listing;
    edited.title = form.requiredText("titre");
    edited.text = form.text("contenu", 5000);
    edited.town = form.text("ville");
    const auto number = [&](const char* field) {
        return form.has(field) ? std::optional{form.amount(field, 0)} : std::nullopt;
    };
    edited.price = number("prix");
    edited.discount = int(number("promotion").value_or(0));
    edited.quantity = int(number("quantite").value_or(listing.quantity));
    const auto battery = number("batterie");
    edited.battery = battery ? std::optional{int(*battery)} : std::nullopt;
    edited.isNegotiable = form.truth("negociable").value_or(false);
    edited.isFlash = form.truth("vente_flash").value_or(false);
    if (edited.title.size() < 3) form.refuse("titre", "Ce titre est trop court.");
    if (edited.discount > 90 || (form.has("promotion") && edited.discount < 1))
        form.refuse("promotion", "La remise va de 1 à 90 %.");
    form.finish();
    listing = edited;
    return data(told(call, listing));
}
Answer publish(Call& call) {
    ownListing(call).published = now();
    return bring(call, "active");
}
Answer hide(Call& call) { return bring(call, "archivee"); }
Answer sellOut(Call& call) { return bring(call, "epuisee"); }
Answer remove(Call& call) {
    const Id id = ownListing(call).id;
    std::erase_if(call.world.listings, [&](const Listing& listing) { return listing.id == id; });
    return done("Annonce supprimée.");
}
Answer removePhoto(Call& call) {
    const bool isGone =
        std::erase_if(ownListing(call).photos, [&](const auto& photo) { return photo.first == call.id(1); });
    if (!isGone) throw Refusal{404, "Cette photo n’existe plus."};
    return done("Photo supprimée.");
}

// --- shops

Answer showShop(Call& call) {
    const Shop& shop = named(call, call.world.shops);
    const Account& owner = ownerOf(call.world, shop.id);
    const auto followers = std::ranges::count(call.world.follows, shop.id, &std::pair<Id, Id>::second);
    Json page = shopJson(shop), listings = Json::array();
    page["statistiques"]["nombre_abonnes"] = shop.followers + followers;
    page["suivie"] = call.world.follows.contains({call.account->id, shop.id});
    page["proprietaire"] = {
        {"id", owner.id}, {"nom", owner.name}, {"telephone", owner.phone}, {"description", orNull(owner.description)}};
    for (const Listing* listing : listingsWhere(call.world, [&](const Listing& listing) {
             return listing.shop == shop.id && (listing.state == "active" || listing.state == "epuisee");
         }))
        listings.push_back(told(call, *listing));
    return data({{"boutique", page}, {"publications", listings}});
}

}  // namespace

const Routes listingRoutes{
    {"GET /publications/:id", showListing, Access::SignedIn},
    {"POST /publications/:id/reaction", like, Access::SignedIn},
    {"DELETE /publications/:id/reaction", unlike, Access::SignedIn},
    {"POST /publications/:id/favori", putAside, Access::SignedIn},
    {"DELETE /publications/:id/favori", putBack, Access::SignedIn},
    {"GET /publications", listOwn, Access::Member, "publications"},
    {"POST /publications/:id", edit, Access::Member, "publications"},
    {"POST /publications/:id/publier", publish, Access::Member, "publications"},
    {"POST /publications/:id/archiver", hide, Access::Member, "publications"},
    {"POST /publications/:id/epuiser", sellOut, Access::Member, "publications"},
    {"DELETE /publications/:id", remove, Access::Member, "publications"},
    {"DELETE /publications/:id/medias/:id", removePhoto, Access::Member, "publications"},
    {"GET /boutiques/:id", showShop, Access::SignedIn},
    {"POST /boutiques/:id/suivre", follow, Access::SignedIn},
    {"DELETE /boutiques/:id/suivre", unfollow, Access::SignedIn},
};

}  // namespace server
