#include "app/records/account.h"

#include <gtest/gtest.h>

namespace {

template <class T>
bool canRead(const char* json) {
    try {
        readRecord<T>(parseJson(json));
        return true;
    } catch (const JsonFailure&) {
        return false;
    }
}

TEST(AccountRecords, NeedTheirRequiredKeys) {
    EXPECT_TRUE(canRead<BoutiqueModel>(R"({"id":3,"nom":"Dakar Mobile"})"));
    EXPECT_FALSE(canRead<BoutiqueModel>(R"({})"));
    EXPECT_FALSE(canRead<UtilisateurModel>(R"({"id":1,"nom":"Awa"})"));
    EXPECT_FALSE(canRead<BadgeModel>(R"({"code":"novice"})"));
    EXPECT_FALSE(canRead<SessionModel>(R"({"utilisateur":{"id":1,"nom":"Awa","telephone":"77"}})"));
}

TEST(Session, TellsWhichModulesAreOpen) {
    Json stored = parseJson(R"({"utilisateur":{"id":1,"nom":"Awa","telephone":"77"},"token":"abc",
                                "espaces":[{"boutique_id":3,"nom":"Dakar Mobile"}],"boutique_active":7.9})");
    const auto owner = readRecord<SessionModel>(stored);
    EXPECT_FALSE(owner.hasAccessList());
    EXPECT_TRUE(owner.hasModuleAccess("caisse"));
    EXPECT_EQ(owner.espaces.front().role, "proprietaire");
    EXPECT_EQ(owner.boutiqueActive, 7);
    EXPECT_FALSE(textOf(owner).contains("abc"));

    stored["acces"] = Json::array();
    const auto nobody = readRecord<SessionModel>(stored);
    EXPECT_TRUE(nobody.hasAccessList());
    EXPECT_FALSE(nobody.hasModuleAccess("caisse"));
    EXPECT_NE(nobody, owner);

    stored["acces"] = {"caisse"};
    EXPECT_TRUE(readRecord<SessionModel>(stored).hasModuleAccess("caisse"));
    EXPECT_FALSE(readRecord<SessionModel>(stored).hasModuleAccess("ventes"));
}

}  // namespace
