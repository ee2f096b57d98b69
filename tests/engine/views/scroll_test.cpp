/*
 * Checks how scrolling views behave on a stage: which rows are there, what keeps its place when
 * something above it changes, and how wheel, keys and focus move the offset. A test puts a view
 * into a TestApp of known size, alters it by showing another view or by input, then reads the
 * texts, the parts or the offset. Where a ScrollControl is used, the test holds it and hands it to
 * the views, so it carries the position from one to the next. Many expected numbers follow from
 * row height times count, less the height of the window.
 */
#include "engine/views/scroll.h"

#include <QAbstractButton>
#include <QTest>
#include <QWheelEvent>

#include "engine/views/box.h"
#include "engine/views/field.h"
#include "engine/views/layer.h"
#include "engine/views/layout.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

namespace {

// Rows of one known height let the tests reckon what is in sight: at 20 each, a window of 400
// holds 20 rows, and 50 rows make 1000. The row function copies the height, since it is called
// after this function has returned.
View lines(int count, double height = 20) {
    return LazyColumn{.count = count, .row = [height](int i) -> View {
                          return Box{.height = height, .child = Text{QString{"Ligne %1"}.arg(i)}};
                      }};
}

}  // namespace

// Rows come into sight in three ways, none of them by plain scrolling: the box above shrinks from
// 2000 to 0, the window grows, and a list far down is scrolled to. With rows of 20, a window of
// 400 ends with row 19 and one of 1200 with row 59, so those are the last that must be there.
TEST(Scroll, RowsAreThereHoweverTheyComeIntoSight) {
    ManualClock clock;
    const auto screen = [](double above) -> View {
        return Scroll{.child = Column{.children = {Box{.height = above}, Layer{.child = lines(500)}}}};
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

// The red line is looked for in the first and the last pixel row of the window, at y 0 and y 399.
// The 50 rows make 1000, so the offset runs from 0 to 600: at 0 only the lower edge cuts something
// off, at 300 both do, and at 600 only the upper one.
TEST(Scroll, ALineTellsWhereItsChildGoesOn) {
    const ScrollControl control;
    TestApp app{Scroll{.control = control, .cut = {Qt::red}, .child = lines(50)}, {}, {300, 400}};
    const auto cuts = [&] {
        const QImage screen = app.picture();
        return std::pair{screen.pixelColor(9, 0) == QColor{Qt::red}, screen.pixelColor(9, 399) == QColor{Qt::red}};
    };
    EXPECT_EQ(cuts(), std::pair(false, true));
    control.jumpTo(control.end() / 2);
    EXPECT_EQ(cuts(), std::pair(true, true));
    control.jumpTo(control.end());
    EXPECT_EQ(cuts(), std::pair(true, false));
}

namespace {

// Messages of different heights, as in a long conversation.
View thread(int first, int end, const ScrollControl& control) {
    // The key is the id and not the index, because the index of a message shifts when older ones
    // are put before it: message 1000 has index 0 in a thread from 1000 on, but index 50 in one
    // from 950 on. Heights go from 20 to 109; for id 1000, 37000 % 90 is 10, which gives 30.
    const auto message = [first](int i) -> View {
        const int id = first + i;
        return keyed(id, Box{.height = 20.0 + id * 37 % 90, .child = Text{QString{"Message %1"}.arg(id)}});
    };
    return Scroll{.control = control, .startsAtEnd = true, .child = LazyColumn{.count = end - first, .row = message}};
}

// The first that is whole, and where it stands.
std::pair<QString, double> firstInSight(TestApp& app) {
    std::pair<QString, double> first{{}, 1e9};
    const std::function<void(const Part&)> look = [&](const Part& part) {
        const double top = part.boundsInWindow().top();
        if (!part.spokenText().isEmpty() && top >= 0 && top < first.second) first = {part.spokenText(), top};
        for (const Part* child : part.children()) look(*child);
    };
    // Only called for its effect on the stage, before the positions are read; its result isn't
    // used.
    app.texts();
    look(app.stage().root());
    return first;
}

}  // namespace

// The thread opens at its end and is then scrolled upwards, so that rows whose heights weren't
// needed before come in from above. Whatever is learned about them mustn't shift the rows already
// in sight.
TEST(Scroll, RowsInSightStayWhereTheyAreWhateverIsAboveThem) {
    const ScrollControl control;
    TestApp app{thread(1000, 6000, control), {}, {300, 400}};
    app.patience = 0ms;
    EXPECT_TRUE(app.shows("Message 5999"));
    for (int step = 0; step < 50; ++step) {
        auto expected = firstInSight(app);
        control.jumpTo(control.offset() - 10);
        // An offset that is 10 less moves the content 10 down. The check is left out when another
        // message has become the first whole one, as its place before the step isn't known.
        expected.second += 10;
        if (const auto now = firstInSight(app); now.first == expected.first) EXPECT_EQ(now, expected);
    }
    const auto before = firstInSight(app);
    // Now 50 older messages, 950 to 999, stand before the rest and 6000 comes after it. The view
    // is some 500 above its end here, so it must neither jump to the new message nor be pushed by
    // the older ones.
    app.show(thread(950, 6001, control));
    EXPECT_EQ(firstInSight(app), before) << "there are older ones and a new one";
    control.jumpTo(control.end());
    app.show(thread(950, 6002, control));
    EXPECT_TRUE(app.shows("Message 6001")) << "whoever is at the end follows it";
}

// The field starts at y 200, and whatever the box above gains has to go into the offset: with 260,
// 900 and 210 above, that is 60, 700 and 10. The box of 900 below leaves enough room to scroll, so
// that no expected offset lies beyond the end.
TEST(Scroll, AFieldStaysInItsPlaceWhileOneTypesWhateverComesAboveIt) {
    const ScrollControl control;
    const auto screen = [&](double above) -> View {
        const View field = Box{.height = 30, .child = Field{.hint = "Prix", .takesFocus = true}};
        return Scroll{.control = control,
                      .child = Column{.children = {Box{.height = above}, keyed("price", field), Box{.height = 900}}}};
    };
    TestApp app{screen(200), {}, {300, 400}};
    for (const double above : {260.0, 900.0, 210.0}) {
        app.show(screen(above));
        EXPECT_EQ(control.offset(), above - 200);
    }
}

// Twenty rows of 20 just fill the window, so the end is near at once and the first request comes
// without scrolling. Seventy rows make 1400, far more than is in sight at offset 0, so none comes
// then. Back at twenty, the list has to ask again although it did so before at that length.
TEST(Scroll, AsksForMoreAgainWhenTheListHasBegunAnew) {
    int asked = 0;
    const ScrollControl control;
    const auto list = [&](int count) -> View {
        return Scroll{.control = control, .onNearEnd = [&asked] { ++asked; }, .child = lines(count)};
    };
    TestApp app{list(20), {}, {300, 400}};
    EXPECT_EQ(asked, 1);
    app.show(list(70));
    EXPECT_EQ(asked, 1) << "there is enough for now";
    app.show(list(20));
    EXPECT_EQ(asked, 2);
    app.show(list(70));
    // The end lies at offset 1000, and both stops are close enough to ask. The count stays at 70
    // between them, so the second request shows that one unanswered request doesn't block the
    // next.
    for (const double offset : {450, 460}) {
        control.jumpTo(offset);
        app.texts();
    }
    EXPECT_EQ(asked, 4) << "the first time may have come to nothing";
}

// Turns the wheel down over the middle of a widget, by half a usual notch of 120. A parent gets
// the event if the widget doesn't take it, which lets one turn pass from a strip to the page
// around it.
static void turnWheel(QWidget& over) {
    const QPoint at = over.rect().center();
    QWheelEvent wheel{at, over.mapToGlobal(at), {}, {0, -60}, {}, {}, Qt::NoScrollPhase, false};
    QSpontaneKeyEvent::setSpontaneous(&wheel);  // or it would go no further than that
    // Calls notify() directly because sendEvent() would clear the spontaneous mark that has just
    // been set.
    qApp->notify(&over, &wheel);
}

// At one stop per row, twenty Tabs lead to row 19 and fifteen steps back to row 4. That row thus
// comes into sight from above, where the sticky head would cover it if only the edge of the
// scrolled area counted.
TEST(Scroll, ByTabOrWheelTheRightRowIsSeen) {
    Column rows;
    for (int i = 0; i < 40; ++i)
        rows.children.push_back(Tap{.onTap = [] {},
                                    .look = [i](const TapState& state) -> View {
                                        const QString text = state.isHovered ? "Ligne %1 sous la souris" : "Ligne %1";
                                        return Box{.width = 300, .height = 30, .child = Text{text.arg(i)}};
                                    }});
    const View head = Box{.height = 60, .fill = Qt::white, .child = Text{"Client"}};
    const View scroll = Scroll{.child = StickyHeader{.head = head, .body = rows}};
    TestApp app{Box{.padding = {0, 60, 0, 0}, .child = scroll}, {}, {300, 460}};
    for (int i = 0; i < 20; ++i) app.press("Tab");
    for (int i = 0; i < 15; ++i) app.press("Shift+Tab");
    const QWidget* row = app.stage().focusWidget();
    EXPECT_GE(row->mapTo(&app.stage(), QPoint{}).y(), 60) << "below the head";

    app.hover("Ligne 8");
    const auto rowWidgets = app.stage().findChildren<QAbstractButton*>();
    // The search gives an iterator to a pointer, hence the two stars. One row must be under the
    // mouse, which the hover before it sees to. The pointer itself doesn't move afterwards: row 9
    // comes to it and has to notice.
    turnWheel(**std::ranges::find_if(rowWidgets, &QWidget::underMouse));
    EXPECT_TRUE(app.shows("Ligne 9 sous la souris"));
}

// The checkbox lies more than 900 down in a window of 400. Having the focus isn't enough, so the
// visible region is checked too: it is empty for a widget that is scrolled out of sight.
TEST(Scroll, WhatEnterLeadsToIsSeen) {
    const View terms = Tap{.onTap = [] {}, .role = Role::CheckBox, .child = Text{"J’accepte"}};
    const Column form{.children = {Field{.hint = "Nom"}, Box{.height = 900}, terms}};
    TestApp app{Scroll{.child = SubmitOnEnter{nullptr, form}}, {}, {300, 400}};
    app.type("Nom", "Awa");
    app.press("Return");
    EXPECT_TRUE(app.focusIsOn("J’accepte"));
    EXPECT_FALSE(app.stage().focusWidget()->visibleRegion().isEmpty());
}

// The chip is 340 wide in a window of 300, so the strip can go 40 and no further. Three turns are
// more than it can use, and what it doesn't take has to reach the page.
TEST(Scroll, AStripFollowsTheWheelToItsEnd) {
    const ScrollControl strip, page;
    const View chips = Tap{.onTap = [] {}, .child = Box{.width = 340, .height = 30}};
    const Scroll row{.direction = Qt::Horizontal, .control = strip, .child = chips};
    TestApp app{Scroll{.control = page, .child = Column{.children = {row, Box{.height = 900}}}}, {}, {300, 400}};
    for (int i = 0; i < 3; ++i) turnWheel(*app.stage().findChild<QAbstractButton*>());
    EXPECT_EQ(strip.offset(), 40);
    EXPECT_GT(page.offset(), 0) << "then the page goes on";
}

// The long list runs far beyond the window, so the row that End leads to isn't near the ones in
// sight; the short one fits into it whole. The usual height of 30 differs from the real 20, so the
// keys can't rely on the estimate. Focus must stay on the second button of a row and not move to
// the taps around the list.
TEST(Scroll, KeysThatGoFarTakeAlongTheRowThatHasTheFocus) {
    const auto tap = [](const QString& label) -> View {
        return Tap{.onTap = [] {}, .child = Box{.height = 20, .child = Text{label}}};
    };
    const auto row = [&tap](int i) -> View {
        return Row{.gap = 20, .children = {tap(QString{"Vente %1"}.arg(i)), tap(QString{"Régler %1"}.arg(i))}};
    };
    for (const int count : {300, 4}) {
        const View page = Column{
            .children = {tap("Filtre"), LazyColumn{.count = count, .usualHeight = 30, .row = row}, tap("Suite")}};
        TestApp app{Scroll{.child = page}, {}, {300, 400}};
        app.tabTo("Régler 1");
        app.press("End");
        EXPECT_TRUE(app.focusIsOn(QString{"Régler %1"}.arg(count - 1)));
        app.press("PgUp, PgUp, PgDown");
        // PgUp twice and PgDown once come to one page up. From row 299 to 282 that is 17 rows or
        // 340, a little less than the window's 400. With four rows PgDown leads back to the last.
        EXPECT_TRUE(app.focusIsOn(count > 4 ? "Régler 282" : "Régler 3"));
        app.press("Home");
        EXPECT_TRUE(app.focusIsOn("Régler 0"));
    }
}

TEST(Scroll, CardsBesideEachOtherAreAsTallAsTheTallest) {
    const auto card = [](const QString& text) -> View { return Box{.width = 100, .child = Text{text}}; };
    const View strip =
        Row{.gap = 8,
            .across = Across::Stretch,
            .children = {card("Court"), card("Un texte qui prend plusieurs lignes"), card("Court aussi")}};
    TestApp app{
        Scroll{.child = Column{.children = {Scroll{.direction = Qt::Horizontal, .child = strip}}}}, {}, {200, 400}};
    // Goes down through the first children until a part has three, which is the row of cards. This
    // holds as long as each part on the way has at least one child.
    const Part* row = &app.stage().root();
    while (row->children().size() < 3) row = row->children().front();
    const double tallest = row->children()[1]->size().height();
    // More than 30 means that the long text really has wrapped; otherwise equal heights would
    // prove nothing.
    EXPECT_GT(tallest, 30);
    for (const Part* each : row->children()) EXPECT_EQ(each->size().height(), tallest);
}

// Of three rows one is empty, one 21 and one 22 high. The empty ones mustn't take a gap either, or
// the end would lie further down.
TEST(Scroll, RowsThatShowNothingTakeNoRoomAndLeaveTheOthersTheirHeights) {
    const ScrollControl control;
    TestApp app{Scroll{.control = control,
                       .child = LazyColumn{.count = 300,
                                           .gap = 2,
                                           .row =
                                               [](int i) {
                                                   return i % 3 ? View{Box{.height = 20.0 + i % 3,
                                                                           .child = Text{QString::number(i)}}}
                                                                : View{};
                                               }}},
                {},
                {300, 400}};
    // Stops one window height apart bring every row into sight once, so that the end rests on real
    // heights and not on estimates.
    for (int offset = 0; offset < 5000; offset += 400) {
        control.jumpTo(offset);
        app.texts();
    }
    // A hundred pairs with a gap of 2 after each row make 4700. The last gap falls away and the
    // window takes 400, which leaves 4298.
    EXPECT_EQ(control.end(), 100 * (21 + 2 + 22 + 2) - 2 - 400);
    EXPECT_TRUE(app.shows("299"));
}

// The box beside the list takes 482 of 500, so 18 are left and the texts wrap into very tall rows
// of uneven height, with 0 to 18 extra words. Learning a height can move the content and bring in
// other rows, so the list has to reach a state where further frames build nothing.
TEST(Scroll, AListSqueezedToAFewPixelsComesToRest) {
    const ScrollControl control;
    int rowsBuilt = 0;
    const auto words = [&rowsBuilt](int i) -> View {
        ++rowsBuilt;
        return Text{QString{"Ligne %1"}.arg(i) + QString{" mot"}.repeated(i * 6 % 19)};
    };
    const View list = Scroll{.control = control, .startsAtEnd = true, .child = LazyColumn{.count = 255, .row = words}};
    TestApp app{Row{.children = {Shrinking{Box{.height = 308, .child = list}}, Box{.width = 482, .height = 10}}},
                {},
                {500, 400}};
    const auto showFrames = [&app] {
        for (int i = 0; i < 5; ++i) {
            QCoreApplication::processEvents();
            app.stage().frame();
        }
    };
    for (const double share : {0.9, 0.2, 0.6, 0.4, 1.0}) {
        control.jumpTo(share * control.end());
        showFrames();
        // The first five frames may build rows while the list settles; the next five must not.
        const int before = rowsBuilt;
        showFrames();
        EXPECT_EQ(rowsBuilt, before);
    }
}

// While the pointer rests on the list, a row that goes leaves its place empty, so that a click
// meant for it doesn't hit the next. The place closes once the pointer has left, and at once when
// RowsAsked changes.
TEST(LazyColumn, KeepsTheOthersInTheirPlaceWhileARowGoesUnderThePointer) {
    QStringList settled;
    const auto list = [&settled](const std::vector<int>& debts, int asked) {
        // Holds its own copy of the debts, as it is called when the list is built and the argument
        // may be gone by then. The key comes from the debt, so a row is known again when its index
        // changes.
        const auto row = [&settled, debts](int i) {
            const QString name = QString{"Régler %1"}.arg(debts[i]);
            return keyed(quint64(debts[i] + 1),
                         Tap{.onTap = [&settled, name] { settled << name; }, .child = Text{name}});
        };
        return Provide<RowsAsked>{{asked}, Scroll{.child = LazyColumn{.count = int(debts.size()), .row = row}}};
    };
    ManualClock clock;
    TestApp app{list({1, 2, 3, 4}, 1), {}, {300, 400}};
    const auto click = [&app](QPoint at) {
        QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {}, at);
        app.press("Shift");
    };
    const QPoint second{20, 30};
    QCursor::setPos(app.stage().mapToGlobal(second));
    click(second);
    ASSERT_EQ(settled, QStringList{"Régler 2"});
    app.show(list({1, 3, 4}, 1));
    // The long wait rules out that the click is merely refused for following the last one too
    // soon; it has to meet an empty place.
    clock.advance(2s);
    click(second);
    EXPECT_EQ(settled.size(), 1) << "the next one hasn't come there";
    QCursor::setPos(app.stage().mapToGlobal(QPoint{-50, -50}));
    clock.advance(1s);
    EXPECT_TRUE(app.hides("Régler 2"));
    click(second);
    EXPECT_EQ(settled.last(), "Régler 3");

    QCursor::setPos(app.stage().mapToGlobal(second));
    // Debt 3 goes while the pointer is on it, as debt 2 did, but the number asked is now 2 instead
    // of 1, so nothing is held open.
    app.show(list({1, 4}, 2));
    EXPECT_TRUE(app.hides("Régler 3")) << "another search";

    app.show(list({1, 5, 4}, 2));
    click(second);
    EXPECT_EQ(settled.last(), "Régler 5") << "where one comes, none has gone";
}
