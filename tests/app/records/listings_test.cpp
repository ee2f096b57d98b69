/*
 * Reads shop pages, market trends and listing drafts, which may arrive incomplete or damaged. Page
 * and trend cases check what is lifted out of nested objects, trimmed, skipped or cut off. Draft
 * cases check that a stored draft comes back unchanged, that a damaged one is still read, and when
 * a draft counts as empty.
 */
#include "app/records/listings.h"

#include <gtest/gtest.h>

namespace {

TEST(ShopPage, KnowsOwnerAndFollowing) {
    // Both the owner and the following mark sit inside "boutique" but belong to the page once
    // read.
    const auto read = readRecord<VitrineModel>(parseJson(R"({"boutique":{"id":3,"nom":"Dakar Mobile","suivie":true,
        "proprietaire":{"id":1,"nom":"Awa","description":" Depuis 2015 "}},
        "publications":[{"id":9,"type":"vente","titre":"Oriva 12","statut":"active"}]})"));
    EXPECT_TRUE(read.suivie);
    EXPECT_EQ(read.proprietaire->description, "Depuis 2015");
    EXPECT_EQ(read.publications.size(), 1u);

    // The number 1 is not taken for true, and an owner without an id is dropped. Only the missing
    // shop makes the reading fail.
    const auto plain = readRecord<VitrineModel>(
        parseJson(R"({"boutique":{"id":3,"nom":"Dakar Mobile","suivie":1,"proprietaire":{"nom":"Awa"}}})"));
    EXPECT_FALSE(plain.suivie);
    EXPECT_FALSE(plain.proprietaire);
    EXPECT_THROW(readRecord<VitrineModel>(parseJson("{}")), JsonFailure);
}

TEST(Trends, KeepTheFirstThatHaveAName) {
    // A blank name gives way to the trimmed model, "12" becomes 12 and 3.7 becomes 3. Entries with
    // neither name are skipped.
    Json data = parseJson(R"({"plus_vendus":[{"nom":" ","modele":" Kalyo Z3 ","unites":"12","prix_moyen":3.7},{}],
                              "plus_recherches":[{"modele":"","recherches":5},{"modele":"Oriva 12","recherches":"x"}]})");
    // With Kalyo Z3 that makes ten named entries, of which the first six are kept.
    for (int i = 0; i < 9; ++i) data["plus_vendus"].push_back({{"nom", "Oriva"}});
    const TendancesReseau trends = readTendances(data);
    EXPECT_EQ(trends.plusVendus.size(), 6u);
    EXPECT_EQ(trends.plusVendus.front(), (ModelePlusVendu{"Kalyo Z3", 12, 3}));
    EXPECT_EQ(trends.plusRecherches, (std::vector<ModelePlusRecherche>{{"Oriva 12", 0}}));
}

TEST(ListingDraft, ReadsWhatIsUsableOfADamagedFile) {
    const char* stored =
        R"({"type":"arrivage","titre":"Lot","description":"","prix":"","quantite":"1","ville":"",)"
        R"("batterie":"","promotion":"","vente_flash":false,"negociable":true,"echange_possible":false,)"
        R"("livraison":false,"defauts":["Écran"],"lignes":[{"designation":"Kalyo Z3","prix":"200 000"}],)"
        R"("type_sim":"esim","icloud":null,"marque_id":4,"marque_nom":null})";
    // Compared as text, so the order of the keys counts as well, and a price typed as "200 000"
    // keeps its space.
    EXPECT_EQ(writeJson(writeRecord(readRecord<ListingDraft>(parseJson(stored)))), stored);

    // An unknown type becomes a sale and a quantity of the wrong kind becomes "1". Of the two
    // lines the number is dropped, while the object stays as an empty line, its numeric price
    // ignored. Nothing usable is left, so the draft is empty.
    const auto damaged = readRecord<ListingDraft>(parseJson(R"({"type":"?","titre":5,"quantite":[],"negociable":"true",
        "defauts":"x","lignes":[1,{"prix":2}],"marque_id":"4"})"));
    EXPECT_EQ(damaged.kind(), TypeAnnonce::vente);
    EXPECT_EQ(damaged.quantite, "1");
    EXPECT_EQ(damaged.lignes.size(), 1u);
    EXPECT_TRUE(damaged.isEmpty());
}

TEST(ListingDraft, IsWorthKeepingOnceAnythingIsTyped) {
    // The type, the town, blank text and an empty line are not enough to keep a draft.
    EXPECT_TRUE((ListingDraft{.type = "recherche", .titre = "  ", .ville = "Dakar", .defauts = {" "}, .lignes = {{}}})
                    .isEmpty());
    // Each draft differs from an empty one in a single thing; the quantity counts because it is
    // not the usual "1".
    for (const ListingDraft& draft :
         {ListingDraft{.quantite = "2"}, ListingDraft{.livraison = true}, ListingDraft{.lignes = {{"", "5"}}},
          ListingDraft{.marque = {.id = 4}}, ListingDraft{.photos = {{}}}})
        EXPECT_FALSE(draft.isEmpty());
}

}  // namespace
