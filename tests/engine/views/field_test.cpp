/*
 * Checks text fields in a small window: formatting, clicks, undo, composition, focus, growth,
 * scrolling, speech and colour. Most tests show a Field tied to a TextControl, send keys or clicks
 * and read the control back; where that doesn't tell enough they look at the Qt editor itself
 * through field(). Showing a like tree again updates what stands there, so editor, caret and focus
 * live on. A test that needs a fresh field shows something else in between or gives it a key.
 */
#include "engine/views/field.h"

#include <gtest/gtest.h>

#include <QAccessible>
#include <QClipboard>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTest>

#include "engine/views/layout.h"
#include "engine/views/motion.h"
#include "engine/views/scroll.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"
#include "tests/support/test_app.h"

namespace {

class FieldTest : public testing::Test {
protected:
    void show(View view) { app.show(std::move(view)); }
    void type(const QString& text) { app.type(text); }
    void press(const QString& keys) { app.press(keys); }
    // Counts both kinds of Qt editor, in the order in which findChildren meets them. The index
    // must be below their number. Ask again after a show that may have replaced the editor.
    QWidget* field(int index) {
        QList<QWidget*> found;
        for (QWidget* widget : app.stage().findChildren<QWidget*>())
            if (qobject_cast<QLineEdit*>(widget) || qobject_cast<QPlainTextEdit*>(widget)) found << widget;
        return found.at(index);
    }

    TestApp app{nullptr, {}, {300, 200}};
};

// An amount with a dot between its groups of three.
TextValue groupDigits(const TextValue& before, TextValue now) {
    // Old dots go first, so that the groups are counted from bare digits.
    now = keepDigits()(before, now);
    // Goes from right to left, so a dot put in doesn't shift the places still to come: 1234567
    // gets one at 4, then at 1, and becomes 1.234.567. With 123 the count starts at 0, so no dot
    // comes before the first digit.
    for (int at = int(now.text.size()) - 3; at > 0; at -= 3) now.replace(at, 0, ".");
    return now;
}
TextValue upperCase(const TextValue&, TextValue now) {
    now.text = now.text.toUpper();
    return now;
}

// Caret and anchor in one place, so nothing is selected.
TextValue at(const QString& text, int caret) { return {text, caret, caret}; }

// Empties its field when it is left.
struct Tidy {
    TextControl text;
    class State;
};
class Tidy::State final : public ViewState<Tidy> {
    // Runs while the tree around is being taken down, so the focus is asked for and the text
    // changed just when the editor is about to go.
    void closed() override { view().text.focus(), view().text.setText({}); }
    View build(Context&) override { return Field{.control = view().text}; }
};

}  // namespace

TEST_F(FieldTest, FormattersKeepTheCaretAfterTheSameLetter) {
    // Two cases traced: in 1.234 with the caret at 2, Backspace takes the dot, the formatter puts
    // it back, and only the caret moves, to 1. In 1.234.567 with 1 to 6 selected, 8 replaces
    // ".234."; this leaves 18567, which becomes 18.567 with the caret at 2.
    const struct {
        const char* name;
        std::vector<TextFormatter> formatters;
        TextValue start;
        QString keys;  // '<' deletes
        TextValue expected;
    } cases[] = {
        {"at the end", {groupDigits}, at("", 0), "1234", at("1.234", 5)},
        {"in the middle", {groupDigits}, at("1.234", 1), "999", at("1.999.234", 5)},
        {"a deleted dot comes back", {groupDigits}, at("1.234", 2), "<", at("1.234", 1)},
        {"what isn't allowed leaves everything as it was", {groupDigits}, at("1.234", 3), "x", at("1.234", 3)},
        {"a selection is typed over", {groupDigits}, {"1.234.567", 1, 6}, "8", at("18.567", 2)},
        {"a full field refuses more", {keepDigits(), atMost(4)}, at("1234", 2), "5", at("1234", 2)},
        {"one after the other", {upperCase, atMost(3)}, at("ab", 1), "cd", at("ACB", 2)},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        const TextControl control;
        // The key differs from case to case, so each gets a field of its own instead of an update
        // of the one before.
        show(keyed(QString{each.name}, Field{.control = control, .formatters = each.formatters}));
        control.setValue(each.start);
        control.focus();
        for (const QChar key : each.keys) key == '<' ? press("Backspace") : type(key);
        EXPECT_EQ(control.text(), each.expected.text);
        EXPECT_EQ(control.value().caret, each.expected.caret);
        EXPECT_EQ(control.value().anchor, each.expected.anchor);
        // The editor is asked too, as the control could be right while the screen shows something
        // else.
        EXPECT_EQ(qobject_cast<QLineEdit*>(field(0))->text(), each.expected.text);
    }
}

