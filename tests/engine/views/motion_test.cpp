/*
 * Drives animations by hand through a ManualClock and compares positions, sizes and pixels at
 * chosen moments. The first test asks a bare Motion for its position; the others show views in a
 * TestApp and look at what was built, where a text stands or what colour a pixel has. The clock
 * must exist before the motion starts, and a new target shows its first effect only once the clock
 * is moved on. The last test needs no clock, because scaling there is a matter of layout.
 */
#include "engine/views/motion.h"

#include <QAbstractButton>

#include "engine/views/layout.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

TEST(Motion, TurnsRoundFromWhereItStands) {
    ManualClock clock;
    int ticks = 0;
    Motion drawer{[&] { ++ticks; }};
    drawer.run(320ms);
    clock.advance(160ms);
    EXPECT_NEAR(drawer.position(), 0.5, 0.03);
    EXPECT_NEAR(Curve::easeInOutCubic.at(0.5), 0.517, 0.001);
    // From about 0.517, a quarter of the full 420ms already covers about half of the way that is
    // left.
    drawer.runBack(420ms);
    clock.advance(105ms);
    EXPECT_NEAR(drawer.position(), 0.25, 0.06);
    clock.advance(1s);
    EXPECT_EQ(drawer.position(), 0);
    EXPECT_FALSE(drawer.isRunning());

    // Each leg takes 100ms, so 350ms ends halfway through the fourth.
    drawer.swing(100ms);
    clock.advance(350ms);
    EXPECT_NEAR(drawer.position(), 0.5, 0.1);
    // Setting a position also ends the swing: no tick may follow, however long the clock runs.
    drawer.set(0.8);
    const int before = ticks;
    clock.advance(1s);
    EXPECT_EQ(drawer.position(), 0.8);
    EXPECT_EQ(ticks, before);

    // With reduced motion the run is at its end at once, without the clock moving.
    reduceMotion(true);
    drawer.run(320ms);
    EXPECT_EQ(drawer.position(), 1);
    // The setting isn't part of the drawer, so it would outlast this test.
    reduceMotion({});
}

TEST(Motion, EasesAValueWithoutBuildingWhatLiesAround) {
    ManualClock clock;
    int around = 0;
    double width = 0;
    TestApp app{nullptr};
    const auto show = [&](double wanted) {
        // The outer builder counts itself in around, while the inner one notes each eased width.
        // Three calls of show must leave around at 3, though width has changed many times.
        app.show(Measured{[&, wanted](Context&, QSizeF) -> View {
            ++around;
            return Eased<double>{wanted, [&](double now) { return width = now, Box{.width = now, .height = 10}; }};
        }});
    };
    show(100);
    EXPECT_EQ(width, 100);
    show(200);
    clock.advance(100ms);
    const double midway = width;
    EXPECT_GT(midway, 120);
    EXPECT_LT(midway, 190);
    show(0);
    EXPECT_NEAR(width, midway, 1);  // it turns round without a jump
    clock.advance(1s);
    EXPECT_EQ(width, 0);
    EXPECT_EQ(around, 3);
}

namespace {

// Searches the parts depth first for the text, which must be on the stage. The result is in window
// coordinates.
double topOf(const QString& text, TestApp& app) {
    app.texts();  // lets everything settle
    const std::function<const Part*(const Part&)> find = [&](const Part& part) -> const Part* {
        if (part.spokenText() == text) return &part;
        for (const Part* child : part.children())
            if (const Part* found = find(*child)) return found;
        return nullptr;
    };
    return find(app.stage().root())->boundsInWindow().top();
}

}  // namespace

