#include <gtest/gtest.h>

#include "app/records/account.h"
#include "app/records/documents.h"
#include "app/records/listings.h"
#include "app/records/orders.h"
#include "app/records/parties.h"

namespace {

// One value of each JSON kind, unlike the one a new record has. The objects hold what any nested record needs.
std::vector<Json> oneOfEachKind(const Json& first) {
    static const Json object = parseJson(R"({"id":7,"boutique_id":7,"publication_id":7,"note":7,"quantite":3,"nom":"a",
        "telephone":"a","code":"a","libelle":"a","modele":"a","titre":"a","texte":"a","designation":"a","url":"a",
        "numero":"a"})");
    return {7, "2025-03-01T14:05:09.000", first != true, Json::array({"a"}), Json::array({object}), object};
}

template <class T>
std::optional<T> tryRead(const Json& json) {
    try {
        return readRecord<T>(json);
    } catch (const JsonFailure&) {
        return std::nullopt;
    }
}

template <class T>
void takesOneKindOfValueUnderEachKeyAndGivesItBack() {
    const T first;
    const Json written = writeRecord(first);
    ASSERT_EQ(readRecord<T>(written), first);
    for (const auto& [key, firstValue] : written.items()) {
        int kindsTaken = 0;
        for (const Json& value : oneOfEachKind(firstValue)) {
            Json changed = written;
            changed[key] = value;
            const auto read = tryRead<T>(changed);
            if (!read) continue;
            ++kindsTaken;
            EXPECT_FALSE(*read == first) << textOf(*read).toStdString();
            EXPECT_TRUE(readRecord<T>(writeRecord(*read)) == *read) << textOf(*read).toStdString();
        }
        EXPECT_EQ(kindsTaken, 1) << key << " of " << textOf(first).toStdString();
    }
}

template <class... T>
void eachTakesOneKindOfValueUnderEachKeyAndGivesItBack() {
    (takesOneKindOfValueUnderEachKeyAndGivesItBack<T>(), ...);
}

TEST(Records, TakeOneKindOfValueUnderEachKeyAndGiveItBack) {
    eachTakesOneKindOfValueUnderEachKeyAndGivesItBack<
        // account
        StatistiquesBoutique, BoutiqueModel, ReputationModel, UtilisateurModel, EspaceCompte, SessionModel, BadgeModel,
        AuteurModel, ActiviteModel, QrLoginTicket,
        // stock
        MarqueProduitModel, CategorieProduitModel, ProduitModel, StockModel, ArticleStockModel, AppareilModel, LotModel,
        ResumeArticleModel, DetailArticleModel, MouvementStockModel, StockMovement, TransferDestination,
        // sales and parties
        ClientVente, ArticleVente, VenteModel, ProduitAchat, LigneAchat, AchatModel, DetteModel, SoldesDettes,
        ClientPaiement, PaiementModel,
        // documents
        ClientFacture, UtilisateurFacture, ProduitFacture, ArticleFacture, FactureModel,
        // listings
        AppareilAnnonceModel, MarqueAnnonceModel, ProduitAnnonceModel, BoutiqueAnnonceModel, EngagementModel,
        MediaModel, LigneArrivageModel, PublicationModel, DemandeMarche, PrixMarche, TendanceMarche, OpportuniteMarche,
        ClientsRecherchent, ActiviteBoutique, AlerteMarche, MarcheModel,
        // orders
        LigneCommande, AvisCommande, CommandeModel>();
}

}  // namespace
