/*
 * Turns three answers about the service's activity into records: the general figures, the usage of
 * screens and the sellers' sales. Each record names its keys in fields(), and get() fills it from
 * there when a Loader runs. The general figures are asked for without dates, while usage and
 * sellers send a range that lastDays() works out from the Loader's argument.
 */
#include "app/admin/services/platform_figures.h"

#include <cmath>

#include "app/core/api_client.h"

static Json lastDays(int days) {
    // The day is read once, so both ends belong to the same range even around midnight. Today
    // counts as one of the days, hence 1 - days: for 7 days on 10 March it asks from 4 to 10
    // March, and for 1 day both ends are today.
    const QDate today = now().date();
    return {{"du", today.addDays(1 - days)}, {"au", today}};
}

Fields PlatformDownloads::fields() const {
    return {"PlatformDownloads", {{"plateforme", plateforme, jsonText}, {"nombre", nombre, looseWholeNumber}}};
}

Fields PlatformFigures::fields() const {
    return {"PlatformFigures",
            {{"comptes.total", comptes, looseWholeNumber},
             {"comptes.nouveaux_periode", nouveaux, looseWholeNumber},
             {"comptes.actifs_7j", actifs7j, looseWholeNumber},
             {"comptes.actifs_30j", actifs30j, looseWholeNumber},
             {"comptes.suspendus", suspendus, looseWholeNumber},
             {"activite.ventes_periode", ventes, looseWholeNumber},
             {"activite.montant_ventes_periode", montantVentes, looseWholeNumber},
             {"activite.factures_periode", factures, looseWholeNumber},
             {"activite.appareils_en_stock", appareils, looseWholeNumber},
             {"telechargements.total", telechargements, looseWholeNumber},
             {"telechargements.periode", telechargementsPeriode, looseWholeNumber},
             {"telechargements.par_plateforme", parPlateforme}}};
}

Fields ActiveAccounts::fields() const {
    return {"ActiveAccounts", {{"jour", jour, looseDate}, {"comptes", comptes, looseWholeNumber}}};
}

Fields ScreenUsage::fields() const {
    return {"ScreenUsage",
            {{"ecran", ecran, jsonText},
             {"ouvertures", ouvertures, looseWholeNumber},
             {"comptes", comptes, looseWholeNumber}}};
}

Fields RegularUser::fields() const {
    return {"RegularUser",
            {{"utilisateur_id", id, looseWholeNumber},
             {"nom", nom, jsonText},
             {"jours", jours, looseWholeNumber},
             {"ouvertures", ouvertures, looseWholeNumber}}};
}

Fields Usage::fields() const {
    return {"Usage",
            {{"ouvertures", ouvertures, looseWholeNumber},
             {"comptes_actifs", comptesActifs, looseWholeNumber},
             {"actifs_par_jour", parJour},
             {"ecrans", ecrans},
             {"assidus", assidus}}};
}

qint64 Usage::accountsPerDay() const {
    // Without days there is no mean, and the division below would have 0 as its divisor.
    if (parJour.empty()) return 0;
    double sum = 0;
    for (const ActiveAccounts& day : parJour) sum += double(day.comptes);
    // Divides by the days that the answer lists, not by the length of the period: a day left out
    // doesn't count as zero. Days with 3, 4 and 4 accounts give 11 / 3 = 3.67, rounded to 4.
    return std::llround(sum / double(parJour.size()));
}

Fields Seller::fields() const {
    return {"Seller",
            {{"id", id, required},
             {"boutique", boutique, jsonText},
             {"nom", nom, jsonText},
             {"ca_periode", ca, looseWholeNumber},
             {"ventes_periode", ventes, looseWholeNumber},
             {"marge_periode", marge, looseWholeNumber},
             {"valeur_stock", valeurStock, looseWholeNumber},
             {"derniere_activite_a", vu, looseDate}}};
}

Fields SellersFigures::fields() const {
    // The totals are read as the service tells them and aren't added up from the list of sellers,
    // so the two can differ.
    return {"SellersFigures",
            {{"totaux.ca_periode", ca, looseWholeNumber},
             {"totaux.ventes_periode", ventes, looseWholeNumber},
             {"totaux.marge_periode", marge, looseWholeNumber},
             {"totaux.valeur_stock", valeurStock, looseWholeNumber},
             {"totaux.unites_stock", unitesStock, looseWholeNumber},
             {"totaux.actifs_periode", actifs, looseWholeNumber},
             {"totaux.vendeurs", nombre, looseWholeNumber},
             {"vendeurs", vendeurs}}};
}

const Loader<PlatformFigures> platformFiguresProvider{
    [](Ref ref) { return watchShopData(ref).get<PlatformFigures>("/admin/analyse"); }};

// The range is worked out when the Loader runs, so a later load moves on with the calendar.
const Loader<Usage, int> usageProvider{
    [](Ref ref, int days) { return watchShopData(ref).get<Usage>("/admin/usage", lastDays(days)); }};

const Loader<SellersFigures, int> sellersFiguresProvider{
    [](Ref ref, int days) { return watchShopData(ref).get<SellersFigures>("/admin/vendeurs", lastDays(days)); }};
