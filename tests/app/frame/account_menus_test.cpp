/*
 * Opens the account menu on its own, without the rest of the frame, and checks that a chosen look
 * is stored and that signing out needs a confirmation.
 */
#include "app/frame/frame_parts.h"

#include "engine/views/layout.h"
#include "engine/views/overlay.h"
#include "tests/app/core/core_fixture.h"
#include "tests/support/test_app.h"

namespace {

// The host gives the menu and its dialogs a layer to open in.
const View topBar = OverlayHost{Aligned{.x = 1, .y = 0, .child = AccountMenu{}}};

}  // namespace

using AccountMenuTest = CoreTest;

TEST_F(AccountMenuTest, ChangesHowTheProgramLooks) {
    TestApp app{topBar, providers};
    const auto open = [&] {
        app.tap("Mon compte");
        app.tap("Apparence…");
    };
    // Each choice closes the dialog, so it is opened anew; the first choice must survive the
    // second.
    for (const char* choice : {"Sombre…", "iOS…"}) {
        open();
        EXPECT_FALSE(app.isSelected(choice));
        app.tap(choice);
        EXPECT_TRUE(app.hides("Luminosité"));
    }
    EXPECT_EQ(keyStore.texts["tolvi_apparence"], "sombre");
    EXPECT_EQ(keyStore.texts["tolvi_style"], "ios");
    open();
    EXPECT_TRUE(app.isSelected("Sombre…"));
    EXPECT_TRUE(app.isSelected("iOS…"));
    EXPECT_FALSE(app.isSelected("Tolvi…"));
}

TEST_F(AccountMenuTest, AsksBeforeOneSignsOut) {
    signIn();
    TestApp app{topBar, providers};
    // Cancelling comes first: the check at the top of the second round shows that the user is
    // still signed in.
    for (const char* answer : {"Annuler", "Se déconnecter"}) {
        EXPECT_TRUE(isSignedIn());
        app.tap("Mon compte");
        app.tap("Se déconnecter");
        EXPECT_TRUE(app.shows("Vous devrez ressaisir votre code secret."));
        app.tap(answer);
    }
    EXPECT_TRUE(app.waitUntil([&] { return !isSignedIn(); }));
}
