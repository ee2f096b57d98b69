#pragma once

#include "app/core/paged_list.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/order_status.h"
#include "app/records/documents.h"

// Orders from other shops, and orders placed with them.

struct OrderFilters {
    SensCommande direction = SensCommande::recues;
    std::optional<StatutCommande> status = {};
    bool operator==(const OrderFilters&) const = default;
};
extern const PagedList<PageModel<CommandeModel>, OrderFilters> ordersListProvider;
extern const Loader<CommandeModel, qint64> orderProvider;  // one, by its id
extern const Loader<qint64> waitingOrdersProvider;         // how many were received and not answered yet

// The orders whose number, people, shop or goods hold the text.
QStringList searchedTextsOf(const CommandeModel& order);

struct OrderFigures {
    double toProcess = 0, inProgress = 0;
    double amount = 0;  // of all but those that ended without a delivery
};
OrderFigures figuresOf(const std::vector<CommandeModel>& orders);

// Delivered orders between the user and somebody else: those still to be reviewed first, then the newest.
extern const Loader<std::vector<CommandeModel>, qint64> ordersToReviewProvider;

// --- changes; whatever shows orders then reloads by itself. None is made twice, though its answer may be lost. They
// fail with ApiException.

// Refused when somebody has taken another step meanwhile; the screens then show that.
Task<CommandeModel> takeStep(Providers providers, qint64 order, SuiteCommande step, QString reason = {});

Task<FactureModel> makeInvoice(Providers providers, CommandeModel order);               // only its id is told
Task<void> reviewOrder(Providers providers, CommandeModel order, AvisCommande review);  // in place of an earlier one

// --- ordering

struct NewOrder {
    struct Line {
        PublicationModel listing;
        qint64 quantity = 1;
        qint64 total() const { return quantity * priceOf(listing).value_or(0); }
        bool canBeHad() const { return isOrderable(listing) && quantity <= listing.quantiteDisponible; }
    };
    std::vector<Line> lines;
    QString message;
    std::optional<DateTime> begun;  // when the form was opened

    qint64 total() const;
};

// It is sent only as the buyer sees it: at these prices, and when all of it can still be had.
struct OrderOutcome {
    std::vector<NewOrder::Line> changed = {};  // as they are now, when nothing was sent
    QString arrived = {};                      // what the seller has, when that had to be looked for
};
Task<OrderOutcome> placeOrder(Providers providers, NewOrder order);
