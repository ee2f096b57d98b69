/*
 * Drives the actions menu by taps and by keys, and checks which action runs and that the menu is
 * gone afterwards.
 */
#include "app/kit/popovers.h"

#include "engine/views/layout.h"
#include "tests/app/kit/kit_app.h"

TEST(ActionsMenu, ClosesBeforeItActs) {
    const auto inTheMiddle = [](const ActionsMenuButton& menu) {
        return inWindow(Aligned{.child = Row{.children = {menu}}});
    };
    QString chosen;
    // The label is copied into the action, which runs after this call has returned.
    const auto choose = [&](const QString& label) { return [&chosen, label] { chosen = label; }; };
    const std::vector<Action> actions{{"Échéance", "calendar", choose("Échéance")},
                                      {"Annuler la dette", "trash-2", choose("Annuler")}};
    TestApp app{inTheMiddle({actions})};
    app.tap("Actions");
    app.tap("Échéance");
    EXPECT_EQ(chosen, "Échéance");
    EXPECT_TRUE(app.hides("Annuler la dette"));
    // Return opens the menu with its first entry ready, so a single Down reaches the second.
    app.press("Tab, Return, Down");  // from the first, which is ready at once
    app.press("Return");
    EXPECT_EQ(chosen, "Annuler");
    app.press("Return, End, Home, Return");
    EXPECT_EQ(chosen, "Échéance");
    app.press("Return, End, Return");
    EXPECT_EQ(chosen, "Annuler");
}