TEST_F(FieldTest, ADoubleClickTakesAWholeNumberOrOneWord) {
    const TextControl control;
    show(Field{.control = control});
    for (const auto& [text, left] : {std::pair{"130.000", "5"}, {"77 123 45 67", "5"}, {"Awa Diop", "5 Diop"}}) {
        control.setText(text);
        // Hits the first word near the left edge. The 5 then replaces what was selected: dots and
        // spaces within a number belong to it, while a space between words ends the selection.
        QTest::mouseDClick(field(0), Qt::LeftButton, {}, {12, field(0)->height() / 2});
        type("5");
        EXPECT_EQ(control.text(), left);
    }
}

TEST_F(FieldTest, AClickTakesAWholeAmountOrSearchAndTheNextOneLeadsIntoIt) {
    const auto typedAfter = [this](int clicks, const QString& text, bool isSearch) {
        const TextControl control{text};
        // Takes the last field away, so that the first click meets one without the focus; the next
        // click means something else.
        show(Box{});
        show(Field{.control = control, .isSearch = isSearch});
        // To the right of the text, so a click that selects nothing leaves the caret at the end:
        // two clicks and a 5 make 130.0005.
        for (int i = 0; i < clicks; ++i) QTest::mouseClick(field(0), Qt::LeftButton, {}, {250, field(0)->height() / 2});
        type("5");
        return control.text();
    };
    EXPECT_EQ(typedAfter(1, "130.000", false), "5");
    EXPECT_EQ(typedAfter(2, "130.000", false), "130.0005");
    EXPECT_EQ(typedAfter(1, "Awa Diop", true), "5");
    EXPECT_EQ(typedAfter(1, "Awa Diop", false), "Awa Diop5");
}

TEST_F(FieldTest, IsMeantByEveryClickWithinItsFrame) {
    for (const int lines : {1, 4}) {
        const TextControl control;
        show(Field{.control = control, .maxLines = lines, .padding = 20});
        for (const auto button : {Qt::LeftButton, Qt::RightButton})
            for (const QPoint at : {QPoint{30, 25}, QPoint{2, 2}}) {
                // Sent to the window, so that Qt has to find the target as it does for a real
                // mouse. Two buttons at two points make four letters if each click leaves the
                // field ready for typing.
                QTest::mouseClick(app.stage().windowHandle(), button, {}, field(0)->mapTo(app.stage().window(), at));
                type("a");
            }
        EXPECT_EQ(control.text(), "aaaa") << lines;
    }
}

TEST_F(FieldTest, PastedTextFitsTheField) {
    const TextControl control;
    show(Field{.control = control, .formatters = {atMost(12)}});
    control.focus();
    // 14 characters as they come. The line break within becomes one space and the last one falls
    // away, which leaves exactly the 12 allowed; counting before that would cut the text short.
    QApplication::clipboard()->setText("Rue 10\r\nDakar\n");
    press("Ctrl+V");
    EXPECT_EQ(control.text(), "Rue 10 Dakar");
}

TEST_F(FieldTest, UndoesWordsAndFormattedTextAlike) {
    const TextControl control;
    QStringList told;
    show(Field{.control = control, .formatters = {upperCase}, .onChanged = [&](auto& text) { told << text; }});
    control.focus();
    type("awa diop");
    // Takes DIOP together with the space before it, so a step back ends at a word.
    press("Ctrl+Z");
    EXPECT_EQ(control.text(), "AWA");
    press("Ctrl+Z");
    EXPECT_EQ(control.text(), "");
    press("Ctrl+Shift+Z");
    EXPECT_EQ(control.text(), "AWA");
    // Undo and redo are told like typing, or whoever listens would keep a text that is gone.
    EXPECT_EQ(told.last(), "AWA");
    // Typing over a selection both removes and inserts; one undo has to bring AWA back, not an
    // empty field.
    press("Ctrl+A");
    type("binta");
    press("Ctrl+Z");
    EXPECT_EQ(control.text(), "AWA") << "what was typed over it goes in one step";
}

