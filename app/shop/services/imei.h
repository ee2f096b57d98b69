#pragma once

#include "app/core/api_client.h"
#include "app/records/stock.h"

// Looks a device up by its number: in this shop, at all sellers, and of which model it is.

// A phone that somebody wants to sell. When it is neither in stock nor refused, it can be sold off stock.
struct PhoneForSale {
    std::optional<StockDeviceMatch> inStock;
    QString refusal;  // another seller has it, or it was sold here before
};
QString whyNotForSale(const QString& status);  // for a device of the shop's own; empty when it may be sold
bool isKeptAside(const QString& status);       // in repair, lost or given back: until it is put back into stock
Task<PhoneForSale> findPhoneForSale(Providers providers, QString number);

// Numbers that are typed or scanned into a form are looked up two at a time. One that isn't wanted any more when its
// turn comes isn't looked up. When the service can't be asked, they count as good.
using IsWanted = std::function<bool()>;

// For a line of a sale.
struct TypedPhone {
    QString refusal;               // another seller has it
    bool wasSoldHere = false;      // before: refused too, unless the user knows that it came back
    bool isOutsideStock = false;   // its line can only be sold off stock
    std::optional<QString> model;  // of one in stock
};
Task<TypedPhone> checkTypedPhone(Providers providers, QString number, IsWanted isWanted);

// Why a device can't be entered into stock; empty when it can.
Task<QString> imeiIntakeBlocker(Providers providers, QString number, IsWanted isWanted);

// Whether the shop has the phone in stock, or has sold it since. No, when the service can't be asked.
Task<bool> wasEnteredSince(Providers providers, QString number, DateTime since);

Task<VerificationImeiModel> checkImei(Providers providers, QString number);  // all the service tells

constexpr qsizetype modelDigits = 8;  // the digits at the head of an IMEI that tell the model

// The model behind an IMEI. One that was seen before is known without a connection.
Task<TacRecognition> recogniseModel(Providers providers, QString imei);

// The same for whoever waits for it: none when nobody knows the model, or not soon.
Task<std::optional<TacRecognition>> modelBehind(Providers providers, QString number);

extern const Loader<PageModel<ParkDevice>, QString> imeiRegisterProvider;  // every device ever held, by search text
