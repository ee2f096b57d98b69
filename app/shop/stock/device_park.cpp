/*
 * Builds the list page of the tracked devices, with a search by number and two figures above the
 * table. The searched text lives in a provider and selects which register answer is watched; that
 * one answer then feeds the load state, the rows and the figures.
 */
#include "app/shop/stock/device_park.h"

#include "app/kit/figures.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/services/imei.h"

namespace {

const Provider<QString> parkSearchProvider{nothingChosen<QString>};

View statusBadge(const Theme& theme, const QString& code) {
    struct Look {
        const char* label;
        QColor tint = {};
    };
    const AccentPalette& accents = theme.accents;
    // Built on each call because the tints come from the theme in use. An entry without a tint
    // keeps the default QColor.
    const std::map<QString, Look> looks{{"reserve", {"Réservé", accents.sky}},
                                        {"vendu", {"Vendu"}},
                                        {"transfere", {"Transféré"}},
                                        {"retourne", {"Retourné", accents.amber}},
                                        {"perdu", {"Perdu", theme.destructive}},
                                        {"sav", {"SAV", accents.violet}}};
    const auto look = looks.find(code);
    if (look == looks.end()) return AppBadge{"En stock", code == u"en_stock" ? accents.emerald : QColor{}};
    return AppBadge{look->second.label, look->second.tint};
}

View parkTable(const Context& page, const SharedRecords<ParkDevice>& devices) {
    const auto name = [](const ParkDevice& device) {
        const QString known = modelWithBrand(device.marqueNom, device.produitNom);
        return TableName{known.isEmpty() ? "—" : known, device.etat ? deviceStateText(device.etat) : QString{}};
    };
    const auto number = [](const ParkDevice& device) {
        return Text{device.numeroImei, {.maxLines = 1, .equalFigures = true}};
    };
    // The cell functions are stored in the table and outlive this call, so the theme is copied
    // into this one.
    const auto status = [theme = themeOf(page)](const ParkDevice& device) { return statusBadge(theme, device.statut); };
    const DataTableView<ParkDevice> table{
        .columns = {{.title = "IMEI", .cell = number, .share = 1.4},
                    {.title = "Appareil", .cell = name, .share = 1.2},
                    {.title = "Statut", .cell = status, .share = 0.8},
                    {.title = "Prix d’achat", .amount = [](const ParkDevice& device) { return device.prixAchat; }},
                    {.title = "Entré le",
                     .text = [](const ParkDevice& device) { return formatDateDayMonthYear(device.dateEntree); }}},
        .rows = devices};
    // The column is taken out by its title, so this text has to stay the same as the one given
    // above.
    return seesMargins(page.watch(sessionProvider)) ? table : table.without({"Prix d’achat"});
}

}  // namespace

ListPage deviceParkPage(const Context& context) {
    const auto search = chosenIn(context, parkSearchProvider);
    const auto& park = context.watch(imeiRegisterProvider, search.value);
    Listed<ParkDevice> devices{.source = {.state = loadStateOf(park, "Le parc d’appareils n’a pas pu être chargé."),
                                          .onRetry = loadingAgain(context, imeiRegisterProvider, search.value)}};
    // Both stay empty until there is data, so that no zero is passed off as a count.
    std::optional<double> total, inStock;
    if (park.hasData()) {
        // The rows get a pointer to the list inside the answer, together with the data that holds
        // it, rather than a copy of the list.
        devices.records = {park.data, &park->elements};
        total = park->total;
        // The total comes with the answer, while this counts the loaded records alone, hence "sur
        // la page". With a total of 240 and 50 records loaded, 48 of them en_stock, the strip
        // shows 240 and 48.
        inStock = std::ranges::count(park->elements, QString{"en_stock"}, &ParkDevice::statut);
    }
    // True only for an answer that came and holds nothing. While loading, or after a failure
    // without data, it is false, so rowsOf() still gets the table.
    const bool isEmpty = park.hasData() && park->isEmpty();
    return {
        .search = {"Numéro IMEI…", search, 300ms},
        .summary =
            FigureStrip{{{"Appareils suivis", formatCount(total)}, {"En stock sur la page", formatCount(inStock)}}},
        .rows = rowsOf(context, devices, isEmpty ? nullptr : parkTable, {}),
        .empty = {.icon = "smartphone",
                  .title = "Aucun appareil suivi",
                  .message = "Enregistrez chaque téléphone par son IMEI : vous saurez d’où il vient et où il part."}};
}