TEST_F(FieldTest, AWordBeingComposedIsLeftAlone) {
    const TextControl control;
    int changes = 0;
    show(Field{.control = control, .formatters = {upperCase}, .onChanged = [&](auto&) { ++changes; }});
    control.focus();
    // The e is only provisional and not yet part of the text, so it is neither formatted nor told.
    // The committed é then becomes É and counts as one change.
    QInputMethodEvent composing{"e", {}}, standing;
    QApplication::sendEvent(field(0), &composing);
    EXPECT_EQ(changes, 0);
    standing.setCommitString("é");
    QApplication::sendEvent(field(0), &standing);
    EXPECT_EQ(control.text(), "É");
    EXPECT_EQ(changes, 1);
}

TEST_F(FieldTest, HearsTheKeyboardAfterAnyCompositionAndWhereverItsTextIsShown) {
    const TextControl control;
    const View field = Field{.control = control, .spokenLabel = "Nom"};
    show(Column{.children = {field}});
    app.tap("Nom");
    QInputMethodEvent composing{"´", {}};
    QApplication::sendEvent(this->field(0), &composing);
    // Comes in the middle of an open composition; the keys after it must still be heard as typed.
    control.setText("Awa");
    type(" D");
    EXPECT_EQ(control.text(), "Awa D");

    show(Row{.children = {Text{"Nom"}, Expanded{field}}});  // as at the limit between wide and narrow
    // The field now stands elsewhere in the tree, and nobody tapped it again: the focus has to
    // come along, with the caret at the end.
    type("iop");
    EXPECT_EQ(control.text(), "Awa Diop");
}

namespace {

// Builds everything again with each letter, as forms do.
struct Form {
    class State;
};
class Form::State : public ViewState<Form> {
    View build(Context&) override {
        return Column{.children = {Text{text_.text()},
                                   Field{.control = text_, .hint = "Nom", .onChanged = [this](auto&) { rebuild(); }},
                                   Tap{.onTap = [this] { text_.setText({}), rebuild(); }, .child = Text{"Effacer"}}}};
    }
    // Lives in the State, so a rebuild hands the same control to the field instead of a new one
    // with the first text.
    const TextControl text_{"Awa"};
};

}  // namespace

TEST_F(FieldTest, RebuildingLeavesCaretAndSelectionAlone) {
    show(Form{});
    auto* edit = qobject_cast<QLineEdit*>(field(0));
    edit->setFocus();
    // From 1, the letters b and c each rebuild the form. The caret at 3 shows that it went on with
    // them; thrown to the end after b, it would have given Abwac.
    edit->setCursorPosition(1);
    type("bc");
    EXPECT_EQ(edit->text(), "Abcwa");
    EXPECT_EQ(edit->cursorPosition(), 3);

    press("Shift+Home");
    // Updates the form that stands there, so edit still points to a living widget and its
    // selection has to last.
    show(Form{});
    EXPECT_EQ(edit->selectedText(), "Abc");

    app.tap("Effacer");
    EXPECT_EQ(edit->text(), "");
    EXPECT_TRUE(edit->hasFocus()) << "a click on a button must not end typing";
}

TEST_F(FieldTest, EnterLeadsToTheNextEmptyLineAndIsDoneAfterTheLast) {
    const TextControl filled{"12"}, last;
    int submits = 0, done = 0;
    std::vector<int> keys;
    const auto note = [&](Qt::Key key) {
        return Shortcuts::Entry{QKeySequence{key}, [&keys, key] { keys.push_back(key); }};
    };
    const auto form = [&](std::function<void()> onSubmitted) {
        // Fails the test if Enter ever taps it, since it is chosen already.
        const View made =
            Tap{.onTap = [] { ADD_FAILURE(); }, .role = Role::Choice, .isSelected = true, .child = Text{"Awa"}};
        const View fields = Column{.children = {Field{.takesFocus = true}, made, Field{.control = filled},
                                                Field{.lines = 3}, Field{.isEnabled = false},
                                                Field{.control = last, .onSubmitted = std::move(onSubmitted)}}};
        return Shortcuts{{note(Qt::Key_F2), note(Qt::Key_Escape), note(Qt::Key_PageUp)},
                         SubmitOnEnter{[&] { ++done; }, fields}};
    };
    show(form([&] { ++submits; }));
    // The field with the focus is still empty when Return comes, and that ends the form instead of
    // leading on. The three keys before it have to get through the field to the Shortcuts.
    press("F2, Escape, PgUp, Return");
    EXPECT_EQ(keys, (std::vector<int>{Qt::Key_F2, Qt::Key_Escape, Qt::Key_PageUp}));
    // Sets done back to 0, so the checks further down count from there.
    EXPECT_EQ(std::exchange(done, 0), 1) << "nothing more is to be said";
    type("a");
    // With something typed in the first field, Enter goes past the choice, the filled field, the
    // one of three lines and the one switched off, and stops at the last, where the 9 arrives.
    press("Return");
    type("9");
    EXPECT_EQ(last.text(), "9");
    press("Return");
    EXPECT_EQ(submits, 1);

    // Without an onSubmitted of its own, the last field leaves Enter to SubmitOnEnter.
    show(form(nullptr));
    press("Return");
    EXPECT_EQ(done, 1);
    filled.focus();
    press("Shift+Tab, Return");
    EXPECT_EQ(done, 2) << "what is chosen already isn't asked for again";
}

