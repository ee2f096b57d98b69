/*
 * Checks two views that hide part of their content: a long text that is cut short, and a section
 * of details. Both are opened by a tap, while a change of width or a new value from the owner may
 * also alter what is shown.
 */
#include "app/kit/collapsible.h"

#include "engine/views/text.h"
#include "tests/support/test_app.h"

TEST(Collapsible, OffersMoreOnlyOfATextThatIsCut) {
    const QString text = "Vente de téléphones neufs et d’occasion, accessoires et pièces, réparation sur place.";
    TestApp app{ExpandableText{text}, {}, {200, 400}};
    app.tap("Voir la présentation en entier");
    EXPECT_TRUE(app.shows("Voir moins"));
    // At 1000 pixels the text fits, so there is nothing left to fold, even though it was opened
    // before.
    app.resize({1000, 400});
    EXPECT_TRUE(app.hides("Voir moins"));
}

TEST(Collapsible, TheOwnerMayOpenDetailsButNotCloseThem) {
    const auto section = [](bool isOpen) {
        return DetailsSection{.closedLabel = "Plus de détails",
                              .openLabel = "Moins de détails",
                              .isOpen = isOpen,
                              .child = Text{"Description"}};
    };
    TestApp app{section(false)};
    EXPECT_TRUE(app.hides("Description"));
    app.show(section(true));
    EXPECT_TRUE(app.shows("Description"));
    // The owner's false doesn't undo its earlier true. Otherwise a rebuild could shut the section
    // while somebody reads it; only a tap closes it.
    app.show(section(false));
    EXPECT_TRUE(app.shows("Description"));
    app.tap("Moins de détails");
    EXPECT_TRUE(app.hides("Description"));
}
