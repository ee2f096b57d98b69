/*
 * Pushes a pager sideways and checks which photo is left on the screen. The index belongs to the
 * test: onIndex changes it, and the pager is shown again with the new value.
 */
#include "engine/views/pager.h"

#include "engine/views/drag.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

TEST(Pager, TurnsByAPushAndSnapsUnlessLocked) {
    ManualClock clock;
    int index = 0;
    bool isLocked = false;
    const auto photo = [](int i) -> View {
        const View card =
            Tap{.onTap = [] {}, .child = Box{.width = 300, .height = 300, .child = Text{QString{"Photo %1"}.arg(i)}}};
        return Drag{.mayStart = [](QPointF) { return false; }, .child = card};  // isn't enlarged, so it can't be moved
    };
    const auto pager = [&]() -> View {
        return Pager{
            .index = index, .count = 3, .page = photo, .onIndex = [&](int i) { index = i; }, .isLocked = isLocked};
    };
    TestApp app{pager(), {}, {300, 300}};
    app.patience = 0ms;
    // Holds still before the drag and again before letting go, so that the distance decides and
    // not the speed. On a page 300 wide, 100 is too little and 200 turns it.
    const auto push = [&](int by) {
        app.hold(QString{"Photo %1"}.arg(index));
        clock.advance(500ms);
        app.drag({by, 0});
        clock.advance(500ms);
        app.letGo();
        clock.advance(300ms);
        app.show(pager());
        return app.texts();
    };
    EXPECT_EQ(push(-100), QStringList{"Photo 0"}) << "not far enough";
    EXPECT_EQ(push(-200), QStringList{"Photo 1"});
    isLocked = true;
    app.show(pager());
    EXPECT_EQ(push(-200), QStringList{"Photo 1"});
    isLocked = false;
    index = 2;
    app.show(pager());
    // Lets the move to the last page finish before it is pushed.
    clock.advance(300ms);
    EXPECT_EQ(push(-200), QStringList{"Photo 2"}) << "the last";
}