TEST_F(FieldTest, EnterThatTakesALineOutOfAFormDoesNotEndItWhenPressedAgain) {
    int lines = 3, ends = 0;
    // Named before form, which captures it, and filled once app is there. Both names hide those of
    // the fixture.
    std::function<void()> show;
    const auto form = [&]() -> View {
        Column column{};
        for (int i = 1; i <= lines; ++i)
            column.children.push_back(
                Tap{.onTap = [&] { --lines, show(); }, .child = Text{QString{"Retirer %1"}.arg(i)}});
        return SubmitOnEnter{[&] { ++ends; }, column};
    };
    TestApp app{form()};
    show = [&] { app.show(form()); };
    app.tabTo("Retirer 3");
    // The second Return follows right behind the first. It must neither take out the line that has
    // just got the focus nor end the form, so 3 lines become 2 and ends stays 0; the next press
    // counts again.
    app.press("Return, Return");
    EXPECT_EQ(std::pair(lines, ends), std::pair(2, 0));
    EXPECT_TRUE(app.focusIsOn("Retirer 2"));
    app.press("Return");
    EXPECT_EQ(lines, 1);
}

TEST_F(FieldTest, AWatchHearsKeysBeforeWhoeverHasTheFocus) {
    QString heard;
    int actions = 0;
    const TextControl control;
    show(KeyWatch{.takesKey =
                      [&](const QKeyEvent& key) {
                          heard += key.text();
                          // Only Return is kept from the others. Tab is heard as well but still
                          // moves on to the button, so the two Returns would have met the field
                          // and the button, one after the other.
                          return key.key() == Qt::Key_Return;
                      },
                  .child = Column{.children = {Field{.control = control, .onSubmitted = [&] { ++actions; }},
                                               Tap{.onTap = [&] { ++actions; }, .child = Text{"Vendre"}}}}});
    control.focus();
    type("35");
    press("Return, Tab, Return, F2");
    // F2 carries no text and so adds nothing.
    EXPECT_EQ(heard, "35\r\t\r");
    EXPECT_EQ(control.text(), "35");
    EXPECT_EQ(actions, 0);
}

TEST_F(FieldTest, AFieldMayBeRemovedByWhatItTells) {
    int removed = 0;
    const auto remove = [&] {
        ++removed;
        show(nullptr);
    };
    // Three callbacks, each with one line and with three, make the 6 below. The count would be
    // higher if a field told its loss of focus while being removed.
    for (const int lines : {1, 3}) {
        show(Field{.onChanged = [&](auto&) { remove(); }, .takesFocus = true, .lines = lines});
        type("a");
        show(Field{.onSubmitted = remove, .takesFocus = true, .lines = lines});
        press("Return");
        // Needs no key: taking the focus as it appears is enough to call remove, while the field
        // is still being shown.
        show(Field{.onFocusChanged = [&](bool) { remove(); }, .takesFocus = true, .lines = lines});
    }
    EXPECT_EQ(removed, 6);
}

TEST_F(FieldTest, ItsTextMayBeChangedWhileAllAroundItCloses) {
    const TextControl text{"35"};
    show(Scroll{.child = Tidy{text}});
    // Closes Tidy within a Scroll, which otherwise brings into sight whatever asks for the focus.
    show(nullptr);
    EXPECT_EQ(text.text(), "");
}

