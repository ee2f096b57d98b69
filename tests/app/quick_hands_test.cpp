/*
 * Types whole sequences of keys at the app while the service answers slowly, then compares what
 * the shop has recorded with what was meant. Each row of the table gives a page, an unhurried
 * beginning, the keys, and a function that reads the result out of the shop as text. One
 * parameterized test plays every row at two answer speeds, with a fresh app each time. Phone
 * numbers are written as placeholders and filled in from the stock just before the typing.
 */
#include <QRegularExpression>

#include "tests/service/world.h"
#include "tests/support/shop_app.h"

// Nobody at a counter waits for answers. These hands go on typing, in real time, and what they have typed ends where it
// was meant to.

namespace {

struct Hand {
    const char* name;
    QString location;
    std::function<void(ShopApp& app)> begin;  // without haste
    QString keys;                             // {Oriva 12} is the number of a phone in stock, {Oriva 12:1} of the next
    // Called again and again while the test waits, so it must only read, and cope with a shop
    // where nothing new is recorded yet.
    std::function<QString(const server::Shop& shop)> recorded;
    QString meant;

    // GoogleTest finds this by argument lookup and prints the keys of a failing row instead of its
    // raw bytes.
    friend void PrintTo(const Hand& hand, std::ostream* out) { *out << hand.keys.toStdString(); }
};

// Keeps the order of the shop's devices and skips those not in stock, so the position asked for in
// a placeholder counts phones that can be sold. Each device's product must exist in the shop.
QStringList phonesOf(const server::Shop& shop, const QString& model) {
    QStringList numbers;
    for (const server::Device& device : shop.devices)
        if (server::find(shop.products, device.product)->name == model && device.state == "en_stock")
            numbers += device.imei;
    return numbers;
}

// Replaces one placeholder per round until none is left. {Oriva 12} has no digits, which toInt()
// turns into 0, the first phone; {Oriva 12:1} gives the second. A position beyond the stock
// becomes an empty text, not a crash.
QString withNumbers(QString keys, const server::Shop& shop) {
    static const QRegularExpression phone{"\\{([^:}]+):?(\\d*)\\}"};
    for (QRegularExpressionMatch found; (found = phone.match(keys)).hasMatch();)
        keys.replace(found.capturedStart(), found.capturedLength(),
                     phonesOf(shop, found.captured(1)).value(found.captured(2).toInt()));
    return keys;
}

// The sales recorded since, each as what was paid of its sum.
QString sales(const server::Shop& shop) {
    // A sale of 195000 with 50000 paid reads “50000 of 195000”. A sale too many lengthens the text
    // and so fails the comparison.
    QStringList told;
    for (const server::Sale& sale : shop.sales)
        if (sale.id > 9000) told += QString{"%1 of %2"}.arg(shop.paid(sale)).arg(sale.total());
    return told.join(", ");
}

// What the phones have cost that came in since.
QString entries(const server::Shop& shop) {
    // Told in the order of the shop's devices, not of the typing. In the row with four phones
    // 250000 is typed last, yet stands third, because it belongs to the third phone scanned.
    QStringList told;
    for (const server::Device& device : shop.devices)
        if (device.id > 9000) told += QString::number(device.cost);
    return told.join(", ");
}

// The sums are chosen to show where a number landed. In the second row 120000 is meant for the
// Oriva 12 already there, next to an Oriva 13 at 260000: together 380000. Given to the Oriva 13
// instead, it would make 195000 + 120000 = 315000.
const Hand hands[] = {
    {.name = "TwoClientsInARow",
     .location = "/comptoir",
     .keys = "<scan {Oriva 12}><F2><F2><scan {Oriva 12:1}><F2><F2>",
     .recorded = sales,
     .meant = "195000 of 195000, 195000 of 195000"},
    {.name = "APriceWhileTheNextPhoneIsLookedFor",
     .location = "/comptoir",
     .begin = [](ShopApp& app) { app.scan(phonesOf(app.service.world().shops.front(), "Oriva 12").front()); },
     .keys = "<scan {Oriva 13}><Tab><Return>120000<F2><F2>",
     .recorded = sales,
     .meant = "380000 of 380000"},
    {.name = "APriceBeforeTheFirstPhoneIsFound",
     .location = "/comptoir",
     .keys = "<scan {Oriva 13}><Tab><Return>120000<F2><F2>",
     .recorded = sales,
     .meant = "120000 of 120000"},
    {.name = "TheNumberOfAPhoneThatWasJustClicked",
     .location = "/comptoir",
     .begin =
         [](ShopApp& app) {
             app.tap("Rechercher un produit …");
             app.type("oriva 13 OR");
             app.press("Return");
         },
     .keys = "<Return>{Oriva 13}<F2><F2>",
     .recorded = sales,
     .meant = "260000 of 260000"},
    {.name = "AnAmountBehindAMissingPriceIsNone",
     .location = "/clients",
     .begin =
         [](ShopApp& app) {
             // Both the model and its devices lose their price, so neither can supply one. This is
             // why the row starts at /clients: the counter is opened after the change and not
             // before.
             server::Shop& shop = app.service.world().shops.front();
             std::ranges::find(shop.products, "Oriva 12", &server::Product::name)->price = 0;
             for (server::Device& device : shop.devices) device.price = 0;
             app.open("/comptoir");
         },
     .keys = "<scan {Oriva 12}><F2>50000<Return><1500>120000<F2><F2>",
     .recorded = sales,
     .meant = "120000 of 120000"},
    {.name = "APartIsPaidOfWhatIsStillLookedFor",
     .location = "/comptoir",
     .begin =
         [](ShopApp& app) {
             // A client is put on the sale first, and the sale is then recorded with 50000 paid
             // and the rest open.
             app.tap("Associer un client");
             app.tap("Awa Diop…");
         },
     .keys = "<scan {Oriva 12}><F2>50000<Return>",
     .recorded = sales,
     .meant = "50000 of 195000"},
    {.name = "ThePriceOfAPhoneWhoseModelIsLookedFor",
     .location = "/comptoir",
     .begin = [](ShopApp& app) { app.scan("359900069000006"), app.tap("Le vendre hors stock"); },
     .keys = "55000<Return><2000>40000<Return><Return><F2><F2>",
     .recorded = sales,
     .meant = "55000 of 55000"},
    {.name = "ArticlesByTheirNames",
     .location = "/comptoir",
     .begin = [](ShopApp& app) { app.tap("Rechercher un produit…"); },
     .keys = "carte<Return><Return>cable usb c<Return><Return><F2><F2>",
     .recorded = sales,
     .meant = "9000 of 9000"},
    {.name = "EachPhoneWithItsPrice",
     .location = "/stock",
     .begin = [](ShopApp& app) { app.tap("Entrée"), app.tap("Téléphones"); },
     .keys = "<scan 359900069000006>50000<500><scan 359900069000014>55000<500><scan 359900049000001>"
             "<500><scan 359900139000002>90000<Return><Return>250000<Return><Return>",
     .recorded = entries,
     .meant = "50000, 55000, 250000, 90000"},
    {.name = "TheNextPhoneDuringASave",
     .location = "/stock",
     .begin = [](ShopApp& app) { app.tap("Entrée"), app.tap("Téléphones"); },
     .keys =
         "<scan 359900069000006>50000<Return><Return><Return><100><scan 359900069000014>55000<Return><Return><Return>",
     .recorded = entries,
     .meant = "50000, 55000"},
    {.name = "HowManyOfWhichArticle",
     .location = "/stock",
     .begin = [](ShopApp& app) { app.tap("Sortie"); },
     .keys = "coque sil<Return>3<Return><Return><Return>",
     .recorded =
         [](const server::Shop& shop) {
             // Takes the newest movement whatever it is. The shop must already have one, as this
             // is also read before the hand's own has been recorded.
             const server::Movement& last = shop.movements.back();
             return QString{"%1 of %2"}.arg(last.quantity).arg(server::find(shop.products, last.product)->name);
         },
     .meant = "3 of Coque silicone Oriva 13"},
};

}  // namespace

