#pragma once

#include "app/records/value.h"
#include "engine/providers.h"

// The shops whose documents look like their own paper ones.

struct ShopTemplate {
    std::optional<qint64> boutiqueId;
    QString boutique = "Boutique", logo;
    std::optional<QString> proprietaire;  // the owner, and how to call them
    QString telephone, disposition;
    qint64 factures = 0;
    std::optional<DateTime> derniereFacture;

    QString layoutName() const;
    Fields fields() const;
};

struct InvoiceTemplates {
    std::vector<ShopTemplate> modeles;
    qint64 boutiquesModeleTolvi = 0;  // that have the usual one

    Fields fields() const;
};
extern const Loader<InvoiceTemplates> invoiceTemplatesProvider;

Task<QByteArray> fetchTemplatePdf(Providers providers, qint64 shop);  // a sample in it