TEST_F(FieldTest, ASwitchedOffFieldGetsTheFocusBack) {
    std::vector<bool> focus;
    int escapes = 0;
    const auto show = [&](bool isBusy) {
        // Named in full because the lambda hides the fixture's method.
        FieldTest::show(Shortcuts{{{QKeySequence{Qt::Key_Escape}, [&] { ++escapes; }}},
                                  Column{.children = {Field{.onFocusChanged = [&](bool has) { focus.push_back(has); },
                                                            .isEnabled = !isBusy,
                                                            .takesFocus = true},
                                                      Field{}}}});
    };
    show(false);
    show(true);
    // Nobody has the focus while the field is switched off, yet shortcuts must go on working.
    press("Escape");
    EXPECT_EQ(escapes, 1);
    show(false);
    EXPECT_TRUE(field(0)->hasFocus());

    // Hits the empty space below both fields, so the focus was given up on purpose. The build
    // after it must not bring it back as it did after the field was switched off.
    QTest::mouseClick(app.stage().windowHandle(), Qt::LeftButton, {}, {150, 190});
    show(false);
    EXPECT_FALSE(field(0)->hasFocus());
    EXPECT_EQ(focus, (std::vector<bool>{true, false, true, false}));
}

TEST_F(FieldTest, AnInsertedEmojiReplacesWhatWasSelectedBeforeTheFieldWasLeft) {
    const TextControl control{"Bonjour Awa"};
    int changes = 0, heard = 0;
    const Subscription listening = control.listen([&] { ++heard; });
    show(Field{.control = control, .onChanged = [&](auto&) { ++changes; }});
    // Selects Awa, from 8 to 11. The control has to remember this after the editor has lost the
    // focus.
    control.setValue({control.text(), 8, 11});
    control.focus();
    app.stage().setFocus();
    control.insert("🇸🇳");
    control.insert("!");
    EXPECT_EQ(control.text(), "Bonjour 🇸🇳!");
    // The flag takes four UTF-16 units and the exclamation mark one: 8 + 4 + 1 = 13.
    EXPECT_EQ(control.value().caret, 13);
    // What the program inserts isn't told as typing, but those who listen to the control hear each
    // insert; the new selection alone wasn't heard.
    EXPECT_EQ(changes, 0);
    EXPECT_EQ(heard, 2);

    // Removes the editor, so the next one can have the text only from the control.
    show(nullptr);
    show(Field{.control = control});
    EXPECT_EQ(qobject_cast<QLineEdit*>(field(0))->text(), "Bonjour 🇸🇳!");
}

TEST_F(FieldTest, ALongTextIsReadFromItsBeginningAndGoesOnAtItsEnd) {
    const TextControl control{QString{"Sandaga, "}.repeated(20)};
    show(Field{.control = control});
    const auto firstInSight = [&] {
        // Painted first, because QLineEdit settles how far it is scrolled sideways when it paints.
        app.picture();
        return qobject_cast<QLineEdit*>(field(0))->cursorPositionAt({0, 5});
    };
    // The second round shows that leaving the field brings its beginning back into sight, and that
    // the next focus leads to the end again.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(firstInSight(), 0);
        control.focus();
        type("Dakar");
        EXPECT_TRUE(control.text().endsWith(QString{"Dakar"}.repeated(i + 1)));
        EXPECT_GT(firstInSight(), 0);
        app.stage().setFocus();
    }
}

TEST_F(FieldTest, GrowsWithItsTextAndScrollsIntoSightWhenFocused) {
    const TextControl control;
    const ScrollControl scroll;
    show(Scroll{
        .control = scroll,
        .child = Column{.children = {Box{.height = 1000}, Field{.control = control, .lines = 1, .maxLines = 3}}}});
    for (int i = 0; i < 2; ++i) {
        scroll.jumpTo(0);
        control.focus();
        // The field begins at 1000 in a window 200 high, so it comes into sight only beyond 800.
        // The second round asks for a focus it has already and must scroll all the same.
        EXPECT_TRUE(app.waitUntil([&] { return scroll.offset() > 800; })) << "also when it has the focus already";
    }

    auto* edit = qobject_cast<QPlainTextEdit*>(field(0));
    std::vector<int> heights;
    // Lines out of sight in each round, as every round ends by adding one: the field grows for 1,
    // 2 and 3 lines, and the fourth has to be scrolled to.
    for (const int hiddenLines : {0, 0, 0, 1}) {
        EXPECT_EQ(edit->verticalScrollBar()->maximum(), hiddenLines);
        heights.push_back(edit->height());
        type("a");
        press("Return");
    }
    // Measured from the first step of growth, so the test doesn't hang on a font. Each height is
    // expected to be one pixel more than its lines.
    const int line = heights[1] - heights[0];
    EXPECT_GT(line, 10);
    EXPECT_EQ(heights, (std::vector<int>{line + 1, 2 * line + 1, 3 * line + 1, 3 * line + 1}));
    EXPECT_EQ(control.text(), "a\na\na\na\n");
}

