#pragma once

#include "app/core/api_client.h"
#include "app/records/account.h"
#include "app/records/stock.h"

// Changes of what lies in stock already. What others have changed meanwhile stays, unless it was typed here, too.

// The content of a device's form. An emptied field changes nothing: a device keeps its number and its colour.
struct DeviceEntry {
    std::optional<qint64> prixAchat, prixVente;
    QString couleur, numeroImei;
    qint64 produitId = 0;
};
DeviceEntry entryOf(const AppareilModel& device, qint64 product);
Task<AppareilModel> deviceNow(Providers providers, qint64 stock, qint64 product, AppareilModel device);
Task<AppareilModel> updateDevice(Providers providers, qint64 stock, ProduitModel product, AppareilModel shown,
                                 DeviceEntry entry);
Task<AppareilModel> updateDeviceNumber(Providers providers, qint64 stock, qint64 product, AppareilModel device,
                                       QString number);
Task<void> setDeviceStatus(Providers providers, qint64 stock, qint64 product, AppareilModel device, QString status);
Task<void> deleteDevice(Providers providers, qint64 stock, qint64 product, AppareilModel device);

// The part of a form that brings a new photo; without one the photo stays, unless it is taken off.
struct DevicePhotoChange {
    std::optional<FormPart> added;
    bool isRemoved = false;
};
Task<AppareilModel> updateDeviceCondition(Providers providers, qint64 stock, qint64 product, AppareilModel device,
                                          DeviceCondition condition, DevicePhotoChange photo);

// The content of a reference's form.
struct ArticleEntry {
    QString nom;
    std::optional<qint64> quantite, prixAchat, prixVente;
    QStringList photos;
};
ArticleEntry entryOf(const ArticleStockModel& article);
Task<void> updateStockArticle(Providers providers, ArticleStockModel shown, ArticleEntry entry);

Task<void> setStockThreshold(Providers providers, ArticleStockModel article, qint64 quantity);  // none with 0

// Goods that change shops, never twice.
struct StockTransfer {
    qint64 stockId = 0, produitId = 0;
    TransferDestination destination;
    qint64 quantite = 0;
    std::optional<DateTime> begun;  // when the form was opened
};
// Gives what has gone: an earlier attempt's goods, to a shop that isn't told, if they are what has arrived.
Task<StockTransfer> transferStock(Providers providers, StockTransfer transfer);
