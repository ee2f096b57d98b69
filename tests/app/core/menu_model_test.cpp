/*
 * Checks which menu entries a user sees, which locations they may open and what title a location
 * gets. The first two depend on the role and the list of modules in a session, so the tests build
 * bare sessions with nothing else in them and ask the menu functions directly. No program is
 * started and no service is needed.
 */
#include "app/core/menu_model.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Modules = std::optional<QStringList>;

// An absent list and an empty one mean opposite things: a seller with no list is the owner and
// sees the whole shop, a seller with an empty list is an employee without a single module.
SessionModel sessionWith(const QString& role, const Modules& modules) {
    return {.utilisateur = {.role = role}, .acces = modules};
}

// Keeps the order of sections and entries, so the comparisons below also fail when entries merely
// change places.
QStringList menuOf(const SessionModel& session) {
    QStringList labels;
    for (const MenuSection& section : menuSections())
        for (const MenuDestination& entry : section.entries)
            if (isEntryVisible(entry, session)) labels << entry.label;
    return labels;
}

}  // namespace

TEST(MenuModel, ShowsEachTheirOwnMenu) {
    const QStringList everyone{"Tableau de bord", "Messagerie", "Notifications", "Mon compte"};
    const QStringList administration{"Comptes", "Utilisation", "Le saviez-vous ?"},
        shop{"Ma boutique", "Support Tolvi"};
    EXPECT_EQ(menuOf(sessionWith("administrateur", {})), administration + everyone);
    EXPECT_EQ(menuOf(sessionWith("vendeur", QStringList{})), everyone + shop);
    EXPECT_EQ(
        menuOf(sessionWith("vendeur", QStringList{"ventes", "stock"})),
        (QStringList{"Tableau de bord", "Ventes", "Stock", "Factures", "Achats", "Fournisseurs", "Vérifier un IMEI",
                     "Messagerie", "Notifications", "Mon compte", "Ma boutique", "Support Tolvi"}));
    EXPECT_EQ(menuOf(sessionWith("vendeur", {})).size(), 20) << "the owner sees all but the administrator's";
}

TEST(MenuModel, KeepsAnEmployeeWithinTheGivenModules) {
    const SessionModel seller = sessionWith("vendeur", QStringList{"ventes"}), owner = sessionWith("vendeur", {});
    // A closed path closes what lies below it, but only at a slash: without the stock module
    // /stock/42 is refused, while /stockage stays open. In the same way /fil/3 is closed to both
    // and /filtres to neither.
    const struct {
        const char* path;
        bool isOpenToSeller, isOpenToOwner;
    } cases[]{{"/ventes", true, true},
              {"/factures/12", true, true},
              {"/stock", false, true},
              {"/stock/42", false, true},
              {"/stockage", true, true},
              {"/dettes/nouvelle", false, true},
              {"/paiements", false, true},
              {"/achats", false, true},
              {"/statistiques", false, true},
              {"/equipe/activite", false, true},
              {"/commandes/3", true, true},
              {"/comptoir", true, true},
              {"/admin/comptes", false, false},
              {"/fil", false, false},
              {"/fil/3", false, false},
              {"/filtres", true, true},
              {"/annonces-du-jour", false, false}};
    for (const auto& [path, isOpenToSeller, isOpenToOwner] : cases) {
        EXPECT_EQ(canAccess(path, seller), isOpenToSeller) << path;
        EXPECT_EQ(canAccess(path, owner), isOpenToOwner) << path;
    }
}

TEST(MenuModel, NamesThePartsOfTheProgramThatNoMenuOffers) {
    EXPECT_EQ(sectionLabel("/commandes/3"), "Commandes");
    EXPECT_EQ(sectionLabel("/comptoir"), "Caisse");
    // An unknown path gives an empty title, not an error.
    EXPECT_EQ(sectionLabel("/inconnu"), "");
}
