/*
 * Lets one colour be picked from a row of pills or typed into a field behind the pill "Autre". The
 * form's entry holds the outcome, whichever way it came, and isOther_ remembers which way that
 * was. The pills need both to know whether they are selected, so each handler sets the flag before
 * it writes to the entry.
 */
#include "app/kit/colour_chooser.h"

#include "app/kit/badges.h"
#include "app/kit/chips.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/tab_stops.h"

class ColourChooser::State : public ViewState<ColourChooser> {
    QStringList colours() const {
        static const QStringList usual{"Noir", "Blanc", "Bleu", "Vert", "Gris", "Or", "Violet", "Rose"};
        return view().colours.isEmpty() ? usual : view().colours;
    }

    void opened() override {
        const QString current = (*view().colour).value_or(QString{});
        // A colour that the form already has but no pill offers is put into the field. The
        // comparison is exact: "noir" isn't the pill "Noir" and opens the field.
        isOther_ = !current.isEmpty() && !colours().contains(current);
        if (isOther_) other_.setText(current);
    }

    void choose(const QString& colour) {
        // Has to be worked out before isOther_ is cleared. With "Noir" typed into the field, a tap
        // on the pill "Noir" selects it; asked afterwards, it would count as chosen already and
        // the tap would empty the entry. A tap on the pill that is selected does empty it.
        const bool isChosen = !isOther_ && *view().colour == colour;
        isOther_ = false;
        rebuild();
        view().colour.choose(isChosen ? std::nullopt : std::optional{colour});
    }

    // Brings the entry in line with the field. With "Autre" switched off, or only spaces typed,
    // the entry becomes empty rather than an empty text.
    void chooseOther() {
        const QString colour = isOther_ ? other_.text().trimmed() : QString{};
        view().colour.choose(colour.isEmpty() ? std::nullopt : std::optional{colour});
    }

    View build(Context&) override {
        std::vector<View> chips;
        for (const QString& colour : colours())
            chips.push_back(ChoicePill{.label = colour,
                                       .isSelected = !isOther_ && *view().colour == colour,
                                       .leading = ColorSwatchDot{colour, 14},
                                       .onTap = [=, this] { choose(colour); }});
        chips.push_back(ChoicePill{.label = "Autre", .isSelected = isOther_, .onTap = [this] {
                                       // The flag is turned before chooseOther() reads it.
                                       // Switching on replaces a pill's colour with what the field
                                       // still holds from before, perhaps nothing; switching off
                                       // empties the entry but keeps the typed text in other_.
                                       isOther_ = !isOther_;
                                       rebuild();
                                       chooseOther();
                                       if (isOther_) other_.focus();
                                   }});
        const View other = LabelledTextField{
            .label = "Autre couleur", .control = other_, .hint = "Bleu nuit", .onChanged = [this](const QString&) {
                chooseOther();
            }};
        return Column{
            .gap = gap12,
            .children = {FieldWithError{.label = "Couleur",
                                        .field = TabGroup{.child = Wrap{.gap = gap8, .rowGap = gap8, .children = chips},
                                                          .isChoice = true},
                                        .entry = view().colour},
                         isOther_ ? other : View{}}};
    }

    bool isOther_ = false;
    TextControl other_;
};
OpenedPart ColourChooser::open() { return openState<ColourChooser>(); }
