/*
 * Checks how views become parts on a stage: what is built again and when, which state survives a
 * change, where parts are laid out and how they are painted. Most tests show a view, run
 * stage.frame() so that builds and layout take place, then read the texts or areas of the part
 * tree. Tests with a TestApp act through labels instead, and those with tasks move time on with a
 * ManualClock. Small views with a State of their own serve as probes; they report through their
 * text, a global counter or a global list of events.
 */
#include <gmock/gmock.h>

#include <QAbstractButton>
#include <QSemaphore>
#include <QTest>

#include "engine/clock.h"
#include "engine/tasks.h"
#include "engine/views/box.h"
#include "engine/views/field.h"
#include "engine/views/lasting.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"
#include "engine/views/stage.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

using testing::ElementsAre;

namespace {

// Shared by the counters of every test, so a test that reads it sets it to zero after its first
// show.
int counterBuilds = 0;

struct Counter {
    QString name;
    class State;
};
class Counter::State : public ViewState<Counter> {
    View build(Context&) override {
        ++counterBuilds;
        // The count changes first, then the rebuild is asked for; the new text is there after the
        // next frame. A counter “b” tapped once reads “b1”.
        return Tap{.onTap = [this] { ++count_, rebuild(); }, .child = Text{view().name + QString::number(count_)}};
    }
    int count_ = 0;
};

// All texts shown, in reading order.
QStringList textsOf(const Part& part) {
    // Goes depth first: a child's own text comes before those within it. The text of the part
    // passed in is left out.
    QStringList texts;
    for (const Part* child : part.children()) {
        if (!child->spokenText().isEmpty()) texts << child->spokenText();
        texts << textsOf(*child);
    }
    return texts;
}

// Counts in the order of findChildren(). There has to be a button at that index, as at() requires
// it.
QAbstractButton* button(Stage& stage, int index) { return stage.findChildren<QAbstractButton*>().at(index); }

}  // namespace

TEST(Views, AChangeBuildsItsPartOnlyAndPartsKeepTheirStateWhenOthersComeOrGo) {
    Stage stage;
    stage.resize(400, 300);
    // The ids serve as keys and give the names: 0 is “a”, 2 is “c”. The counter at the end has no
    // key, so it shows what happens to a part that is known by its place and type alone.
    const auto showInOrder = [&](std::vector<quint64> ids) {
        Column column;
        for (const quint64 id : ids) column.children.push_back(keyed(id, Counter{QChar(u'a' + char16_t(id))}));
        column.children.push_back(Counter{"last"});
        stage.show(column);
        stage.frame();
    };
    showInOrder({0, 1, 2});
    // The first show has built all four counters; from here on the builds caused by the tap are
    // counted alone.
    counterBuilds = 0;
    button(stage, 1)->click();
    stage.frame();
    EXPECT_EQ(counterBuilds, 1);
    button(stage, 3)->click();
    stage.frame();
    EXPECT_EQ(textsOf(stage.root()), (QStringList{"a0", "b1", "c0", "last1"}));

    // “a” goes, and “c” moves from the third place to the first. “b” keeps its 1 through its key,
    // and the last one keeps its own without a key, though it moves up from the fourth place to
    // the third.
    showInOrder({2, 1});
    EXPECT_EQ(textsOf(stage.root()), (QStringList{"c0", "b1", "last1"}));
}

namespace {

// A block of a known size.
View block(double width, double height = 10) { return Box{.width = width, .height = height}; }

// A case holds one view and the areas expected of its innermost parts. Their order is that of the
// tree, which needn't be the order on screen.
struct LayoutCase {
    const char* name;
    View view;
    std::vector<QRectF> areas;  // of the blocks, in order, within a room of 200 by 100
};

// A part without children counts as a block; whatever wraps it is passed over. A block that was
// given a child would therefore report the child's area instead of its own.
void collectAreas(const Part& part, std::vector<QRectF>& areas) {
    if (part.children().empty()) areas.push_back(part.boundsOnHost());
    for (const Part* child : part.children()) collectAreas(*child, areas);
}

}  // namespace

