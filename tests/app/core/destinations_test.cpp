/*
 * Checks three views of the same table of pages against each other: the menu, the right to open a
 * path, and the page found for a path. Three sessions stand for everybody: a member limited to
 * sales, an owner and an administrator.
 */
#include "app/core/destinations.h"

#include <gtest/gtest.h>

namespace {

SessionModel sessionWith(const QString& role, const std::optional<QStringList>& modules) {
    return {.utilisateur = {.role = role}, .acces = modules};
}

// The {} gives no list at all, which means unlimited access; an empty list would be something
// else.
const SessionModel seller = sessionWith("vendeur", QStringList{"ventes"}), owner = sessionWith("vendeur", {}),
                   administrator = sessionWith("administrateur", {});

bool isInMenu(const QString& path, const SessionModel& session) {
    return std::ranges::any_of(menuFor(session), [&path](const MenuSection& section) {
        return std::ranges::count(section.entries, path, &Destination::path) > 0;
    });
}

}  // namespace

TEST(Destinations, StandInTheMenuOfWhoeverMayOpenThem) {
    for (const MenuSection& section : allDestinations()) {
        for (const Destination& entry : section.entries) {
            // Only sections with a title are held to the rule that the menu shows exactly what may
            // be opened.
            if (section.title.isEmpty()) continue;
            for (const SessionModel& session : {seller, owner, administrator})
                EXPECT_EQ(isInMenu(entry.path, session), canAccess(entry.path, session)) << qPrintable(entry.path);
        }
    }
}

TEST(Destinations, AreOpenToWhomTheyAreFor) {
    // A page passes its rule on to what lies below it, so "/stock/42" follows "/stock".
    // "/stockage" and "/filtres" merely begin with the same letters: they match no rule and are
    // open to all three.
    const struct {
        const char* path;
        bool isOpenToSeller, isOpenToOwner, isOpenToAdministrator;
    } cases[]{{"/ventes", true, true, false},
              {"/comptoir", true, true, false},
              {"/factures/12", true, true, false},
              {"/stock", false, true, false},
              {"/stock/42", false, true, false},
              {"/stockage", true, true, true},
              {"/dettes/nouvelle", false, true, false},
              {"/paiements", false, true, false},
              {"/achats", false, true, false},
              {"/commandes/3", false, true, false},
              {"/statistiques", false, true, false},
              {"/equipe/activite", false, true, false},
              {"/admin/comptes", false, false, true},
              {"/fil", false, false, false},
              {"/fil/3", false, false, false},
              {"/filtres", true, true, true},
              {"/annonces-du-jour", false, false, false}};
    for (const auto& [path, isOpenToSeller, isOpenToOwner, isOpenToAdministrator] : cases) {
        EXPECT_EQ(canAccess(path, seller), isOpenToSeller) << path;
        EXPECT_EQ(canAccess(path, owner), isOpenToOwner) << path;
        EXPECT_EQ(canAccess(path, administrator), isOpenToAdministrator) << path;
    }
}

TEST(Destinations, AreKnownByTheirPaths) {
    // A fixed word goes before a placeholder: "nouvelle" isn't taken for an id. Ids must be whole
    // numbers that fit, so "3a" and the one of twenty digits find nothing, and neither does a path
    // with a part too many.
    const std::pair<const char*, const char*> cases[]{
        {"/stock/42", "/stock/:produitId"},          {"/commandes/nouvelle", "/commandes/nouvelle"},
        {"/commandes/3", "/commandes/:id"},          {"/factures/3a", nullptr},
        {"/factures/99999999999999999999", nullptr}, {"/stock/42/photos", nullptr}};
    for (const auto& [path, pattern] : cases) {
        const Destination* found = destinationAt(path);
        // When nothing is found, the empty string equals the null pattern.
        EXPECT_EQ(found ? found->path : QString{}, pattern) << path;
    }
}
