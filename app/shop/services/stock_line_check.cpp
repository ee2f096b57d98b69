/*
 * Turns what was typed in a stock form into a StockMovement, or throws at the first mistake, with
 * a text for the user. checkStockLine() takes the quantity, the prices and the device numbers in
 * turn, spreads the costs of delivery and repair over the units, and then adds these services to
 * the reason. Nothing is kept between calls.
 */
#include "app/shop/services/stock_line_check.h"

#include <cmath>
#include <set>

#include "app/kit/input_filters.h"
#include "app/kit/text_format.h"

// The base is built first, from a message that is still whole; only then is it moved into the
// member.
ValidationError::ValidationError(QString message)
    : std::runtime_error{message.toStdString()}, message{std::move(message)} {}

// The index counts from 0 in the list of devices, so it leads back to the number that was refused.
ImeiRefuse::ImeiRefuse(int index, QString message) : ValidationError{std::move(message)}, index{index} {}

namespace {

std::vector<DeclaredDevice> checkedDevices(std::vector<DeclaredDevice> devices, std::optional<DeviceCode> code) {
    std::set<QString> known;
    for (int i = 0; i < int(devices.size()); ++i) {
        QString& number = devices[i].numero;
        // Comes before the checks, so that two spellings which normalize alike count as one
        // number; the list returned holds the normalized form. For A, B, A the refusal names index
        // 2.
        number = normalizeDeviceIdentifier(number);
        if (number.isEmpty()) throw ImeiRefuse{i, "Scannez ou tapez le numéro, ou complétez plus tard."};
        if (const QString refusal = validateImeiOrSerial(number, code); !refusal.isEmpty())
            throw ImeiRefuse{i, refusal};
        if (!known.insert(number).second) throw ImeiRefuse{i, "Ce numéro est saisi deux fois."};
    }
    return devices;
}

std::optional<qint64> amountIn(const QString& text, const QString& name) {
    const std::optional<qint64> amount = typedNumber(text);
    // An empty field is no amount and no mistake; only text that can't be read fails.
    if (!amount && !text.trimmed().isEmpty()) throw ValidationError{name + " doit être un montant valide."};
    return amount;
}

qint64 checkedQuantity(SensMouvement kind, const QString& text) {
    bool isNumber = false;
    // An empty field, 2,5 or a number too large for 64 bits leaves isNumber false.
    const qint64 quantity = text.trimmed().toLongLong(&isNumber);
    if (!isNumber) throw ValidationError{"La quantité doit être un nombre entier."};
    // A count may find nothing, so ajuster accepts 0. The other kinds need at least 1, and
    // shareCosts() relies on that when it divides.
    if (kind == SensMouvement::ajuster && quantity < 0)
        throw ValidationError{"La quantité comptée ne peut pas être négative."};
    if (kind != SensMouvement::ajuster && quantity < 1) throw ValidationError{"La quantité doit être d’au moins 1."};
    return quantity;
}

// The delivery and the repair belong to what the units cost.
void shareCosts(StockMovement& entry, qint64 costs) {
    if (costs < 1) return;
    const auto hasPrice = [](const DeclaredDevice& device) { return device.prixAchat.has_value(); };
    if (!entry.prixUnitaire && std::ranges::none_of(entry.imeis, hasPrice))
        throw MissingPurchasePriceError{"Tapez d’abord le prix d’achat : la livraison et la réparation s’y ajoutent."};
    // Rounded to a whole amount: 1000 over 3 units gives 333 each, 2000 gives 667, so the shares
    // may add up to slightly less or more than the costs.
    const qint64 share = std::llround(double(costs) / double(entry.quantite));
    if (entry.prixUnitaire) *entry.prixUnitaire += share;
    for (DeclaredDevice& device : entry.imeis)
        if (device.prixAchat) *device.prixAchat += share;
}

std::optional<QString> typedText(const QString& text, int longest = INT_MAX) {
    const QString typed = text.trimmed().left(longest);
    return typed.isEmpty() ? std::nullopt : std::optional{typed};
}

std::optional<qint64> typedCost(const QString& text) {
    const std::optional<qint64> cost = typedNumber(text);
    // An empty optional is not greater than 0, so a missing cost and a cost of 0 both give
    // nothing, and the reason doesn't mention them.
    return cost > 0 ? cost : std::nullopt;
}

void describeEntry(StockMovement& entry, const StockLine& line) {
    constexpr int longestColour = 40;
    // Extends the typed reason, so entry.motif must be set before this runs.
    entry.motif = includedServicesText(entry.motif, typedCost(line.delivery), typedCost(line.repair));
    entry.tiersNom = typedText(line.supplier);
    entry.couleur = typedText(line.colour, longestColour);
    entry.condition = line.condition;
}

}  // namespace

StockMovement checkStockLine(SensMouvement kind, const StockLine& line) {
    const bool isEntry = kind == SensMouvement::entrer;
    if (!line.productId) throw ValidationError{"Choisissez le modèle concerné."};
    StockMovement movement{.produitId = *line.productId, .quantite = checkedQuantity(kind, line.quantity)};
    if (isEntry) {
        movement.prixUnitaire = amountIn(line.purchasePrice, "Le prix unitaire");
        movement.prixVente = amountIn(line.salePrice, "Le prix de vente");
    }
    if (!isEntry && !line.devices.empty())
        throw ValidationError{"Les numéros d’appareil ne se déclarent qu’à l’entrée en stock."};
    // Fewer numbers than units are accepted: 2 for 5 units pass, 6 don't.
    if (qint64(line.devices.size()) > movement.quantite)
        throw ValidationError{
            QString{"Vous déclarez %1 numéros pour %2 appareil(s)."}.arg(line.devices.size()).arg(movement.quantite)};
    movement.imeis = checkedDevices(line.devices, line.code);
    // Needs the unit price and the devices in place, as the share is added to both.
    if (isEntry)
        shareCosts(movement, amountIn(line.delivery, "La livraison").value_or(0) +
                                 amountIn(line.repair, "La réparation").value_or(0));
    movement.motif = typedText(line.reason);
    if (isEntry) describeEntry(movement, line);
    if (kind == SensMouvement::sortir) movement.clientId = line.clientId;
    return movement;
}

std::optional<QString> includedServicesText(const std::optional<QString>& reason, std::optional<qint64> delivery,
                                            std::optional<qint64> repair) {
    constexpr int longest = 150;
    QStringList parts;
    if (delivery) parts += "livraison " + formatMoney(*delivery);
    if (repair) parts += "réparation " + formatMoney(*repair);
    if (parts.isEmpty()) return reason;
    QString text = parts.join(" et ") + (parts.size() > 1 ? " comprises" : " comprise");
    text[0] = text[0].toUpper();
    if (!reason) return text;
    const QString dot = " · ";
    // The typed reason gives way, not the services: if their text has 40 characters and the dot 3,
    // 107 are left for the reason, 150 in all.
    QString kept = reason->left(longest - dot.size() - text.size());
    if (kept.size() < reason->size())
        while (kept.endsWith(' ')) kept.chop(1);
    return kept + dot + text;
}
