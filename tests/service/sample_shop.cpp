/*
 * Generates a shop's records of ninety days from a seeded generator. make() runs the steps in a
 * fixed order, and each adds to shop_ what later ones read: products, then people and stock, then
 * sales, and from these the movements, documents and journal. As every step draws from the same
 * random_, a draw added or moved anywhere changes all that follows. Times are counted from now_,
 * which is fixed at construction. Many ids are simply the size of a list plus one, so lists are
 * sorted only after their ids have been given.
 */
#include "tests/service/sample_shop.h"

#include "engine/clock.h"
#include "tests/service/sample_catalogue.h"
#include "tests/service/sample_names.h"

namespace server {

using namespace sample;

namespace {

constexpr int daysOfTrade = 90;
constexpr Id firstDebtor = 6;  // the clients before owe what the known debts say

// Stable, so that records of the same moment keep the order in which they were made. Debts are
// dated by a QDate and the others by a DateTime, which is compared with isBefore(), hence the two
// branches.
template <class Record>
void sortByDate(std::vector<Record>& records) {
    std::stable_sort(records.begin(), records.end(), [](const Record& a, const Record& b) {
        if constexpr (std::is_same_v<decltype(a.date), QDate>)
            return a.date < b.date;
        else
            return a.date.isBefore(b.date);
    });
}

// Fifteen digits, the last of which checks the others.
QString imeiOf(Id product, Id serial) {
    // Product 1 with serial 300000 gives 35990001300000. Every second digit is doubled and the
    // digits of the result are added up: the sum is 27, so the last digit is 3. The outer % 10
    // turns a 10 into 0 when the sum already ends in 0.
    const QString digits = QString("3599%1%2").arg(product, 4, 10, QChar{'0'}).arg(serial, 6, 10, QChar{'0'});
    int sum = 0;
    for (int i = 0; i < digits.size(); ++i) {
        const int digit = digits[i].digitValue() * (i % 2 ? 2 : 1);
        sum += digit / 10 + digit % 10;
    }
    return digits + QString::number((10 - sum % 10) % 10);
}

// Padded to five digits: "V" and 12 give V-00012.
QString numbered(const QString& letter, size_t number) {
    return QString("%1-%2").arg(letter).arg(number, 5, 10, QChar{'0'});
}

}  // namespace

// The time is cut down to the whole minute and kept, so all records are dated from the same
// instant however long the making takes. The id is part of the seed, which gives each shop its own
// run of draws.
SampleShop::SampleShop(Id id, SampleTrade trade)
    : trade_{std::move(trade)},
      floor_{id * 10 + 1},
      backRoom_{id * 10 + 2},
      now_{DateTime::fromMicroseconds(now().microseconds() / 60'000'000 * 60'000'000)},
      random_{std::mt19937::result_type(2026 + id)} {
    shop_.id = id;
}

// The known debts come before all others to get ids 1 to 5. Debts by hand only fill up to the
// number asked for, so none is made if sales and purchases have left enough. The shop is moved out
// at the end, so call this once.
Shop SampleShop::make() {
    addCatalogue();
    addPeople();
    addStock();
    addKnownDebts();
    addSales();
    addMovementsAndPurchases();
    while (int(shop_.debts.size()) < trade_.debts) addDebtByHand();
    addDocuments();
    addMoney();
    addJournal();
    sortByDate(shop_.debts);
    sortByDate(shop_.payments);
    return std::move(shop_);
}

void SampleShop::addCatalogue() {
    shop_.brands = {{Kalyo, "Kalyo"}, {Nimba, "Nimba"}, {Oriva, "Oriva"}, {Velto, "Velto"}};
    shop_.categories = {
        {Phone, "Téléphones", "telephone"},    {Tablet, "Tablettes", "tablette"},        {Watch, "Montres", "montre"},
        {Earphones, "Écouteurs", "ecouteurs"}, {Accessory, "Accessoires", "accessoire"}, {Part, "Pièces", "piece"}};
    for (const ProductRow& row : catalogue) {
        Product product{Id(shop_.products.size()) + 1, row.name, row.model};
        // Storage and brand are left unset for a row that has none, rather than set to 0 or to
        // NoBrand.
        if (row.storage) product.storage = row.storage;
        if (row.brand != NoBrand) product.brand = row.brand;
        product.category = row.category;
        product.hasImei = row.category == Phone || row.category == Tablet;
        // addDevice() draws a colour from this list, so a product that gets devices needs at least
        // one.
        if (product.hasImei) product.colours = {"Noir", "Blanc", "Bleu"};
        product.cost = row.cost;
        product.price = row.price;
        shop_.products.push_back(product);
    }
}

void SampleShop::addPeople() {
    for (int i = 0; i < trade_.clients; ++i) {
        Client client{i + 1, clientNames[i]};
        // The first client has a phone for certain; of the others about one in twelve has none.
        if (i == 0 || !oneIn(12)) client.phone = phone();
        if (oneIn(6)) client.email = QString("client%1@exemple.sn").arg(client.id);
        client.town = "Dakar";
        client.address = oneOf(districts);
        shop_.clients.push_back(client);
    }
    for (const QString& name : supplierNames)
        shop_.suppliers.push_back({Id(shop_.suppliers.size()) + 1, name, phone()});
}

// The parts start at 101 and 10, so they have their three and two digits without padding. Chained
// calls are evaluated from left to right, which keeps the draws in a fixed order.
QString SampleShop::phone() {
    static const QStringList prefixes{"77", "78", "76", "70"};
    return QString("%1 %2 %3 %4").arg(oneOf(prefixes)).arg(101 + below(890)).arg(10 + below(90)).arg(10 + below(90));
}

void SampleShop::addStock() {
    shop_.depots = {{floor_, "Boutique", "Comptoir et vitrine", true}, {backRoom_, "Réserve", "Box 14, Colobane"}};
    for (int i = 0; i < trade_.phones; ++i) {
        // Every fourth device is one of the five dearer models at the top of the catalogue, the
        // others any of the first 20 products, which are those with an IMEI.
        const Product& product = shop_.products[i % 4 == 0 ? below(5) : below(20)];
        Device& device = addDevice(product.id, daysAgo(1 + below(70)));
        if (i % 6 == 0) device.depot = backRoom_;
        // One device in eight is not for sale, and the states take turns: i = 7 is "reserve", 15
        // is "sav", 23 is "retourne" and 47 is "perdu".
        if (i % 8 == 7) device.state = QStringList{"reserve", "sav", "retourne", "reserve", "sav", "perdu"}[i / 8 % 6];
        if (i % 25 == 24) device.imei.clear();  // to be noted when it is sold
    }
    for (const Product& product : shop_.products) {
        // Products with an IMEI get 0 here, since their pieces are the devices themselves. Of the
        // others about one in six is out of stock, and the rest have 2 to 41.
        const int pieces = product.hasImei || oneIn(6) ? 0 : 2 + below(40);
        shop_.stock.push_back({Id(shop_.stock.size()) + 1, floor_, product.id, pieces, product.hasImei ? 2 : 5});
        // The back room gets a line only for products that have a device there, so this must come
        // after the devices are made.
        const bool isInBack = std::any_of(shop_.devices.begin(), shop_.devices.end(), [&](const Device& device) {
            return device.depot == backRoom_ && device.product == product.id;
        });
        if (isInBack) shop_.stock.push_back({Id(shop_.stock.size()) + 1, backRoom_, product.id});
    }
}

Device& SampleShop::addDevice(Id id, const DateTime& entered) {
    static const QStringList conditions{"neuf", "occasion", "occasion", "comme_neuf", "reconditionne"};
    const Product& product = *find(shop_.products, id);
    // Serials are 37 apart and start at the shop's id times 100,000: the fifth device of shop 3
    // has 300,148. This keeps the IMEIs of the two shops apart.
    Device device{Id(shop_.devices.size()) + 1, id, floor_,
                  imeiOf(id, shop_.id * 100'000 + 37 * Id(shop_.devices.size()))};
    device.colour = oneOf(product.colours);
    device.condition = oneOf(conditions);
    if (device.condition == "occasion") device.battery = 78 + below(20);
    if (device.condition == "occasion" && oneIn(4)) device.defects = {"Rayures sur l’écran"};
    // Up to 5,000 under the catalogue, so two devices of one product can differ in cost.
    device.cost = product.cost - 1'000 * below(6);
    device.price = product.price;
    device.entered = entered;
    device.supplier = oneOf(supplierNames);
    // The reference is good only until the next device is added, which may move the list.
    return shop_.devices.emplace_back(device);
}

// One of each kind, for tests that want it.
void SampleShop::addKnownDebts() {
    const QDate today = now_.date();
    const QString supplier = supplierNames.first();
    // Debt 1 is still to come due, 2 is partly paid, 3 is overdue, 4 is paid in full and 5 is
    // cancelled. Other code counts on these ids, amounts and days.
    shop_.debts = {
        {1, true, 75'000, today.addDays(-5), today.addDays(3), {}, {}, "Reste sur un échange", 1},
        {2, false, 150'000, today.addDays(-12), today.addDays(10), supplier, "77 640 12 08"},
        {3, true, 40'000, today.addDays(-40), today.addDays(-9), {}, {}, {}, 3},
        {4, true, 20'000, today.addDays(-30), {}, {}, {}, {}, 5},
        {5, false, 35'000, today.addDays(-21), {}, supplier, {}, {}, {}, {}, {}, true},
    };
    // All is written to this payment before the next pay(), which may move the vector and leave
    // the reference dangling.
    Payment& some = pay(50'000, daysAgo(4));
    some.isIncoming = false;
    some.debt = 2;
    Payment& all = pay(20'000, daysAgo(11));
    all.client = 5;
    all.debt = 4;
}

void SampleShop::addSales() {
    for (int i = 0; i < trade_.sales; ++i) {
        // Spreads the sales evenly over the days, oldest first. Of 300, i = 0 falls 89 days ago, i
        // = 100 gives 89 - 30 = 59, and i = 299 is today. The time is drawn between 9:00 and
        // 18:59.
        const DateTime opening = daysAgo(daysOfTrade - 1 - i * daysOfTrade / trade_.sales, 9);
        const DateTime date = opening.addMilliseconds(below(10 * 60) * 60'000);
        // Early in the day a sale of today could lie ahead of now_; it is then dated again, up to
        // 59 minutes before a time that is never later than now_.
        addSale(date.isBefore(now_) ? date : daysAgo(0).addMilliseconds(-below(60) * 60'000));
    }
    sortByDate(shop_.sales);
    // Numbers are given after sorting, so they follow the dates while the ids keep the order of
    // making. The movements and the journal copy them, so this must come first.
    for (size_t i = 0; i < shop_.sales.size(); ++i) shop_.sales[i].number = numbered("V", i + 1);
}

void SampleShop::addSale(const DateTime& date) {
    Sale sale{Id(shop_.sales.size()) + 1, {}, date, oneOf(trade_.sellers)};
    for (int lines = oneIn(3) ? 2 : 1; lines > 0; --lines) sale.lines.push_back(saleLine(date));
    if (!oneIn(3)) sale.client = oneOf(shop_.clients).id;
    if (sale.subtotal() > 50'000 && oneIn(5)) sale.discount = 1'000 * (1 + below(5));
    if (oneIn(25)) sale.taxRate = 18;
    sale.isCancelled = oneIn(30);

    // A sale without a client can't be on credit, and clients 1 to 5 are kept out so that only the
    // known debts count for them.
    const bool isOnCredit = sale.client >= firstDebtor && sale.total() > 40'000 && oneIn(4);
    // On credit, none to three fifths is paid at once, rounded down to 5,000. Of 260,000 with a
    // draw of 2, that is 104,000, hence 100,000, and a debt of 160,000. Something is always left
    // to owe.
    const Francs paidNow = isOnCredit ? sale.total() * below(4) / 5 / 5'000 * 5'000 : sale.total();
    if (paidNow > 0) {
        Payment& payment = pay(paidNow, date);
        payment.client = sale.client;
        payment.sale = sale.id;
        // Payment and debt take over the cancellation, so that a cancelled sale leaves no live
        // amount behind.
        payment.isCancelled = sale.isCancelled;
    }
    if (isOnCredit) {
        Debt debt{Id(shop_.debts.size()) + 1, true, sale.total() - paidNow, date.date()};
        debt.due = debt.date.addDays(oneIn(2) ? 15 : 30);
        debt.client = sale.client;
        debt.sale = sale.id;
        debt.isCancelled = sale.isCancelled;
        shop_.debts.push_back(debt);
        payLater(debt);
    }
    shop_.sales.push_back(sale);
}

SaleLine SampleShop::saleLine(const DateTime& date) {
    const Product& product = oneOf(shop_.products);
    SaleLine line{++lastLine_, product.id, product.hasImei ? 1 : 1 + below(3), product.cost, product.price};
    if (!product.hasImei) return line;
    line.price -= 2'500 * below(4);
    // A device is made for this sale, entered 1 to 20 days before it and sold at once. The devices
    // from addStock() are thus still there today. Its own cost, not the catalogue's, goes into the
    // line.
    Device& device = addDevice(product.id, date.addDays(-1 - below(20)));
    device.state = "vendu";
    line.cost = device.cost;
    line.imeis = {device.imei};
    return line;
}

// Told backwards from what is there today, so that there was never less than nothing.
void SampleShop::addMovementsAndPurchases() {
    // What the shop floor holds, product by product, at the point reached on the way back; it
    // starts with today's stock.
    std::map<Id, int> left;
    for (const StockItem& item : shop_.stock)
        if (item.depot == floor_) left[item.product] = shop_.quantity(item);
    // The trade needs from 1 to 90 purchases, or this would divide by zero or give 0 for the %
    // below. With 24 there is one every 3 days, the oldest 69 days ago.
    const int daysBetween = daysOfTrade / trade_.purchases;
    auto sale = shop_.sales.rbegin();
    for (int days = 0; days < daysOfTrade; ++days) {
        // The iterator runs on from day to day, so the sales must already be sorted by date. Each
        // turn takes those since that day's midnight.
        for (; sale != shop_.sales.rend() && !sale->date.isBefore(daysAgo(days, 0)); ++sale) {
            if (sale->isCancelled) continue;
            for (const SaleLine& line : sale->lines) {
                // Going back, a sale adds to the stock: with 3 left after selling 2, there were 5
                // before.
                const int after = left[line.product], before = left[line.product] += line.quantity;
                Movement movement{0,      floor_, line.product, "sortie",  line.quantity,
                                  before, after,  line.price,   sale->date};
                movement.reason = "Vente";
                movement.reference = sale->number;
                movement.client = sale->client;
                shop_.movements.push_back(movement);
            }
        }
        if (days % daysBetween == 0 && int(shop_.purchases.size()) < trade_.purchases)
            addPurchase(daysAgo(days, 8), left);
    }
    // Made from the newest to the oldest, so both lists are turned round, and only then do the
    // movements get their ids.
    std::reverse(shop_.movements.begin(), shop_.movements.end());
    std::reverse(shop_.purchases.begin(), shop_.purchases.end());
    for (size_t i = 0; i < shop_.movements.size(); ++i) shop_.movements[i].id = Id(i) + 1;
}

void SampleShop::addPurchase(const DateTime& date, std::map<Id, int>& left) {
    // Counts down, as the newest is made first: of 24 it is number 24 and the last one made is
    // number 1.
    const size_t number = trade_.purchases - shop_.purchases.size();
    Purchase purchase{Id(number), numbered("A", number), date, oneOf(supplierNames), {}, "valide"};
    if (shop_.purchases.size() < 3)
        purchase.state = "brouillon";
    else if (oneIn(10))
        purchase.state = "annule";
    for (int lines = 1 + below(3); lines > 0; --lines) {
        const Product& product = oneOf(shop_.products);
        // No more than what is left at that point, but at least one: with 5 left, a draw of 12
        // becomes 5. If nothing is left the line keeps one piece, and the next check gives it no
        // movement, so that the count can't fall below zero.
        const int quantity = std::min(1 + below(product.hasImei ? 4 : 20), std::max(left[product.id], 1));
        purchase.lines.push_back({++lastLine_, product.id, quantity, product.cost});
        if (purchase.state != "valide" || left[product.id] < quantity) continue;
        const int after = left[product.id], before = left[product.id] -= quantity;
        Movement movement{0, floor_, product.id, "entree", quantity, before, after, product.cost, date};
        movement.reference = purchase.number;
        movement.party = purchase.supplier;
        shop_.movements.push_back(movement);
    }
    shop_.purchases.push_back(purchase);
    if (purchase.state != "valide") return;

    // About one in three is half paid, rounded down to 5,000. Half of 9,000 rounds to 0, so no
    // payment is made and the whole becomes a debt.
    const Francs paid = oneIn(3) ? purchase.total() / 2 / 5'000 * 5'000 : purchase.total();
    if (paid > 0) {
        Payment& payment = pay(paid, date);
        payment.isIncoming = false;
        payment.purchase = purchase.id;
    }
    if (paid == purchase.total()) return;
    Debt debt{Id(shop_.debts.size()) + 1, false, purchase.total() - paid, date.date(), date.date().addDays(30),
              purchase.supplier};
    debt.purchase = purchase.id;
    shop_.debts.push_back(debt);
    payLater(debt);
}

void SampleShop::addDebtByHand() {
    // Values in braces are evaluated in order, so these draws come in a fixed sequence.
    Debt debt{Id(shop_.debts.size()) + 1, !oneIn(3), 5'000 * (1 + below(30)),
              daysAgo(1 + below(daysOfTrade - 5)).date()};
    if (!oneIn(4)) debt.due = debt.date.addDays(7 * (1 + below(8)));
    // From client 6 to the last one, both included: with 60 clients below(55) is added to 6. A
    // shop needs at least 6 clients for this.
    if (debt.isOwedToShop)
        debt.client = firstDebtor + below(int(shop_.clients.size()) - int(firstDebtor) + 1);
    else
        debt.party = oneOf(supplierNames);
    if (oneIn(2)) debt.notes = oneOf(debtReasons);
    debt.isCancelled = oneIn(15);
    shop_.debts.push_back(debt);
    payLater(debt);
}

// Nothing, half of it, or all; an old debt is mostly settled.
void SampleShop::payLater(const Debt& debt) {
    const int days = int(debt.date.daysTo(now_.date()));
    // 0 is nothing, 1 is half and 2 is all. Past 25 days about four in five are settled outright,
    // and the rest are drawn like the newer ones.
    const int parts = days > 25 && !oneIn(5) ? 2 : below(3);
    if (debt.isCancelled || parts == 0) return;
    // Rounded down to 1,000, with the second payment making up the difference: 35,000 is paid as
    // 17,000 and 18,000. Of 1,500 the half is 0 and is skipped, so all of it comes in one payment.
    const Francs half = debt.amount / 2 / 1'000 * 1'000;
    for (const Francs amount : {half, parts > 1 ? debt.amount - half : 0}) {
        if (amount == 0) continue;
        const DateTime later = daysAgo(below(std::max(days, 1)));
        Payment& payment = pay(amount, days > 0 ? later : now_);  // never before what it is for
        payment.isIncoming = debt.isOwedToShop;
        payment.client = debt.client;
        payment.sale = debt.sale;
        payment.purchase = debt.purchase;
        payment.debt = debt.id;
    }
}

// Set as incoming; callers turn that round for money that leaves the shop. Three of the eight
// methods are cash, which has no reference. The returned reference holds only until the next
// pay().
Payment& SampleShop::pay(Francs amount, const DateTime& date) {
    static const QStringList methods{"especes", "especes",      "especes",    "wave",
                                     "wave",    "orange_money", "free_money", "virement"};
    Payment payment{Id(shop_.payments.size()) + 1, true, amount, oneOf(methods), date};
    if (payment.method != "especes") payment.reference = QString("TX%1").arg(100'000 + below(900'000));
    return shop_.payments.emplace_back(payment);
}

void SampleShop::addDocuments() {
    static const QStringList types{"recu", "facture", "recu", "proforma"};
    for (const Sale& sale : shop_.sales) {
        if (sale.isCancelled || sale.id % 4 != 0) continue;
        // Goes by the sale's id: 4 gives "facture", 8 "recu", 12 "proforma" and 16 "recu" again.
        // All types share one run of numbers, so a letter's own numbers have gaps.
        const QString type = types[sale.id / 4 % 4];
        const QString number = numbered(type.left(1).toUpper(), shop_.documents.size() + 1);
        shop_.documents.push_back({Id(shop_.documents.size()) + 1, number, type, sale.id, sale.seller, sale.date});
    }
}

void SampleShop::addMoney() {
    static const QStringList reasons{"Transport", "Repas", "Loyer", "Électricité", "Crédit téléphone", "Réparation"};
    // Every sixth day from 86 to 2 days ago, which makes 15 expenses. The reason follows the id,
    // so 2, 8 and 14 are the rent, at a fixed 75,000.
    for (int days = daysOfTrade - 4; days > 0; days -= 6) {
        const Id id = Id(shop_.expenses.size()) + 1;
        const QString reason = reasons[id % reasons.size()];
        shop_.expenses.push_back(
            {id, reason == "Loyer" ? 75'000 : 1'500 * (1 + below(8)), reason, "especes", daysAgo(days, 17)});
    }
    // The stock is valued as it stands now, so the budget has to wait until all devices and pieces
    // are in.
    shop_.budget = {3'500'000 + shop_.stockValue(), shop_.stockValue(), daysAgo(30, 8), daysAgo(30, 8)};
    shop_.boxes = {{1, "Téléphones", "telephones"},
                   {2, "Bénéfices", "benefices"},
                   {3, "Coffre Wave", "libre"},
                   {4, "Loyer", "libre"}};
    // Moves 2 and 3 are one transfer: 150,000 leaves box 2 and enters box 4 at the same time. The
    // moves of box 3 come to 215,000.
    shop_.cashMoves = {{1, 3, 200'000, daysAgo(26), "Argent de départ"},
                       {2, 2, -150'000, daysAgo(12), {}, true},
                       {3, 4, 150'000, daysAgo(12), {}, true},
                       {4, 3, 35'000, daysAgo(3), "Réparation"},
                       {5, 3, -20'000, daysAgo(1), "Pour la maison"}};
}

// Comes last, as it copies the numbers and totals of finished sales and purchases. A sale is
// entered even if cancelled, a purchase only if valid, with one entry for each of its lines.
void SampleShop::addJournal() {
    for (const Sale& sale : shop_.sales)
        shop_.journal.push_back({0,
                                 "vente.creation",
                                 "Vente enregistrée",
                                 sale.seller,
                                 "App\\Models\\Vente",
                                 sale.id,
                                 {{"numero", sale.number}, {"montant", sale.total()}},
                                 sale.date});
    for (const Purchase& purchase : shop_.purchases)
        for (const PurchaseLine& line : purchase.lines)
            if (purchase.state == "valide")
                shop_.journal.push_back({0,
                                         "stock.entree",
                                         "Entrée en stock",
                                         trade_.sellers.front(),
                                         "App\\Models\\ArticleStock",
                                         {},
                                         {{"designation", find(shop_.products, line.product)->name},
                                          {"quantite", line.quantity},
                                          {"produit_id", line.product}},
                                         purchase.date});
    sortByDate(shop_.journal);
    // The entries were made with id 0, sales before purchases; they are numbered once they stand
    // in order of date.
    for (size_t i = 0; i < shop_.journal.size(); ++i) shop_.journal[i].id = Id(i) + 1;
}

// A time that is still to come gives now_ instead: at noon, daysAgo(0, 17) is noon. No record
// dated by this alone lies in the future.
DateTime SampleShop::daysAgo(int days, int hour) const {
    const DateTime time = now_.startOfDay().addDays(-days).addMilliseconds(hour * 3'600'000);
    return time.isBefore(now_) ? time : now_;
}

}  // namespace server
