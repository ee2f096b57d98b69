/*
 * Reads dashboard and statistics rows leniently: odd figures, names and days fall back to usual
 * values, though a section of the wrong kind is still refused.
 */
#include "app/records/statistics.h"

#include <gtest/gtest.h>

namespace {

TEST(Dashboard, ReadsFiguresSentAsText) {
    // The readers differ. Whole figures here accept "+5" but turn "125000.00" into 0, and -12.9 is
    // cut to -12.
    const auto read = readRecord<TableauDeBord>(parseJson(R"({"chiffre_affaires":"125000","cout_achat":"125000.00",
        "benefice":-12.9,"taux_marge":"12.5","nombre_ventes":"beaucoup","soldes":{"creances":"+5"},"stock":null,
        "commandes":{"sur_la_periode":3},"periode":{"debut":20260301}})"));
    EXPECT_EQ(textOf(read).section(", montantEncaisse", 0, 0),
              "TableauDeBord(chiffreAffaires: 125000, coutAchat: 0, benefice: -12, tauxMarge: 12.5, nombreVentes: 0");
    EXPECT_EQ(read.creances, 5);
    EXPECT_EQ(read.commandesPeriode, 3);
    EXPECT_EQ(read.debutPeriode, "20260301");
    EXPECT_EQ(read.finPeriode, std::nullopt);
    // Null stands for a missing section; a number does not.
    EXPECT_THROW(readRecord<TableauDeBord>(parseJson(R"({"stock":5})")), JsonFailure);
}

TEST(Statistics, FallBackToTodayAndGeneralNames) {
    // Needed for the day below: the reader and the test each ask for the time, and a running clock
    // would give them different answers.
    const ManualClock clock;
    // Unlike the dashboard, these rows accept text with a fraction and cut it off.
    EXPECT_EQ(readRecord<DailyStatsPoint>(parseJson(R"({"jour":"?","ventes":"3.0"})")),
              (DailyStatsPoint{.jour = now(), .ventes = 3}));
    EXPECT_EQ(readRecord<TopModelRow>(parseJson(R"({"nom":null})")).nom, "Produit");
    EXPECT_EQ(readRecord<TopClientRow>(parseJson(R"({"total":"15000.50"})")), (TopClientRow{.total = 15000}));
}

}  // namespace
