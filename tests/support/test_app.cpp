/*
 * Shows views in a real window and works them as a person would, by the names and texts that they
 * speak. said() lists what is on the screen; checks search that list, while clicks go through
 * controlsCalled(), aim() and reach() to a free spot, which becomes `pointer_`. Waits let events
 * run and try again until a limit. Keys carry times from a clock of their own. Parts that were
 * found are good only until the views change.
 */
#include "tests/support/test_app.h"

#include <QAbstractButton>
#include <QAccessible>
#include <QApplication>
#include <QRegularExpression>
#include <QTest>
#include <QTimer>

#include "engine/views/scroll.h"
#include "engine/views/spoken.h"

namespace {

constexpr Millis personsPace = 200ms;  // from key to key

QString withPlainBlanks(QString text) {
    static const QRegularExpression blanks{"[\\s\\x{00A0}\\x{202F}]+"};
    return text.replace(blanks, " ");
}

bool matches(const QString& wanted, const QString& text) {
    if (text.isEmpty()) return false;
    const QString plainWanted = withPlainBlanks(wanted), plainText = withPlainBlanks(text);
    // Each “…” stands for any run of characters, even none: “Total … F” matches “Total 25 000 F”.
    // Without one the whole texts must be equal, apart from their kinds of blanks.
    if (plainWanted == plainText || !wanted.contains(u'…')) return plainWanted == plainText;
    QStringList known = plainWanted.split(u'…');
    for (QString& each : known) each = QRegularExpression::escape(each);
    return QRegularExpression{QRegularExpression::anchoredPattern(known.join(".*"))}.match(plainText).hasMatch();
}

// Faults that the program only logs end a test all the same.
QtMessageHandler nextHandler = nullptr;
void noteMessage(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    for (const char* fault : {"Action interrompue", "Icône inconnue"})
        if (type == QtWarningMsg && text.startsWith(fault)) ADD_FAILURE() << qPrintable(text);
    nextHandler(type, context, text);
}

// Scrolling lets go of rows that are out of sight.
bool revealIfShown(const Context& part) {
    if (part.isShown()) reveal(*part.part());
    return part.isShown();
}

bool isField(const Part& control) { return !qobject_cast<QAbstractButton*>(control.widget()); }

// Whether a click on `hit` reaches the control: what lies on it and takes clicks of its own doesn't count.
bool reaches(const QWidget* hit, const QWidget* control) {
    while (hit && hit != control && !qobject_cast<const QAbstractButton*>(hit)) hit = hit->parentWidget();
    // A label inside the control leads up to it and counts; a smaller button inside stops the
    // climb first, and a point with no widget gives false.
    return hit == control;
}

}  // namespace

// Something the screen says, with the control that it belongs to.
struct TestApp::Said {
    Part* part;
    Part* control;
    int depth;

    bool isCalled(const QString& name) const {
        return matches(name, part == control ? spokenName(*part) : part->spokenText());
    }
};

struct TestApp::Target {
    const Part* control = nullptr;
    QPoint at = {};
    const char* obstacle = nullptr;
};

// The time at which a key is pressed tells a scan gun from a person. Each key gets one of its own, so that a busy
// computer makes no difference.
class TestApp::KeyTimes : public QObject {
public:
    void pass(Millis pause) { now_ += pause; }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        // Overwrites the time in the event before the window handles it, so only pass() moves the
        // keys' clock. Press and release of one key share a time.
        if (event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease)
            static_cast<QKeyEvent*>(event)->setTimestamp(now_.count());
        return false;
    }

    Millis now_{1000};
};

TestApp::TestApp(View view, Providers providers, QSize size)
    : stage_{std::make_unique<Stage>(std::move(providers))}, keyTimes_{std::make_unique<KeyTimes>()} {
    // A second TestApp finds noteMessage already installed; keeping that as the next handler would
    // make it call itself without end.
    if (const auto before = qInstallMessageHandler(noteMessage); before != noteMessage) nextHandler = before;
    stage_->resize(size);
    stage_->show(std::move(view));
    // Stage's own show() takes a view, so the widget's is named in full. The window handle is
    // there only afterwards, and the filter below needs it.
    stage_->QWidget::show();
    stage_->windowHandle()->installEventFilter(keyTimes_.get());
    stage_->activateWindow();
    (void)QTest::qWaitForWindowActive(stage_.get());  // keys and focus wait for it
    settle();
}

TestApp::~TestApp() = default;

