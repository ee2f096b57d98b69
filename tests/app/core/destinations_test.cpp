#include "app/core/destinations.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Modules = std::optional<QStringList>;

SessionModel sessionWith(const QString& role, const Modules& modules) {
    return {.utilisateur = {.role = role}, .acces = modules};
}

QStringList menuOf(const SessionModel& session) {
    QStringList labels;
    for (const MenuSection& section : menuFor(session))
        for (const Destination& entry : section.entries) labels << entry.label;
    return labels;
}

}  // namespace

TEST(Destinations, StandInTheMenuOfWhomTheyAreFor) {
    const QStringList everyone{"Tableau de bord", "Messagerie", "Notifications", "Mon compte"};
    const QStringList administration{"Comptes", "Utilisation", "Le saviez-vous ?"},
        shop{"Ma boutique", "Support Tolvi"};
    EXPECT_EQ(menuOf(sessionWith("administrateur", {})), administration + everyone);
    EXPECT_EQ(menuOf(sessionWith("vendeur", QStringList{})), everyone + shop);
    EXPECT_EQ(
        menuOf(sessionWith("vendeur", QStringList{"ventes", "stock"})),
        (QStringList{"Tableau de bord", "Ventes", "Stock", "Factures", "Achats", "Fournisseurs", "Vérifier un IMEI",
                     "Messagerie", "Notifications", "Mon compte", "Ma boutique", "Support Tolvi"}));
    EXPECT_EQ(menuOf(sessionWith("vendeur", {})).size(), 21) << "the owner sees all but the administrator's";
}

TEST(Destinations, KeepAnEmployeeWithinTheGivenModules) {
    const SessionModel seller = sessionWith("vendeur", QStringList{"ventes"}), owner = sessionWith("vendeur", {});
    const struct {
        const char* path;
        bool isOpenToSeller, isOpenToOwner;
    } cases[]{{"/ventes", true, true},
              {"/comptoir", true, true},
              {"/factures/12", true, true},
              {"/stock", false, true},
              {"/stock/42", false, true},
              {"/stockage", true, true},
              {"/dettes/nouvelle", false, true},
              {"/paiements", false, true},
              {"/achats", false, true},
              {"/commandes/3", false, true},
              {"/statistiques", false, true},
              {"/equipe/activite", false, true},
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

TEST(Destinations, AreKnownByTheirPaths) {
    const std::pair<const char*, const char*> cases[]{
        {"/stock/42", "/stock/:produitId"},          {"/commandes/nouvelle", "/commandes/nouvelle"},
        {"/commandes/3", "/commandes/:id"},          {"/factures/3a", nullptr},
        {"/factures/99999999999999999999", nullptr}, {"/stock/42/photos", nullptr}};
    for (const auto& [path, pattern] : cases) {
        const Destination* found = destinationAt(path);
        EXPECT_EQ(found ? found->path : QString{}, pattern) << path;
    }
}
