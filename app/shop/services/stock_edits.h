#pragma once

#include "app/core/api_client.h"
#include "app/records/account.h"
#include "app/records/stock.h"

// Changes of what lies in stock already. What is left out stays as it is, so that saving again does no harm.

struct DeviceChanges {
    std::optional<qint64> prixAchat, prixVente;
    std::optional<QString> couleur, numeroImei;
    std::optional<qint64> produitId;
    bool operator==(const DeviceChanges&) const = default;
};
Task<AppareilModel> deviceNow(Providers providers, qint64 stock, qint64 product, AppareilModel device);
Task<AppareilModel> updateDevice(Providers providers, qint64 stock, ProduitModel product, AppareilModel device,
                                 DeviceChanges changes);
Task<AppareilModel> updateDeviceNumber(Providers providers, qint64 stock, qint64 product, AppareilModel device,
                                       QString number);
Task<void> setDeviceStatus(Providers providers, qint64 stock, qint64 product, AppareilModel device, QString status);
Task<void> deleteDevice(Providers providers, qint64 stock, qint64 product, AppareilModel device);

// The part of a form that brings a new photo; without one the photo stays, unless it is taken off.
struct DevicePhotoChange {
    std::optional<FormPart> added;
    bool isRemoved = false;
};
Task<AppareilModel> updateDeviceCondition(Providers providers, qint64 stock, qint64 device, DeviceCondition condition,
                                          DevicePhotoChange photo);

struct ArticleChanges {
    std::optional<QString> nom;
    std::optional<qint64> quantite, prixAchat, prixVente;
    QStringList photos;  // all that it has from now on
};
Task<ArticleStockModel> updateStockArticle(Providers providers, qint64 stock, qint64 product, ArticleChanges changes);

Task<void> setStockThreshold(Providers providers, ArticleStockModel article, qint64 quantity);  // none with 0

// Goods that change shops, never twice.
struct StockTransfer {
    qint64 stockId = 0, produitId = 0;
    TransferDestination destination;
    qint64 quantite = 0;
    std::optional<DateTime> begun;  // when the form was opened
};
Task<void> transferStock(Providers providers, StockTransfer transfer);
