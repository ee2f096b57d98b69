/*
 * Reads invoices built from a few keys and checks what is derived from them: the shop's rating,
 * the recipient's name, the issuer and whether all is paid.
 */
#include "app/records/documents.h"

#include <gtest/gtest.h>

#include "app/records/sales.h"

namespace {

// Lays the given keys over the smallest invoice used here, so that a case names only what it is
// about. A key given twice takes the later value.
FactureModel invoice(const QByteArray& keys) {
    Json json = parseJson(R"({"id":1,"numero":"F-1"})");
    json.update(parseJson(keys));
    return readRecord<FactureModel>(json);
}

TEST(Invoice, TakesItsShopsRatingAsText) {
    // The rating is itself JSON, so the inner quotes decide whether it arrives as text or as a
    // number.
    const auto ratingOf = [](const char* rating) {
        Json document = parseJson(R"({"boutique":{"id":3,"nom":"Dakar Mobile"}})");
        document["boutique"]["note_moyenne"] = parseJson(rating);
        return invoice(writeJson(document)).boutique->noteMoyennePlate;
    };
    EXPECT_EQ(ratingOf(R"("4.50")"), 4.5);
    EXPECT_EQ(ratingOf("4.5"), 4.5);
    EXPECT_EQ(ratingOf(R"("bonne")"), std::nullopt);
}

TEST(Invoice, NamesWhoItIsFor) {
    EXPECT_EQ(invoice(R"({"acheteur":{"id":2,"nom":"Ibou"}})").recipientName(), "Ibou");
    // A client without a name still comes before the buyer, so Ibou is not named.
    EXPECT_EQ(invoice(R"({"client":{"id":1},"acheteur":{"id":2,"nom":"Ibou"}})").recipientName(), "Client de passage");
    EXPECT_EQ(invoice("{}").recipientName(), "Client de passage");
    // An issuer that is no object gives way to "utilisateur".
    EXPECT_EQ(invoice(R"({"utilisateur":{"id":4,"nom":"Awa"},"emetteur":5})").emetteur->nom, "Awa");
}

TEST(Invoice, IsPaidWhenNothingIsLeft) {
    EXPECT_FALSE(invoice(R"({"total":100,"montant_paye":99})").isFullyPaid());
    EXPECT_TRUE(invoice(R"({"total":100,"montant_paye":100})").isFullyPaid());
}

// Records of different types must not compare, even if their fields are alike.
static_assert(!std::equality_comparable_with<ClientFacture, UtilisateurFacture>);
static_assert(!std::equality_comparable_with<ClientFacture, ClientVente>);

}  // namespace
