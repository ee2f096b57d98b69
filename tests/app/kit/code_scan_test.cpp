/*
 * Covers device numbers that come from a scanner, which types like a keyboard. The first part
 * scans into a dialog that checks the code and fills a field. The rest is about scans that come
 * unasked: ScanTest sends keys with made-up times to see whether a burst is told from a person's
 * typing, taken back out of the field and handed to the listener. The last tests settle who gets
 * the number when sheets lie on top of each other or nobody waits for one.
 */
#include "app/kit/code_scan.h"

#include <QApplication>
#include <QTest>

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/code_entry.h"
#include "app/kit/device_number_field.h"
#include "app/kit/text_fields.h"
#include "engine/views/layout.h"
#include "tests/app/kit/kit_app.h"

namespace {

// A field that is filled by a scan, and tells what it heard.
struct CodeField {
    std::optional<DeviceCode> kind;
    class State;
};

class CodeField::State : public ViewState<CodeField> {
    View build(Context&) override {
        const auto heard = [this](const QString& code) { heard_ = code, rebuild(); };
        // `heard` is captured by value, as it is local to build and the tap comes long after build
        // has returned.
        return Column{
            .children = {
                LabelledTextField{.label = "Appareil", .control = text_},
                AppButton{.label = "Scanner",
                          .onTap = [=, this] { start(fillFieldFromScan(context(), text_, view().kind, heard)); }},
                Text{"Reçu : " + heard_}}};
    }
    // Starts with text, so that a refused scan can be seen to leave the field as it was.
    TextControl text_{"ancien"};
    QString heard_ = "rien";
};

const QString notImei = "Ce numéro ne passe pas le contrôle IMEI. Scannez à nouveau.";

}  // namespace

// An IMEI ends in a check digit: with every second digit doubled and the digits of the results
// added, the sum must be a multiple of ten. 490154203237518 gives 60 and passes, while a 9 at the
// end gives 61 and is refused. Digits after the fifteenth are cut off. The row of accents is the
// same number, typed on a French keyboard without Shift. A serial number loses its leading S and
// its spaces, and can't be digits alone.
TEST(CodeScan, TakesOnlyValidCodes) {
    const struct {
        std::optional<DeviceCode> kind;
        QString scanned, filled, refusal;
    } cases[] = {
        {DeviceCode::Imei, "490154203237518", "490154203237518", {}},
        {DeviceCode::Imei, "49015420323751802", "490154203237518", {}},
        {DeviceCode::Imei, "'çà&('éà\"é\"è(&_", "490154203237518", {}},
        {DeviceCode::Imei, "49015420323751", {}, "Un IMEI compte 15 chiffres."},
        {DeviceCode::Imei, "490154203237519", {}, notImei},
        {DeviceCode::Imei, "F9FXK1ABCD12", {}, "Un IMEI compte 15 chiffres."},
        {{}, "F9FXK1ABCD12", "F9FXK1ABCD12", {}},
        {DeviceCode::SerialNumber, "s1abc defgh2", "1ABCDEFGH2", {}},
        {DeviceCode::SerialNumber, "123456789", {}, "Un numéro de série compte 6 à 20 lettres et chiffres."},
    };
    for (const auto& [kind, scanned, filled, refusal] : cases) {
        SCOPED_TRACE(qPrintable(scanned));
        TestApp app{inWindow(CodeField{kind})};
        // Without a kind the dialog asks for an IMEI too, yet it accepts a serial number.
        const QString field = kind == DeviceCode::SerialNumber ? "Scanner un n° de série" : "Scanner un IMEI";
        app.tap("Scanner");
        ASSERT_TRUE(app.shows(field));
        app.type(scanned);
        app.press("Return");
        if (refusal.isEmpty()) {
            EXPECT_TRUE(app.shows("Reçu : " + filled));
            EXPECT_EQ(app.valueOf("Appareil"), filled);
        } else {
            EXPECT_TRUE(app.shows(refusal));
            // The refused code is cleared away, so the next scan starts in an empty field.
            EXPECT_EQ(app.valueOf(field), "");
            app.press("Escape");  // there is nothing left to ask about
            EXPECT_TRUE(app.hides(field));
            EXPECT_EQ(app.valueOf("Appareil"), "ancien");
        }
    }
}

