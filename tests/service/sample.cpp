#include "tests/service/sample.h"

#include <random>

#include "engine/clock.h"
#include "tests/service/sample_names.h"

namespace server {

namespace {

struct ProductRow {
    Id brand, category;
    const char *name, *model;
    int storage;
    Francs cost, price;
};

enum { Kalyo = 1, Nimba, Oriva, Velto, NoBrand };
enum { Phone = 1, Tablet, Watch, Earphones, Accessory, Part };

const ProductRow catalogue[]{
    {Oriva, Phone, "Oriva 11", "OR-1101", 64, 95'000, 120'000},
    {Oriva, Phone, "Oriva 12", "OR-1202", 128, 165'000, 195'000},
    {Oriva, Phone, "Oriva 13", "OR-1303", 128, 225'000, 260'000},
    {Oriva, Phone, "Oriva 13 Pro", "OR-1313", 256, 310'000, 355'000},
    {Oriva, Phone, "Oriva 14", "OR-1404", 256, 390'000, 440'000},
    {Kalyo, Phone, "Kalyo A05", "KA-05", 64, 48'000, 60'000},
    {Kalyo, Phone, "Kalyo A15", "KA-15", 128, 78'000, 95'000},
    {Kalyo, Phone, "Kalyo A35", "KA-35", 128, 132'000, 155'000},
    {Kalyo, Phone, "Kalyo S22", "KS-22", 256, 235'000, 275'000},
    {Kalyo, Phone, "Kalyo S23 Ultra", "KS-23U", 512, 455'000, 520'000},
    {Nimba, Phone, "Nimba Note 9", "NN-9", 64, 52'000, 66'000},
    {Nimba, Phone, "Nimba Note 10", "NN-10", 128, 71'000, 88'000},
    {Nimba, Phone, "Nimba Note 12 Pro", "NN-12P", 256, 108'000, 130'000},
    {Nimba, Phone, "Nimba Spark 8", "NS-8", 32, 39'000, 50'000},
    {Velto, Phone, "Velto Y1", "VY-1", 32, 34'000, 45'000},
    {Velto, Phone, "Velto Y20", "VY-20", 64, 57'000, 72'000},
    {Velto, Phone, "Velto X5", "VX-5", 128, 118'000, 140'000},
    {Velto, Phone, "Velto X6 Pro", "VX-6P", 256, 172'000, 205'000},
    {Kalyo, Tablet, "Kalyo Tab 8", "KT-8", 32, 82'000, 100'000},
    {Oriva, Tablet, "Oriva Slate 10", "OS-10", 64, 195'000, 230'000},
    {Kalyo, Watch, "Kalyo Fit 3", "KF-3", 0, 24'000, 35'000},
    {Oriva, Watch, "Oriva Montre SE", "OM-SE", 0, 98'000, 125'000},
    {Nimba, Earphones, "Nimba Buds Lite", "", 0, 8'500, 14'000},
    {Kalyo, Earphones, "Kalyo Buds 2", "", 0, 27'000, 38'000},
    {Oriva, Earphones, "Oriva Pods 2", "", 0, 61'000, 78'000},
    {NoBrand, Earphones, "Écouteurs filaires", "", 0, 1'200, 2'500},
    {NoBrand, Accessory, "Chargeur rapide 20 W", "", 0, 4'500, 8'000},
    {NoBrand, Accessory, "Chargeur double USB", "", 0, 2'000, 4'000},
    {NoBrand, Accessory, "Câble USB-C 1 m", "", 0, 900, 2'000},
    {NoBrand, Accessory, "Câble pour Oriva 1 m", "", 0, 1'300, 3'000},
    {NoBrand, Accessory, "Coque silicone Oriva 13", "", 0, 1'500, 4'000},
    {NoBrand, Accessory, "Coque renforcée Kalyo A15", "", 0, 1'800, 4'500},
    {NoBrand, Accessory, "Verre trempé 6,1 pouces", "", 0, 500, 2'000},
    {NoBrand, Accessory, "Verre trempé 6,7 pouces", "", 0, 500, 2'000},
    {Nimba, Accessory, "Batterie externe 10 000 mAh", "", 0, 7'500, 12'000},
    {NoBrand, Accessory, "Carte mémoire 64 Go", "", 0, 4'000, 7'000},
    {NoBrand, Accessory, "Support de voiture", "", 0, 1'800, 4'000},
    {Oriva, Part, "Écran Oriva 11", "", 0, 18'000, 30'000},
    {Kalyo, Part, "Écran Kalyo A15", "", 0, 14'000, 24'000},
    {Oriva, Part, "Batterie Oriva 12", "", 0, 9'000, 16'000},
};

// How much trade a sample shop has behind it.
struct Size {
    int clients, sales, debts;
};

constexpr int daysOfTrade = 90;

DateTime wholeMinute(const DateTime& time) {
    return DateTime::fromMicroseconds(time.microseconds() / 60'000'000 * 60'000'000);
}

class SampleShop {
public:
    SampleShop(Id id, Size size) : size_{size}, random_{std::mt19937::result_type(2026 + id)} { shop_.id = id; }

    Shop make() {
        addCatalogue();
        addClients();
        addKnownDebts();
        addSales();
        while (int(shop_.debts.size()) < size_.debts) addDebtByHand();
        sortByDate(shop_.debts);
        sortByDate(shop_.payments);
        return std::move(shop_);
    }

private:
    void addCatalogue();
    void addClients();
    void addKnownDebts();
    void addSales();
    void addSale(const DateTime& date);
    void addDebtByHand();
    void payLater(const Debt& debt);

    SaleLine saleLine();
    Payment& pay(Francs amount, const DateTime& date);
    DateTime laterThan(const QDate& date);
    QString imeiOf(Id product);

    int below(int limit) { return int(random_() % unsigned(limit)); }
    bool oneIn(int count) { return below(count) == 0; }
    template <class List>
    const auto& oneOf(const List& list) {
        return list[below(int(list.size()))];
    }
    template <class Record>
    static void sortByDate(std::vector<Record>& records) {
        std::stable_sort(records.begin(), records.end(), [](const Record& a, const Record& b) {
            if constexpr (std::is_same_v<decltype(a.date), QDate>)
                return a.date < b.date;
            else
                return a.date.isBefore(b.date);
        });
    }

    Shop shop_;
    Size size_;
    DateTime now_ = wholeMinute(now());
    std::mt19937 random_;
    Id lastSaleLine_ = 0;
    int lastSerial_ = 0;
};

void SampleShop::addCatalogue() {
    shop_.brands = {{Kalyo, "Kalyo"}, {Nimba, "Nimba"}, {Oriva, "Oriva"}, {Velto, "Velto"}};
    shop_.categories = {
        {Phone, "Téléphones", "telephone"},    {Tablet, "Tablettes", "tablette"},        {Watch, "Montres", "montre"},
        {Earphones, "Écouteurs", "ecouteurs"}, {Accessory, "Accessoires", "accessoire"}, {Part, "Pièces", "piece"}};
    for (const ProductRow& row : catalogue) {
        const bool hasImei = row.category <= Tablet;
        shop_.products.push_back({.id = Id(shop_.products.size()) + 1,
                                  .name = row.name,
                                  .model = row.model,
                                  .storage = row.storage ? std::optional{row.storage} : std::nullopt,
                                  .colours = hasImei ? QStringList{"Noir", "Blanc", "Bleu"} : QStringList{},
                                  .hasImei = hasImei,
                                  .brand = row.brand,
                                  .category = row.category,
                                  .cost = row.cost,
                                  .price = row.price});
    }
}

void SampleShop::addClients() {
    static const QStringList prefixes{"77", "78", "76", "70"};
    for (int i = 0; i < size_.clients; ++i) {
        Client client{.id = i + 1, .name = names::clients[i], .town = "Dakar", .address = oneOf(names::districts)};
        if (!oneIn(12))
            client.phone = QString("%1 %2 %3 %4")
                               .arg(oneOf(prefixes))
                               .arg(101 + below(890))
                               .arg(10 + below(90))
                               .arg(10 + below(90));
        if (oneIn(6)) client.email = QString("client%1@exemple.sn").arg(client.id);
        shop_.clients.push_back(client);
    }
}

// Debts 1 to 5, for tests that want one of a kind.
void SampleShop::addKnownDebts() {
    const QDate today = now_.date();
    const QString supplier = names::suppliers.first();
    shop_.debts = {{.id = 1,
                    .isOwedToShop = true,
                    .amount = 75'000,
                    .date = today.addDays(-5),
                    .due = today.addDays(3),
                    .notes = "Reste sur un échange",
                    .client = 1},
                   {.id = 2,
                    .isOwedToShop = false,
                    .amount = 150'000,
                    .date = today.addDays(-12),
                    .due = today.addDays(10),
                    .party = supplier,
                    .phone = "77 640 12 08"},
                   {.id = 3,
                    .isOwedToShop = true,
                    .amount = 40'000,
                    .date = today.addDays(-40),
                    .due = today.addDays(-9),
                    .client = 3},
                   {.id = 4, .isOwedToShop = true, .amount = 20'000, .date = today.addDays(-30), .client = 5},
                   {.id = 5,
                    .isOwedToShop = false,
                    .amount = 35'000,
                    .date = today.addDays(-21),
                    .party = supplier,
                    .isCancelled = true}};
    Payment& some = pay(50'000, now_.addDays(-4));
    some.isIncoming = false;
    some.debt = 2;
    Payment& all = pay(20'000, now_.addDays(-11));
    all.client = 5;
    all.debt = 4;
}

void SampleShop::addSales() {
    for (int i = 0; i < size_.sales; ++i) {
        const int daysAgo = daysOfTrade - 1 - i * daysOfTrade / size_.sales;
        const DateTime opening = now_.startOfDay().addDays(-daysAgo).addMilliseconds(9 * 3'600'000);
        const DateTime date = opening.addMilliseconds(below(10 * 60) * 60'000);
        addSale(date.isBefore(now_) ? date : now_.startOfDay());
    }
    sortByDate(shop_.sales);
    for (size_t i = 0; i < shop_.sales.size(); ++i)
        shop_.sales[i].number = QString("V-%1").arg(i + 1, 5, 10, QChar{'0'});
}

void SampleShop::addSale(const DateTime& date) {
    Sale sale{.id = Id(shop_.sales.size()) + 1, .date = date, .seller = oneIn(3) ? 2 : 1};
    for (int lines = oneIn(3) ? 2 : 1; lines > 0; --lines) sale.lines.push_back(saleLine());
    if (!oneIn(3)) sale.client = oneOf(shop_.clients).id;
    if (sale.subtotal() > 50'000 && oneIn(5)) sale.discount = 1'000 * (1 + below(5));
    if (oneIn(25)) sale.taxRate = 18;
    sale.isCancelled = oneIn(30);

    const bool isOnCredit = sale.client && sale.total() > 40'000 && oneIn(4);
    const Francs paidNow = isOnCredit ? sale.total() * below(4) / 5 / 5'000 * 5'000 : sale.total();
    if (paidNow > 0) {
        Payment& payment = pay(paidNow, date);
        payment.client = sale.client;
        payment.sale = sale.id;
        payment.isCancelled = sale.isCancelled;
    }
    if (isOnCredit) {
        const Debt debt{.id = Id(shop_.debts.size()) + 1,
                        .isOwedToShop = true,
                        .amount = sale.total() - paidNow,
                        .date = date.date(),
                        .due = date.date().addDays(oneIn(2) ? 15 : 30),
                        .client = sale.client,
                        .sale = sale.id,
                        .isCancelled = sale.isCancelled};
        shop_.debts.push_back(debt);
        payLater(debt);
    }
    shop_.sales.push_back(sale);
}

SaleLine SampleShop::saleLine() {
    const Product& product = oneOf(shop_.products);
    SaleLine line{.id = ++lastSaleLine_,
                  .product = product.id,
                  .quantity = product.hasImei ? 1 : 1 + below(3),
                  .cost = product.cost,
                  .price = product.price - (product.price > 50'000 ? 2'500 * below(4) : 0)};
    if (product.hasImei) line.imeis.push_back(imeiOf(product.id));
    return line;
}

void SampleShop::addDebtByHand() {
    const QDate date = now_.date().addDays(-1 - below(daysOfTrade - 5));
    Debt debt{
        .id = Id(shop_.debts.size()) + 1, .isOwedToShop = !oneIn(3), .amount = 5'000 * (1 + below(30)), .date = date};
    if (!oneIn(4)) debt.due = date.addDays(7 * (1 + below(8)));
    if (debt.isOwedToShop)
        debt.client = oneOf(shop_.clients).id;
    else
        debt.party = oneOf(names::suppliers);
    if (oneIn(2)) debt.notes = oneOf(names::reasons);
    debt.isCancelled = oneIn(15);
    shop_.debts.push_back(debt);
    payLater(debt);
}

// Nothing, some of it, or all.
void SampleShop::payLater(const Debt& debt) {
    const int kind = below(5);
    if (debt.isCancelled || kind < 2) return;
    const Francs some = debt.amount / 2 / 1'000 * 1'000;
    const auto payPart = [&](Francs amount) {
        Payment& payment = pay(amount, laterThan(debt.date));
        payment.isIncoming = debt.isOwedToShop;
        payment.client = debt.client;
        payment.sale = debt.sale;
        payment.debt = debt.id;
    };
    if (some > 0) payPart(some);
    if (kind > 2) payPart(debt.amount - some);
}

Payment& SampleShop::pay(Francs amount, const DateTime& date) {
    static const QStringList methods{"especes", "especes",      "especes",    "wave",
                                     "wave",    "orange_money", "free_money", "virement"};
    Payment payment{.id = Id(shop_.payments.size()) + 1,
                    .isIncoming = true,
                    .amount = amount,
                    .method = oneOf(methods),
                    .date = date};
    if (payment.method != "especes") payment.reference = QString("TX%1").arg(100'000 + below(900'000));
    return shop_.payments.emplace_back(payment);
}

DateTime SampleShop::laterThan(const QDate& date) {
    const int days = int(date.daysTo(now_.date()));
    return now_.addDays(-below(std::max(days, 1)));
}

QString SampleShop::imeiOf(Id product) {
    const QString digits =
        QString("3599%1%2").arg(product, 4, 10, QChar{'0'}).arg(++lastSerial_ * 37, 6, 10, QChar{'0'});
    int sum = 0;
    for (int i = 0; i < digits.size(); ++i) {
        const int digit = digits[i].digitValue() * (i % 2 ? 2 : 1);
        sum += digit / 10 + digit % 10;
    }
    return digits + QString::number((10 - sum % 10) % 10);
}

}  // namespace

World sampleWorld() {
    World world;
    Shop main = SampleShop{mainShop, {.clients = 60, .sales = 300, .debts = 80}}.make();
    main.name = "Jamm Mobile";
    main.phone = "77 123 45 67";
    main.town = "Dakar";
    main.district = "Sandaga";
    main.address = "Immeuble B, 1er étage";
    main.brandColour = "#0F766E";
    Shop second = SampleShop{secondShop, {.clients = 9, .sales = 25, .debts = 8}}.make();
    second.name = "Thiès Connect";
    second.phone = "70 456 78 90";
    second.town = "Thiès";
    second.district = "Randoulène";
    world.shops = {std::move(main), std::move(second)};

    world.accounts = {
        {.id = 1,
         .name = "Moussa Ndoye",
         .phone = "77 123 45 67",
         .email = "moussa@exemple.sn",
         .secret = "2580",
         .role = "gerant",
         .town = "Dakar",
         .district = "Sandaga",
         .memberships = {{mainShop, "proprietaire"}},
         .referralCode = "MOUSSA7",
         .screenViews = {{"/ventes", 31}, {"/comptoir", 18}, {"/stock", 12}, {"/dettes", 7}}},
        {.id = 2,
         .name = "Aïda Sène",
         .phone = "78 234 56 78",
         .secret = "1470",
         .role = "employe",
         .memberships = {{mainShop, "employe", QStringList{"ventes", "stock", "clients"}, "Aïda"}}},
        {.id = 3,
         .name = "Équipe Tolvi",
         .phone = "76 345 67 89",
         .email = "equipe@exemple.sn",
         .secret = "3690",
         .role = "administrateur"},
        {.id = 4,
         .name = "Ousmane Diémé",
         .phone = "70 456 78 90",
         .secret = "1590",
         .role = "gerant",
         .town = "Thiès",
         .memberships = {{secondShop, "proprietaire"}, {mainShop, "gerant"}},
         .referralCode = "OUSMANE2",
         .referredBy = 1},
        {.id = 5,
         .name = "Binta Sagna",
         .phone = "77 567 89 01",
         .secret = "2468",
         .role = "employe",
         .memberships = {{mainShop, "employe", QStringList{"ventes"}}},
         .mustChangeSecret = true},
        {.id = 6,
         .name = "Habib Kane",
         .phone = "78 678 90 12",
         .secret = "baobab-2019",
         .role = "employe",
         .memberships = {{mainShop, "employe", QStringList{"caisse", "clients"}}}},
    };
    return world;
}

}  // namespace server