TEST(Views, LastingPartsGoOnWhenTheViewsAroundThemAreReplaced) {
    // The same lasting view is put into both layouts. It holds a counter and a field, so that a
    // count, a typed text and the focus can be followed from one layout to the other.
    const View note = lasting("note", Column{.children = {Counter{"note"}, Field{.spokenLabel = "Note"}}});
    const View narrow = Column{.children = {Text{"narrow"}, Scroll{.child = note}}};
    TestApp app{Row{.children = {Box{.padding = 20, .child = note}, Text{"wide"}}}};
    app.tap("note0");
    app.type("Note", "à rappel");
    app.show(narrow);
    EXPECT_TRUE(app.shows("narrow"));
    EXPECT_TRUE(app.shows("note1"));
    // No field is named here: the letters go wherever the focus is. They reach the note only if
    // its field kept the focus during the move.
    app.type("er");
    EXPECT_EQ(app.valueOf("Note"), "à rappeler") << "it keeps the focus, too";
    // The wide layout had a padding of 20 around the note. An x of 0 shows that the field was
    // placed anew and didn't just stay where it was.
    const Part* found = app.stage().findInFront([](Part& part) { return part.shows(typeid(Field)); });
    ASSERT_TRUE(found);
    EXPECT_EQ(found->boundsInWindow().x(), 0);

    // A key put around the page leaves the note as it is. Going from key 1 to key 2 makes it
    // another page, whose counter begins at 0 again.
    app.show(keyed(1, narrow));
    EXPECT_TRUE(app.shows("note1"));
    app.show(keyed(2, narrow));
    EXPECT_TRUE(app.shows("note0")) << "another page has a note of its own";
}

TEST(Views, ShareRoom) {
    // The first case leaves 200 - 30 - 2 * 10 = 150, shared 1 to 3 as 37.5 and 112.5; the second
    // block starts at 30 + 10 = 40, the third at 40 + 37.5 + 10 = 87.5. Where 300 meet a room of
    // 200, priority 0 gives up the whole 100. Three tiles need 3 * 60 + 2 * 10 = 200 and just fit,
    // so the fourth begins a line at 10, with no row gap set. The pinned one ends 5 beyond the
    // right edge: 50 + 5 - 12 = 43.
    const LayoutCase cases[] = {
        {"expanded ones share what is left",
         Row{.gap = 10, .children = {block(30), Expanded{block(1), 1}, Expanded{block(1), 3}}},
         {{0, 0, 30, 10}, {40, 0, 37.5, 10}, {87.5, 0, 112.5, 10}}},
        {"the lower priority gives way first",
         Row{.children = {Shrinking{block(150), 1}, Shrinking{block(150), 0}}},
         {{0, 0, 150, 10}, {150, 0, 50, 10}}},
        {"all as tall as the tallest",
         Row{.across = Across::Stretch, .children = {block(20), Box{.width = 20, .minHeight = 40}, Box{.width = 20}}},
         {{0, 0, 20, 40}, {20, 0, 20, 40}, {40, 0, 20, 40}}},
        {"where there is no end, nobody gives way and nobody expands",
         Scroll{.direction = Qt::Horizontal, .child = Row{.children = {Shrinking{block(30)}, Expanded{block(20)}}}},
         {{0, 0, 30, 10}, {30, 0, 20, 10}}},
        {"nothing takes no gap",
         Row{.gap = 10, .children = {block(20), nullptr, block(20)}},
         {{0, 0, 20, 10}, {30, 0, 20, 10}}},
        {"what doesn't fit begins another line",
         Wrap{.gap = 10, .rowGap = 5, .children = {block(90), block(90), block(90)}},
         {{0, 0, 90, 10}, {100, 0, 90, 10}, {0, 15, 90, 10}}},
        {"as many tiles as fit, equally wide",
         Grid{.tileWidth = 60, .gap = 10, .children = {block(1), block(1), block(1), block(1)}},
         {{0, 0, 60, 10}, {70, 0, 60, 10}, {140, 0, 60, 10}, {0, 10, 60, 10}}},
        {"pinned ones hang where they are told",
         Stack{.children = {block(50, 50), Pinned{.top = -5, .right = -5, .child = block(12, 12)}}},
         {{0, 0, 50, 50}, {43, -5, 12, 12}}},
    };
    for (const LayoutCase& each : cases) {
        SCOPED_TRACE(each.name);
        Stage stage;
        stage.resize(200, 100);
        // Aligned lets the view take its own size at the top left. Blocks 10 tall stay so,
        // although the stage is 100 tall.
        stage.show(Aligned{0, 0, each.view});
        stage.frame();
        std::vector<QRectF> areas;
        collectAreas(stage.root(), areas);
        EXPECT_EQ(areas, each.areas);
    }
}

