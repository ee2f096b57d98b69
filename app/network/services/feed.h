#pragma once

#include <set>

#include "app/core/paged_list.h"
#include "app/records/listings.h"

// The listings of the network's shops, narrowed as the user likes. One value tells how: the feed, the search, their
// chips and their filters all read and change it.

struct FeedChoice {
    QString text = {};                 // searched for, from two letters on
    std::set<TypeAnnonce> kinds = {};  // all of them when empty
    bool isFlashOnly = false;
    FeedFilter filter = {};

    bool operator==(const FeedChoice&) const = default;
};
extern const Provider<FeedChoice> feedChoiceProvider;

QString searchedText(const FeedChoice& choice);       // empty while it is too short to be searched for
FeedChoice withoutFilters(const FeedChoice& choice);  // the text stays

// The feed's filters besides the text, in the user's words, each with the choice that is left without it.
struct FeedRestriction {
    QString label;
    FeedChoice without;
};
std::vector<FeedRestriction> restrictionsOf(const FeedChoice& choice);

// --- what can be chosen, as the user reads it

template <class T>
using FeedOptions = std::vector<std::pair<QString, T>>;
extern const FeedOptions<TypeAnnonce> feedKinds;
extern const FeedOptions<TriFil> feedOrders;
extern const FeedOptions<QString> feedTowns, feedConditions, feedSims, feedLocks;
extern const std::vector<qint64> feedBatteries, feedStorages;  // percent and gigabytes, at least and exactly

// --- the listings

using ListingsPage = PageModel<PublicationModel>;
Task<ListingsPage> fetchFeedPage(Providers providers, FeedChoice choice, qint64 page);

extern const PagedList<ListingsPage, FeedChoice> feedProvider;  // grows while it is scrolled

// One numbered page at a time: the first again as soon as something else is chosen.
extern const Provider<qint64> feedPageNumberProvider;
struct NumberedFeed {
    FeedChoice choice;
    qint64 page = 1;
    bool operator==(const NumberedFeed&) const = default;
};
extern const Loader<ListingsPage, NumberedFeed> feedPageProvider;

extern const Loader<std::vector<PublicationModel>> flashSalesProvider, arrivalsProvider;  // the first few