TEST(Motion, ABlockGrowsWithItsContentAndPushesWhatFollows) {
    ManualClock clock;
    TestApp app{nullptr};
    const auto show = [&](double height) {
        // One animated block within another: together they must still settle within 240ms, not one
        // after the other.
        const View inner = AnimatedHeight{.child = Box{.width = 50, .height = height}};
        app.show(Column{.across = Across::Start, .children = {AnimatedHeight{.child = inner}, Text{"Suite"}}});
    };
    show(40);
    EXPECT_EQ(topOf("Suite", app), 40);
    show(140);
    EXPECT_EQ(topOf("Suite", app), 40);
    clock.advance(110ms);
    EXPECT_GT(topOf("Suite", app), 60);
    EXPECT_LT(topOf("Suite", app), 135);
    clock.advance(130ms);
    EXPECT_EQ(topOf("Suite", app), 140);
    show(0);
    clock.advance(240ms);
    EXPECT_EQ(topOf("Suite", app), 0);
}

TEST(Motion, AFadedPartStaysAliveAndIsShownWhereItStands) {
    ManualClock clock;
    int taps = 0;
    TestApp app{nullptr};
    const auto show = [&](Layer layer) {
        layer.child = Tap{.onTap = [&] { ++taps; },
                          .child = Box{.width = 100, .height = 100, .fill = QColor{Qt::black}, .child = Text{"Payer"}}};
        app.show(Box{.fill = QColor{Qt::white}, .child = Aligned{0, 0, layer}});
    };
    // White gives 0, black 255, and black at half opacity over white about 128.
    const auto darkness = [&](int x, int y) { return 255 - app.picture().pixelColor(x, y).lightness(); };
    show({});
    const QWidget* button = app.stage().findChild<QAbstractButton*>();
    show({.opacity = 0.5, .scale = 0.5, .shift = {200, 0}});
    // The same widget as before: changing the layer must not build its child anew.
    EXPECT_EQ(app.stage().findChild<QAbstractButton*>(), button);
    // Half size around the middle leaves 25 to 75, and the shift makes that 225 to 275.
    EXPECT_NEAR(darkness(250, 50), 128, 2);
    EXPECT_EQ(darkness(210, 50), 0);  // smaller around its middle
    EXPECT_EQ(darkness(50, 50), 0);
    app.tap("Payer");
    EXPECT_EQ(taps, 1);
    const auto circle = [](QPointF center, double radius) {
        return Corners{radius}.path({center - QPointF{radius, radius}, center + QPointF{radius, radius}});
    };
    show({.clip = [&](const QRectF& bounds) { return circle(bounds.center(), 50); }});
    // 45 pixels from the centre, so within the radius of 50; the corner at (3, 3) is about 66
    // away.
    EXPECT_EQ(darkness(50, 95), 255);
    EXPECT_EQ(darkness(3, 3), 0);
    show({.clip = [&](const QRectF& bounds) { return circle(bounds.center(), 0); }});
    EXPECT_EQ(darkness(50, 95), 0);

    show({.scale = 2, .origin = {0, 0}, .shift = {-60, 0}});
    // Doubled from its left edge and shifted, the box reaches from -60 to 140.
    EXPECT_GT(darkness(130, 50), 200) << "whole, though it has moved away";
}

TEST(Motion, ACardIsShownSmallerButPicturedInFull) {
    Context card;
    const View content = Measured{[&](Context& context, QSizeF) -> View {
        card = context;
        return Box{.width = 360, .height = 450, .fill = QColor{Qt::black}, .child = Tap{.child = Text{"Prix"}}};
    }};
    TestApp app{Box{.fill = QColor{Qt::white},
                    .child = Aligned{0, 0, Box{.maxWidth = 220, .maxHeight = 300, .child = Fitted{content}}}}};
    const QImage screen = app.picture();
    // The width decides the scale: 220 / 360 is less than 300 / 450, so the card becomes 220 by
    // 275.
    EXPECT_EQ(screen.pixelColor(217, 272), QColor{Qt::black});
    EXPECT_EQ(screen.pixelColor(222, 100), QColor{Qt::white});
    EXPECT_EQ(screen.pixelColor(100, 277), QColor{Qt::white});
    // Taken from the context inside Fitted, so the scale on screen doesn't count: 3 times 360 by
    // 450.
    const QImage picture = pictureOf(card, 3).toImage();
    EXPECT_EQ(picture.size(), QSize(1080, 1350));
    EXPECT_EQ(picture.pixelColor(1078, 1348), QColor{Qt::black});
}
