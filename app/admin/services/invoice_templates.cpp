/*
 * Reads the layouts that shops have for their own documents. The list goes through a watched
 * Loader into records, while a shop's sample is fetched on request and handed to the caller as raw
 * bytes.
 */
#include "app/admin/services/invoice_templates.h"

#include "app/core/api_client.h"

Fields ShopTemplate::fields() const {
    return {"ShopTemplate",
            {{"boutique_id", boutiqueId, looseWholeNumber},
             {"boutique", boutique, jsonText},
             {"logo", logo, jsonText},
             {"proprietaire", proprietaire, nameIn},
             {"proprietaire.telephone", telephone, jsonText},
             {"disposition", disposition, jsonText},
             {"factures", factures, looseWholeNumber},
             {"derniere_facture_a", derniereFacture, looseDate}}};
}

QString ShopTemplate::layoutName() const {
    // Two codes have a label here. Any other is shown as it was told, so a new layout still has a
    // name and an empty one stays empty.
    if (disposition == u"bandeau") return "Bandeau";
    return disposition == u"double_cadre" ? "Double cadre" : disposition;
}

Fields InvoiceTemplates::fields() const {
    return {"InvoiceTemplates",
            {{"modeles", modeles}, {"boutiques_modele_tolvi", boutiquesModeleTolvi, looseWholeNumber}}};
}

const Loader<InvoiceTemplates> invoiceTemplatesProvider{
    [](Ref ref) { return watchShopData(ref).get<InvoiceTemplates>("/admin/modeles-facture"); }};

Task<QByteArray> fetchTemplatePdf(Providers providers, qint64 shop) {
    return ApiClient{providers}.getBytes(QString{"/admin/boutiques/%1/modele-facture/apercu"}.arg(shop));
}
