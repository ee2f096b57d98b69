/*
 * Serves the listings and the public page of a shop. One group of handlers is open to signed-in
 * accounts: seeing a listing, marking it, following a shop. The other lets a shop's members write,
 * publish, archive and delete their own listings, which they reach through ownListing(). Listings
 * live in call.world, shared by all shops, so that ownership check is what keeps one shop from
 * changing another's. New and edited listings are filled in a separate Listing and stored after
 * form.finish().
 */
#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// The shops' listings, and the shops themselves as the others see them.
namespace server {

namespace {

Json told(const Call& call, const Listing& listing) { return listingJson(call.world, listing, call.account->id); }

Answer showListing(Call& call) {
    Listing& listing = named(call, call.world.listings);
    // The author's own visits don't count as views.
    if (listing.author != call.account->id) ++listing.views;
    return data(told(call, listing));
}

// --- marks

Answer like(Call& call) {
    Listing& listing = named(call, call.world.listings);
    // Likes are kept as account ids, so liking twice counts once. The reply adds them to a fixed
    // earlier number: 12 earlier likes and 3 accounts give 15.
    listing.likes.insert(call.account->id);
    return data({{"reactions", listing.earlierLikes + listing.likes.size()}});
}
Answer unlike(Call& call) {
    Listing& listing = named(call, call.world.listings);
    // Taking back a like that was never given changes nothing, and the count is still returned.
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
    // second is true only when the pair is new, so following again while already following sends
    // the owner no second notice. After unfollow() the pair is gone, and a new follow gives notice
    // again.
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
    // named() searches the listings of all shops here, so the shop is compared before the listing
    // is handed out for changes.
    Listing& listing = named(call, call.world.listings);
    if (listing.shop != call.shop->id) throw Refusal{403, "Cette annonce n’est pas la vôtre."};
    return listing;
}
Answer listOwn(Call& call) {
    const auto found = listingsWhere(call.world, [&](const Listing& listing) { return listing.shop == call.shop->id; });
    return {pageOf(call, found, [&](const Listing* listing) { return told(call, *listing); }).withMeta()};
}
// Sets the new state whatever the old one was; publish(), hide() and sellOut() differ in the state
// they pass.
Answer bring(Call& call, const char* state) {
    Listing& listing = ownListing(call);
    listing.state = state;
    return data(told(call, listing));
}

// Fields that weren't sent stay as they are.
void read(Form& form, const Call& call, Listing& listing) {
    // isTold() asks whether the key is in the body at all. That separates a field sent empty,
    // which may clear the value, from one not sent, which keeps it.
    const auto isTold = [&](const char* field) { return call.request.body.contains(field); };
    const auto truth = [&](const char* field, bool& fact) { fact = form.truth(field).value_or(fact); };
    // The title is the exception: it is required on each edit.
    listing.title = form.requiredText("titre");
    if (listing.title.size() < 3) form.refuse("titre", "Ce titre est trop court.");
    if (isTold("contenu")) listing.text = form.text("contenu", 5000);
    if (isTold("ville")) listing.town = form.text("ville");
    // A price that is sent but that form.has() doesn't count as given removes the stored price.
    if (isTold("prix")) listing.price = form.has("prix") ? std::optional{form.amount("prix", 0)} : std::nullopt;
    // A discount sent without a usable number becomes 0, while the battery below becomes empty.
    if (isTold("promotion")) listing.discount = form.number("promotion", 1, 90).value_or(0);
    if (isTold("batterie")) listing.battery = form.number("batterie", 0, 100);
    listing.quantity = form.number("quantite", 0, 100'000).value_or(listing.quantity);
    truth("negociable", listing.isNegotiable);
    truth("vente_flash", listing.isFlash);
    truth("echange_possible", listing.takesExchange);
    truth("livraison", listing.isDelivered);
    // Tested on the finished listing, so an edit that doesn't mention the price passes if one is
    // stored. An edit that clears the price of a "vente" is refused.
    if (listing.type == u"vente" && !listing.price) form.refuse("prix", "Indiquez le prix.");
}

Answer edit(Call& call) {
    Listing& listing = ownListing(call);
    // Edits go into a copy, so a refused form leaves the stored listing unchanged.
    Listing edited = listing;
    Form form{call};
    read(form, call, edited);
    form.finish();
    listing = edited;
    return data(told(call, listing));
}

// --- a new one

void readBrand(Form& form, const Call& call, Listing& listing) {
    // A known brand id wins over the typed name, which it replaces with the shop's own spelling.
    // Without an id the typed name stands, and only a "vente" must have one.
    listing.brand = form.id("marque_id");
    listing.brandName = form.text("marque", 80);
    const Brand* known = listing.brand ? find(call.shop->brands, *listing.brand) : nullptr;
    if (known) listing.brandName = known->name;
    if (listing.brand && !known) form.refuse("marque_id", "Cette marque n’existe pas.");
    if (listing.type == u"vente" && listing.brandName.isEmpty()) form.refuse("marque_id", "Choisissez la marque.");
}

void readDefects(Form& form, const Json& told, Listing& listing) {
    for (const Json& defect : told) {
        // Named before the text is added, so the size is still this defect's index: the first is
        // "defauts.0".
        const QString field = QString{"defauts.%1"}.arg(listing.defects.size());
        listing.defects += jsonText(defect);
        if (listing.defects.last().size() > 80) form.refuse(qPrintable(field), "Pas plus de 80 caractères.");
    }
    if (listing.defects.size() > 10) form.refuse("defauts", "Pas plus de dix défauts.");
}

void readLots(Form& form, const Json& told, Listing& listing) {
    for (const Json& line : told) {
        const QString field = QString{"lignes.%1."}.arg(listing.lots.size());
        LotLine lot{.name = jsonText(jsonAt(line, "designation")).trimmed()};
        const Json& price = jsonAt(line, "prix");
        // The price may come as a number or as text, and text that isn't a whole number gives 0.
        // With null the lot keeps its default price.
        if (!price.is_null()) lot.price = price.is_string() ? jsonText(price).toLongLong() : price.get<Francs>();
        if (lot.name.isEmpty()) form.refuse(qPrintable(field + "designation"), "Ce champ est obligatoire.");
        // A price of exactly 1 000 000 000 still passes.
        if (lot.price > 1'000'000'000) form.refuse(qPrintable(field + "prix"), "Ce prix est trop élevé.");
        listing.lots.push_back(lot);
    }
    // The number of lots is checked for an "arrivage" alone; other types may come without lots.
    if (listing.type == u"arrivage" && (listing.lots.empty() || listing.lots.size() > 60))
        form.refuse("lignes", "Un arrivage compte de 1 à 60 téléphones.");
}

void readPhotos(Form& form, Call& call, Listing& listing) {
    const Json& photos = jsonAt(call.request.body, "medias");
    if (photos.size() > 10) form.refuse("medias", "Pas plus de dix photos.");
    for (size_t i = 0; i < photos.size(); ++i) {
        // The same name, such as "medias.0", finds the uploaded file and marks the field in a
        // refusal, so the files must be numbered like the entries of "medias".
        const QString field = QString{"medias.%1"}.arg(i);
        if (!jsonText(jsonAt(photos[i], "type")).startsWith("image/"))
            form.refuse(qPrintable(field), "Ce fichier n’est pas une image.");
        listing.photos.push_back({call.world.newId(), call.world.keepFile(call.request.files[field])});
    }
}

// Nobody else sees it before it is published.
Answer create(Call& call) {
    Form form{call};
    const Json& body = call.request.body;
    // A listing starts as a draft. Its date is set now and replaced when publish() runs.
    Listing listing{.shop = call.shop->id, .author = call.account->id, .state = "brouillon", .published = now()};
    // The new id is one above the highest among the listings of all shops: after 3 and 7 comes 8.
    for (const Listing& known : call.world.listings) listing.id = std::max(listing.id, known.id + 1);
    // This ends the request at once instead of being gathered with the form's other refusals.
    if (form.id("boutique_id") != call.shop->id) throw Refusal{403, "Cette boutique n’est pas la vôtre."};
    // The type has to be set before the read functions below, which decide by it whether price,
    // brand and lots are required.
    listing.type = form.choice("type", {"vente", "recherche", "arrivage"});
    // Asked for here because read() would quietly keep the listing's default quantity.
    if (!form.has("quantite")) form.refuse("quantite", "Ce champ est obligatoire.");
    read(form, call, listing);
    readBrand(form, call, listing);
    readDefects(form, jsonAt(body, "defauts"), listing);
    readLots(form, jsonAt(body, "lignes"), listing);
    if (form.has("type_sim")) listing.sim = form.choice("type_sim", {"sim", "esim", "sim_esim"});
    if (form.has("icloud")) listing.icloud = form.choice("icloud", {"off", "on", "bypass"});
    readPhotos(form, call, listing);
    form.finish();
    call.world.listings.push_back(listing);
    return created("Annonce enregistrée.", told(call, listing));
}
Answer publish(Call& call) {
    // The date is renewed each time, so publishing an archived listing again gives it a new date.
    ownListing(call).published = now();
    return bring(call, "active");
}
Answer hide(Call& call) { return bring(call, "archivee"); }
Answer sellOut(Call& call) { return bring(call, "epuisee"); }
Answer remove(Call& call) {
    // Copied out first, since the listing it belongs to is moved or destroyed while erase_if()
    // runs.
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
    // Follows are pairs of account and shop, so counting by the second member gives this shop's
    // followers. They are added to the number the shop already carries.
    const auto followers = std::ranges::count(call.world.follows, shop.id, &std::pair<Id, Id>::second);
    Json page = shopJson(shop), listings = Json::array();
    page["statistiques"]["nombre_abonnes"] = shop.followers + followers;
    page["suivie"] = call.world.follows.contains({call.account->id, shop.id});
    page["proprietaire"] = {
        {"id", owner.id}, {"nom", owner.name}, {"telephone", owner.phone}, {"description", orNull(owner.description)}};
    for (const Listing* listing : listingsWhere(call.world, [&](const Listing& listing) {
             // Visitors see listings that are active or sold out; drafts and archived ones stay
             // hidden, even from the shop's own members on this page.
             return listing.shop == shop.id && (listing.state == "active" || listing.state == "epuisee");
         }))
        listings.push_back(told(call, *listing));
    return data({{"boutique", page}, {"publications", listings}});
}

}  // namespace

// The SignedIn handlers don't touch call.shop, while the Member ones depend on it. Keep that in
// mind when changing a route's access.
const Routes listingRoutes{
    {"GET /publications/:id", showListing, Access::SignedIn},
    {"POST /publications/:id/reaction", like, Access::SignedIn},
    {"DELETE /publications/:id/reaction", unlike, Access::SignedIn},
    {"POST /publications/:id/favori", putAside, Access::SignedIn},
    {"DELETE /publications/:id/favori", putBack, Access::SignedIn},
    {"GET /publications", listOwn, Access::Member, "publications"},
    {"POST /publications", create, Access::Member, "publications"},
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
