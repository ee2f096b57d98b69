#include "app/account/services/activity_log.h"

#include "app/kit/date_field.h"
#include "app/kit/text_format.h"

namespace {

// The beginnings of the actions' codes.
const QStringList& prefixesOf(FamilleActivite family) {
    static const std::map<FamilleActivite, QStringList> prefixes{
        {FamilleActivite::stock, {"stock", "achat"}},
        {FamilleActivite::ventes, {"vente", "paiement"}},
        {FamilleActivite::annonces, {"publication", "annonce"}},
        {FamilleActivite::commandes, {"commande"}},
        {FamilleActivite::equipe, {"equipe", "membre"}},
    };
    return prefixes.at(family);
}

Task<PageModel<ActiviteModel>> fetchActivityPage(Providers providers, ActivityFilters filters, qint64 page) {
    Json query = {{"page", page}, {"par_page", 30}, {"membre_id", filters.member}};
    if (filters.family) query["action"] = prefixesOf(*filters.family).join(',');
    return ApiClient{providers}.get<PageModel<ActiviteModel>>("/equipe/activite", query);
}

}  // namespace

const Provider<ActivityFilters> activityFiltersProvider{nothingChosen<ActivityFilters>};

const PagedList<PageModel<ActiviteModel>, ActivityFilters> activityLogProvider =
    pagedList<fetchActivityPage>("La suite du journal n’a pas pu être chargée.");

QString labelOf(FamilleActivite family) {
    switch (family) {
        case FamilleActivite::stock: return "Stock";
        case FamilleActivite::ventes: return "Ventes";
        case FamilleActivite::annonces: return "Annonces";
        case FamilleActivite::commandes: return "Commandes";
        case FamilleActivite::equipe: return "Équipe";
    }
    return {};
}

std::optional<FamilleActivite> familyOfAction(const QString& action) {
    const QString prefix = action.section('.', 0, 0);
    for (const FamilleActivite family : membersOf<FamilleActivite>())
        if (prefixesOf(family).contains(prefix)) return family;
    return std::nullopt;
}

std::vector<ActivityDay> activityDays(const std::vector<ActiviteModel>& entries) {
    std::vector<ActivityDay> days;
    for (const ActiviteModel& entry : entries) {
        const QString day = dayHeading(dateIn(entry.date));
        if (days.empty() || days.back().label != day) days.push_back({day});
        days.back().entries.push_back(entry);
    }
    return days;
}

QString activitySummary(const Json& details) {
    const auto text = [&details](const char* key) { return jsonText(jsonAt(details, key)).trimmed(); };
    const QString quantity = text("quantite"), number = text("numero");
    if (const QString name = text("designation"); !name.isEmpty())
        return quantity.isEmpty() ? name : name + " × " + quantity;
    if (const QString title = text("titre"); !title.isEmpty()) return title;
    if (!number.isEmpty()) return number.startsWith(u"n°") ? number : "n° " + number;
    for (const char* person : {"acheteur", "client"})
        if (const QString name = text(person); !name.isEmpty()) return name;
    if (quantity.isEmpty()) return {};
    return formatCountOf(quantity.toLongLong(), "pièce");
}

std::optional<double> activityAmount(const Json& details) {
    const Json& amount = jsonAt(details, jsonAt(details, "montant").is_null() ? "total" : "montant");
    if (amount.is_number()) return amount.get<double>();
    bool isNumber = false;
    const double read = amount.is_string() ? jsonText(amount).trimmed().toDouble(&isNumber) : 0;
    return isNumber ? std::optional{read} : std::nullopt;
}