namespace {

// A field within a listener for scanned numbers. Notes what both were given.
struct ScanTest {
    ScanTest() {
        // Keys are sent to the focused widget, and there is none until the window has taken the
        // focus.
        EXPECT_TRUE(app.waitUntil([] { return QApplication::focusWidget(); }));
    }

    // The user pauses before each letter, and rests where a dot stands.
    void type(const QString& text, int pause, int longerBefore = -1) {
        // A second of quiet parts this text from the one before it.
        at += 1000;
        for (int i = 0; i < text.size(); ++i) {
            const QChar letter = text[i];
            // A dot is no key: it only puts the next one off by 300 ms.
            if (letter == u'·') at += 300;
            if (letter == u'·') continue;
            const int key = letter == '\n'   ? int(Qt::Key_Return)
                            : letter == '\t' ? int(Qt::Key_Tab)
                                             : int(letter.toUpper().unicode());
            QKeyEvent press{QEvent::KeyPress, key, Qt::NoModifier, letter};
            press.setTimestamp(at += pause + (i == longerBefore ? 90 : 0));
            QApplication::sendEvent(QApplication::focusWidget(), &press);
        }
    }

    quint64 at = 1000;
    QStringList numbers;
    int submits = 0;
    const TextControl field;
    // Must stay the last member: it is built from `field`, and its callbacks write to the numbers
    // and the count above.
    TestApp app{inWindow(ScanListener{
        [this](const QString& number) { numbers << number; },
        TextInput{.field = {.control = field, .onSubmitted = [this] { ++submits; }, .takesFocus = true}}})};
};

const QString imei = "490154203237518";

}  // namespace

// Speed and content decide together. An IMEI with 60 ms between keys is a scan, with 70 ms it is
// typed, and "Mamadou Diop" stays typed at 60. A single late key doesn't spoil a scan: index 15 is
// the Return after fifteen digits, here 100 ms late. Nor do rests of 300 ms within a fast one. A
// short number or an address stays in the field even at 5 ms, as it is no device number.
TEST(ScanGun, IsToldFromAPerson) {
    const struct {
        QString typed;
        int pause, longerBefore;
        QString number;  // none where a person typed it
    } cases[] = {
        {imei + "\n", 5, -1, imei},
        {imei + "\t", 5, -1, imei},
        {imei + "\n\n", 5, -1, imei},
        {imei + "··\n", 5, -1, imei},
        {imei + "\n", 60, -1, imei},
        {imei + "\n", 10, 4, imei},
        {imei + "\n", 10, 15, imei},
        {"490154·2·03237518\n", 10, -1, imei},
        {imei + "\n", 70, -1, {}},
        {"SF9FXK1ABCD12\n", 5, -1, "F9FXK1ABCD12"},
        {"SF9FXK1ABCD12\n", 10, 2, "F9FXK1ABCD12"},
        {"iphone13\n", 110, -1, {}},
        {"Mamadou Diop\n", 60, -1, {}},
        {"Velto V60\n", 70, -1, {}},
        {"1234567\n", 5, -1, {}},
        {"3760123456789\n", 70, -1, {}},
        {"771234567\n", 5, -1, {}},
        {"awa2@exemple.sn\n", 5, -1, {}},
    };
    for (const auto& [typed, pause, longerBefore, number] : cases) {
        SCOPED_TRACE(qPrintable(QString{"%1 (%2 ms, %3)"}.arg(typed.trimmed()).arg(pause).arg(longerBefore)));
        ScanTest test;
        test.type("Awa", 150);
        // The "w" is selected, so that typing replaces it. A scan does the same at first and must
        // then restore both the text and the selection.
        test.field.setValue({"Awa", 1, 2});
        test.type(typed, pause, longerBefore);
        if (number.isEmpty()) {
            EXPECT_EQ(test.numbers, QStringList{});
            // By hand, the text takes the place of the "w" and Return submits as usual.
            EXPECT_EQ(test.field.text(), "A" + typed.trimmed() + "a");
            EXPECT_EQ(test.submits, 1);
        } else {
            EXPECT_EQ(test.numbers, QStringList{number});
            EXPECT_EQ(test.field.value(), (TextValue{"Awa", 1, 2}));
            // The Return or Tab that ends a scan, and a second Return after it, must not reach the
            // field, or each scan would send the form.
            EXPECT_EQ(test.submits, 0);
            // Undo goes straight back to before "Awa": the scan and its removal leave no step of
            // their own.
            test.app.press("Ctrl+Z");
            EXPECT_EQ(test.field.text(), "") << "the last thing that was typed by hand";
        }
    }
}

