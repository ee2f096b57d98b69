/*
 * Fixes the members of enumerations, their order and their names, and shows that looking one up
 * minds capitals and gives nothing for an unknown or empty name.
 */
#include "app/records/enumerations.h"

#include <gtest/gtest.h>

TEST(Enumerations, KnowTheirMembersByName) {
    EXPECT_EQ(membersOf<ModeTheme>(), (std::array{ModeTheme::systeme, ModeTheme::clair, ModeTheme::sombre}));
    EXPECT_EQ(membersOf<ProblemeAvis>().size(), 8u);
    EXPECT_EQ(textOf(ModeTheme::sombre), "ModeTheme.sombre");
    EXPECT_EQ(nameOf(StatutCommande::enAttente), "enAttente");
    EXPECT_EQ(memberNamed<ModeTheme>("clair"), ModeTheme::clair);
    EXPECT_EQ(memberNamed<ModeTheme>("Clair"), std::nullopt);
    EXPECT_EQ(memberNamed<ModeTheme>(""), std::nullopt);
}
