#include "app/shop/stock/device_park.h"

#include "app/core/paged_list.h"
#include "app/kit/figures.h"
#include "app/kit/loading_effects.h"
#include "app/kit/screen.h"
#include "app/kit/search_field.h"
#include "app/kit/tables.h"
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

View parkTable(const Context& context, const std::vector<ParkDevice>& devices) {
    const auto name = [](const ParkDevice& device) {
        const QString known = modelWithBrand(device.marqueNom, device.produitNom);
        return TableName{known.isEmpty() ? "—" : known, device.etat ? deviceStateText(device.etat) : QString{}};
    };
    const auto number = [](const ParkDevice& device) {
        return Text{device.numeroImei, {.maxLines = 1, .equalFigures = true}};
    };
    const auto status = [theme = themeOf(context)](const ParkDevice& device) {
        return statusBadge(theme, device.statut);
    };
    const DataTableView<ParkDevice> table{
        .columns = {{.title = "IMEI", .cell = number, .share = 1.4},
                    {.title = "Appareil", .cell = name, .share = 1.2},
                    {.title = "Statut", .cell = status, .share = 0.8},
                    {.title = "Prix d’achat", .amount = [](const ParkDevice& device) { return device.prixAchat; }},
                    {.title = "Entré le",
                     .text = [](const ParkDevice& device) { return formatDateDayMonthYear(device.dateEntree); }}},
        .rows = std::make_shared<const std::vector<ParkDevice>>(devices)};
    return seesMargins(context.watch(sessionProvider)) ? table : table.without({"Prix d’achat"});
}

struct ParkPage {
    PageModel<ParkDevice> page;

    View build(Context& context) const {
        const qint64 inStock = std::ranges::count(page.elements, QString{"en_stock"}, &ParkDevice::statut);
        const View figures = FigureStrip{
            {{"Appareils suivis", formatCount(page.total)}, {"En stock sur la page", formatCount(inStock)}}};
        return Column{.gap = gap16, .children = {figures, parkTable(context, page.elements)}};
    }
};

}  // namespace

View DeviceParkList::build(Context& context) const {
    const QString typed = context.watch(parkSearchProvider), search = typed.trimmed();
    const auto show = [context](const QString& text) { context.providers().set(parkSearchProvider, text); };
    const auto& park = context.watch(imeiRegisterProvider, search);
    const LoadState state = loadStateOf(park, "Le parc d’appareils n’a pas pu être chargé.");
    const auto retry = loadingAgain(context, imeiRegisterProvider, search);
    const MessageState noneYet{
        .icon = "smartphone",
        .title = "Aucun appareil suivi",
        .message = "Enregistrez chaque téléphone par son IMEI : vous saurez d’où il vient et où il part."};
    const MessageState noMatch = noMatchInList([show] { show({}); });

    View content;
    if (!park.hasData())
        content = state.isLoading ? View{ListSkeleton{}} : loadFailure(state.error, retry);
    else if (park->isEmpty())
        content = search.isEmpty() ? noneYet : noMatch;
    else
        content = ParkPage{*park};
    return Column{
        .gap = gap16,
        .children = {SearchField{.hint = "Numéro IMEI…", .text = typed, .delay = 300ms, .onChanged = show}, content}};
}
