/*
 * Puts together a whole World in memory: two generated shops, the accounts that work in them, and
 * hand-written messages, listings and orders. SampleShop makes the bulk of each shop's records;
 * the functions here give the shops their identity and add what passes between them. The parts
 * refer to one another by plain numbers, such as account 4 or shop 4, so an id changed in one
 * function has to be changed in the others. fileAt() then serves the files of such a world.
 */
#include "tests/service/sample.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>

#include "engine/clock.h"
#include "tests/service/sample_names.h"
#include "tests/service/sample_shop.h"

namespace server {

namespace {

// The trade is generated first and the shop's particulars are written over the result. Seller 1 is
// listed twice, so it is drawn about twice as often as seller 2; both are accounts of this shop in
// makeAccounts(). The first seller is also the author of the stock entries in the journal.
Shop makeMainShop() {
    Shop shop =
        SampleShop{mainShop,
                   {.sellers = {1, 1, 2}, .clients = 60, .phones = 120, .sales = 300, .purchases = 24, .debts = 80}}
            .make();
    shop.name = "Jamm Mobile";
    shop.phone = "77 123 45 67";
    shop.town = "Dakar";
    shop.district = "Sandaga";
    shop.address = "Immeuble B, 1er étage";
    shop.brandColour = "#0F766E";
    shop.rating = 4.6;
    shop.reviews = 38;
    shop.followers = 57;
    shop.invoiceTemplate = {{"disposition", "bandeau"},
                            {"sous_titre", "Vente et réparation de téléphones"},
                            {"specialites", {"Téléphones neufs et d’occasion", "Accessoires", "Réparation"}},
                            {"modes_paiement", {"Espèces", "Wave", "Orange Money"}},
                            {"reseaux", Json::array({{{"type", "instagram"}, {"texte", "@jamm.mobile"}}})},
                            {"remarques", "Ni repris ni échangé après 7 jours."},
                            {"mention_pied", "Merci de votre confiance."}};
    return shop;
}

// So small that some cases are absent: of 14 phones only the eighth is set aside and none lacks
// its IMEI, and as the three newest of its 4 purchases are drafts, at most one is valid. Its 9
// clients still reach past number 6, the first that debts made by hand can fall on.
Shop makeSecondShop() {
    Shop shop =
        SampleShop{secondShop, {.sellers = {4}, .clients = 9, .phones = 14, .sales = 25, .purchases = 4, .debts = 8}}
            .make();
    shop.name = "Thiès Connect";
    shop.phone = "70 456 78 90";
    shop.town = "Thiès";
    shop.district = "Randoulène";
    return shop;
}

// These ids are used elsewhere: as sellers of the shops, as holders of notifications and
// conversations, and for two of the buyers in addOrders(). The six also stay at the front of
// world.accounts, and addOtherProfessionals() dates them by that position.
std::vector<Account> makeAccounts() {
    Account owner{1, "Moussa Ndoye", "77 123 45 67", "moussa@exemple.sn", "2580", "gerant"};
    owner.town = "Dakar";
    owner.district = "Sandaga";
    owner.memberships = {{mainShop, "proprietaire"}};
    owner.profileViews = 124;
    owner.referralCode = "MOUSSA7";
    owner.screenViews = {{"/ventes", 31}, {"/comptoir", 18}, {"/stock", 12}, {"/dettes", 7}};

    Account employee{2, "Aïda Sène", "78 234 56 78", {}, "1470", "employe"};
    employee.memberships = {{mainShop, "employe", QStringList{"ventes", "stock", "clients"}}};

    const Account administrator{3, "Équipe Tolvi", "76 345 67 89", "equipe@exemple.sn", "3690", "administrateur"};

    Account memberOfTwoShops{4, "Ousmane Diémé", "70 456 78 90", {}, "1590", "gerant"};
    memberOfTwoShops.town = "Thiès";
    memberOfTwoShops.memberships = {{secondShop, "proprietaire"}, {mainShop, "gerant"}};
    memberOfTwoShops.referralCode = "OUSMANE2";
    memberOfTwoShops.referrer = owner.id;
    // Given here, so addOtherProfessionals() leaves it alone; the other five get their joining
    // date there.
    memberOfTwoShops.joined = now().addDays(-75);

    Account newcomer{5, "Binta Sagna", "77 567 89 01", {}, "2468", "employe"};
    // The fourth value is the nickname, which the team list shows in place of the account's name.
    newcomer.memberships = {{mainShop, "employe", QStringList{"ventes"}, "Binta (samedi)"}};
    newcomer.mustChangeSecret = true;

    Account oldPassword{6, "Habib Kane", "78 678 90 12", {}, "baobab-2019", "employe"};
    oldPassword.memberships = {{mainShop, "employe", QStringList{"caisse", "clients"}}};

    return {owner, employee, administrator, memberOfTwoShops, newcomer, oldPassword};
}

// Known to the administrators only.
void addOtherProfessionals(std::vector<Account>& accounts) {
    // Ids run from 1001 to 1040 and the phone numbers end in 10 to 49, so none repeats. The names
    // are the first 40 of clientNames. The remainder 6 of 13 suspends three accounts: 1007, 1020
    // and 1033.
    for (int i = 0; i < 40; ++i) {
        Account account{1001 + i, sample::clientNames[i], QString("70 900 10 %1").arg(10 + i), {}, {}, "gerant"};
        account.town = i % 3 ? "Dakar" : "Touba";
        account.isSuspended = i % 13 == 6;
        accounts.push_back(account);
    }
    for (size_t i = 0; i < accounts.size(); ++i) {
        // The square spreads them out. 2,400,000 ms is 40 minutes, so index 0 was seen just now,
        // index 1 forty minutes ago, index 6 a day ago and index 45 about 56 days ago.
        accounts[i].lastSeen = now().addMilliseconds(-qint64(i) * i * 2'400'000);
        // An empty date means that none was given. Index 0 gets 20 days ago and index 45 gets 425,
        // in each case earlier than when it was last seen.
        if (accounts[i].joined == DateTime{}) accounts[i].joined = now().addDays(-20 - 9 * int(i));
    }
}

// Of a phone on a table, in the colours that its path gives it.
QByteArray drawPhone(const QString& path) {
    // From 0 to 359, and the same for one path as long as the program runs. It also sets the tilt
    // below: 200 % 40 - 20 turns the phone by -20 degrees, 219 by -1.
    const int hue = int(qHash(path) % 360);
    QImage photo{900, 900, QImage::Format_RGB32};
    QPainter painter{&photo};
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    QLinearGradient table{0, 0, 900, 900};
    table.setColorAt(0, QColor::fromHsl(hue, 60, 215));
    table.setColorAt(1, QColor::fromHsl(hue, 70, 150));
    painter.fillRect(photo.rect(), table);
    // The origin goes to the middle first, so that the phone turns about its own centre and both
    // rectangles are measured from there.
    painter.translate(450, 450);
    painter.rotate(hue % 40 - 20);
    painter.setBrush(QColor::fromHsl(hue, 40, 40));
    painter.drawRoundedRect(QRectF{-170, -340, 340, 680}, 46, 46);
    // The hue wraps, as fromHsl() takes none above 359: 350 becomes 30. The screen is 20 pixels
    // smaller on each side, which leaves a rim.
    painter.setBrush(QColor::fromHsl((hue + 40) % 360, 110, 120));
    painter.drawRoundedRect(QRectF{-150, -320, 300, 640}, 30, 30);
    painter.end();
    QBuffer written;
    photo.save(&written, "JPEG", 85);
    return written.data();
}

// One of each kind that messages can carry.
void addFiles(World& world, Conversation& conversation, const DateTime& time) {
    QImage photo{900, 1200, QImage::Format_RGB32};
    QPainter painter{&photo};
    QLinearGradient light{0, 0, 900, 1200};
    light.setColorAt(0, QColor{"#F59E0B"});
    light.setColorAt(1, QColor{"#1E3A8A"});
    painter.fillRect(photo.rect(), light);
    painter.end();
    QBuffer written;
    photo.save(&written, "JPEG");
    const auto add = [&](Id id, bool isOwn, const char* text, const char* type, const QString& file,
                         std::optional<Francs> offer = {}) {
        auto& messages = conversation.messages;
        // Goes in before the last two messages, so the conversation must already hold two. Calls
        // in a row keep their order: 7 and 8 become 10, 11, 12, 13, 7, 8, which fits their times.
        // The time is given twice, as sent and as read, so the count of unread messages stays the
        // same.
        messages.insert(messages.end() - 2, {id, isOwn, text, time, time, type, file, offer});
    };
    add(10, false, "L’écran est comme neuf.", "image", world.keepFile(written.data()));
    const QString spoken = "/storage/messages/11/vocal.m4a";
    // Read from disk: without that sound, sampleWorld() ends in an exception.
    world.files[spoken] = soundCalled("vocal.m4a");
    add(11, false, {}, "audio", spoken);
    add(12, true, "Je t’en donne ça.", "offre", {}, 165'000);
    add(13, false, {}, "fichier", "/storage/messages/13/Bon de livraison 482.pdf");
}

// Unread: three notifications and four messages for the owner.
void addMessages(World& world) {
    // Reckoned in 64 bits, since an int of milliseconds runs out after 596 hours.
    const auto hoursAgo = [](int hours) { return now().addMilliseconds(-hours * qint64{3'600'000}); };
    // A second time is when it was read, and only the first has one. The fifth is for account 2,
    // which leaves 2, 3 and 4 unread for the owner. The third tells of debt 3 in addKnownDebts():
    // 40,000, due nine days ago.
    world.notifications = {
        {1, 1, "Nouvel abonné", "Galerie Mobile vous suit.", "nouvel_abonne", {}, {}, hoursAgo(50), hoursAgo(49)},
        {2, 1, "Stock bas", "Kalyo K15 : 2 pièces en stock.", "stock_bas", "App\\Models\\ArticleStock", 7,
         hoursAgo(26)},
        {3, 1, "Dette échue", "40 000 F attendus depuis 9 jours.", "dette_echue", "App\\Models\\Dette", 3, hoursAgo(9)},
        {4, 1, "Bienvenue", "Votre équipe compte une personne de plus.", "info", {}, {}, hoursAgo(2)},
        {5, 2, "Bienvenue", "Vous faites partie de Jamm Mobile.", "info", {}, {}, hoursAgo(70)},
    };
    // Without a second time a message is unread, which makes 4, 5, 6 and 8 the four. The two
    // helpers below date the reading to the hour of sending.
    const auto said = [&](Id id, const char* text, int hours) { return Message{id, false, text, hoursAgo(hours)}; };
    const auto heard = [&](Id id, const char* text, int hours) {
        return Message{id, false, text, hoursAgo(hours), hoursAgo(hours)};
    };
    const auto answered = [&](Id id, const char* text, int hours) {
        return Message{id, true, text, hoursAgo(hours), hoursAgo(hours)};
    };
    world.conversations = {
        {1, 1, 3, "Équipe Tolvi", {}, {}, {heard(1, "Bonjour, comment pouvons-nous vous aider ?", 200)}},
        {2,
         1,
         4,
         "Ousmane Diémé",
         "Thiès Connect",
         "70 456 78 90",
         {heard(2, "Salut Moussa, tu as reçu ton arrivage ?", 50),
          answered(3, "Oui, hier soir. Tu cherches quoi ?", 49), said(4, "Deux Oriva 12, de préférence noirs.", 2),
          said(5, "Et des coques si tu en as.", 2), said(6, "Il te reste des Oriva 12 ?", 1)}},
        {3,
         1,
         503,
         "Adja Sy",
         "Galerie Mobile",
         "76 111 22 33",
         {answered(7, "Le colis est parti avec le chauffeur de 16 h.", 31), said(8, "Merci, bien reçu.", 30)},
         true},
        {4,
         1,
         504,
         "Malick Ngom",
         "Ngom Accessoires",
         "77 222 33 44",
         {heard(9, "On en reparle la semaine prochaine.", 400)},
         false,
         true},
    };
    // From here on conversations are reached by position, not id: position 2 is conversation 3.
    // Reordering the list above would send the files and the listing to another one.
    world.conversations[0].isSupport = true;
    addFiles(world, world.conversations[2], hoursAgo(53));
    // Shop 4 times 1000 plus product 2, the number that addOrders() writes in an order line for
    // that product. It is the Oriva 12 that the messages ask about.
    world.conversations[1].listing = 4002;
}

// A batch that has just come in, and something looked for.
void addOtherListings(World& world) {
    Listing batch{.id = 4901, .shop = secondShop, .author = 4, .type = "arrivage", .title = "Arrivage de la semaine"};
    batch.published = now().addMilliseconds(-2'400'000);
    batch.text = "Tout est testé, avec facture. Prix dégressif à partir de cinq pièces.";
    batch.price = 55'000;
    // The sum of 12, 8, 10 and 1; the lot of four that is marked false is left out. The price
    // above is that of the cheapest lot.
    batch.quantity = 31;
    batch.views = 64;
    batch.lots = {{"Kalyo K05", 64, "Noir", 55'000, 12},
                  {"Kalyo K15", 128, "Bleu", 90'000, 8},
                  {"Nimba N9", 64, {}, 61'000, 10},
                  {"Velto V20", 64, "Vert", 67'000, 4, false},
                  {"Oriva 13", 128, "Noir", 255'000, 1}};
    // Not put in world.files: the start of the path is what makes fileAt() draw it.
    batch.photos = {{49011, "/storage/annonces/4901/1.jpg"}};
    Listing wish{.id = 4902, .shop = secondShop, .author = 4, .type = "recherche", .title = "Cherche Oriva 14, 256 Go"};
    wish.published = now().addMilliseconds(-9'000'000);
    wish.text = "Deux pièces, pour un client qui attend. Paiement à la remise.";
    wish.price = 430'000;
    wish.quantity = 2;
    world.listings.insert(world.listings.end(), {batch, wish});
}

// Received by the main shop: some in every state, and delivered ones of a whole season. Four are its own.
void addOrders(World& world) {
    // Buyers 4 and 1 have the ids of accounts, and by these ids add() tells which shop is buying.
    // The other three buy for no shop of the sample.
    const Client neighbour{4, "Ousmane Diémé", "70 456 78 90", {}, "Thiès"},
        others[]{{901, "Adja Sy", "77 612 40 18", {}, "Dakar"},
                 {902, "Malick Ngom", "76 233 81 07", {}, "Rufisque"},
                 {903, "Cheikh Ahmadou Bamba Ndiaye-Thiongane", "78 540 19 62", {}, "Mbour"}},
        own{1, "Moussa Ndoye", "77 123 45 67", {}, "Dakar"};
    const auto add = [&](const Client& buyer, Id shop, int daysAgo, const QString& state, int product, int quantity) {
        const auto& products = find(world.shops, shop)->products;
        // Counted on from the orders already there, so the calls below go from the oldest to the
        // newest to let the numbers follow the dates.
        const Id id = Id(world.orders.size()) + 1;
        // An order of today is dated 10 - product minutes back: ten minutes for product 0, six for
        // product 4. With a product above 10 it would lie in the future. Those of other days came
        // at 11 o'clock.
        Order order{.id = id,
                    .number = QString("C-%1").arg(id, 5, 10, QChar{'0'}),
                    .date = daysAgo == 0 ? now().addMilliseconds(-60'000 * (10 - product))
                                         : now().startOfDay().addDays(-daysAgo).addMilliseconds(3'600'000 * 11),
                    .buyer = buyer,
                    .sellingShop = shop,
                    .state = state};
        if (buyer.id == own.id) order.buyingShop = mainShop;
        if (buyer.id == neighbour.id) order.buyingShop = secondShop;
        // Sold 5,000 under the shop's price, so this suits dear products only. Ten line ids are
        // set apart for each order: order 21 has 210 and 211.
        order.lines = {{10 * id, products[product].name, quantity, products[product].price - 5'000,
                        shop * 1000 + products[product].id}};
        // Every third order adds ten cables, at 1,200 each where the catalogue says 2,000, and
        // with no listing behind them.
        if (id % 3 == 0) order.lines.push_back({10 * id + 1, products[28].name, 10, 1'200});
        // An hour and a half after the order came. A cancelled order counts as accepted before
        // that.
        if (state != "en_attente" && state != "refusee") order.accepted = order.date.addMilliseconds(5'400'000);
        world.orders.push_back(order);
    };
    // One every second day, from 88 to 22 days ago. With i = 20 it is 48 days ago, the third
    // buyer, the product at index 2 and one piece. i % 18 stays within the phones, which come
    // first in the catalogue.
    for (int i = 0; i < 34; ++i) add(others[i % 3], mainShop, 88 - 2 * i, "livree", i % 18, 1 + i % 4);
    add(own, secondShop, 19, "livree", 6, 2);
    add(others[1], mainShop, 15, "annulee", 3, 1);
    add(others[2], mainShop, 12, "refusee", 9, 5);
    add(neighbour, mainShop, 9, "livree", 1, 2);
    add(own, secondShop, 6, "annulee", 2, 1);
    add(others[0], mainShop, 6, "expediee", 7, 3);
    add(own, secondShop, 3, "expediee", 11, 4);
    add(others[1], mainShop, 3, "payee", 5, 2);
    add(others[2], mainShop, 1, "acceptee", 8, 1);
    add(neighbour, mainShop, 1, "en_attente", 6, 4);
    // Belongs to the order of four pieces just added, so it must stay right after that call.
    world.orders.back().notes = "Deux noirs et deux bleus si possible. Mon livreur passe vendredi.";
    add(own, secondShop, 0, "en_attente", 0, 2);
    add(others[0], mainShop, 0, "en_attente", 4, 1);
}

}  // namespace

// What the world holds comes first. A listing photo is drawn anew at each call, since the world is
// const here, and an unknown path gives empty bytes, not an error.
QByteArray fileAt(const World& world, const QString& path) {
    const auto kept = world.files.find(path);
    if (kept != world.files.end()) return *kept;
    return path.startsWith("/storage/annonces/") ? drawPhone(path) : QByteArray{};
}

QByteArray soundCalled(const QString& fileName) {
    QFile file{SERVICE_SOUNDS + fileName};
    if (!file.open(QFile::ReadOnly)) throw std::runtime_error{"missing: " + file.fileName().toStdString()};
    return file.readAll();
}

World sampleWorld() {
    World world;
    addMessages(world);
    world.accounts = makeAccounts();
    addOtherProfessionals(world.accounts);
    // The shops must be in place before addOrders(), which takes names and prices from their
    // products.
    world.shops = {makeMainShop(), makeSecondShop()};
    for (const Id shop : {mainShop, secondShop}) publishStock(world, shop);
    addOtherListings(world);
    addOrders(world);
    return world;
}

}  // namespace server