TEST(Views, OnlyRowsInSightAreBuiltAndScrollingBuildsTheNext) {
    Stage stage;
    stage.resize(200, 100);
    // The view is given this control and the test asks it afterwards, so both have to speak of the
    // same scroll position.
    const ScrollControl control;
    int nearEnd = 0;
    stage.show(Scroll{.control = control,
                      .onNearEnd = [&] { ++nearEnd; },
                      .child = LazyColumn{.count = 1000, .row = [](int i) -> View {
                                              return Box{.height = 20, .child = Text{QString::number(i)}};
                                          }}});
    stage.frame();
    // Five rows of 20 fill the 100 in sight. The limit of 40 leaves room for some built ahead, yet
    // is far from 1000.
    EXPECT_LT(textsOf(stage.root()).size(), 40);
    // The rows are 1000 * 20 = 20000 tall; less the 100 in sight, the furthest position is 19900.
    // Rows not built yet have to be counted in.
    EXPECT_EQ(control.end(), 19900);

    // Position 10000 begins with row 10000 / 20 = 500. The jump shows in the tree after the next
    // frame.
    control.jumpTo(10000);
    stage.frame();
    EXPECT_TRUE(textsOf(stage.root()).contains("500"));
    EXPECT_LT(textsOf(stage.root()).size(), 40);
    EXPECT_EQ(nearEnd, 0);
    // This is 50 before the end, near enough to be told; the middle of the list wasn't.
    control.jumpTo(19850);
    stage.frame();
    EXPECT_EQ(nearEnd, 1);
}

namespace {

// Tells its surroundings when it goes, as a field that is being filled in may.
struct Farewell {
    std::function<void()> onClosed;
    class State;
};
// closed() reads view(), so the settings have to be there still while the part is being closed.
class Farewell::State : public ViewState<Farewell> {
    void closed() override { view().onClosed(); }
    View build(Context&) override { return Text{"Au revoir"}; }
};

// Notes the order in which things end. openAndClose() empties it before each run.
QStringList events;

struct Host {
    std::function<void()> onDone;
    class State;
};
// Its destructor tells when the state itself goes, which may be well after its part has left the
// stage: a task begun in opened() still needs it.
class Host::State : public ViewState<Host> {
public:
    ~State() override { events << "host gone"; }

private:
    void opened() override {
        if (view().onDone) start(finish(this));
    }
    View build(Context&) override {
        return Farewell{[] { events << "child closed"; }};
    }
    // The task goes through self after the delay, when the view has long been replaced. The state
    // and its settings must therefore last until the task has ended.
    static Task<void> finish(State* self) {
        co_await delay(1s);
        self->view().onDone();
    }
};

}  // namespace

TEST(Views, AStateOutlivesItsChildrenAndKeepsItsSettingsForItsTasks) {
    ManualClock clock;
    const auto openAndClose = [&clock](const Host& host) {
        events.clear();
        Stage stage;
        stage.show(host);
        stage.frame();
        // Closes the host before its second is over. Without a task it goes at once; with one it
        // has to wait for clock.advance().
        stage.show(nullptr);
        clock.advance(1s);
        // The list is copied before the stage is destroyed, so anything that ended only with the
        // stage would be missing from it.
        return events;
    };
    EXPECT_EQ(openAndClose({}), (QStringList{"child closed", "host gone"}));
    EXPECT_EQ(openAndClose({[text = QString{"done"}] { events << text; }}),
              (QStringList{"child closed", "done", "host gone"}));
}

namespace {

struct Sending {
    class State;
};
// Two tasks mark the same flag at once. The first to end must not clear it while the other still
// runs: at 1.5 s one is left and the flag stands, at 2.5 s both are over.
class Sending::State : public ViewState<Sending> {
    void opened() override { start(send(1s)), start(send(2s)); }
    Task<void> send(Millis time) {
        // The mark lasts as long as this local, which is until the coroutine ends, also when it
        // ends by an exception.
        const auto busy = markMeanwhile(isSending_);
        co_await delay(time);
    }
    View build(Context&) override { return Text{isSending_ ? "Envoi…" : "Envoyé"}; }
    bool isSending_ = false;
};

}  // namespace