TEST_F(FieldTest, ComesBackIntoSightWhenTypedIn) {
    const TextControl control;
    const ScrollControl scroll;
    show(Scroll{.control = scroll, .child = Column{.children = {Field{.control = control}, Box{.height = 2000}}}});
    control.focus();
    // Waits for the focus before jumping away, so that it is the letter, and not a late focus,
    // that scrolls back.
    EXPECT_TRUE(app.waitUntil([&] { return control.hasFocus(); }));
    scroll.jumpTo(500);
    type("a");
    EXPECT_LT(scroll.offset(), 1);
}

TEST_F(FieldTest, HasRoomForAllItsLinesInEverySize) {
    for (const double size : {14, 15, 16, 20}) {
        const TextControl control;
        show(Field{.control = control, .maxLines = 3, .padding = 12.5, .style = {.size = size}});
        control.focus();
        type("a");
        press("Return");
        type("b");
        const auto* bar = qobject_cast<QPlainTextEdit*>(field(0))->verticalScrollBar();
        // Two lines are typed where three fit, so none may be hidden. Half a pixel of padding and
        // various text sizes bring out a height that is rounded too low for its last line.
        EXPECT_TRUE(app.waitUntil([bar] { return bar->maximum() == 0; })) << size;
    }
}

TEST_F(FieldTest, StaysInSightInABlockThatGrowsForIt) {
    const TextControl added;
    const auto form = [&added](bool isAdded) -> View {
        const View row = isAdded ? View{Box{.padding = {0, 200, 0, 0}, .child = Field{.control = added}}} : View{};
        return Scroll{.child = AnimatedHeight{.child = Column{.children = {Box{.height = 1000}, row}}}};
    };
    show(form(false));
    // Asked for before the field exists; the control has to remember it until the next show brings
    // one.
    added.focus();
    show(form(true));
    EXPECT_TRUE(app.waitUntil([&] {
        const QWidget* edit = field(0);
        // The visible part must be as high as the field itself. The wait covers the time in which
        // the block still grows and cuts it off.
        return edit->hasFocus() && edit->visibleRegion().boundingRect().height() == edit->height();
    }));
}

TEST_F(FieldTest, SaysItsLabelAndValueButNoSecret) {
    show(Column{.children = {Field{.control = TextControl{"Awa"}, .hint = "Nom"},
                             Field{.control = TextControl{"1234"}, .spokenLabel = "Code", .hidesText = true}}});
    const auto spoken = [&](int index, QAccessible::Text text) {
        return QAccessible::queryAccessibleInterface(field(index))->text(text);
    };
    // Without a spokenLabel, the hint serves as the name.
    EXPECT_EQ(spoken(0, QAccessible::Name), "Nom");
    EXPECT_EQ(spoken(0, QAccessible::Value), "Awa");
    EXPECT_EQ(QAccessible::queryAccessibleInterface(field(0))->role(), QAccessible::EditableText);
    EXPECT_EQ(spoken(1, QAccessible::Name), "Code");
    // Even a single digit of the hidden text would be too much.
    EXPECT_FALSE(spoken(1, QAccessible::Value).contains('1'));
}

TEST_F(FieldTest, EmojisHaveTheirColoursWhereverTheyStand) {
    const auto hasColour = [this] {
        const QImage screen = app.picture();
        // One strongly coloured pixel is enough, as hsvSaturation goes up to 255.
        for (int y = 0; y < screen.height(); ++y)
            for (int x = 0; x < screen.width(); ++x)
                if (screen.pixelColor(x, y).hsvSaturation() > 150) return true;
        return false;
    };
    // The heart and the telephone are symbols that a variation selector turns into emojis, the
    // face is one by itself, and the last joins heart and fire by a zero-width joiner.
    for (const char* emoji : {"❤️", "😀", "☎️", "❤️‍🔥"}) {
        const TextControl text;
        text.setText(emoji);
        show(Text{emoji, {.size = 24}});
        EXPECT_TRUE(hasColour()) << emoji;
        for (const int lines : {1, 4}) {
            show(Field{.control = text, .maxLines = lines});
            EXPECT_TRUE(app.waitUntil(hasColour)) << emoji << " in a field";
        }
    }
}
