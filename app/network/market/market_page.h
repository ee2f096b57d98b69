#pragma once

#include "app/kit/buttons.h"
#include "app/network/services/feed.h"
#include "engine/views/view.h"

// What the market's pages have in common: the tabs that lead from one to the other, and a frame around each.

enum class MarketTab { Listings, Search, Arrivals, Shops };
MarketTab feedTab(const FeedChoice& choice);

struct MarketPage {
    MarketTab tab;
    QString title, subtitle = {};
    View body;
    View build(Context& context) const;
};

void choose(const Providers& providers, const FeedChoice& choice);

// Looks a model up, wherever it was read.
std::function<void()> searchOf(const Context& context, const QString& model);

// Asks the others for a model, in a listing of one's own. Nothing for who may not publish.
View wishButton(const Context& context, const QString& model, ButtonLook look = ButtonLook::Primary);

AppButton wayToAll(const QString& title, std::function<void()> onTap);

// A section of the market with a colour of its own.
struct MarketShelf {
    QString title, subtitle, icon;
    QColor color;
    std::function<void()> onAll = {};
    View content;
    View build(Context& context) const;
};
