/*
 * Builds two sample pages of form inputs, registered as "fields" and "devices", with controls side
 * by side in different conditions: empty, filled, refused, loading, disabled. Each page is an
 * empty struct whose nested State owns the texts and choices, and build() hands these to the
 * views. Errors arrive in two ways: some are written straight into a view's error, others are put
 * on a form field by opened(). A choice of client or a change reported by the form calls
 * rebuild(), so build() must give a full page from the members alone.
 */
#include "app/kit/buttons.h"
#include "app/kit/code_entry.h"
#include "app/kit/colour_chooser.h"
#include "app/kit/date_field.h"
#include "app/kit/device_number_field.h"
#include "app/kit/option_picker.h"
#include "app/kit/page_layout.h"
#include "app/kit/search_field.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "tests/support/look_sample.h"

namespace {

const QString longName = "Établissements Mamadou Lamine Diop et Frères, Marché Sandaga";

struct FieldsPage {
    class State;
};

// Makes 500 options, enough for a list that has to scroll and be searched. The result is built
// anew on each call, and select() calls it once per field.
Picker<int> clients() {
    Picker<int> picker{.title = "Client", .searchHint = "Nom ou téléphone…"};
    const char* names[] = {"Awa Diop", "Cheikh Ndiaye", "Fatou Sow", "Moussa Fall", "Mariama Ba", "Ousmane Sarr"};
    // Names repeat every six entries, except that entry 1 takes the long name. The number keeps
    // entries apart: 100 + i runs from 100 to 599, so it stays three digits wide and entry 7,
    // again Cheikh Ndiaye, gets 77 107 45 67.
    for (int i = 0; i < 500; ++i)
        picker.options.push_back({i, i == 1 ? longName : QString{names[i % 6]}, QString{"77 %1 45 67"}.arg(100 + i)});
    // A coroutine that finishes without waiting on anything. The text is taken by value so that it
    // lives in the coroutine's own frame, and the lambda captures nothing that could go away
    // before it runs.
    picker.add = [](QString text) -> Task<std::optional<PickerOption<int>>> { co_return PickerOption<int>{0, text}; };
    picker.addLabel = "Nouveau client";
    return picker;
}

class FieldsPage::State : public ViewState<FieldsPage> {
    void opened() override {
        dueDate_.refuse("L’échéance est passée.");
        copy_.setText("48");
        copy_.refuse("Les deux codes ne sont pas les mêmes.");
    }
    // The caller sets only the condition to show, such as isLoading or loadError; the rest is
    // filled in here and overwrites what was passed. All the fields made this way read and write
    // client_, so a choice in one appears in the others.
    View select(OptionSelectField<int> field) {
        field.label = "Client";
        field.picker = clients();
        field.placeholder = "Aucun client";
        field.selected = client_;
        // The comma runs the assignment first. The rebuild is needed because selected was copied
        // from client_ when the field was built.
        field.onChanged = [this](const auto& option) { client_ = option, rebuild(); };
        return field;
    }
    View build(Context&) override {
        const auto column = [](std::vector<View> fields) -> View {
            return Column{.gap = 24, .children = std::move(fields)};
        };
        const View texts =
            column({LabelledTextField{.label = "Nom", .control = name_, .hint = "Nom du client"},
                    LabelledTextField{.label = "Nom", .control = filled_, .takesFocus = true},
                    LabelledTextField{.label = "Téléphone",
                                      .control = phone_,
                                      .hint = "77 123 45 67",
                                      .error = "Ce numéro de téléphone est trop court."},
                    LabelledTextField{
                        .label = "Notes", .control = notes_, .hint = "À quoi se rapporte cette somme", .lines = 3},
                    select({}), select({.isLoading = true}), select({.loadError = "Pas de réseau.", .onRetry = [] {}}),
                    SearchField{.hint = "Nom ou téléphone…", .onChanged = [](auto&) {}},
                    SearchField{.hint = "Numéro de vente ou client…",
                                .text = "Awa",
                                .onChanged = [](auto&) {},
                                .action = AppButton{.label = "Nouveau client", .icon = "plus", .onTap = [] {}}}});
        // amount_ serves both amount fields, and filled_ is the same control as in the left
        // column, here disabled. They hold one text each, so an edit in one place concerns both.
        const View others =
            column({AmountInputField{.label = "Montant", .control = amount_, .help = "Reste : 45 000 F"},
                    AmountInputField{.label = "Montant",
                                     .control = amount_,
                                     .help = "Reste : 45 000 F",
                                     .error = "Le reste à payer est de 45 000 F."},
                    LabelledTextField{.label = "Mot de passe", .control = secret_, .isSecret = true},
                    LabelledTextField{.label = "Boutique", .control = filled_, .isEnabled = false},
                    PastDateField{"Date de la dette", date_}, DueDateField{dueDate_},
                    Row{.gap = 8,
                        .children = {PeriodDateField{"Du", {QDate{2026, 3, 1}, {}}},
                                     PeriodDateField{"Au", {QDate{2026, 3, 31}, {}}}}},
                    CodeEntry{.label = "Code secret", .control = code_},
                    CodeEntry{.label = "Confirmez le code", .control = copy_}, CodeBoxes{"4821"}});
        return ScrollPage{.header = PageHeader{"Champs", "Textes, montants, recherche, dates et choix"},
                          .sections = {ResponsiveColumns{.children = {texts, others}}}};
    }

