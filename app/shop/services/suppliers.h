#pragma once

#include "app/core/api_client.h"

// The shop's suppliers.

struct Supplier {
    qint64 id = 0;
    QString nom = "Fournisseur";
    std::optional<QString> telephone;
    qint64 entrees = 0, appareils = 0, montant = 0;  // how often the shop bought there, how many devices, for how much
    std::optional<DateTime> dernierAchat;

    Fields fields() const;
};
QString afterChez(const QString& supplier);  // the name behind "chez": that of "Chez Bamba" is "Bamba"

extern const Loader<std::vector<Supplier>, QString> suppliersProvider;  // by search text; all for an empty one

extern const Loader<QStringList> stockSupplierNamesProvider;  // as noted on what came into the current depot

// --- changes; whatever shows suppliers then reloads by itself

struct SupplierEntry {
    QString name, phone;
    std::optional<DateTime> begun;  // when the form was opened
};
SupplierEntry entryOf(const Supplier& supplier);
Task<void> saveSupplier(Providers providers, SupplierEntry entry);
Task<void> changeSupplier(Providers providers, Supplier shown, SupplierEntry entry);  // and nothing that others changed
Task<void> deleteSupplier(Providers providers, Supplier supplier);
