#include "engine/views/scroll.h"

#include "engine/views/box.h"
#include "engine/views/layer.h"
#include "engine/views/layout.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

namespace {

View lines(int count, double height = 20) {
    return Rows{.count = count, .row = [height](int i) -> View {
                    return Box{.height = height, .child = Text{QString{"Ligne %1"}.arg(i)}};
                }};
}

}  // namespace

TEST(Scroll, RowsAreThereHoweverTheyComeIntoSight) {
    ManualClock clock;
    const auto screen = [](double above) -> View {
        return Scroll{
            .child = Column{.across = Across::Stretch, .children = {Box{.height = above}, Layer{.child = lines(500)}}}};
    };
    TestApp app{screen(2000), {}, {300, 400}};
    app.patience = 0ms;
    app.show(screen(0));
    EXPECT_TRUE(app.shows("Ligne 19")) << "what stood above has gone";
    app.resize({300, 1200});
    EXPECT_TRUE(app.shows("Ligne 59")) << "the window has grown";
    app.show(screen(2000));
    app.scrollTo("Ligne 0");
    EXPECT_TRUE(app.shows("Ligne 3")) << "they stand on a layer, far down";
}

TEST(Scroll, AsksForMoreAgainWhenTheListHasBegunAnew) {
    int asked = 0;
    const auto list = [&asked](int count) -> View {
        return Scroll{.onNearEnd = [&asked] { ++asked; }, .nearEnd = 100, .child = lines(count)};
    };
    TestApp app{list(20), {}, {300, 400}};
    EXPECT_EQ(asked, 1);
    app.show(list(40));
    EXPECT_EQ(asked, 1) << "there is enough for now";
    app.show(list(20));
    EXPECT_EQ(asked, 2);
}

TEST(Scroll, CardsBesideEachOtherAreAsTallAsTheTallest) {
    const auto card = [](const QString& text) -> View { return Box{.width = 100, .child = Text{text}}; };
    const View strip =
        Row{.gap = 8,
            .across = Across::Stretch,
            .children = {card("Court"), card("Un texte qui prend plusieurs lignes"), card("Court aussi")}};
    TestApp app{
        Scroll{.child = Column{.children = {Scroll{.direction = Qt::Horizontal, .child = strip}}}}, {}, {200, 400}};
    const Part* row = &app.stage().root();
    while (row->children().size() < 3) row = row->children().front();
    const double tallest = row->children()[1]->size().height();
    EXPECT_GT(tallest, 30);
    for (const Part* each : row->children()) EXPECT_EQ(each->size().height(), tallest);
}