    std::optional<PickerOption<int>> client_;
    // Must stay above date_, dueDate_ and copy_: members are initialised in the order of
    // declaration, and those three are constructed with form_.
    FormState form_{[this] { rebuild(); }};
    const FormChoice<QDate> date_{form_, "date", now().date()}, dueDate_{form_, "echeance"};
    const FormText copy_{form_, "confirmation"};
    TextControl name_, filled_{longName}, phone_{"77 12"},
        notes_{"Deux Kalyo K15 pris le 3 mars, le reste à la fin du mois."};
    // code_ starts with "48", the same text opened() gives copy_. The message about two different
    // codes is therefore set by hand and comes from no comparison here.
    TextControl amount_{"45.000"}, secret_{"secret"}, code_{"48"};
};

// The fields that identify a device.
struct DevicePage {
    class State;
};

class DevicePage::State : public ViewState<DevicePage> {
    // Takes the colours on offer and the current one; the callback is left empty, so a choice
    // changes nothing in this page.
    View colours(const QStringList& colours, const QString& current) { return ColourChooser{colours, {current, {}}}; }
    View build(Context&) override {
        const View numbers = Column{
            .gap = 24,
            .children = {ImeiSerialField{.label = "Numéro de l’appareil", .control = empty_},
                         ImeiSerialField{.label = "Numéro de l’appareil",
                                         .control = misread_,
                                         .error = "Ce numéro est mal lu : sa clé de contrôle ne tombe pas juste."},
                         ImeiSerialField{.label = "Cette tablette a un numéro de série",
                                         .control = empty_,
                                         .kind = DeviceCode::SerialNumber},
                         CompactImeiSerialField{.label = "Appareil 1 sur 2", .control = empty_},
                         CompactImeiSerialField{.label = "Appareil 2 sur 2", .control = misread_, .hasFailed = true}}};
        // In both choosers the current colour is missing from the list: the first list is empty,
        // the second offers two others than "Or rose".
        const View choosers =
            Column{.gap = 24, .children = {colours({}, "Bleu"), colours({"Titane naturel", "Noir"}, "Or rose")}};
        return ScrollPage{.header = PageHeader{"Appareils", "Numéros et couleurs"},
                          .sections = {ResponsiveColumns{.children = {numbers, choosers}}}};
    }
    // The first fourteen digits give a Luhn sum of 52, so the check digit would have to be 8.
    // Ending in 9 the total is 61, no multiple of 10, which agrees with the error shown beside it.
    TextControl empty_, misread_{"490154203237519"};
};

// Nothing reads this array by name, so what counts is that the Sample objects are constructed.
// Each holds a function, and a page is made only when that function is called.
const Sample samples[]{{"fields", [] { return View{FieldsPage{}}; }}, {"devices", [] { return View{DevicePage{}}; }}};

}  // namespace
