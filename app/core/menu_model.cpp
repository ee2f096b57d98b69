/*
 * Holds the table of menu entries and answers from it what a path is called and who may go there.
 * The table is filtered once, on first use, and lookups search the filtered one in its order.
 * canAccess refuses the closed network paths, then finds the entry and leaves the decision to
 * isEntryVisible. A path without an entry is allowed to everybody, so a page meant for some users
 * only needs an entry here.
 */
#include "app/core/menu_model.h"

namespace {

const QStringList networkPaths{"/fil", "/boutiques", "/recherche", "/mes-annonces", "/publier"};

// Order matters, since the first match wins: "/messagerie" stands twice, and a lookup gives
// "Messagerie" for everyone, not "Support Tolvi", which is for shops. An entry that names no
// audience is for shops.
const std::vector<MenuSection> allSections{
    {"Administration",
     {{"Comptes", "/admin/comptes", "users", Audience::Administrators},
      {"Utilisation", "/admin/usage", "chart-column", Audience::Administrators},
      {"Le saviez-vous ?", "/admin/astuces", "circle-question-mark", Audience::Administrators}}},
    {"Au quotidien",
     {{"Tableau de bord", "/tableau-de-bord", "layout-dashboard", Audience::Everyone},
      {"Ventes", "/ventes", "shopping-bag", Audience::Shops, "ventes"},
      {"Stock", "/stock", "boxes", Audience::Shops, "stock"},
      {"Clients", "/clients", "users", Audience::Shops, "clients"},
      {"Mon budget", "/budget", "wallet", Audience::Shops, "caisse"},
      {"Dettes et créances", "/dettes", "hand-coins", Audience::Shops, "caisse"}}},
    {"Suivi",
     {{"Factures", "/factures", "receipt-text", Audience::Shops, "ventes"},
      {"Paiements", "/paiements", "banknote", Audience::Shops, "caisse"},
      {"Achats", "/achats", "package-plus", Audience::Shops, "stock"},
      {"Fournisseurs", "/fournisseurs", "truck", Audience::Shops, "stock"},
      {"Vérifier un IMEI", "/imei", "scan-barcode", Audience::Shops, "stock"}}},
    {"Pilotage",
     {{"Statistiques", "/statistiques", "chart-column", Audience::ShopOwners},
      {"Bilan par modèle", "/bilan-modeles", "trophy", Audience::ShopOwners},
      {"Mon équipe", "/equipe", "users", Audience::ShopOwners}}},
    {"Messages",
     {{"Messagerie", "/messagerie", "messages-square", Audience::Everyone},
      {"Notifications", "/notifications", "bell", Audience::Everyone}}},
    {"Compte",
     {{"Mon compte", "/compte", "circle-user-round", Audience::Everyone},
      {"Ma boutique", "/ma-boutique", "store"},
      {"Parrainer un ami", "/parrainage", "user-plus", Audience::ShopOwners},
      {"Support Tolvi", "/messagerie", "circle-question-mark"}}},
    {"Réseau",
     {{"Fil", "/fil", "newspaper"},
      {"Boutiques", "/boutiques", "store"},
      {"Mes annonces", "/mes-annonces", "megaphone", Audience::Shops, "publications"},
      {"Publier une annonce", "/publier", "circle-plus", Audience::Shops, "publications"}}}};

// The result points into the given vector, which must outlive it.
const MenuDestination* entryAt(const std::vector<MenuDestination>& entries, const QString& path) {
    const auto found = std::ranges::find_if(entries, [&](const auto& entry) { return isWithin(path, entry.path); });
    return found == entries.end() ? nullptr : &*found;
}

std::vector<MenuSection> openSections() {
    std::vector<MenuSection> sections = allSections;
    for (MenuSection& section : sections)
        std::erase_if(section.entries, [](const MenuDestination& entry) { return isNetworkPath(entry.path); });
    // The last section loses all four of its entries above, and would otherwise leave a title with
    // nothing below it.
    std::erase_if(sections, [](const MenuSection& section) { return section.entries.empty(); });
    return sections;
}

}  // namespace

const std::vector<MenuSection>& menuSections() {
    // Built once and never changed, so the pointers that destinationAt returns stay valid.
    static const std::vector<MenuSection> sections = openSections();
    return sections;
}

const MenuDestination* destinationAt(const QString& path) {
    for (const MenuSection& section : menuSections())
        if (const MenuDestination* entry = entryAt(section.entries, path)) return entry;
    return nullptr;
}

QString sectionLabel(const QString& path) {
    // These two have no entry in the table, so their names are given here.
    if (path == u"/comptoir") return "Caisse";
    if (isWithin(path, "/commandes")) return "Commandes";
    const MenuDestination* entry = destinationAt(path);
    return entry ? entry->label : QString{};
}

// The added slash keeps "/stocks" out of "/stock", while "/stock/42" is within it.
bool isWithin(const QString& path, const QString& place) { return path == place || path.startsWith(place + '/'); }

bool isEntryVisible(const MenuDestination& entry, const std::optional<SessionModel>& session) {
    if (session && session->utilisateur.isAdministrator())
        return entry.audience == Audience::Administrators || entry.audience == Audience::Everyone;
    if (entry.audience == Audience::Administrators) return false;
    // Without a session or an access list nothing more is checked, so even the entries for owners
    // are visible.
    if (!session || !session->hasAccessList()) return true;
    // An access list with "stock" alone shows "Stock" and "Achats", hides "Ventes" and
    // "Statistiques", and leaves "Ma boutique", which names no module.
    return entry.audience != Audience::ShopOwners && (entry.module.isEmpty() || session->hasModuleAccess(entry.module));
}

bool canAccess(const QString& path, const std::optional<SessionModel>& session) {
    // Must come before the lookup: these paths were taken out of the table, and a path without an
    // entry is allowed.
    if (isNetworkPath(path)) return false;
    const MenuDestination* entry = destinationAt(path);
    return !entry || isEntryVisible(*entry, session);
}

bool isNetworkPath(const QString& path) {
    return path.startsWith(u"/annonces") ||
           std::ranges::any_of(networkPaths, [&](const QString& place) { return isWithin(path, place); });
}