void TestApp::show(View view) {
    stage_->show(std::move(view));
    settle();
}

void TestApp::resize(QSize size) {
    stage_->resize(size);
    settle();
}

void TestApp::settle() {
    // processEvents() leaves deferred deletions alone, so they are sent by hand. What runs in one
    // round may post more, hence several.
    for (int round = 0; round < 3; ++round) {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCoreApplication::processEvents();
    }
}

bool TestApp::waitUntil(const std::function<bool()>& condition) {
    QDeadlineTimer limit{patience};
    QTimer waker;  // ends the last wait
    waker.start(patience);
    for (settle(); !condition(); settle()) {
        if (limit.hasExpired()) {
            patience = std::min<Millis>(patience, 1s);  // what has failed once isn't waited for as long again
            return false;
        }
        // Sleeps until something happens; the timer makes sure that something does, so that the
        // limit is looked at again.
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return true;
}

// --- what it shows

std::vector<TestApp::Said> TestApp::said() const {
    std::vector<Said> all;
    // Lists a control before what lies within it, and gives each part the nearest control around
    // it. The depth counts the controls around a part, not its widgets.
    const std::function<void(const Part&, Part*, int)> collect = [&](const Part& from, Part* control, int depth) {
        for (Part* part : spokenWithin(from)) {
            const bool isOne = isControl(*part);
            Part* around = isOne ? part : control;
            if (isOne || !part->spokenText().isEmpty()) all.push_back({part, around, depth});
            if (part->widget()) collect(*part, around, depth + isOne);
        }
    };
    collect(stage_->root(), nullptr, 0);
    return all;
}

QString TestApp::screen() const {
    QString list = "\nThe screen shows:";
    for (const auto& [part, control, depth] : said()) {
        if (part != control && control && control->spokenText().isEmpty()) continue;  // is in the control's name
        list += "\n  " + QString(2 * depth, ' ');
        if (part != control)
            list += part->spokenText();
        else if (isField(*part))
            list += "[" + spokenName(*part) + ": " + part->spokenText() + "]";
        else
            list += "[" + spokenName(*part) + "]";
        if (part == control && !part->widget()->isEnabled()) list += " disabled";
    }
    return list;
}

QStringList TestApp::texts() {
    settle();
    QStringList texts;
    for (const Said& each : said())
        if (!each.part->spokenText().isEmpty()) texts << each.part->spokenText().replace(QChar::Nbsp, u' ');
    return texts;
}

const Part* TestApp::find(const QString& text) const {
    // The first on the screen by name or by text, so a field is also found by its value.
    for (const Said& each : said())
        if (each.isCalled(text) || matches(text, each.part->spokenText())) return each.part;
    return nullptr;
}

testing::AssertionResult TestApp::shows(const QString& text) {
    keyTimes_->pass(500ms);  // to read it
    if (waitUntil([&] { return find(text) != nullptr; })) return testing::AssertionSuccess();
    return testing::AssertionFailure() << qPrintable("“" + text + "” isn't there." + screen());
}

testing::AssertionResult TestApp::hides(const QString& text) {
    // True at once when the text hasn't come yet, so a test should first wait for something that
    // comes after it.
    if (waitUntil([&] { return !find(text); })) return testing::AssertionSuccess();
    return testing::AssertionFailure() << qPrintable("“" + text + "” is still there." + screen());
}

const Part& TestApp::control(const QString& name, Caller caller) {
    std::vector<Context> found;
    if (!waitUntil([&] { return !(found = controlsCalled(name)).empty(); }))
        fail("“" + name + "” isn't there.", caller);
    return *found.front().part();
}

QString TestApp::valueOf(const QString& field, Caller caller) { return control(field, caller).spokenText(); }

bool TestApp::isEnabled(const QString& name, Caller caller) { return control(name, caller).widget()->isEnabled(); }

bool TestApp::isSelected(const QString& name, Caller caller) {
    const QAccessible::State state = control(name, caller).spokenState();
    return state.selected || state.checked;
}

QImage TestApp::picture() {
    settle();
    return stage_->grab().toImage();
}

void TestApp::fail(const QString& message, Caller caller) const {
    const std::string text = (message + screen()).toStdString();
    const auto kind = testing::TestPartResult::kFatalFailure;
    // Records the failure at the caller's line. The exception then ends the test from however deep
    // a helper, and GoogleTest doesn't report this type a second time.
    GTEST_MESSAGE_AT_(caller.file_name(), int(caller.line()), text.c_str(), kind);
    throw testing::AssertionException{{kind, caller.file_name(), int(caller.line()), text.c_str()}};
}

// --- what a person does

// The controls with that very name, or else those with such a text within.
std::vector<Context> TestApp::controlsCalled(const QString& name) const {
    std::vector<Context> named, holding;
    for (const Said& each : said()) {
        if (!each.control || !each.isCalled(name)) continue;
        auto& found = each.part == each.control ? named : holding;
        if (found.empty() || found.back().part() != each.control) found.push_back(each.control->context());
    }
    return named.empty() ? holding : named;
}

namespace {

// A second click at the same point soon after the first would be taken for a double click.
QPoint lastTap{-100, -100};
bool isElsewhere(QPoint at) { return (at - lastTap).manhattanLength() > QApplication::startDragDistance(); }

}  // namespace

// The n-th of that name that a click reaches, scrolled into sight.
TestApp::Target TestApp::aim(const QString& name, int number) const {
    Target missed{.obstacle = "isn't there"};
    for (const Context& each : controlsCalled(name)) {
        if (!revealIfShown(each)) continue;
        const Part* control = each.part();
        const QRectF bounds = control->boundsInWindow();
        const auto isFree = [&](QPoint at) { return reaches(stage_->childAt(at), control->widget()); };
        // The centre first, then twelve spots spread towards the edges, for controls that are
        // partly covered.
        std::vector<QPoint> spots{bounds.center().toPoint()};
        for (const double x : {0.02, 0.25, 0.75, 0.98})
            for (const double y : {0.1, 0.5, 0.9})
                spots.push_back((bounds.topLeft() + QPointF{x * bounds.width(), y * bounds.height()}).toPoint());
        // Spots away from the last click come first, each group in its old order. On a free button
        // of 100 by 40 in the window's corner, last clicked at (50, 20), the next click goes to
        // (2, 4). If none is far enough away, the near ones still serve.
        std::ranges::stable_partition(spots, isElsewhere);
        // Only controls with a free spot use up `number`: with the first of three covered, 2 means
        // the third. A disabled one counts, but comes back with its obstacle.
        const auto spot = std::ranges::find_if(spots, isFree);
        if (spot == spots.end())
            missed.obstacle = "is covered";
        else if (--number == 0)
            return {control, *spot, control->widget()->isEnabled() ? nullptr : "is disabled"};
    }
    return missed;
}

QPoint TestApp::reach(const QString& name, int number, Caller caller) {
    Target target;
    // aim() runs anew each time, so a control that is disabled, covered or not built yet has until
    // the limit to become free.
    if (!waitUntil([&] { return !(target = aim(name, number)).obstacle; }))
        fail("“" + name + "” " + target.obstacle + ".", caller);
    return target.at;
}

// Follows what is still on its way.
void TestApp::pointTo(const QString& name, int number, Caller caller) {
    // Pointing lets events run, and the control may move meanwhile; the loop ends once a new
    // search gives the spot already pointed to.
    do point(reach(name, number, caller));
    while (reach(name, number, caller) != pointer_);
}

void TestApp::point(QPoint at) {
    pointer_ = at;
    QTest::mouseMove(stage_->windowHandle(), at);
    settle();
}

void TestApp::tap(const QString& control, Caller caller) { tapNth(1, control, caller); }

void TestApp::tapNth(int number, const QString& control, Caller caller) {
    pointTo(control, number, caller);
    tapAgain();
}

void TestApp::tapAgain() {
    // Clicks at the old position without a search, whatever lies there by now.
    QTest::mouseClick(stage_->windowHandle(), Qt::LeftButton, {}, pointer_);
    lastTap = pointer_;
    settle();
}

void TestApp::doubleTap(const QString& control, Caller caller) {
    pointTo(control, 1, caller);
    QTest::mouseDClick(stage_->windowHandle(), Qt::LeftButton, {}, pointer_);
    settle();
}

void TestApp::hold(const QString& control, Caller caller) {
    pointTo(control, 1, caller);
    QTest::mousePress(stage_->windowHandle(), Qt::LeftButton, {}, pointer_);
    settle();
}

// Relative to the last position, so steps add up: from (50, 20), twice (0, 30) ends at (50, 80).
void TestApp::drag(QPoint by) { point(pointer_ + by); }

void TestApp::letGo() {
    QTest::mouseRelease(stage_->windowHandle(), Qt::LeftButton, {}, pointer_);
    settle();
}

void TestApp::hover(const QString& text, Caller caller) {
    scrollTo(text, caller);
    point(find(text)->boundsInWindow().center().toPoint());
}

void TestApp::scrollTo(const QString& text, Caller caller) {
    // Rows further down are built when the last ones come near: the lowest of all is revealed last.
    const auto goOn = [this] {
        std::vector<Context> last;  // on each host
        for (const Said& each : said()) {
            if (each.depth > 0) continue;
            // Leaves the last outermost part of each host: of A and B on one host and C on
            // another, B and C remain.
            std::erase_if(last, [&](const Context& known) { return known.part()->host() == each.part->host(); });
            last.push_back(each.part->context());
        }
        std::ranges::for_each(last, revealIfShown);
    };
    // While the text is missing, goOn() scrolls and the comma gives false, so the wait continues
    // and new rows can be built.
    if (!waitUntil([&] { return find(text) || (goOn(), false); })) fail("“" + text + "” isn't there.", caller);
    reveal(*find(text));
    settle();
}

void TestApp::type(const QString& field, const QString& text, Caller caller) {
    tap(field, caller);
    // Typing replaces the selection; an empty text would leave it as it is, hence Delete.
    press("Ctrl+A");
    if (text.isEmpty()) press("Delete");
    type(text);
}

void TestApp::type(const QString& text) {
    sendKeys(text, personsPace);
    settle();
}

void TestApp::scan(const QString& code, Millis pace) {
    // Keeps the code apart from keys pressed before; the line break at its end is sent as Return.
    keyTimes_->pass(500ms);  // to the trigger
    sendKeys(code + '\n', pace);
    settle();
}

void TestApp::sendKeys(const QString& text, Millis pace) {
    for (const char32_t letter : text.toUcs4()) {
        // Up to U+00FF the key code is taken from the capital letter: “é”, U+00E9, gives U+00C9.
        // Others go as unknown keys, and only their text tells them apart. Whole code points are
        // taken, so one outside the basic plane is still one key.
        const bool hasKey = letter < 0x100;
        const auto key = letter == U'\n' ? Qt::Key_Return
                         : hasKey        ? Qt::Key(QChar(letter).toUpper().unicode())
                                         : Qt::Key_unknown;
        keyTimes_->pass(pace);
        QTest::sendKeyEvent(QTest::Click, stage_->windowHandle(), key, QString::fromUcs4(&letter, 1), Qt::NoModifier);
    }
}

void TestApp::press(const QString& keys) {
    const auto sequence = QKeySequence::fromString(keys, QKeySequence::PortableText);
    for (int i = 0; i < sequence.count(); ++i) {
        keyTimes_->pass(personsPace);
        QTest::keyClick(stage_->windowHandle(), sequence[i].key(), sequence[i].keyboardModifiers());
        settle();
    }
}

void TestApp::hand(const QString& keys, Millis pace) {
    // “ab<300>c<Tab><scan 12>” types a and b, waits 300 ms, types c, presses Tab and scans 12 with
    // Return. In brackets, a number other than 0 is a pause, “scan ” begins a code, and the rest
    // is a key.
    static const QRegularExpression key{"<([^>]+)>|."};
    const auto type = [this](const QString& text, Millis pause) {
        for (const QChar letter : text) {
            QTest::qWait(int(pause.count()));
            sendKeys(letter, pause);
        }
    };
    for (const auto& found : key.globalMatch(keys)) {
        const QString name = found.captured(1);
        if (name.isEmpty()) {
            type(found.captured(), pace);
        } else if (const int pause = name.toInt()) {
            QTest::qWait(pause);
            keyTimes_->pass(Millis{pause});
        } else if (name.startsWith("scan ")) {
            keyTimes_->pass(500ms);
            type(name.mid(5) + '\n', 10ms);
        } else {
            QTest::qWait(int(pace.count()));
            press(name);
        }
    }
}

void TestApp::tabTo(const QString& control, Caller caller) {
    // Presses nothing when the focus is there already, and gives up after 40 keys.
    for (int i = 0; i < 40 && !focusIsOn(control); ++i) press("Tab");
    if (!focusIsOn(control)) fail("Tab doesn't lead to “" + control + "”.", caller);
}

bool TestApp::focusIsOn(const QString& control) {
    const auto* focused = QAccessible::queryAccessibleInterface(QApplication::focusWidget());
    // The beginning of the name is enough here: “Nom” also accepts “Nom du client”. Without a
    // focused widget the answer is false.
    return focused && focused->text(QAccessible::Name).startsWith(control);
}
