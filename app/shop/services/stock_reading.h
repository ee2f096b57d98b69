#pragma once

#include "app/shop/services/stock.h"

// How the stock to sell from is read. A large one takes a minute over a poor line, so each depot is read to its end
// once, and from then on only what has moved. What is known of a depot stays while another one is looked at.

constexpr qint64 articlesInPage = 100;

void learn(StockToSell& stock, const std::vector<ArticleStockModel>& articles);  // known ones stay where they are
SellableArticles inStock(const SellableArticles& all);

void readWholeStockAgain(const Providers& providers);  // what is known may be old
