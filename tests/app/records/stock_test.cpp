/*
 * Covers stock records from both sides: how labels, prices and kinds are worked out from what was
 * read, and what is written when a movement is sent or kept on disk. Much of the input is
 * incomplete on purpose, to show where a reader fills in, skips or refuses. Written forms are
 * compared as text, so a change in the order of keys fails here as well.
 */
#include "app/records/stock.h"

#include <gtest/gtest.h>

namespace {

TEST(ProductLabel, NamesModelAndStorageOnce) {
    // A model equal to the name, apart from capitals and outer spaces, is not repeated. Storage
    // without a unit is taken as "Go".
    const std::pair<const char*, const char*> cases[] = {
        {R"("modele":"OR-1202","stockage":128)", "Oriva 12 OR-1202 128 Go"},
        {R"("modele":" oriva 12 ","stockage":1,"unite_stockage":"To")", "Oriva 12 1 To"},
        {R"("modele":"  ")", "Oriva 12"},
        {R"("modele":null)", "Oriva 12"},
    };
    for (const auto& [keys, label] : cases) {
        const std::string json = std::string{R"({"id":7,"nom":"Oriva 12",)"} + keys + "}";
        EXPECT_EQ(formatProductLabel(readRecord<ProduitModel>(parseJson(json.c_str()))), label);
    }
    EXPECT_EQ(stockArticleLabel({}), "Modèle inconnu");
}

TEST(StockArticle, HasAUsualPriceAndAKind) {
    // The price set on the article counts only for products not tracked by IMEI. Tracked ones use
    // the advised price, or have none: 4,000 with nothing advised gives no price.
    const auto priceOf = [](bool isTracked, std::optional<qint64> price, std::optional<qint64> advised) {
        return ArticleStockModel{
            .prixVenteConseille = advised, .prixVente = price, .produit = ProduitModel{.suiviImei = isTracked}}
            .usualPrice();
    };
    EXPECT_EQ(priceOf(false, 4'000, 5'000), 4'000);
    EXPECT_EQ(priceOf(false, {}, 5'000), 5'000);
    EXPECT_EQ(priceOf(true, 4'000, 5'000), 5'000);
    EXPECT_EQ(priceOf(true, 4'000, {}), std::nullopt);

    EXPECT_EQ(kindOf({.categorie = CategorieProduitModel{.slug = "montre"}}), Rayon::montre);
    // An unknown category falls back to telephones.
    EXPECT_EQ(kindOf({.categorie = CategorieProduitModel{.slug = "drones"}}), Rayon::telephone);
    // Reaching the threshold is enough: 5 with a minimum of 5 is already below it.
    EXPECT_TRUE((ArticleStockModel{.quantite = 5, .quantiteMinimale = 5}).isBelowThreshold());
    EXPECT_FALSE(ArticleStockModel{}.isBelowThreshold()) << "it has no threshold";
}

TEST(ImeiCheck, ReadsTheSaleWithItsGuarantee) {
    const Json answer = parseJson(R"({"connu":true,"statut":"vendu","detenteur":"Awa","ma_vente":{
        "garantie":{"fin":"bientôt","en_cours":1,"jours_restants":12},"client":{"nom":"Awa"},"toujours_chez_le_client":true}})");
    const auto check = readRecord<VerificationImeiModel>(answer);
    // The unreadable end becomes none and the number 1 is not true, yet the days left are kept.
    // One bad value does not cost the whole guarantee.
    EXPECT_EQ(textOf(*check.maVente->garantie),
              "ImeiGuarantee(libelle: Garantie, fin: null, enCours: false, joursRestants: 12)");
    EXPECT_EQ(check.maVente->clientNom, "Awa");
    EXPECT_TRUE(check.maVente->toujoursChezLeClient);
    // The guarantee is read but not written, so a summary that is saved and read again has lost
    // it.
    EXPECT_FALSE(writeRecord(*check.maVente).contains("garantie"));

    // A copy equals its original but a second reading of the same answer does not, so equality
    // can't tell whether an answer has changed.
    EXPECT_EQ(check, VerificationImeiModel{check});
    EXPECT_FALSE(check == readRecord<VerificationImeiModel>(answer)) << "a summary is equal only to itself";
    EXPECT_FALSE(readRecord<ImeiSaleSummary>(parseJson(R"({"garantie":"oui"})")).garantie);
}

TEST(ImeiCheck, TellsAnotherSellersStockFromOnesOwn) {
    const auto isHeld = [](const char* json) {
        return readRecord<VerificationImeiModel>(parseJson(json)).isHeldByAnotherSeller();
    };
    // Reserved stock counts as another seller's only as long as no holder is named.
    EXPECT_TRUE(isHeld(R"({"statut":"reserve"})"));
    EXPECT_FALSE(isHeld(R"({"statut":"reserve","detenteur":"Awa"})"));
    EXPECT_FALSE(isHeld(R"({"statut":"vendu"})"));
}

TEST(TacRecognition, FillsEachVariantFromTheModel) {
    // The first variant has no name and takes the model's, which also stands in for its own "A1"
    // in the label. The number among the variants is skipped, but an empty object, as in the last
    // check, is refused.
    const TacRecognition read = readTacRecognition(parseJson(R"({"marque":{"nom":"Oriva"},"modele":"Oriva 12",
        "couleurs":[" Noir ","",3],"variantes":[{"id":7,"stockage":128,"modele":"A1"},{"id":8,"nom":"X","suivi_imei":false,"couleurs":[]},5],
        "capacites":[{"stockage":64},{"stockage":"128"}]})"));
    EXPECT_EQ(read.marque, "Oriva");
    ASSERT_EQ(read.variantes.size(), 2u);
    EXPECT_EQ(formatProductLabel(read.variantes[0]), "Oriva 12 128 Go");
    EXPECT_TRUE(read.variantes[0].suiviImei);
    // The shared colours are trimmed, and the blank and the number dropped, before a variant
    // without its own takes them.
    EXPECT_EQ(read.variantes[0].couleurs, QStringList{"Noir"});
    EXPECT_FALSE(read.variantes[1].suiviImei);
    // An empty list of its own is an answer and is not filled from the model.
    EXPECT_EQ(read.variantes[1].couleurs, QStringList{});
    // The capacity given as the text "128" is dropped, and the other gets the usual unit.
    EXPECT_EQ(read.capacites, (std::vector<TacRecognition::Capacity>{{64, "Go"}}));
    EXPECT_EQ(readTacRecognition(Json{}), TacRecognition{});
    EXPECT_THROW(readTacRecognition(parseJson(R"({"variantes":[{}]})")), JsonFailure);
}

TEST(ParkDevice, SurvivesUntidyRows) {
    // The names of product and brand are taken out of the nested objects, and a missing status
    // means that the device is in stock.
    const auto read = readRecord<ParkDevice>(parseJson(
        R"({"id":1,"prix_achat":"150000","date_entree":"?","produit":{"nom":"Kalyo K15","marque":{"nom":"Kalyo"}}})"));
    EXPECT_EQ(read.statut, "en_stock");
    EXPECT_EQ(read.prixAchat, 150000);
    EXPECT_EQ(read.produitNom, "Kalyo K15");
    EXPECT_EQ(read.marqueNom, "Kalyo");
    // Values of the wrong kind leave a new record instead of failing, and even the id may be
    // missing.
    EXPECT_EQ(readRecord<ParkDevice>(parseJson(R"({"produit":[],"prix_achat":[]})")), ParkDevice{});
}

TEST(StockMovement, SendsOnlyWhatIsThere) {
    StockMovement movement{.produitId = 7, .quantite = 2};
    // Fields that were not set leave no key behind, neither null nor an empty list.
    EXPECT_EQ(writeJson(bodyOf(movement)), R"({"produit_id":7,"quantite":2})");

    movement.imeis = {{.numero = "356"}, {.numero = "357", .prixAchat = 150000, .etat = "neuf"}};
    // The condition has no object of its own in the body: its battery and faults stand beside the
    // quantity.
    movement.condition = {.batterie = 88, .defauts = {"Écran"}};
    EXPECT_EQ(
        writeJson(bodyOf(movement)),
        R"({"produit_id":7,"quantite":2,"imeis":[{"numero":"356"},{"numero":"357","prix_achat":150000,"etat":"neuf"}],)"
        R"("batterie":88,"defauts":["Écran"]})");
}

TEST(PendingStockEntry, KeepsItsFormOnDisk) {
    const char* stored =
        R"({"id":"1735197310123456","stock_id":3,"corps":{"produit_id":7,"cle_locale":"1735197310123456"},)"
        R"("date":"2026-03-02T09:30:00.000Z","libelle":"Oriva 12 · 2 appareils","utilisateur_id":1})";
    const auto entry = readRecord<PendingStockEntry>(parseJson(stored));
    // The form must come back letter for letter, including the milliseconds of the date and the
    // movement's own key inside "corps".
    EXPECT_EQ(writeJson(bodyOf(entry)), stored);
    EXPECT_TRUE(entry.isBy(1));
    EXPECT_FALSE(entry.isBy(2));
    // The message names the stock but repeats nothing of the body.
    EXPECT_STREQ(EntreeNonEnvoyee(3, entry.body).what(), "EntreeNonEnvoyee(stock 3)");
}

}  // namespace
