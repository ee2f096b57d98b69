/*
 * Runs the listing editor inside a shop app with a local service, and checks the draft kept on
 * disk, the requests sent and the listings the service holds afterwards. Publishing takes two
 * requests: the first creates the listing as a draft, the second puts it online. Several tests
 * break one of them and check that neither the text nor the listing is lost or doubled. Drafts are
 * kept per user, so tests that change the account or write files rely on the owner being user 1.
 * The last test covers the page of the shop's own listings.
 */
#include "app/network/listings/listing_editor.h"

#include <QDir>

#include "app/core/app_settings.h"
#include "app/core/session_store.h"
#include "app/kit/theme.h"
#include "app/network/services/listing_draft_store.h"
#include "app/network/services/shared_photos.h"
#include "engine/save_file.h"
#include "engine/views/overlay.h"
#include "tests/app/account/picture_file.h"
#include "tests/result_of.h"
#include "tests/service/sample.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// Writing a listing. Nobody is led there yet: the page is opened directly.

namespace {

// A shop app with the owner signed in, plus the steps these tests share. Its helpers read the
// draft and the listings straight from the store and the service, not from the screen.
struct ListingEditorApp : ShopApp {
    explicit ListingEditorApp(QSize size = {1280, 2400}) : ShopApp{logins::owner, size} {}

    void openEditor() {
        openClosed("/publier");
        EXPECT_TRUE(shows("Nature de l’annonce"));
    }
    // Fills in the three things an offer can't be published without: title, brand and price.
    void typeOffer(const QString& title = "Oriva 12 comme neuf") {
        type("Titre", title);
        tap("Oriva");
        type("Prix (FCFA)", "350000");
    }
    std::vector<server::Listing> written() {  // by this editor
        std::vector<server::Listing> found;
        // A listing published at the very moment of `begun` counts too, which matters when a
        // ManualClock stands still. Older listings of the shop are left out.
        for (const server::Listing& listing : service.world().listings)
            if (listing.published.isBefore(begun) == false && listing.shop == server::mainShop)
                found.push_back(listing);
        return found;
    }
    // Asks for the current user at each call, so save and draft follow a change of account.
    ListingDraftStore store() {
        return providers().read(listingDraftStoreProvider,
                                ListingDraftKey{.user = providers().read(currentUserProvider)});
    }
    void save(const ListingDraft& draft) { resultOf(store().save(draft)); }
    std::optional<ListingDraft> draft() { return resultOf(store().read()); }

    // Set once the ShopApp base is built, and so after signing in. A test that wants its own clock
    // has to make it before the app.
    const DateTime begun = now();
};

// The 1 in these paths is the user's id. The store tests pass it themselves, and the owner has it
// as well.
QDir photoFolder() { return supportFolder() + "/tolvi_brouillon_photos/1"; }
QStringList photoFiles() { return photoFolder().entryList(QDir::Files, QDir::Name); }
QString draftFile() { return supportFolder() + "/brouillon_annonce_1.json"; }

}  // namespace

// --- the draft

TEST(ListingDrafts, OutliveTheProgramWithTheirPhotos) {
    const Surroundings surroundings;
    ListingDraft draft{.titre = " Oriva 12 ", .photos = {{"a.jpg", "one"}, {"b.jpg", "two"}, {"c.jpg", "three"}}};
    const ListingDraftStore store{{.user = 1}};
    resultOf(store.save(draft));
    const QStringList before = photoFiles();
    ASSERT_EQ(before.size(), 3);

    // Takes out the middle photo. The first and third files must keep their names, and the names
    // must sort in the order of the photos for the comparison below to hold.
    draft.photos.erase(draft.photos.begin() + 1);
    resultOf(store.save(draft));
    EXPECT_EQ(photoFiles(), (QStringList{before[0], before[2]})) << "what stays isn't written again";

    // A new store with the same key has only the files to go by.
    const auto found = resultOf(ListingDraftStore{{.user = 1}}.read());  // by the next run
    ASSERT_TRUE(found);
    EXPECT_TRUE(found->isSameAs(draft));

    // A missing file costs the draft that one photo. The rest is still read, with its name and
    // content.
    photoFolder().remove(before[0]);
    EXPECT_EQ(resultOf(ListingDraftStore{{.user = 1}}.read())->photos, (std::vector<ListingPhoto>{{"c.jpg", "three"}}));

    // A kind and a town alone don't make a draft, so saving this removes the earlier file and its
    // photos instead of replacing them.
    resultOf(store.save({.type = "recherche", .ville = "Dakar"}));
    EXPECT_FALSE(QFile::exists(draftFile())) << "nothing worth keeping";
    EXPECT_EQ(photoFiles(), QStringList{});
}