// The typed digits run straight into the scanned ones. Only the scan may be taken out, even when
// it starts sooner after the last digit than the person's own rhythm, as with 70 ms after digits
// typed 110 ms apart.
TEST(ScanGun, LeavesWhatWasTypedRightBefore) {
    for (const int pause : {90, 110, 150})
        for (const int untilScan : {70, 100, 200, 500}) {
            SCOPED_TRACE(QString{"%1 ms, then %2 ms"}.arg(pause).arg(untilScan).toStdString());
            ScanTest test;
            test.type("15000", pause);
            // type() adds 1000 and then its pause of 5 before the first key, so taking off 1005
            // leaves exactly `untilScan` between the two texts.
            test.at += untilScan - 1005;
            test.type(imei + "\n", 5);
            EXPECT_EQ(test.numbers, QStringList{imei});
            EXPECT_EQ(test.field.text(), "15000");
        }
}

// No listener is around this field. Scanned words are kept like typed ones, but a device number is
// taken out again and named in a message.
TEST(ScanGun, LeavesOnlyWordsWhereNobodyWaits) {
    const TextControl address;
    TestApp app{inWindow(LabelledTextField{.label = "Adresse", .control = address})};
    app.tap("Adresse");
    app.scan("Villa 12, Fann ", 1ms);
    EXPECT_TRUE(app.hides("Aucun numéro n’est attendu ici."));
    for (const QString& number : {QString{"F9FXK1ABCD12"}, imei}) {
        app.scan(number);
        EXPECT_TRUE(app.shows(number));
        EXPECT_EQ(address.text(), "Villa 12, Fann ");
    }
}

// These codes come at scanner speed but hold no valid device number. They are taken out, their
// Return is held back, and a message says why. Speed matters here: 3760123456789 stays in the
// field when it is typed at 70 ms a key.
TEST(ScanGun, SavesNothingByAnotherBarcodeOfTheBox) {
    for (const auto& [before, code] : {std::pair{"Awa", "3760123456789"},
                                       {"Awa", "490154203237519"},
                                       {"", "490154203237519"},
                                       {"Awa", "89221010012345678901"},
                                       {"Awa", "1PMU7J3LL/A"},
                                       {"Awa", "\"èàé&é'(-è_ç"}}) {
        SCOPED_TRACE(code);
        ScanTest test;
        test.type(before, 150);
        test.type(QString{code} + "\n", 5);
        EXPECT_EQ(test.field.text(), before);
        EXPECT_EQ(test.submits, 0);
        EXPECT_EQ(test.numbers, QStringList{});
        EXPECT_TRUE(test.app.shows("Ce code-barres n’est pas un numéro d’appareil valable."));
    }
}

