/*
 * Reads clients, debts and payments whose amounts and dates come in several forms. Amounts may be
 * numbers or text and lose their fraction, and unreadable dates become none, while a nested record
 * that lacks a required key still fails the whole.
 */
#include "app/records/parties.h"

#include <gtest/gtest.h>

namespace {

template <class T>
T read(const char* json) {
    return readRecord<T>(parseJson(json));
}

TEST(Client, TakesItsTotalAsTextToo) {
    // The totals are JSON themselves, so "15000.50" in inner quotes is text. It is cut to 15000,
    // and what holds no amount gives 0.
    const std::pair<const char*, qint64> cases[] = {{"15000", 15000}, {"15000.0", 15000}, {R"("15000.50")", 15000},
                                                    {R"("")", 0},     {"null", 0},        {"true", 0}};
    for (const auto& [total, expected] : cases) {
        Json client = parseJson(R"({"id":1,"nom":"Awa"})");
        client["total_achete"] = parseJson(total);
        EXPECT_EQ(readRecord<ClientModel>(client).totalAchete, expected) << total;
    }
}

TEST(ClientDetail, HoldsSalesAndDebts) {
    // The debts may be null, but a sale with nothing except its id, as in the last check, is
    // refused together with the client.
    const auto detail = read<ClientDetail>(R"({"client":{"id":1,"nom":"Awa","total_achete":"5"},"total_du":"75000.0",
        "ventes":[{"id":4,"numero":"V-4","statut":"terminee","date_vente":"2026-02-28T10:00:00Z"}],"dettes":null})");
    EXPECT_EQ(detail.totalDu, 75000);
    EXPECT_EQ(detail.ventes.front().saleDate(), DateTime::utc(2026, 2, 28, 10));
    EXPECT_THROW(read<ClientDetail>(R"({"client":{"id":1,"nom":"Awa"},"ventes":[{"id":4}]})"), JsonFailure);
}

TEST(Debt, SaysWhereItStands) {
    // The order of the rules shows in the pairs: cancelled and settled win over overdue, and
    // overdue wins over partly paid. Only then does it matter whether anything was paid.
    const std::pair<const char*, const char*> cases[] = {
        {R"("statut":"annulee","echue":true)", "Annulée"},
        {R"("statut":"soldee","echue":true)", "Soldée"},
        {R"("statut":"partielle","echue":true,"montant_paye":5)", "En retard"},
        {R"("statut":"impayee")", "À régler"},
        {R"("statut":"partielle","montant_paye":5)", "Partielle"},
    };
    for (const auto& [keys, label] : cases) {
        // The keys are a piece of an object, completed here with what a debt needs.
        const std::string json = std::string{R"({"id":1,"type":"creance",)"} + keys + "}";
        EXPECT_EQ(read<DetteModel>(json.c_str()).statusLabel(), label);
    }
    EXPECT_EQ(read<DetteModel>(R"({"id":1,"type":"dette","statut":"x","date_echeance":"soon"})").dueDate(),
              std::nullopt);
}

TEST(DebtPayment, ReadsADateInLocalTimeOrNone) {
    // The expected time is converted as well, so the test passes in any time zone.
    EXPECT_EQ(
        read<DebtPaymentLine>(R"({"montant":5,"date_paiement":"2026-02-28T10:00:00Z","mode":"wave"})").datePaiement,
        DateTime::utc(2026, 2, 28, 10).toLocal());
    EXPECT_EQ(textOf(read<DebtPaymentLine>(R"({"date_paiement":"?"})")),
              "DebtPaymentLine(id: 0, montant: 0, datePaiement: null, mode: null)");
}

}  // namespace
