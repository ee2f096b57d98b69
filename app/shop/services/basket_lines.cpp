/*
 * Keeps a basket's lines in step with added goods, scanned numbers, prices and stock. Single units
 * go through addUnit, which joins them to a fitting line or begins a new one; scanned numbers
 * first go to units that still lack one. Lines marked as off stock are neither joined nor counted
 * against the stock. Most functions change the lines in place, while refusalOfTyped and
 * missingPieces only check them and return a message, empty when there is nothing to object to.
 */
#include "app/shop/services/basket_lines.h"

#include "app/kit/device_number.h"
#include "app/kit/input_filters.h"

namespace {

constexpr auto always = [](const BasketLine&) { return true; };

struct FreeUnits {
    qint64 withNumber = 0, withoutNumber = 0;
};

// Only devices with the status "en_stock" count, split by whether their number is known, since a
// unit without one can be sold only by waiving it.
FreeUnits freeUnitsIn(const DetailArticleModel& stock) {
    FreeUnits units;
    for (const LotModel& lot : stock.lots)
        for (const AppareilModel& device : lot.appareils)
            if (device.statut == u"en_stock") ++(device.hasImei() ? units.withNumber : units.withoutNumber);
    return units;
}

// Adds up all lines of the product, as it may stand on several at different prices. The caller's
// test narrows them down, for instance to waived ones.
qint64 unitsOf(const ProduitModel& product, const BasketLines& lines, auto counts) {
    qint64 units = 0;
    for (const BasketLine& line : lines)
        if (line.product.id == product.id && !line.offStock && counts(line)) units += line.quantity;
    return units;
}

// An amount that nobody could type is no price, whatever the service says: the user is asked for one.
qint64 sensible(qint64 price) { return price < 1 ? 0 : typedNumber(QString::number(price)).value_or(0); }

// Phones of one model may differ in price, other goods don't. A price that was typed holds for the next ones, too, but
// for those that have one of their own.
void addUnit(BasketLines& lines, BasketLine unit, const UsualPrices& prices, auto takesIt) {
    // Comes first, because the search below compares the final price.
    giveUsualPrice(unit, prices);
    const qint64 usual = sensible(prices.value(unit.product.id));
    const bool isUsual = usual < 1 || unit.unitPrice == usual;  // or may be, while the stock is loaded
    const auto line = std::ranges::find_if(lines, [&](const BasketLine& line) {
        // Say the usual price is 100 000 and a phone's line was typed at 95 000. Another phone at
        // the usual price joins that line and takes its price; one with its own price of 120 000
        // gets a new line. Goods without device numbers join whatever the price.
        return line.product.id == unit.product.id && !line.offStock && takesIt(line) &&
               (line.unitPrice == unit.unitPrice || !unit.product.suiviImei || (isUsual && line.isPriceTyped));
    });
    if (line == lines.end()) return lines.push_back(std::move(unit));
    ++line->quantity;
    line->imeis += unit.imeis;
    // The last unit decides for the whole line. addProduct thus clears the waiver, and keepToStock
    // may set it again.
    line->imeiWaived = unit.imeiWaived;
}

}  // namespace

void changeQuantity(BasketLine& line, int by) {
    // A line never falls below one unit here; removing it is left to others. When units go, the
    // numbers added last go with them: three units with three numbers, less one, keep the first
    // two.
    line.quantity = std::max<qint64>(line.quantity + by, 1);
    if (line.product.suiviImei) line.imeis = line.imeis.mid(0, line.quantity);
}

void giveUsualPrice(BasketLine& line, const UsualPrices& prices) {
    line.unitPrice = sensible(line.unitPrice);
    // The line's own price wins. A typed price stays even when it is 0.
    if (line.unitPrice < 1 && !line.isPriceTyped) line.unitPrice = sensible(prices.value(line.product.id));
}

void addLine(BasketLines& lines, BasketLine line, const UsualPrices& prices) {
    giveUsualPrice(line, prices);
    // Unlike addUnit, this always begins a new line.
    lines.push_back(std::move(line));
}

void addProduct(BasketLines& lines, const ProduitModel& product, const UsualPrices& prices) {
    addUnit(lines, {.product = product}, prices, always);
}

// Gives the number to a unit that has none yet, or whose number can't be right.
static bool nameUnit(BasketLines& lines, const QString& number, auto isMeant) {
    for (BasketLine& line : lines) {
        const bool isOfKind = validateImeiOrSerial(number, codeAskedOf(line.product)).isEmpty();
        if (!line.product.suiviImei || line.offStock || !isMeant(line) || !isOfKind) continue;
        // A number that can't be right is replaced in its place. Otherwise the new one is appended
        // if units still lack one: with a quantity of 2 and one number, it becomes the second. A
        // line that has all its numbers is passed over.
        const auto misread =
            std::ranges::find_if(line.imeis, [](const QString& each) { return !validateImeiOrSerial(each).isEmpty(); });
        if (misread != line.imeis.end())
            *misread = number;
        else if (line.imeis.size() < line.quantity)
            line.imeis += number;
        else
            continue;
        return true;
    }
    return false;
}

