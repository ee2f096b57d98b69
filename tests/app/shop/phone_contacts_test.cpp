/*
 * Checks how phone numbers are normalised and shown, then drives the shop's screens against a
 * faked address book. The fixture answers the contacts channel from a JSON list in memory, which a
 * test can change before the app reads it or inspect after the app has added to it. Screens are
 * worked through the texts they show: a tap or typed text, then a look at a text or a field's
 * value. The last test makes the app without the fixture, so the offer to pick a contact must be
 * absent.
 */
#include <QClipboard>
#include <QGuiApplication>

#include "app/core/phone_numbers.h"
#include "app/shop/services/phone_contacts.h"
#include "engine/channels/channel_names.h"
#include "tests/service/world.h"
#include "tests/support/shop_app.h"

using namespace testing;

namespace {

// A phone's address book.
struct AddressBook {
    AddressBook() {
        answerChannel(contactsChannel, [this](const QString& method, const Json& arguments, const Reply& reply) {
            if (method == u"read") return reply.success(contacts);
            if (method == u"add") contacts.push_back({{"name", arguments["name"]}, {"phones", {arguments["phone"]}}});
            // Here `add` has already changed the list and gets true; a refusal comes from
            // `requestAccess` alone, while `isOpen` is false.
            reply.success(method != u"requestAccess" || isOpen);
        });
    }
    // The handler holds `this`, so an empty one replaces it before the book is gone.
    ~AddressBook() { answerChannel(contactsChannel, {}); }

    bool isOpen = true;
    // The entries cover a number without digits, a contact with two numbers and one without a
    // name, which the screens show by its digits.
    Json contacts = {{{"name", "Zeynab Ba"}, {"phones", {"+221 76 300 00 01", "abc"}}},
                     {{"name", "awa Ndao"}, {"phones", {"76 300 00 02", "0022133 300 00 03"}}},
                     {{"name", nullptr}, {"phones", {"76 300 00 04"}}}};
};

// Members are built in this order and destroyed in reverse, so the book answers the channel for as
// long as the app lives.
struct PhoneContacts : Test {
    ManualClock clock;
    AddressBook book;
    ShopApp app{logins::owner, {700, 900}};

    // The button bears the number of contacts chosen: two names end with a tap on "Ajouter (2)".
    void choose(const QStringList& contacts) {
        for (const QString& contact : contacts) app.tap(contact);
        app.tap(QString{"Ajouter (%1)"}.arg(contacts.size()));
    }
};

}  // namespace

TEST(PhoneDigits, AreTheSameInEveryWriting) {
    // The country code goes only after + or 00, and once: 00221221234567 keeps its second 221, and
    // 22177123456 stays whole.
    const std::pair<const char*, const char*> cases[] = {{"+221 77 123-45.67", "771234567"},
                                                         {"00221 77 123 45 67", "771234567"},
                                                         {"77 123 45 67", "771234567"},
                                                         {"00221221234567", "221234567"},
                                                         {"22177123456", "22177123456"},
                                                         {"0033 6 12 34", "003361234"},
                                                         {"bureau", ""}};
    for (const auto& [phone, digits] : cases) EXPECT_EQ(toLocalPhoneDigits(phone), digits) << phone;
}

TEST(PhoneNumbers, ReadAlikeAndStayAsTheyAreStored) {
    // Nine digits are grouped 2-3-2-2 for 77 and 33 here, but 612345678, a foreign number and a
    // pair of numbers stay as stored.
    const std::pair<const char*, const char*> cases[] = {{"779990011", "77 999 00 11"},
                                                         {"33-821.00 12", "33 821 00 12"},
                                                         {"612345678", "612345678"},
                                                         {"+33612345678", "+33612345678"},
                                                         {"779990011 / 764772414", "779990011 / 764772414"}};
    for (const auto& [stored, shown] : cases) EXPECT_EQ(formatPhone(stored), shown);

    ShopApp app;
    app.service.world().shops.front().clients.front().phone = "779990011";
    app.open("/clients");
    app.tap("77 999 00 11");
    app.tap("Appeler …");
    EXPECT_TRUE(app.shows("77 999 00 11"));
    app.tap("Copier le numéro");
    // Spaces are for display; the clipboard and the form get the stored digits.
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "779990011");
    app.tap("Modifier");
    EXPECT_EQ(app.valueOf("Téléphone"), "779990011");
}