class QuickHands : public testing::TestWithParam<Hand> {};

TEST_P(QuickHands, EndWhereTheyWereMeantTo) {
    const Hand& hand = GetParam();
    for (const Millis answer : {300ms, 1000ms}) {
        ShopApp app;
        server::Shop& shop = app.service.world().shops.front();
        app.open(hand.location);
        // Rows may leave this out, and calling an empty std::function would throw.
        if (hand.begin) hand.begin(app);
        // Everything the beginning asked for has to be answered before the service is slowed down,
        // so that the haste starts with the keys.
        app.waitForAnswers();
        app.service.answerSlowly(answer);
        // The numbers are looked up before the first key, while the phones to be sold still count
        // as in stock.
        app.hand(withNumbers(hand.keys, shop));
        // Stops waiting as soon as the result is right; its own outcome is ignored. The check
        // after the last answers decides, and so also catches a second sale that comes in late.
        app.waitUntil([&] { return hand.recorded(shop) == hand.meant; });
        app.waitForAnswers();  // nothing more is to come
        EXPECT_EQ(hand.recorded(shop), hand.meant) << "answers after " << answer.count() << " ms";
    }
}

// The row's name becomes the test's name, so it must be unique and made of letters and digits.
INSTANTIATE_TEST_SUITE_P(, QuickHands, testing::ValuesIn(hands), [](const auto& hand) { return hand.param.name; });
