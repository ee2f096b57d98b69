#pragma once

#include "app/kit/buttons.h"
#include "app/network/services/feed.h"

// The common parts of the market's pages: the tabs that lead from one to the other, and a frame around each.

enum class MarketTab { Listings, Search, Arrivals, Shops };
MarketTab feedTab(const FeedChoice& choice);

struct MarketPage {
    MarketTab tab;
    QString title, subtitle = {};
    View body;
    View build(Context& context) const;
};

void setFeedChoice(const Providers& providers, const FeedChoice& choice);

// Looks a model up, wherever it was read.
std::function<void()> searchOf(const Context& context, const QString& model);

// Asks the others for a model, in a listing of one's own. Nothing for who may not publish.
View wishButton(const Context& context, const QString& model, ButtonLook look = ButtonLook::Primary);

// A section of the market with a colour of its own, in a band across the page.
struct MarketShelf {
    QString title, subtitle, icon;
    QColor color;
    bool isTinted = false;  // the band, too
    std::function<void()> onAll = {};
    View content;
    View build(Context& context) const;
};

// --- what narrows the feed: all of these show and change the one choice that the feed and the search share

struct FeedFilterButton {  // tells it in short, and opens the rest
    std::function<void()> onFiltered = {};
    View build(Context& context) const;
};

View feedFilterChips(Context& context);  // each is taken away with a tap; nothing without any

struct FeedFilterColumn {  // beside the listings in a wide window
    class State;
    static OpenedPart open();
};

struct FeedOrderField {
    View build(Context& context) const;
};

// --- what the network looks for, pays and sells: every line of it leads to a search or to a listing

struct MarketNews {  // of today, one section open at a time
    class State;
    static OpenedPart open();
};

struct MarketTrends {  // of the season, likewise
    class State;
    static OpenedPart open();
};

// --- other shops, a tap on which opens their page, and what stands there when nothing is found

struct StockHolders {  // who has a model in stock, below its listings or instead of them
    QString model;
    bool areListingsFound = false;
    View build(Context& context) const;
};

struct NothingFound {  // in place of the listings, which the filters may hide
    FeedChoice choice;
    View build(Context& context) const;
};

struct ShopsToFollow {
    View build(Context& context) const;
};
