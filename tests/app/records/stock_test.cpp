#include "app/records/stock.h"

#include <gtest/gtest.h>

namespace {

TEST(ProductLabel, NamesModelAndStorageOnce) {
    const std::pair<const char*, const char*> cases[] = {
        {R"("modele":"A2403","stockage":128)", "iPhone 12 A2403 128 Go"},
        {R"("modele":" iphone 12 ","stockage":1,"unite_stockage":"To")", "iPhone 12 1 To"},
        {R"("modele":"  ")", "iPhone 12"},
        {R"("modele":null)", "iPhone 12"},
    };
    for (const auto& [keys, label] : cases) {
        const std::string json = std::string{R"({"id":7,"nom":"iPhone 12",)"} + keys + "}";
        EXPECT_EQ(formatProductLabel(readRecord<ProduitModel>(parseJson(json.c_str()))), label);
    }
    EXPECT_EQ(stockArticleLabel({}), "Modèle inconnu");
}

}  // namespace
