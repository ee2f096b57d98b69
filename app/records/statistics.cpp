/*
 * Describes how the statistics answers become records, pairing each JSON key with a member and,
 * mostly, a converter. Two local converters cover what the shared ones don't: a fractional number
 * and a product's label. Totals, rates and net results are taken as the service gives them, and
 * nothing is computed from the rows here.
 */
#include "app/records/statistics.h"

#include "app/records/stock.h"

namespace {

std::optional<double> realNumber(const Json& value) {
    if (value.is_number()) return value.get<double>();
    bool isNumber = false;
    const double number = jsonText(value).toDouble(&isNumber);
    return isNumber ? std::optional{number} : std::nullopt;
}

// A product with the facts that are known.
QString labelOf(const Json& product) {
    // A product that lacks what ProduitModel requires must not spoil the whole report, so the
    // failure is caught here and the bare name, or a general word, stands in for the label. Other
    // exceptions still pass through.
    try {
        return formatProductLabel(readRecord<ProduitModel>(product));
    } catch (const JsonFailure&) {
        return nameIn(product).value_or("Modèle");
    }
}

}  // namespace

// A dotted key leads into a nested object, so the members stay flat while the JSON is grouped. In
// this table, named gives the member's name wherever it differs from the last part of the key:
// stock.unites goes to unitesEnStock and needs it, soldes.creances goes to creances and doesn't.
Fields TableauDeBord::fields() const {
    return {"TableauDeBord",
            {{"chiffre_affaires", chiffreAffaires, looseInteger},
             {"cout_achat", coutAchat, looseInteger},
             {"benefice", benefice, looseInteger},
             {"taux_marge", tauxMarge, realNumber},
             {"nombre_ventes", nombreVentes, looseInteger},
             {"montant_encaisse", montantEncaisse, looseInteger},
             {"soldes.creances", creances, looseInteger},
             {"soldes.dettes", dettes, looseInteger},
             {"soldes.nombre_creances", nombreCreances, looseInteger},
             {"soldes.nombre_dettes", nombreDettes, looseInteger},
             {"stock.unites", unitesEnStock, looseInteger, named{"unitesEnStock"}},
             {"stock.valeur", valeurStock, looseInteger, named{"valeurStock"}},
             {"stock.references", referencesSuivies, looseInteger, named{"referencesSuivies"}},
             {"stock.reservees", unitesReservees, looseInteger, named{"unitesReservees"}},
             {"stock.disponibles", unitesDisponibles, looseInteger, named{"unitesDisponibles"}},
             {"stock.sous_seuil", referencesSousSeuil, looseInteger, named{"referencesSousSeuil"}},
             {"stock.ruptures", referencesEnRupture, looseInteger, named{"referencesEnRupture"}},
             {"commandes.a_traiter", commandesATraiter, looseInteger, named{"commandesATraiter"}},
             {"commandes.montant_a_traiter", montantATraiter, looseInteger},
             {"commandes.en_cours", commandesEnCours, looseInteger, named{"commandesEnCours"}},
             {"commandes.livrees", commandesLivrees, looseInteger, named{"commandesLivrees"}},
             {"commandes.annulees", commandesAnnulees, looseInteger, named{"commandesAnnulees"}},
             {"commandes.sur_la_periode", commandesPeriode, looseInteger, named{"commandesPeriode"}},
             {"commandes.montant_periode", montantCommandesPeriode, looseInteger, named{"montantCommandesPeriode"}},
             {"periode.debut", debutPeriode, jsonText, named{"debutPeriode"}},
             {"periode.fin", finPeriode, jsonText, named{"finPeriode"}}}};
}

Fields DailyStatsPoint::fields() const {
    return {"DailyStatsPoint",
            {{"jour", jour, looseDate},
             {"ventes", ventes, looseWholeNumber},
             {"chiffre_affaires", chiffreAffaires, looseWholeNumber},
             {"benefice", benefice, looseWholeNumber}}};
}

Fields TopModelRow::fields() const {
    return {"TopModelRow",
            {{"nom", nom, jsonText},
             {"modele", modele, jsonText},
             {"unites", unites, looseWholeNumber},
             {"chiffre_affaires", chiffreAffaires, looseWholeNumber},
             {"benefice", benefice, looseWholeNumber}}};
}

Fields TopClientRow::fields() const {
    return {"TopClientRow",
            {{"nom", nom, jsonText},
             {"telephone", telephone, jsonText},
             {"achats", achats, looseWholeNumber},
             {"total", total, looseWholeNumber}}};
}

// The product object is reduced to its label while it is read, so a ModelResult keeps no product
// id to look the model up with.
Fields ModelResult::fields() const {
    return {"ModelResult",
            {{"produit", produit, labelOf},
             {"vendus", vendus, looseWholeNumber},
             {"en_stock", enStock, looseWholeNumber},
             {"appareils_perdus", appareilsPerdus, looseWholeNumber},
             {"gagne", gagne, looseWholeNumber},
             {"perdu", perdu, looseWholeNumber},
             {"net", net, looseWholeNumber}}};
}

// The totals come from the totaux object and the best model from its own key. Neither is derived
// from modeles, so code that filters or changes that list must not expect them to follow.
Fields ModelReport::fields() const {
    return {"ModelReport",
            {{"totaux.vendus", vendus, looseWholeNumber},
             {"totaux.gagne", gagne, looseWholeNumber},
             {"totaux.perdu", perdu, looseWholeNumber},
             {"meilleur", meilleur},
             {"modeles", modeles}}};
}
