#pragma once

#include <gtest/gtest.h>
#include <source_location>

#include "engine/clock.h"
#include "engine/views/stage.h"

// Shows a view in a window and uses it as a person would, by real clicks and keys: what is covered, disabled or not
// there can't be tapped, and the test ends with a list of what the screen shows.
//
//     TestApp app{DebtsScreen{}};
//     app.tap("Régler");
//     app.type("Montant", "25000");
//     EXPECT_TRUE(app.shows("Reste 50 000 F"));
//
// Texts are compared whole; "…" stands for anything, and a blank for blanks of every kind. Texts and controls are
// waited for, up to `patience`. Time stands still while the test holds a ManualClock, made before.
class TestApp {
public:
    using Caller = std::source_location;

    explicit TestApp(View view, Providers providers = {}, QSize size = {1280, 800});
    ~TestApp();

    Millis patience = 20s;  // a test that passes never needs it; much less after something wasn't there
    void show(View view);   // replaces the one before
    void resize(QSize size);

    // --- what it shows. A control is named by its label, or else by all the texts within or any one of them.
    testing::AssertionResult shows(const QString& text);
    testing::AssertionResult hides(const QString& text);  // waits until it has gone
    QStringList texts();                                  // of all parts, in reading order
    QString valueOf(const QString& field, Caller caller = Caller::current());
    bool isEnabled(const QString& control, Caller caller = Caller::current());
    bool isSelected(const QString& control, Caller caller = Caller::current());
    QImage picture();

    // --- what a person does
    void tap(const QString& control, Caller caller = Caller::current());
    void tapNth(int number, const QString& control, Caller caller = Caller::current());  // 1 is the first
    void tapAgain();  // without looking what is there now
    void doubleTap(const QString& control, Caller caller = Caller::current());
    void type(const QString& field, const QString& text, Caller caller = Caller::current());  // replaces its text
    void type(const QString& text);                                                           // wherever the caret is
    void scan(const QString& code, Millis pace = 10ms);  // by a scan gun, which ends with Enter
    void press(const QString& keys);                     // "Return", "Ctrl+F", "Tab, Tab, Space"

    // A quick hand, in real time and whatever the program is doing: a key each `pace`, "<F2>" and other keys by name,
    // "<scan 356938035643809>" by the gun, "<500>" for a pause.
    void hand(const QString& keys, Millis pace = 100ms);

    void tabTo(const QString& control, Caller caller = Caller::current());  // whose name begins so
    bool focusIsOn(const QString& control);
    void hover(const QString& text, Caller caller = Caller::current());
    void scrollTo(const QString& text, Caller caller = Caller::current());  // also through rows not built yet

    // A drag, or a long press.
    void hold(const QString& control, Caller caller = Caller::current());
    void drag(QPoint by);
    void letGo();

    bool waitUntil(const std::function<bool()>& condition);  // false when patience has run out
    Stage& stage() { return *stage_; }
    const Providers& providers() const { return stage_->providers(); }

private:
    struct Said;
    struct Target;
    class KeyTimes;

    std::vector<Said> said() const;
    QString screen() const;
    const Part* find(const QString& text) const;
    const Part& control(const QString& name, Caller caller);
    std::vector<Context> controlsCalled(const QString& name) const;
    Target aim(const QString& name, int number) const;
    QPoint reach(const QString& name, int number, Caller caller);
    void pointTo(const QString& name, int number, Caller caller);
    void point(QPoint at);
    void sendKeys(const QString& text, Millis pace);
    void settle();
    [[noreturn]] void fail(const QString& message, Caller caller) const;

    std::unique_ptr<Stage> stage_;
    std::unique_ptr<KeyTimes> keyTimes_;
    QPoint pointer_;
};
