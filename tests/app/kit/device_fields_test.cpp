/*
 * Types, scans and taps into the fields that describe a device, and compares what they keep and
 * report. The number fields clean the text as it comes in, by the kind of number they ask for. The
 * colour chooser offers usual colours and a free text, and gives its owner either one name or
 * nothing.
 */
#include "app/kit/colour_chooser.h"
#include "app/kit/device_number_field.h"
#include "engine/views/layout.h"
#include "tests/app/kit/kit_app.h"

// What can't belong to the number is dropped, not guessed at: the letter O in "35O938035643809"
// doesn't become a zero, so 14 digits are left. An IMEI stops at 15 digits, so the last two of 17
// are lost. The signs in the first case are the digit row of a French keyboard without Shift. With
// no kind given, a pasted label and its spaces go too.
TEST(DeviceNumberField, TakesOnlyWhatSuchANumberIsMadeOf) {
    const struct {
        std::optional<DeviceCode> kind;
        QString typed, expected;
    } cases[]{
        {DeviceCode::Imei, "&é\"'(-è_çà", "1234567890"},
        {DeviceCode::Imei, "49015420323751802", "490154203237518"},
        {DeviceCode::Imei, "35O938035643809", "35938035643809"},
        {DeviceCode::SerialNumber, "ab 12cd", "AB12CD"},
        {std::nullopt, "IMEI : 35 693803 564380 9", "356938035643809"},
    };
    for (const auto& [kind, typed, expected] : cases) {
        const TextControl number;
        TestApp app{inWindow(CompactImeiSerialField{.label = "Appareil 1", .control = number, .kind = kind})};
        app.type("Appareil 1", typed);
        EXPECT_EQ(number.text(), expected);
    }
}

TEST(DeviceNumberField, IsFilledByAScan) {
    const TextControl number;
    QStringList scanned, changed;
    TestApp app{inWindow(ImeiSerialField{.label = "Appareil",
                                         .control = number,
                                         .onScanned = [&](const QString& code) { scanned << code; },
                                         .onChanged = [&](const QString& text) { changed << text; }})};
    app.tap("Scanner le code-barres IMEI");
    // Sixteen digits are scanned, and the last one is cut off before the number is reported.
    app.type("4901542032375180");
    app.press("Return");
    EXPECT_EQ(number.text(), "490154203237518");
    EXPECT_EQ(scanned, QStringList{"490154203237518"});
    // A scan is told through onScanned alone. An owner that must know of every new number has to
    // listen to both.
    EXPECT_TRUE(changed.isEmpty());
}

namespace {

// Keeps what is chosen, as a form does.
struct ColourForm {
    // Shared with the test, which reads the choice from outside while the state writes it.
    std::shared_ptr<std::optional<QString>> colour;
    class State;
};
class ColourForm::State : public ViewState<ColourForm> {
    View build(Context&) override {
        return ColourChooser{
            .colour = {*view().colour, [this](const auto& colour) { *view().colour = colour, rebuild(); }}};
    }
};

}  // namespace

TEST(ColourChooser, GivesAColourOrNone) {
    const auto colour = std::make_shared<std::optional<QString>>("Bleu nuit");
    TestApp app{inWindow(ColourForm{colour})};
    EXPECT_EQ(app.valueOf("Autre couleur"), "Bleu nuit") << "it is none of the usual ones";
    app.tap("Noir");
    EXPECT_EQ(*colour, "Noir");
    // A second tap on the chosen colour takes the choice back.
    app.tap("Noir");
    EXPECT_EQ(*colour, std::nullopt);
    // The free text outlives the choice of a usual colour and counts again as soon as "Autre" is
    // tapped.
    app.tap("Autre");
    EXPECT_EQ(*colour, "Bleu nuit") << "what was typed stays";
    // Blanks alone are no colour, and the blank after "Ocre" below is cut off.
    app.type("Autre couleur", "  ");
    EXPECT_EQ(*colour, std::nullopt);
    app.type("Autre couleur", "Ocre ");
    EXPECT_EQ(*colour, "Ocre");
    app.tap("Autre");
    EXPECT_EQ(*colour, std::nullopt);
}