TEST(Views, AMarkStaysUntilTheLastOfItsTasksHasEnded) {
    ManualClock clock;
    TestApp app{Sending{}};
    clock.advance(1500ms);
    EXPECT_TRUE(app.shows("Envoi…"));
    clock.advance(1s);
    EXPECT_TRUE(app.shows("Envoyé"));
}

namespace {

// Finds out only while it is laid out that it has to be built again.
struct Restless {
    class State;
};
// The rebuild is asked for from within the layout, where the size is known. It stops by itself:
// the first 19 passes ask for another, the twentieth doesn't and shows “20”.
class Restless::State : public ViewState<Restless> {
    View build(Context&) override {
        return Measured{[this](Context&, QSizeF) -> View {
            if (++builds_ < 20) rebuild();
            return Text{QString::number(builds_)};
        }};
    }
    int builds_ = 0;
};

// Asks for another build whenever it is built.
struct Endless {
    class State;
};
// Never comes to rest, so a stage that built until nothing was left to do would hang here and its
// neighbours would wait for ever.
class Endless::State : public ViewState<Endless> {
    View build(Context&) override {
        rebuild();
        return Text{"Encore"};
    }
};

struct Failing {
    class State;
};
class Failing::State : public ViewState<Failing> {
    void opened() override { throw std::runtime_error{"no such thing"}; }
    View build(Context&) override { return Text{"Échec"}; }
};

}  // namespace

TEST(Views, WhatAPartDoesWrongStaysItsOwn) {
    // Static, because a message handler is a plain function pointer and its lambda can't capture
    // anything.
    static QString logged;
    const auto before = qInstallMessageHandler([](QtMsgType, const auto&, const QString& text) { logged += text; });
    Stage stage;
    stage.show(Column{.children = {Restless{}, Endless{}, Failing{}, Text{"Le reste"}}});
    stage.frame();
    // The first text belongs to the restless part. It may take more than one frame to reach 20, so
    // the event loop runs meanwhile.
    EXPECT_TRUE(QTest::qWaitFor([&] { return textsOf(stage.root()).front() == "20"; }));
    qInstallMessageHandler(before);
    EXPECT_THAT(logged.toStdString(), testing::HasSubstr("no such thing"));
    EXPECT_EQ(textsOf(stage.root()).back(), "Le reste");
}

namespace {

const Provider<int> shares{[](Ref&) { return 1; }};
// A view without a state of its own: watch() has it built again when the number changes. Zero
// throws before the division, so that build yields no view.
struct SharedBill {
    View build(Context& context) const {
        const int count = context.watch(shares);
        if (count == 0) throw std::runtime_error{"nobody pays"};
        return Column{.children = {Text{QString{"%1 F chacun"}.arg(600 / count)}, Field{.spokenLabel = "Note"}}};
    }
};

}  // namespace

TEST(Views, ABuildThatFailsLeavesTheLastGoodOneWithWhatWasTyped) {
    TestApp app{SharedBill{}};
    app.type("Note", "Awa Diop");
    // Qt's own handler takes the message of the failing build; the handler from before comes back
    // afterwards.
    const auto before = qInstallMessageHandler(nullptr);
    // From 1 to 0 the build throws and the old 600 / 1 stays on show. With 2 it succeeds again and
    // gives 300, and the field is still the one that was typed into.
    app.providers().set(shares, 0);
    EXPECT_TRUE(app.shows("600 F chacun"));
    qInstallMessageHandler(before);
    app.providers().set(shares, 2);
    EXPECT_TRUE(app.shows("300 F chacun"));
    EXPECT_EQ(app.valueOf("Note"), "Awa Diop");
}

