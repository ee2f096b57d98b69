/*
 * Reads account records from JSON text and compares the results by field, by equality or by the
 * text that textOf makes. Together the cases fix which keys a record cannot do without, what takes
 * the place of missing or odd values, and where a bad entry is dropped or makes the whole reading
 * fail.
 */
#include "app/records/account.h"

#include <gtest/gtest.h>

namespace {

// Only JsonFailure counts as a refusal. Any other exception escapes and fails the test, so a crash
// of another kind is not taken for a missing key.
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
    // The user is complete here; it is the session that lacks its token.
    EXPECT_FALSE(canRead<SessionModel>(R"({"utilisateur":{"id":1,"nom":"Awa","telephone":"77"}})"));
}

TEST(Session, TellsWhichModulesAreOpen) {
    // There is no "acces" key, which means that every module asked about is open. The space has no
    // role and gets the owner's, and 7.9 is cut to 7, not rounded.
    Json stored = parseJson(R"({"utilisateur":{"id":1,"nom":"Awa","telephone":"77"},"token":"abc",
                                "espaces":[{"boutique_id":3,"nom":"Dakar Mobile"}],"boutique_active":7.9})");
    const auto owner = readRecord<SessionModel>(stored);
    EXPECT_FALSE(owner.hasAccessList());
    EXPECT_TRUE(owner.hasModuleAccess("caisse"));
    EXPECT_EQ(owner.espaces.front().role, "proprietaire");
    EXPECT_EQ(owner.boutiqueActive, 7);
    // The token stays out of the text, so printing a session does not give it away.
    EXPECT_FALSE(textOf(owner).contains("abc"));

    // An empty list is not the same as no list: it closes what the missing key left open, and
    // makes the sessions unequal.
    stored["acces"] = Json::array();
    const auto nobody = readRecord<SessionModel>(stored);
    EXPECT_TRUE(nobody.hasAccessList());
    EXPECT_FALSE(nobody.hasModuleAccess("caisse"));
    EXPECT_NE(nobody, owner);

    stored["acces"] = {"caisse"};
    EXPECT_TRUE(readRecord<SessionModel>(stored).hasModuleAccess("caisse"));
    EXPECT_FALSE(readRecord<SessionModel>(stored).hasModuleAccess("ventes"));
}

TEST(Badges, KeepTheKnownOnesInTheirOrder) {
    const std::vector<std::pair<CodeBadge, QString>> expected{{CodeBadge::tresActif, "Très actif"},
                                                              {CodeBadge::novice, ""}};
    // Two of the four remain. "Novice" fails on its capital letter and the empty object has no
    // code, while the last is kept with an empty label.
    const Json badges = parseJson(
        R"([{"code":"tres_actif","libelle":"Très actif"},{"code":"Novice","libelle":"x"},{},{"code":"novice"}])");
    EXPECT_EQ(parseBadgeList(badges.get<std::vector<Json>>()), expected);
}

TEST(Team, KeepsTheOrderOfWhatMayBeGivenButNeverListings) {
    // Numbers become text in the telephone and the access list, but the text "1" does not count as
    // true for the owner.
    const Team team =
        readTeam(parseJson(R"({"membres":[{"id":4.0,"telephone":77,"acces":["stock",5],"proprietaire":"1"}],
        "acces_possibles":{"ventes":"Ventes","publications":"Annonces","caisse":7}})"));
    EXPECT_EQ(
        textOf(team.members.front()),
        "TeamMember(id: 4, nom: , telephone: 77, role: employe, acces: [stock, 5], proprietaire: false, photo: null, "
        "nomCompte: null)");
    // "ventes" stays before "caisse", so the order is that of the answer and not of the alphabet;
    // "publications" is left out.
    EXPECT_EQ(team.accessLabels, (std::vector<std::pair<QString, QString>>{{"ventes", "Ventes"}, {"caisse", "7"}}));
    EXPECT_EQ(readTeam(Json{}), Team{});
    // A member that is no object fails the whole team and is not skipped.
    EXPECT_THROW(readTeam(parseJson(R"({"membres":[1]})")), JsonFailure);
}

TEST(Referral, NamesSponsorAndReferees) {
    const auto read = readRecord<ReferralData>(
        parseJson(R"({"code":4821,"parrain":{"nom":"Awa"},"filleuls":[{"created_at":"hier"},{"nom":"Ibou"}]})"));
    // A referee without a name gets a general one, and "hier", which is no date, becomes none.
    EXPECT_EQ(textOf(read),
              "ReferralData(code: 4821, filleuls: [Filleul(nom: Professionnel, ville: null, createdAt: null), "
              "Filleul(nom: Ibou, ville: null, createdAt: null)], parrain: Awa)");
    // A sponsor given as plain text is ignored, which leaves a new record.
    EXPECT_EQ(readRecord<ReferralData>(parseJson(R"({"parrain":"Awa"})")), ReferralData{});
}

TEST(QrLogin, CarriesTheSessionOnceValidated) {
    const char* validated = R"({"statut":"validee","token":"t","utilisateur":{"id":1,"nom":"Awa","telephone":"77"}})";
    EXPECT_EQ(readQrLoginStatus(parseJson(validated)).session->token, "t");
    EXPECT_EQ(readQrLoginStatus(parseJson(R"({"statut":"en_attente"})")).state, QrLoginStatus::Pending);
    // Without a status the login counts as expired, not as pending.
    EXPECT_EQ(readQrLoginStatus(parseJson("{}")).state, QrLoginStatus::Expired);
}

}  // namespace
