/*
 * Tries every key of many records with six kinds of JSON value and demands that exactly one kind
 * is taken, noticed and written back without loss. The keys come from writing a new record, so no
 * list of them is kept here, and a field that a new record doesn't write is not tried. The
 * templates reduce each type to a name, its JSON and a function pointer, which one ordinary
 * function then works through.
 */
#include <gtest/gtest.h>

#include "app/records/account.h"
#include "app/records/documents.h"
#include "app/records/listings.h"
#include "app/records/orders.h"
#include "app/records/parties.h"

namespace {

// One value of each JSON kind, unlike the one a new record has. The objects hold what any nested record needs.
std::vector<Json> oneOfEachKind(const Json& first) {
    // Arrays are tried with this object inside too. A nested record that requires a further key
    // needs it added here, or its field would take no kind at all.
    static const Json object = parseJson(R"({"id":7,"boutique_id":7,"publication_id":7,"note":7,"quantite":3,"nom":"a",
        "telephone":"a","code":"a","libelle":"a","modele":"a","titre":"a","texte":"a","designation":"a","url":"a",
        "numero":"a"})");
    // The text is also a full date with milliseconds, so it suits plain text and dates alike. The
    // third value is false when the first is true, and true otherwise, so a boolean always
    // changes.
    return {7, "2025-03-01T14:05:09.000", first != true, Json::array({"a"}), Json::array({object}), object};
}

// All false stands for a refused value.
struct Trial {
    bool isRead = false, isNew = false, isGivenBack = false;
};

template <class T>
Trial readAndGiveBack(const Json& json) {
    try {
        const auto record = readRecord<T>(json);
        // Giving back is part of the attempt: if the written form can't be read again, the value
        // counts as refused and the key ends up with too few kinds.
        return {true, record == T{}, readRecord<T>(writeRecord(record)) == record};
    } catch (const JsonFailure&) {
        return {};
    }
}

void takesOneKindOfValueUnderEachKey(const QString& record, const Json& written,
                                     Trial (*readAndGiveBack)(const Json&)) {
    // The later comparisons with a new record mean nothing unless the starting JSON reads as one.
    // Stopping here leaves only this record, and the others still run.
    ASSERT_TRUE(readAndGiveBack(written).isNew) << record.toStdString();
    for (const auto& [key, firstValue] : written.items()) {
        SCOPED_TRACE(record.toStdString() + " " + key);
        int kindsTaken = 0;
        for (const Json& value : oneOfEachKind(firstValue)) {
            Json changed = written;
            changed[key] = value;
            const Trial trial = readAndGiveBack(changed);
            if (!trial.isRead) continue;
            ++kindsTaken;
            // A value that was read yet left the record new was silently ignored, for instance
            // through a key written under one name and read under another.
            EXPECT_FALSE(trial.isNew);
            EXPECT_TRUE(trial.isGivenBack);
        }
        // A whole number, for example, takes 7 and must refuse the text, the boolean, both arrays
        // and the object.
        EXPECT_EQ(kindsTaken, 1);
    }
}

template <class... T>
void eachTakesOneKindOfValueUnderEachKey() {
    (takesOneKindOfValueUnderEachKey(Fields::of<T>().name(), writeRecord(T{}), readAndGiveBack<T>), ...);
}

TEST(Records, TakeOneKindOfValueUnderEachKeyAndGiveItBack) {
    // A type belongs here only if it is strict under each key. ClientModel, which takes its total
    // as a number or as text, would fail.
    eachTakesOneKindOfValueUnderEachKey<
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