// A program that fills in passwords types as fast as a scanner, so a secret field keeps what it is
// given.
TEST(ScanGun, IsNoPasswordManager) {
    const TextControl secret;
    TestApp app{inWindow(LabelledTextField{.label = "Mot de passe", .control = secret, .isSecret = true})};
    app.tap("Mot de passe");
    app.scan("baobab-2019", 5ms);
    EXPECT_EQ(secret.text(), "baobab-2019");
}

TEST(ScanGun, ReturnsToTheFieldThatLedOnMeanwhile) {
    const TextControl code, next;
    // The scan's first digits fill up the code after "25", and that moves the focus to the next
    // field in the middle of the scan. Once the scan is recognised, its digits must leave both
    // fields and the focus must go back, so that "80" completes 2580.
    const auto leadOn = [next](const QString&) { next.focus(); };
    TestApp app{inWindow(Column{.children = {CodeEntry{.label = "Code", .control = code, .onCompleted = leadOn},
                                             LabelledTextField{.label = "Suite", .control = next}}})};
    app.type("Code", "25");
    app.scan(imei);
    EXPECT_EQ(next.text(), "");
    app.type("80");
    EXPECT_EQ(code.text(), "2580");
}

namespace {

// Hands its context out while it is built, so that a test can open sheets from outside the views.
// It is usable once the app has shown the page.
struct Page {
    Context* own;
    View build(Context& context) const { return *own = context, Text{"Page"}; }
};
// Context and view are taken by value, because the coroutine goes on after the caller's expression
// has ended.
Task<void> show(Context from, View sheet) { co_await showAdaptiveSheet<Nothing>(from, std::move(sheet)); }

}  // namespace

// The sheets are opened one over the other and none is closed, so each scan shows that the topmost
// layer decides. There, a listener around the fields comes first, then the focused field, then the
// first empty one.
TEST(ScanGun, GivesTheNumberToWhatLiesOnTop) {
    QStringList heard;
    const auto listener = [&](const QString& name, View child) -> View {
        return ScanListener{[&heard, name](const QString& number) { heard << name + " " + number; }, std::move(child)};
    };
    const TextControl first{"356938035643809"}, second, third;
    const View numbers = Column{.children = {CompactImeiSerialField{.label = "Premier", .control = first},
                                             CompactImeiSerialField{.label = "Second", .control = second},
                                             CompactImeiSerialField{.label = "Troisième", .control = third}}};
    Context page;
    TestApp app{inWindow(listener("Page", Page{&page}))};
    app.scan(imei);
    // takeLast also removes the entry, so the empty list at the end proves that nothing else was
    // heard on the way.
    EXPECT_EQ(heard.takeLast(), "Page " + imei);

    start(show(page, listener("Formulaire", numbers)));
    app.scan(imei);
    EXPECT_EQ(heard.takeLast(), "Formulaire " + imei) << "it knows better than its fields";

    start(show(page, numbers));
    app.scan(imei);
    EXPECT_EQ(second.text(), imei) << "the first empty one waits for a number";
    EXPECT_EQ(third.text(), "");
    app.scan("356938035643817");
    EXPECT_EQ(third.text(), "356938035643817");
    // The field with the focus takes the number even though it is full, and its old one is
    // replaced.
    app.tap("Premier");
    app.scan(imei);
    EXPECT_EQ(first.text(), imei) << "it has the focus";

    // Nothing in this sheet takes a number. It must not fall through to the sheets below, nor may
    // the scan press the focused button.
    start(show(page, AppButton{.label = "Continuer", .onTap = [&] { heard << "Bouton"; }}));
    app.tabTo("Continuer");
    app.scan(imei);
    EXPECT_TRUE(app.shows("Aucun numéro n’est attendu ici."));
    app.scan("356938035643817");
    // The second refusal takes the place of the first, so the message stands there once and not
    // twice.
    EXPECT_TRUE(app.waitUntil([&] { return app.texts().count("Aucun numéro n’est attendu ici.") == 1; }));
    EXPECT_EQ(heard, QStringList{});
}
