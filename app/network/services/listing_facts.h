#pragma once

#include "app/records/listings.h"
#include "engine/providers.h"

// The facts of a listing, in the program's words. Nothing here asks the service.

bool isWanted(const PublicationModel& listing);   // somebody looks for it
bool isArrival(const PublicationModel& listing);  // a batch that has just come in
bool isSoldOut(const PublicationModel& listing);
bool isOrderable(const PublicationModel& listing);

std::optional<qint64> priceOf(const PublicationModel& listing);     // after its discount
std::optional<qint64> discountOf(const PublicationModel& listing);  // in percent, when there is a price to take it off
std::optional<qint64> reducedPrice(std::optional<qint64> price, std::optional<qint64> percent);  // none without either
QString priceText(const PublicationModel& listing);  // 185 000 F, Budget 60 000 F, Prix à discuter

std::vector<MediaModel> photoRecordsOf(const PublicationModel& listing);  // in their order
QStringList photosOf(const PublicationModel& listing);                    // as the service names them
QString coverOf(const PublicationModel& listing);  // the first, or else that of its model; it may have neither

std::optional<DateTime> dateOf(const PublicationModel& listing);  // when it was published, or else written
QString publishedBy(const PublicationModel& listing);             // Publié par Awa, in a shop of several
QString conditionOf(const PublicationModel& listing);             // Comme neuf
QString simText(const QString& code);                             // SIM physique
QString icloudText(const QString& code);                          // iCloud off
QStringList flawsOf(const PublicationModel& listing);             // what a buyer has to know first

struct ListingSeller {
    QString name = "Professionnel", photo = {}, town = {};
    bool isVerified = false;
};
bool isBy(const PublicationModel& listing, qint64 user);
ListingSeller sellerOf(const PublicationModel& listing);  // its shop, or else its author
QString townOf(const PublicationModel& listing);          // where it is, or else its seller

// The user who looks at a listing: nobody follows, writes to or orders from themselves.
struct Reader {
    qint64 user = 0;
    std::vector<qint64> shops = {};  // those owned, and the one worked in
    bool ordersForShop = false;      // has the right to
    bool publishesForShop = false;   // likewise

    bool owns(const PublicationModel& listing) const;
    bool ownsShop(qint64 shop) const;
    bool canOrder(const PublicationModel& listing) const;
    bool canChange(const PublicationModel& listing) const;
    bool operator==(const Reader&) const = default;
};
extern const Provider<Reader> readerProvider;