TEST(Views, ATextBelowAGradientStandsWhereItWouldBelowAColour) {
    Stage stage;
    stage.resize(200, 200);
    const auto belowFill = [&stage](const QBrush& fill) {
        const View content = Column{.children = {Box{.width = 200, .height = 20, .fill = fill}, Text{"Awa Diop"}}};
        stage.show(Column{.children = {Box{.height = 50}, Scroll{.child = content}}});
        stage.frame();
        // The box above takes 50 and the fill 20, so the copy begins at 70, just below the fill.
        // Text is compared there, not the fills, which differ.
        return stage.grab().toImage().copy(0, 70, 200, 130);
    };
    QLinearGradient gradient{0, 0, 0, 1};
    gradient.setCoordinateMode(QGradient::ObjectMode);
    EXPECT_EQ(belowFill(gradient), belowFill(Qt::red));
}

TEST(Views, WhatALaterLayerPaintsIsSeenAboveAButton) {
    Stage stage;
    stage.resize(100, 100);
    int taps = 0;
    const View photo = Tap{.onTap = [&taps] { ++taps; }, .child = Box{.width = 100, .height = 100, .fill = Qt::gray}};
    // The point 20, 20 lies within the badge, which covers 10 to 30 both ways. The second call
    // changes nothing but its colour, so an old picture of it would be noticed.
    const auto withBadge = [&](const QColor& fill) {
        stage.show(
            Stack{{photo, Pinned{.left = 10, .top = 10, .child = Box{.width = 20, .height = 20, .fill = fill}}}});
        stage.frame();
        return stage.grab().toImage().pixelColor(20, 20);
    };
    EXPECT_EQ(withBadge(Qt::red), QColor{Qt::red});
    EXPECT_EQ(withBadge(Qt::green), QColor{Qt::green});
    // The stage's own show() takes a view and hides the one of QWidget, which therefore has to be
    // named.
    stage.QWidget::show();
    QTest::mouseClick(stage.childAt(20, 20), Qt::LeftButton);
    EXPECT_EQ(taps, 1) << "it lets clicks through";
}

TEST(Views, ATextDoesNotEndInALoneWord) {
    // The first width holds exactly three words, where plain breaking would leave “perdu” alone on
    // the second line. A narrower result shows that “cahier” went down as well.
    const auto sizeWithin = [](double width) { return measureText("Un vieux cahier perdu", {}, {}, width); };
    const double allButLast = measureText("Un vieux cahier", {}, {}).width();
    EXPECT_LT(sizeWithin(allButLast).width(), allButLast) << "“cahier” goes with “perdu”";
    EXPECT_EQ(sizeWithin(allButLast).height(), 2 * sizeWithin(1000).height());
}

TEST(Views, MarksStayWithTheirWords) {
    const std::pair<const char*, const char*> cases[]{
        {"Touchez « Oui", " »"}, {"Touchez ceci «", " Oui là"}, {"Il sort du stock", " ; il reste vendu"}};
    for (const auto& [line, rest] : cases) {
        // The line just fits, so the mark or word after it has to break off. If the break came
        // right there, the result would be as wide as the line; it is narrower because a word
        // moved down with its mark.
        const double width = measureText(line, {}, {}).width();
        EXPECT_LT(measureText(QString{line} + rest, {}, {}, width).width(), width) << line << rest;
    }
}

TEST(Views, ArePaintedWhileEveryThreadIsAtWork) {
    const int pieces = QThread::idealThreadCount();
    QSemaphore isPainted;
    std::atomic<int> tooLate = 0;
    for (int i = 0; i < pieces; ++i)
        start([](QSemaphore& isPainted, std::atomic<int>& tooLate) -> Task<void> {
            // Each piece holds its thread until the painting is done, or counts as 1 after ten
            // seconds. Painting that waited for a free thread would run into that limit.
            tooLate += co_await offLoop<int>([&isPainted] { return isPainted.tryAcquire(1, 10'000) ? 0 : 1; });
        }(isPainted, tooLate));
    QImage image{200, 200, QImage::Format_ARGB32_Premultiplied};
    QPainter painter{&image};
    paintBox(painter, image.rect(), QColor{0, 0, 0, 99}, {}, 8);  // Qt shares so large an area out
    isPainted.release(pieces);
    // The pieces still refer to the locals above, so the test waits for them before it returns.
    EXPECT_TRUE(QTest::qWaitFor([] { return !isWorkOffLoop(); }, 20'000));
    EXPECT_EQ(tooLate, 0);
}