TEST(ListingDrafts, ThatAreUnreadableGo) {
    const Surroundings surroundings;
    // Broken JSON, such as a write that stopped halfway would leave. Reading it gives no draft and
    // also deletes the file.
    saveFile(draftFile(), "[\"cut off");
    EXPECT_FALSE(resultOf(ListingDraftStore{{.user = 1}}.read()));
    EXPECT_FALSE(QFile::exists(draftFile()));
}

TEST(ListingEditor, KeepsWhatIsTypedUntilItIsPublished) {
    const PictureFile picture;
    ListingEditorApp app;
    app.openEditor();
    app.typeOffer();
    app.tap("Ajouter une photo");
    EXPECT_TRUE(app.shows("Photo 1 sur 1"));
    // The draft is saved in the background, so the test waits for the photo to reach the disk
    // before it goes on.
    EXPECT_TRUE(app.waitUntil([&] { return app.draft() && app.draft()->photos.size() == 1; }));

    app.type("Quantité", "2");
    // Follows the typing at once, with no wait for a save: leaving the page must not lose the
    // quantity.
    app.tap("Retour");
    EXPECT_TRUE(app.shows("Quitter cette annonce ?"));
    app.tap("Quitter");
    app.openEditor();
    EXPECT_TRUE(app.shows("Brouillon restauré"));
    EXPECT_EQ(app.valueOf("Titre"), "Oriva 12 comme neuf");
    EXPECT_EQ(app.valueOf("Quantité"), "2") << "typed just before the page was left";
    EXPECT_TRUE(app.shows("Photo 1 sur 1"));

    app.tap("Mettre en ligne");
    app.tap("Plus tard");
    EXPECT_TRUE(app.shows("Annonce en ligne : le réseau la voit."));
    ASSERT_EQ(app.written().size(), 1u);
    const server::Listing listing = app.written().front();
    EXPECT_EQ(listing.state, "active");
    EXPECT_EQ(listing.brandName, "Oriva");
    EXPECT_EQ(listing.price, 350'000);
    EXPECT_EQ(listing.town, "Dakar");
    EXPECT_EQ(QImage::fromData(app.service.world().files[listing.photos.at(0).second]).size(), QSize(60, 40));
    // Once the listing is online the draft has done its work, and its file and photos go. The
    // editor opened next therefore starts empty.
    EXPECT_TRUE(app.waitUntil([] { return !QFile::exists(draftFile()) && photoFiles().empty(); }));
    app.openEditor();
    EXPECT_EQ(app.valueOf("Titre"), "");
}

TEST(ListingEditor, KeepsASearchApartFromTheListingUnderWay) {
    ListingEditorApp app;
    app.save({.titre = "Oriva 12", .description = "Avec chargeur", .prix = "90000"});
    // An editor that is given a draft works on that one. It must neither show nor overwrite the
    // listing saved above.
    const ListingEditor wish{ListingDraft{.type = "recherche", .titre = "Nimba Note"}};
    // The first round finds no budget and types one. The second finds 60.000, so the search is
    // remembered as well, only apart from the listing.
    for (const char* budget : {"", "60.000"}) {
        app.show(withTheme(chooseTheme(false, true), OverlayHost{wish}));
        EXPECT_TRUE(app.shows("Budget (FCFA)"));
        EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Budget (FCFA)") == budget; }));
        EXPECT_EQ(app.valueOf("Titre"), "Nimba Note");
        app.type("Budget (FCFA)", "60000");
        // Takes the editor off the screen, so the next round has to build a new one and can't just
        // keep its fields.
        app.show(nullptr);
    }
    EXPECT_EQ(app.draft()->titre, "Oriva 12");
    EXPECT_EQ(app.draft()->prix, "90000");
}

TEST(ListingEditor, ShowsADraftToItsAuthorOnly) {
    const PictureFile picture;
    const auto share = [&picture] {
        // Plays another program that hands over a picture.
        callChannel(sharingEventsChannel, "received", {{"files", {picture.path}}}, [](auto&&...) {});
    };
    ListingEditorApp app;
    app.save({.titre = "Oriva 12", .photos = {{"a.jpg", "one"}}});
    share();
    // The photo has to be waiting before the account changes, or its absence afterwards would
    // prove nothing.
    EXPECT_TRUE(app.waitUntil([&] { return !waitingPhotos(app.providers()).empty(); }));
    app.signIn(logins::memberOfTwoShops);
    EXPECT_TRUE(waitingPhotos(app.providers()).empty());
    EXPECT_FALSE(app.draft());
    app.signIn(logins::owner);
    // The owner's draft has outlived the other account, and the shared photo, which was dropped on
    // the change, hasn't joined its single one.
    EXPECT_EQ(app.draft()->titre, "Oriva 12");
    EXPECT_EQ(app.draft()->photos.size(), 1u);
}

TEST(ListingEditor, ClearsARestoredDraft) {
    ListingEditorApp app;
    app.save({.type = "arrivage", .lignes = {{"Oriva 12", "1"}}});
    app.openEditor();
    EXPECT_EQ(app.valueOf("Modèle"), "Oriva 12");
    app.tap("Effacer");
    EXPECT_TRUE(app.hides("Brouillon restauré"));
    // The saved draft was a batch, which has no price of its own. This field coming back shows
    // that the kind was reset along with the texts.
    EXPECT_TRUE(app.shows("Prix (FCFA)"));
    EXPECT_TRUE(app.waitUntil([] { return !QFile::exists(draftFile()); }));
}

// --- sending it

TEST(ListingEditor, MakesOneListingOnALineThatIsCut) {
    // Breaks each of the two requests in two ways. When only the answer is lost, the service may
    // already have done the work, so a careless second try could leave two listings.
    const struct {
        const char* line;
        void (LocalService::*fault)(const QString& line, int times);
    } cases[]{{"POST /publications", &LocalService::dropConnection},
              {"POST /publications", &LocalService::cutAnswer},
              {"POST /publications/", &LocalService::dropConnection},
              {"POST /publications/", &LocalService::cutAnswer}};
    for (const auto& [line, fault] : cases) {
        // Made before the app, so that waiting between tries follows this clock. Each case also
        // gets an app and a service of its own.
        ManualClock clock;
        ListingEditorApp app;
        app.openEditor();
        app.typeOffer();
        (app.service.*fault)(line, 1);
        // Gives the editor up to 60 seconds of clock time. The button is tapped again whenever it
        // is there, as a user would; otherwise only time passes, and the editor may retry by
        // itself. "Plus tard" appears once the listing is online and ends the loop.
        for (int seconds = 0; seconds < 60 && !app.texts().contains("Plus tard"); ++seconds) {
            if (app.texts().contains("Mettre en ligne")) app.tap("Mettre en ligne");
            app.pass(clock, 1s);
        }
        app.tap("Plus tard");
        EXPECT_TRUE(app.shows("Annonce en ligne : le réseau la voit."));
        ASSERT_EQ(app.written().size(), 1u) << line;
        EXPECT_EQ(app.written().front().state, "active") << line;
    }
}

TEST(ListingEditor, WhatIsntPublishedYetWaitsAsADraftOfTheService) {
    ListingEditorApp app;
    app.openEditor();
    app.typeOffer();
    // Refuses only the request that puts the listing online, so the one that creates it has
    // already gone through.
    app.service.failWith(403, "POST /publications/", 1);
    app.tap("Mettre en ligne");
    EXPECT_TRUE(app.shows("Votre annonce est enregistrée"));
    EXPECT_TRUE(app.shows("Cette demande est refusée."));
    app.tap("Brouillon");
    EXPECT_TRUE(app.shows("Annonce gardée en brouillon."));
    // Keeping it as a draft must reuse the listing already made, not create a second.
    ASSERT_EQ(app.written().size(), 1u);
    EXPECT_EQ(app.written().front().state, "brouillon");
}

TEST(ListingEditor, TellsRefusalsAtTheirFields) {
    ListingEditorApp app;
    app.openEditor();
    // Each value breaks its own rule: a title of two letters, a quantity of 0 where 1 is the
    // least, a discount of 95 where 90 is the most. Price and brand are left empty, and all five
    // refusals must show at once.
    app.type("Titre", "Or");
    app.type("Quantité", "0");
    app.type("Remise (%)", "95");
    app.tap("Mettre en ligne");
    for (const char* refusal :
         {"Le titre est trop court pour être trouvé.", "Indiquez un prix : une annonce sans prix ne se vend pas.",
          "La quantité doit être d’au moins 1.", "La remise est un pourcentage, entre 1 et 90.",
          "Choisissez la marque : sans elle, votre annonce ne sort dans aucune catégorie."})
        EXPECT_TRUE(app.shows(refusal)) << refusal;
    // The editor finds these by itself, before anything is sent.
    EXPECT_EQ(app.service.countRequests("POST /publications"), 0);
}

TEST(ListingEditor, OpensTheDetailsThatTheServiceRefuses) {
    ListingEditorApp app;
    const ListingDraft draft{
        .titre = "Oriva 12", .description = QString(5'001, u'a'), .prix = "350000", .marque = {.id = 3}};
    app.save(draft);
    app.openEditor();
    // Folds away the field that will be refused. The editor has to open it again, or the refusal
    // would have no place to be shown.
    app.tap("Moins de détails");
    EXPECT_TRUE(app.hides("Description"));
    app.tap("Mettre en ligne");
    EXPECT_TRUE(app.shows("Pas plus de 5000 caractères."));
    EXPECT_EQ(app.written().size(), 0u);
    EXPECT_TRUE(app.draft()) << "nothing is lost";
}

// --- what each kind asks for

TEST(ListingEditor, AsksAWishAndABatchForLess) {
    ListingEditorApp app;
    app.openEditor();
    // The values entered here belong to an offer. After the switch to a search they must be gone
    // from the page and from the request too.
    app.typeOffer("iPhone 13");
    app.tap("Plus de détails");
    app.tap("iCloud actif");
    app.type("Batterie (%)", "80");
    app.tap("Vente flash");
    app.tap("Je cherche");
    for (const char* offersOnly : {"Marque", "Remise (%)", "Photos", "Batterie (%)", "iCloud", "Vente flash"})
        EXPECT_TRUE(app.hides(offersOnly)) << offersOnly;
    // The price typed for the offer carries over as the budget.
    EXPECT_EQ(app.valueOf("Budget (FCFA)"), "350.000");
    // A detour through another kind must not fold the details that were opened before.
    app.tap("Arrivage");
    app.tap("Je cherche");
    EXPECT_TRUE(app.shows("Moins de détails")) << "as it was left";
    app.tap("Brouillon");
    EXPECT_TRUE(app.shows("Annonce gardée en brouillon."));
    EXPECT_TRUE(app.hides("Nature de l’annonce"));
    Json sent = app.service.lastRequest("POST /publications").body;
    // Compares the whole body, so a leftover brand, battery or discount would fail the test. The
    // flash sale was switched on above and must still be sent as false.
    EXPECT_EQ(sent, (Json{{"boutique_id", server::mainShop},
                          {"type", "recherche"},
                          {"titre", "iPhone 13"},
                          {"prix", 350'000},
                          {"quantite", 1},
                          {"ville", "Dakar"},
                          {"vente_flash", false},
                          {"negociable", false},
                          {"echange_possible", false},
                          {"livraison", false}}));

    const PictureFile picture;
    app.openEditor();
    app.tap("Arrivage");
    app.type("Titre", "Arrivage du 12");
    app.tap("Mettre en ligne");
    EXPECT_TRUE(app.shows("Listez au moins un téléphone de l’arrivage."));
    app.tap("Un téléphone");
    // Typed without naming a field, so adding a phone must have put the focus on its model.
    app.type("Oriva 12");
    app.type("Prix", "150000");
    app.tap("Un autre téléphone");
    app.type("Nimba Note");
    // With a photo the request goes out as a form with files, whose values are texts. That is why
    // the checks below expect "0" and "150000" instead of false and a number.
    app.tap("Ajouter une photo");
    EXPECT_TRUE(app.shows("Photo 1 sur 1"));
    app.tap("Brouillon");
    // The 2 includes the search sent earlier in this test.
    app.sent("POST /publications", 2);
    sent = app.service.lastRequest("POST /publications").body;
    EXPECT_EQ(sent["vente_flash"], "0") << "as a form with files says it";
    EXPECT_EQ(sent["lignes"],
              (Json{{{"designation", "Oriva 12"}, {"prix", "150000"}}, {{"designation", "Nimba Note"}}}));
    // In a batch the price belongs to each line. A line without one, like the second, leaves the
    // key out.
    EXPECT_FALSE(sent.contains("prix"));
}

// --- photos from other programs

TEST(ListingEditor, TakesPhotosThatWereSharedBeforeSigningIn) {
    const PictureFile picture;
    // Nobody is signed in yet, so the photo has to be kept until someone is and opens the editor.
    ShopApp app{ShopApp::nobody, {1280, 2400}};
    // One readable file and one that doesn't exist: the missing one is named to the user and must
    // not cost the other.
    callChannel(sharingEventsChannel, "received", {{"files", {picture.path, "/nowhere.jpg"}}}, [](auto&&...) {});
    EXPECT_TRUE(app.shows("« nowhere.jpg » n’est pas une photo lisible."));
    EXPECT_TRUE(app.waitForAnswers());
    app.signIn();
    app.openClosed("/publier");
    EXPECT_TRUE(app.shows("Photo 1 sur 1"));
    EXPECT_TRUE(waitingPhotos(app.providers()).empty()) << "they are taken once";
}

// --- the shop's own listings

TEST(MyListings, AreNarrowedByStateAndKind) {
    // Repeats everything in a wide and a narrow window, as the filters have to work in both.
    for (const QSize size : {QSize{1280, 900}, QSize{420, 900}}) {
        ShopApp app{logins::owner, size};
        auto& listings = app.service.world().listings;
        // Removes the shop's sample listings, so only the three added below can appear.
        std::erase_if(listings, [](const server::Listing& each) { return each.shop == server::mainShop; });
        const auto add = [&](server::Id id, const char* type, const char* title, const char* state, int quantity) {
            listings.push_back({.id = id,
                                .shop = server::mainShop,
                                .author = 1,
                                .type = type,
                                .title = title,
                                .price = 50'000,
                                .quantity = quantity,
                                .state = state,
                                .published = now()});
        };
        add(9001, "vente", "Un vendu", "epuisee", 0);
        // The quantity is 0 here as well, but the state is still active. The filter for sold-out
        // listings must go by the state, or this search would slip in.
        add(9002, "recherche", "Un cherché", "active", 0);
        add(9003, "vente", "Un brouillon", "brouillon", 1);
        app.openClosed("/mes-annonces");
        EXPECT_TRUE(app.shows("Un brouillon…"));
        app.tap("Épuisées");
        EXPECT_TRUE(app.shows("Un vendu…"));
        EXPECT_TRUE(app.hides("Un cherché…"));
        EXPECT_TRUE(app.hides("Un brouillon…"));
    }
}
