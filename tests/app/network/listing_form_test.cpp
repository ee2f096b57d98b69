/*
 * Tries the brand field inside a running app whose list of brands comes late, and a table of
 * reductions by percentage. A small host view keeps the choice outside the field, so the test
 * reads its own variable after typing or tapping.
 */
#include "app/network/parts/listing_form.h"
#include "app/kit/theme.h"
#include "app/network/services/listing_facts.h"
#include "engine/views/overlay.h"
#include "tests/support/shop_app.h"

// The fields of the form for listings.

namespace {

struct BrandForm {
    BrandChoice* brand;
    class State;
};
class BrandForm::State final : public ViewState<BrandForm> {
    View build(Context&) override {
        // The pointer leads to the test's variable. Without the rebuild the field would go on
        // showing the choice it was built with.
        const auto keep = [this](const BrandChoice& brand) {
            *view().brand = brand;
            rebuild();
        };
        return BrandField{{*view().brand, keep}};
    }
};

}  // namespace

TEST(BrandField, TakesAKnownBrandOrAnother) {
    ShopApp app;
    BrandChoice brand;
    // Free text must be taken even before the brands are there. The blank after "Blackview" is cut
    // from the choice but stays in the field, so "A55" typed next gives "Blackview A55".
    app.service.holdBack("GET /catalogue/marques");
    app.show(withTheme(chooseTheme(false, true), OverlayHost{BrandForm{&brand}}));
    app.type("Chargement des marques…", "Blackview ");
    EXPECT_EQ(brand, (BrandChoice{.nom = "Blackview"}));
    app.service.letGo();
    EXPECT_TRUE(app.waitUntil([&] { return app.valueOf("Nom de la marque") == "Blackview "; })) << "it stays in sight";
    app.type("A55");
    EXPECT_EQ(brand, (BrandChoice{.nom = "Blackview A55"})) << "the focus stays, too";
    app.tap("Oriva");
    EXPECT_EQ(brand, (BrandChoice{.id = 3}));
    EXPECT_TRUE(app.hides("Nom de la marque"));
    app.tap("Autre");
    EXPECT_EQ(brand, BrandChoice{});
    EXPECT_EQ(app.valueOf("Nom de la marque"), "");
}

TEST(Discounts, AreRoundedToWholeFrancs) {
    const struct {
        // 999 less 15 % is 849.15, hence 849. No reduction results from 0 or 91 %, from a price of
        // 0 or from a missing value, while 90 % still counts.
        std::optional<qint64> price, percent, reduced;
    } cases[]{{350'000, 15, 297'500}, {999, 15, 849},         {1'000, 90, 100}, {1'000, 0, {}},
              {1'000, 91, {}},        {std::nullopt, 15, {}}, {0, 15, {}},      {1'000, std::nullopt, {}}};
    for (const auto& [price, percent, reduced] : cases) EXPECT_EQ(reducedPrice(price, percent), reduced);
}