bool nameUnnumberedUnit(BasketLines& lines, const QString& number, quint64 line) {
    const auto isMeant = [line](const BasketLine& each) { return each.imeiWaived && each.key == line; };
    // The line with the given key comes first; if it can't take the number, any other waived line
    // may.
    return nameUnit(lines, number, isMeant) || nameUnit(lines, number, std::mem_fn(&BasketLine::imeiWaived));
}

void addScannedDevice(BasketLines& lines, const StockDeviceMatch& device, const UsualPrices& prices) {
    const auto isOfModel = [&device](const BasketLine& line) { return line.product.id == device.produit.id; };
    // A unit already in the basket gets the number, so the quantity stays. Its price is looked at
    // again, since this very phone may cost something else.
    if (nameUnit(lines, device.numeroImei, isOfModel)) return giveOwnPrice(lines, device, prices);
    const BasketLine unit{
        .product = device.produit, .unitPrice = device.prixVente.value_or(0), .imeis = {device.numeroImei}};
    // Waived lines stand for units without a number, so a phone that has one doesn't join them.
    addUnit(lines, unit, prices, [](const BasketLine& line) { return !line.imeiWaived; });
}

void giveOwnPrice(BasketLines& lines, const StockDeviceMatch& device, const UsualPrices& prices) {
    const auto line = std::ranges::find_if(lines, [&device](const BasketLine& line) {
        return line.product.id == device.produit.id && line.imeis.contains(device.numeroImei);
    });
    // A price that the user typed is kept, whatever the phone's own is.
    if (line == lines.end() || line->isPriceTyped) return;
    BasketLine unit = *line;
    unit.unitPrice = device.prixVente.value_or(0);
    giveUsualPrice(unit, prices);
    if (unit.unitPrice < 1 || unit.unitPrice == line->unitPrice) return;
    // A single unit just changes its price. From a line of two at 100 000, a phone at 120 000 is
    // taken out: one unit stays, and a new line holds the other with its number.
    if (line->quantity == 1) return void(line->unitPrice = unit.unitPrice);
    --line->quantity;
    line->imeis.removeOne(device.numeroImei);
    unit.quantity = 1;
    unit.imeis = {device.numeroImei};
    // The copy must not keep the key of the line it came from, by which nameUnnumberedUnit tells
    // lines apart.
    unit.key = 0;
    lines.push_back(std::move(unit));
}

void addPickedDevices(BasketLines& lines, const ProduitModel& product, const std::vector<AppareilModel>& picked,
                      const UsualPrices& prices) {
    std::vector<std::pair<std::optional<qint64>, QStringList>> groups;  // the devices' numbers by price
    for (const AppareilModel& device : picked) {
        if (!device.hasImei()) continue;
        // Phones without a price form a group, too, and get the usual price later. Three phones at
        // 100 000, 100 000 and 120 000 make two lines, of 2 and 1.
        auto group = std::ranges::find(groups, device.prixVente, [](const auto& each) { return each.first; });
        if (group == groups.end()) group = groups.insert(group, {device.prixVente, {}});
        group->second += *device.numeroImei;
    }
    for (const auto& [price, numbers] : groups)
        addLine(lines,
                {.product = product, .quantity = numbers.size(), .unitPrice = price.value_or(0), .imeis = numbers},
                prices);
}

// Gives false when a unit had to be taken out. Only a line that lacks numbers is touched, and at
// most one unit goes per call. With 2 free units with numbers and 1 without, a fourth unit is
// dropped.
bool keepToStock(BasketLines& lines, const DetailArticleModel& stock) {
    const auto [withNumber, withoutNumber] = freeUnitsIn(stock);
    const auto line = std::ranges::find_if(lines, [&stock](const BasketLine& line) {
        return line.product.id == stock.produit.id && !line.offStock && line.imeis.size() < line.quantity;
    });
    if (line == lines.end()) return true;
    line->imeiWaived = withoutNumber > 0;
    if (unitsOf(stock.produit, lines, always) <= withNumber + withoutNumber) return true;
    if (--line->quantity < 1) lines.erase(line);
    return false;
}

bool addWaivedUnit(BasketLines& lines, const DetailArticleModel& stock, const UsualPrices& prices) {
    const auto isWaived = [](const BasketLine& line) { return line.imeiWaived; };
    // Only waived lines count against the units without a number. If one such unit is free and
    // already in the basket, nothing is added.
    if (unitsOf(stock.produit, lines, isWaived) >= freeUnitsIn(stock).withoutNumber) return false;
    addUnit(lines, {.product = stock.produit, .imeiWaived = true}, prices, isWaived);
    return true;
}

