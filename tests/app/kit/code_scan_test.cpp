#include "app/kit/code_scan.h"

#include <QApplication>

#include "app/kit/buttons.h"
#include "app/kit/text_fields.h"
#include "engine/views/layout.h"
#include "tests/app/kit/kit_app.h"

namespace {

// A field that is filled by a scan, and tells what it heard.
struct CodeField {
    DeviceCode kind;
    class State;
};

class CodeField::State : public ViewState<CodeField> {
    View build(Context&) override {
        const auto heard = [this](const QString& code) { heard_ = code, rebuild(); };
        return Column{
            .children = {
                LabelledTextField{.label = "Appareil", .control = text_},
                AppButton{.label = "Scanner",
                          .onTap = [=, this] { start(fillFieldFromScan(context(), text_, view().kind, heard)); }},
                Text{"Reçu : " + heard_}}};
    }
    TextControl text_{"ancien"};
    QString heard_ = "rien";
};

const QString notImei = "Ce numéro ne passe pas le contrôle IMEI. Scannez à nouveau.";

}  // namespace

TEST(CodeScan, TakesOnlyValidCodes) {
    const struct {
        DeviceCode kind;
        QString scanned, filled, refusal;
    } cases[] = {
        {DeviceCode::Imei, "490154203237518", "490154203237518", {}},
        {DeviceCode::Imei, "49015420323751802", "490154203237518", {}},
        {DeviceCode::Imei, "'çà&('éà\"é\"è(&_", "490154203237518", {}},
        {DeviceCode::Imei, "49015420323751", {}, "Un IMEI compte 15 chiffres."},
        {DeviceCode::Imei, "490154203237519", {}, notImei},
        {DeviceCode::SerialNumber, "s1abc defgh2", "1ABCDEFGH2", {}},
        {DeviceCode::SerialNumber, "123456789", {}, "Un numéro de série compte 6 à 20 lettres et chiffres."},
    };
    for (const auto& [kind, scanned, filled, refusal] : cases) {
        SCOPED_TRACE(qPrintable(scanned));
        TestApp app{inWindow(CodeField{kind})};
        const QString field = kind == DeviceCode::Imei ? "Scanner un IMEI" : "Scanner un n° de série";
        app.tap("Scanner");
        ASSERT_TRUE(app.shows(field));
        app.type(scanned);
        app.press("Return");
        if (refusal.isEmpty()) {
            EXPECT_TRUE(app.shows("Reçu : " + filled));
            EXPECT_EQ(app.valueOf("Appareil"), filled);
        } else {
            EXPECT_TRUE(app.shows(refusal));
            EXPECT_EQ(app.valueOf(field), "");
            app.tap("Annuler");
            EXPECT_EQ(app.valueOf("Appareil"), "ancien");
        }
    }
}

TEST(ScanListener, TellsAScanGunFromAPerson) {
    QStringList heard;
    int submits = 0;
    const TextControl field;
    TestApp app{inWindow(
        ScanListener{[&](const QString& code) { heard << code; },
                     TextInput{.field = {.control = field, .onSubmitted = [&] { ++submits; }, .takesFocus = true}}})};
    auto type = [at = 1000ull](const QString& text, int gap) mutable {
        at += 1000;
        for (const QChar letter : text) {
            const int key = letter == '\n' ? int(Qt::Key_Return) : int(letter.toUpper().unicode());
            QKeyEvent press{QEvent::KeyPress, key, Qt::NoModifier, letter};
            press.setTimestamp(at += gap);
            QApplication::sendEvent(QApplication::focusWidget(), &press);
        }
    };
    ASSERT_TRUE(app.waitUntil([] { return QApplication::focusWidget(); }));

    type("12", 200);
    type("&é\"'(-è_çà\n", 10);
    EXPECT_EQ(heard, QStringList{"1234567890"});
    EXPECT_EQ(submits, 0) << "the field never sees the scan's Enter";
    EXPECT_EQ(field.text(), "12") << "as before the scan";

    type("1234567\n", 10);
    type("1234567890\n", 200);
    EXPECT_EQ(heard.size(), 1);
    EXPECT_EQ(submits, 2);

    type("AB 12/34 CD\n", 60);
    EXPECT_EQ(heard.last(), "AB1234CD");
}