TEST_F(PhoneContacts, FillInAClientOrAreRecordedTogether) {
    app.open("/clients");
    app.tap("Ajouter");
    app.tap("Nouveau client");
    app.tap("Depuis mes contacts");
    app.type("Nom ou numéro", "AWA");
    EXPECT_TRUE(app.hides("Zeynab Ba"));
    choose({"333000003"});
    EXPECT_EQ(app.valueOf("Nom"), "awa Ndao");
    EXPECT_EQ(app.valueOf("Téléphone"), "333000003");

    // One refusal among three contacts must not stop the other two, hence "2 ajouté(s)" and one
    // name under it.
    app.service.failWith(422, "POST /clients", 1);
    app.tap("Depuis mes contacts");
    choose({"763000002", "763000004", "Zeynab Ba"});
    EXPECT_TRUE(app.shows("2 ajouté(s). Pas ajouté(s) :\nawa Ndao : …"));
    app.tap("Depuis mes contacts");
    // Both numbers belong to awa Ndao, and the notice speaks of one client.
    choose({"763000002", "333000003"});
    EXPECT_TRUE(app.shows("Client enregistré : awa Ndao."));
    const auto& clients = app.service.world().shops.front().clients;
    for (const char* name : {"Zeynab Ba", "763000004", "awa Ndao"})
        EXPECT_TRUE(std::ranges::any_of(clients, [&](const auto& client) { return client.name == name; })) << name;
}

TEST_F(PhoneContacts, GetTheClientsTheyLack) {
    const auto copy = [this] {
        clock.advance(10s);  // the last notice has gone
        app.tap("Ajouter");
        app.tap("Copier dans mes contacts");
    };
    app.open("/clients");
    book.isOpen = false;
    copy();
    EXPECT_TRUE(app.shows("Autorisez l’accès aux contacts dans les réglages du téléphone."));
    book.isOpen = true;
    copy();
    EXPECT_TRUE(app.shows("… client(s) ajouté(s) à vos contacts."));
    EXPECT_GT(book.contacts.size(), 20u) << "those of further pages, too";
    copy();
    EXPECT_TRUE(app.shows("Tous vos clients sont déjà dans vos contacts."));
}

TEST_F(PhoneContacts, NameASupplier) {
    app.open("/fournisseurs");
    app.tap("Nouveau fournisseur");
    app.tap("Depuis mes contacts");
    choose({"Zeynab Ba", "763000004"});
    EXPECT_TRUE(app.shows("Fournisseur enregistré : Zeynab Ba."));
    EXPECT_TRUE(app.shows("763000004"));

    app.open("/dettes/nouvelle");
    app.tap("Je dois");
    app.tap("Choisir dans mes contacts");
    choose({"333000003"});
    EXPECT_EQ(app.valueOf("À qui devez-vous ?"), "awa Ndao");
    // Two suppliers from the list and one from the debt form make three.
    app.sent("POST /fournisseurs", 3);
}

TEST_F(PhoneContacts, GiveTheClientOfADebtWhoMayBeKnown) {
    server::Client& known = app.service.world().shops.front().clients.front();
    // The same number as the cousin's 77 555 01 01 in another writing, so choosing her must lead
    // to this client under the shop's own name for them.
    known.phone = "+221775550101";
    book.contacts = {{{"name", "Ma cousine"}, {"phones", {"77 555 01 01"}}},
                     {{"name", "Répondeur"}, {"phones", {"77"}}}};
    app.open("/dettes/nouvelle");
    app.tap("Client : Choisir un client");
    app.tap("Mes contacts");
    choose({"Répondeur"});
    EXPECT_TRUE(app.shows("Ce numéro de téléphone est trop court.")) << "though many numbers have a 77";
    app.tap("Mes contacts");
    choose({"Ma cousine"});
    EXPECT_TRUE(app.hides("Mes contacts"));
    EXPECT_TRUE(app.shows(known.name));
}

TEST(WithoutAnAddressBook, NothingOffersIt) {
    ShopApp app{logins::owner, {700, 900}};
    app.open("/clients");
    app.tap("Nouveau client");
    // Shows that the form is open, so the missing offer isn't due to a screen that never came.
    EXPECT_TRUE(app.shows("Téléphone"));
    EXPECT_TRUE(app.hides("Depuis mes contacts"));
}
