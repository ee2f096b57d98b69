#pragma once

#include "app/records/listings.h"
#include "app/records/parties.h"
#include "engine/views/view.h"

// The ways into each subject's screens for all others, which know nothing else of them.

// --- sales

Task<void> openNewSale(Context from);  // at the counter for who works there, else in the form

// One sale: what was sold, what is still to collect, its papers, and how it is corrected or cancelled.
Task<void> openSaleDetail(Context from, qint64 id);

// A sale typed in full, or the correction of one. Gives the recorded sale.
struct SaleFormStart {
    std::optional<ClientModel> client = {};
    std::vector<BasketLine> lines = {};
    std::optional<VenteModel> corrected = {};  // read in full
    QString number = {};                       // of a first device, with its price
    std::optional<qint64> unitPrice = {};
};
Task<std::optional<VenteModel>> openSaleForm(Context from, SaleFormStart start = {});

// --- stock

Task<void> openStockEntry(Context from);  // goods that arrive, whichever page is open

// Adds a model and a count of it, for sellers at the counter: the devices' numbers are typed at the sale. True once it
// is recorded.
Task<bool> openNewStockForm(Context from);

// One device that arrives, with what is known of it. True once it is recorded, if only for the next connection.
struct ArrivedDevice {
    QString number;
    std::optional<qint64> price;
    QString supplier;
};
Task<bool> openDeviceEntry(Context from, ArrivedDevice device);

// The condition of a device. Of several it asks first which one is meant.
Task<void> openDeviceConditions(Context from, ProduitModel product, std::vector<AppareilModel> devices);

// --- documents

// One receipt, invoice or proforma, to be shared, printed or deleted.
void openInvoice(const Context& from, qint64 id);

// How documents look to a client, drawn by the service for a sample: the shop's own, or those of any template.
Task<void> openInvoiceTemplatePreview(Context from);
struct SamplePreview {
    QString title, documentName;
    std::function<Task<QByteArray>(Providers providers)> fetch;
    QString failure = "L’aperçu n’a pas pu être chargé.";
};
Task<void> openSamplePreview(Context from, SamplePreview sample);

// --- money

// How much money the shop works with. It begins with the amount that is known.
Task<void> showBudgetForm(Context from, std::optional<qint64> amount = {});

// --- clients

// Adding a client to the book, or putting one right. Each gives the saved client, or nothing when the user leaves.

Task<std::optional<ClientModel>> showClientForm(Context from, QString typed = {});  // a name or a number
Task<std::optional<ClientModel>> showClientEditForm(Context from, ClientModel client);

// --- listings of the network

// One listing, with all it tells.
Task<void> openListing(Context from, qint64 id);

// The actions for somebody who comes across it.
Task<void> openListingOptions(Context from, PublicationModel listing);

// A picture of it for the user's own networks.
Task<void> openListingPicture(Context from, PublicationModel listing);

// --- orders between shops

// Ordering phones from another shop. The first gives whether the order was sent.
Task<bool> openNewOrder(Context from);
Task<void> orderListing(Context from, PublicationModel listing);

// The orders delivered between the user and somebody else, to be reviewed.
Task<void> openOrdersToReview(Context from, qint64 person, QString name);

// --- messages

// A talk with another seller, opened from anywhere: a page of its own.
Task<void> openConversation(Context from, qint64 id, QString title);

// The talk with somebody, begun if there was none yet: about a listing, if one is given. What goes wrong is told.
Task<void> writeTo(Context from, qint64 user, QString name, std::optional<qint64> listing = {});

// --- shops

// Any shop as the others see it. The name is shown until it is loaded.
Task<void> openShopPage(Context from, qint64 shop, QString name = {});

// One more shop for the same account, with a stock of its own. Once it is open the user works there.
Task<void> openNewShopDialog(Context from);