BasketLines linesOf(const VenteModel& sale) {
    BasketLines lines;
    for (const ArticleVente& article : sale.articles) {
        if (!article.produit) continue;
        // The price counts as typed, so that the one agreed in the sale isn't replaced by the
        // usual one. Articles without a product are left out.
        BasketLine line{.product = *article.produit,
                        .quantity = article.quantite,
                        .unitPrice = sensible(article.prixVenteUnitaire),
                        .imeis = article.imeis,
                        .offStock = article.horsStock,
                        .supplierName = article.fournisseurNom,
                        .isPriceTyped = true};
        if (line.offStock) line.purchaseUnitPrice = article.prixAchatUnitaire;
        // A sale keeps no waiver of its own here: it is inferred when there are fewer numbers than
        // units.
        line.imeiWaived = line.product.suiviImei && line.imeis.size() < line.quantity;
        lines.push_back(std::move(line));
    }
    return lines;
}

QString refusalOfTyped(const BasketLines& lines, const std::map<QString, PhoneForSale>& found) {
    for (const BasketLine& line : lines) {
        for (const QString& number : line.imeis) {
            // Numbers that weren't looked up raise no objection, nor do those on lines off stock.
            // The first objection found is returned.
            const auto known = line.offStock ? found.end() : found.find(number);
            if (known == found.end()) continue;
            const PhoneForSale& phone = known->second;
            if (!phone.refusal.isEmpty()) return number + " : " + phone.refusal;
            if (phone.inStock && phone.inStock->produit.id != line.product.id)
                return number + " correspond à " + formatProductLabel(phone.inStock->produit) + ", pas à " +
                       formatProductLabel(line.product) + ".";
        }
    }
    return {};
}

static Task<qint64> availableInAll(Providers providers, std::vector<StockModel> depots, ProduitModel product) {
    qint64 available = 0;
    for (const StockModel& depot : depots)
        if (const auto article = co_await articleInDepot(providers, depot.id, product))
            available += std::max<qint64>(article->available(), 0);
    co_return available;
}

// The loaded stock may be old, and comes from only one depot. So it only tells which articles have to be looked up.
Task<QString> missingPieces(Providers providers, BasketLines lines) {
    const auto& stock = providers.read(stockToSellProvider);
    const auto& depots = providers.read(stocksProvider);
    if (!stock.hasData() || !depots.hasData()) co_return QString{};
    // A copy, because the provider's value may change during the waits below.
    const std::vector<StockModel> everywhere = *depots;
    // Keyed by product, so that one on several lines is looked up once. If 3 are wanted and the
    // loaded depot has 2, it is doubtful; an article missing there counts as 0.
    std::map<qint64, ProduitModel> doubtful;
    for (const BasketLine& line : lines) {
        const auto isMeant = [&line](const auto& each) { return each->article.produitId == line.product.id; };
        const auto known = std::ranges::find_if(stock->articles, isMeant);
        const qint64 available = known == stock->articles.end() ? 0 : (*known)->article.available();
        if (!line.offStock && unitsOf(line.product, lines, always) > available)
            doubtful[line.product.id] = line.product;
    }
    for (const auto& [id, product] : doubtful) {
        const qint64 wanted = unitsOf(product, lines, always);
        // Starts at what is wanted, so that a failed look-up leaves nothing missing.
        qint64 available = wanted;
        try {
            available = co_await availableInAll(providers, everywhere, product);
        } catch (const std::exception&) {  // when this look-up fails, the service still refuses what is missing
        }
        if (wanted > available)
            co_return formatProductLabel(product) +
                QString{" : %1 dans la vente, %2 en stock."}.arg(wanted).arg(available);
    }
    co_return QString{};
}

QStringList numbersIn(const BasketLines& lines) {
    QStringList numbers;
    for (const BasketLine& line : lines) numbers += line.imeis;
    return numbers;
}

std::vector<AppareilModel> freeDevices(const DetailArticleModel& stock, const BasketLines& lines) {
    // Numbers already in the basket are left out, so that no phone can be picked twice.
    const QStringList taken = numbersIn(lines);
    std::vector<AppareilModel> devices;
    for (const LotModel& lot : stock.lots)
        std::ranges::copy_if(lot.appareils, std::back_inserter(devices), [&taken](const AppareilModel& device) {
            return device.statut == u"en_stock" && device.hasImei() && !taken.contains(*device.numeroImei);
        });
    return devices;
}

// Counts the lines off stock, too, unlike unitsOf.
qint64 unitCount(const BasketLines& lines) {
    qint64 units = 0;
    for (const BasketLine& line : lines) units += line.quantity;
    return units;
}
