/*
 * Builds gallery pages that show the app's fields, lists, sheets and dialogs with made-up data, in
 * states such as empty, filled, loading, refused or too long for their room. formPages() pairs
 * each page with a name. Pages with something above them are made by Opening, which shows a page
 * and, after a frame, calls one of the open functions below with its context. Those start a task
 * and drop its result, as nobody waits for an answer here. The callbacks mostly do nothing, while
 * the fields keep what is typed into them.
 */
#include "app/frame/appearance_sheet.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/cards.h"
#include "app/kit/chips.h"
#include "app/kit/code_entry.h"
#include "app/kit/code_scan.h"
#include "app/kit/colour_chooser.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/date_field.h"
#include "app/kit/device_number_field.h"
#include "app/kit/figures.h"
#include "app/kit/form_sheet.h"
#include "app/kit/list_page.h"
#include "app/kit/option_picker.h"
#include "app/kit/page_layout.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/search_field.h"
#include "app/kit/sectioned_list.h"
#include "app/kit/tables.h"
#include "app/kit/text_fields.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/views/layout.h"
#include "engine/views/stage.h"
#include "tests/gallery/gallery_pages.h"

namespace {

// Stands at index 1 of the picker and the lists, in the filled fields and in a toast, to show what
// each does with a text that is longer than usual.
const QString longName = "Établissements Mamadou Lamine Diop et Frères, Marché Sandaga";

// Turns a task with a result into one without, for start(). The task is taken by value and so
// lives in this coroutine until it has ended; its result is thrown away, but an exception still
// goes on to the caller.
template <class T>
Task<void> ignored(Task<T> task) {
    co_await std::move(task);
}

struct FieldsPage {
    class State;
};

Picker<int> clients() {
    Picker<int> picker{.title = "Client", .searchHint = "Nom ou téléphone…"};
    const char* names[] = {"Awa Diop", "Cheikh Ndiaye", "Fatou Sow", "Moussa Fall", "Mariama Ba", "Ousmane Sarr"};
    // Six names repeat over 500 options, enough to scroll and search through. The numbers tell
    // them apart: they run from “77 100 45 67” to “77 599 45 67”.
    for (int i = 0; i < 500; ++i)
        picker.options.push_back({i, i == 1 ? longName : QString{names[i % 6]}, QString{"77 %1 45 67"}.arg(100 + i)});
    // Answers at once with the typed text as a new option. The coroutine captures nothing and has
    // the text by value, so it depends on nothing outside itself.
    picker.add = [](QString text) -> Task<std::optional<PickerOption<int>>> { co_return PickerOption<int>{0, text}; };
    picker.addLabel = "Nouveau client";
    return picker;
}

class FieldsPage::State : public ViewState<FieldsPage> {
    // These two show an error that comes from the form itself. The other fields with errors are
    // given theirs as a plain text in build().
    void opened() override {
        dueDate_.refuse("L’échéance est passée.");
        copy_.setText("48");
        copy_.refuse("Les deux codes ne sont pas les mêmes.");
    }
    // The caller sets only what is special about a field, such as that it is loading; the rest is
    // filled in here and would overwrite what the caller had set. The three fields share client_,
    // so a choice made in one is shown by the others too.
    View select(OptionSelectField<int> field) {
        field.label = "Client";
        field.picker = clients();
        field.placeholder = "Aucun client";
        field.selected = client_;
        // The choice is stored before the rebuild is asked for, as the next build reads it from
        // client_.
        field.onChanged = [this](const auto& option) { client_ = option, rebuild(); };
        return field;
    }
    View build(Context&) override {
        // Both columns are made here so that they have the same gaps and stretch their fields to
        // the same width. The fields are moved in, as they aren't needed again.
        const auto column = [](std::vector<View> fields) -> View {
            return Column{.gap = 24, .across = Across::Stretch, .children = std::move(fields)};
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
        // Two amount fields have the same control, once without an error and once with one, so
        // they hold the same text. The disabled field likewise shares filled_ with the one in the
        // first column that takes the focus.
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
    // Has to stand before the choices and the text made from it: members are initialised in the
    // order they are declared and destroyed in reverse, so the form is there as long as they are.
    FormState form_{[this] { rebuild(); }};
    // The first date begins with today, by the engine's clock; the other has no value, so that a
    // refusal is seen on an empty field.
    const FormChoice<QDate> date_{form_, "date", now().date()}, dueDate_{form_, "echeance"};
    const FormText copy_{form_, "confirmation"};
    TextControl name_, filled_{longName}, phone_{"77 12"},
        notes_{"Deux Kalyo K15 pris le 3 mars, le reste à la fin du mois."};
    TextControl amount_{"45.000"}, secret_{"secret"}, code_{"48"};
};

// What a device is told by.
struct DevicePage {
    class State;
};

class DevicePage::State : public ViewState<DevicePage> {
    // The callback is left empty, so choosing a colour here changes nothing in this state.
    View colours(const QStringList& colours, const QString& current) { return ColourChooser{colours, {current, {}}}; }
    View build(Context&) override {
        // Three fields share the empty control and two the misread one. What is typed into one
        // therefore belongs to its companions as well, and the full and the compact form can be
        // compared with the same number.
        const View numbers = Column{
            .gap = 24,
            .across = Across::Stretch,
            .children = {ImeiSerialField{.label = "Numéro de l’appareil", .control = empty_},
                         ImeiSerialField{.label = "Numéro de l’appareil",
                                         .control = misread_,
                                         .error = "Ce numéro est mal lu : sa clé de contrôle ne tombe pas juste."},
                         ImeiSerialField{.label = "Cette tablette a un numéro de série",
                                         .control = empty_,
                                         .kind = DeviceCode::SerialNumber},
                         CompactImeiSerialField{.label = "Appareil 1 sur 2", .control = empty_},
                         CompactImeiSerialField{.label = "Appareil 2 sur 2", .control = misread_, .hasFailed = true}}};
        // The first chooser has no colours to offer but a current one; the second has two, neither
        // of which is the current one. Both have to show a colour that isn't in their list.
        const View choosers = Column{.gap = 24,
                                     .across = Across::Stretch,
                                     .children = {colours({}, "Bleu"), colours({"Titane naturel", "Noir"}, "Or rose")}};
        return ScrollPage{.header = PageHeader{"Appareils", "Numéros et couleurs"},
                          .sections = {ResponsiveColumns{.children = {numbers, choosers}}}};
    }
    // The last digit is wrong on purpose, in line with the error shown: the doubled digits of the
    // first fourteen add up to 30 and the others to 22, so 52 needs an 8 to reach 60, not a 9.
    TextControl empty_, misread_{"490154203237519"};
};

// A page that opens something above itself.
struct Opening {
    View page;
    std::function<void(const Context&)> open;
    class State;
};

class Opening::State : public ViewState<Opening> {
    void opened() override {
        // Waits for a frame, so that the page is built and laid out before something opens above
        // it. This is done in opened() and not in build(), where each rebuild would open it again.
        // The lambda has its own copies of the context and the function and doesn't go through
        // this state.
        context().part()->stage().afterFrame([context = context(), open = view().open] { open(context); });
    }
    View build(Context&) override { return view().page; }
};

void openPayment(const Context& context) {
    // The rest of 45'000 is the same sum that the amount fields of the page beneath speak of.
    const DetteModel debt{.type = "creance", .resteAPayer = 45'000};
    start(ignored(showAdaptiveSheet<bool>(context, DebtSettlementDialog{debt, {}})));
}

// The same list, wide and narrow.
struct DebtList {
    // The list is given both ways at once: a table from columns and rows, and a function that
    // makes a single row for the narrow form. Both put the long name at index 1, so the same entry
    // can be compared.
    View build(Context&) const {
        const auto row = [](int i) -> View {
            return RecordListRow{.title = i == 1 ? longName : "Awa Diop",
                                 .subtitle = "On vous doit - échéance 3 mars 2026",
                                 .amount = formatMoney(75'000),
                                 .onTap = [] {}};
        };
        // The first two columns share the width 3 to 2; the amounts have no share of their own.
        // They grow with the row: row 0 owes nothing, row 3 owes 75'000.
        const std::vector<TableColumn<int>> columns{
            {.title = "Qui", .text = [](int i) { return i == 1 ? longName : "Awa Diop"; }, .share = 3},
            {.title = "Échéance", .text = [](int) { return "3 mars 2026"; }, .share = 2},
            {.title = "Reste", .text = [](int i) { return formatMoney(25'000 * i); }, .isAmount = true}};
        // Each row is its own index, 0 to 29, which is what the functions of the columns expect.
        // The size has to agree with the 30 given to the list below.
        std::vector<int> rows(30);
        std::iota(rows.begin(), rows.end(), 0);
        // The total of 95 is more than the 30 rows at hand, so the list is shown as one that has
        // further pages.
        return ListPage{
            .title = "Dettes et créances",
            .subtitle = "Suivi dans les deux sens : le solde entre les deux dit où en est votre trésorerie.",
            .search = {"Client, fournisseur, note…", {.set = [](auto&) {}}},
            .add = {"Nouvelle dette", [] {}},
            .filters = {{.chips = ChipRow{{ChoicePill{.label = "Tout", .isSelected = true, .onTap = [] {}},
                                           ChoicePill{.label = "On me doit", .onTap = [] {}},
                                           ChoicePill{.label = "Je dois", .onTap = [] {}}}}}},
            .summary = FigureStrip{{{"On vous doit", formatMoney(1'325'000), "12 ouverte(s)", FigureTone::Positif},
                                    {"Vous devez", formatMoney(450'000), "2 ouverte(s)", FigureTone::Alerte}}},
            .rows = {{.onRetry = [] {}, .paging = {.total = 95}}, 30, DataTableView<int>{columns, rows}, row},
            .countedAs = "dette"};
    }
};

struct Journal {
    // One function makes the rows of three sections, which have 3, 30 and 8 of them: short ones
    // and one that is taller than most windows.
    View build(Context&) const {
        const auto row = [](int i) -> View {
            return RecordListRow{.title = i == 1 ? longName : "Vente à Awa Diop", .subtitle = "14:05", .onTap = [] {}};
        };
        return SectionedList{.header = PageHeader{.title = "Journal d’activité"},
                             .search = SearchField{.hint = "Chercher…", .onChanged = [](auto&) {}},
                             .sections = {{"Aujourd’hui", 3, row}, {"Hier", 30, row}, {"1 mars 2026", 8, row}}};
    }
};

struct Narrow {
    View build(Context& context) const {
        // Follows the surroundings in being light or dark, but chooses its theme anew. The
        // reference is used only while this build runs.
        const Theme& theme = chooseTheme(themeOf(context).isDark, false);
        // Draws a frame of 400 by 1000 that stands for a small window. The theme is handed on to
        // what is inside, and each frame has an OverlayHost of its own, so that the payment sheet
        // has a place within its frame and not just above the whole gallery.
        const auto window = [&](View view) {
            return Box{.width = 400,
                       .height = 1000,
                       .fill = theme.background,
                       .border = {theme.border},
                       .child = withTheme(theme, OverlayHost{std::move(view)})};
        };
        return Row{.gap = 24,
                   .across = Across::Start,
                   .children = {window(DebtList{}), window(Opening{DebtList{}, openPayment})}};
    }
};

void openForm(const Context& context) {
    // These are locals, while the sheet stays open after this function has returned. The fields
    // are given them and must not depend on the variables themselves.
    const TextControl name{"Awa Diop"}, phone{"77 12"}, notes;
    start(ignored(showAdaptiveSheet<bool>(
        context, FormSheet{.title = "Nouveau client",
                           .subtitle = "Il apparaîtra dans votre carnet.",
                           .fields = {LabelledTextField{.label = "Nom", .control = name, .hint = "Nom du client"},
                                      LabelledTextField{.label = "Téléphone",
                                                        .control = phone,
                                                        .error = "Ce numéro de téléphone est trop court."},
                                      LabelledTextField{.label = "Notes", .control = notes, .lines = 3}},
                           .error = "Le serveur a refusé l’enregistrement. Vérifiez les champs, puis réessayez.",
                           .onSave = [] {}})));
}

void openPicker(const Context& context) { start(ignored(pickOption(context, clients()))); }

// Counted from today, so the chosen day lies ahead whenever the gallery is opened.
void openCalendar(const Context& context) { start(ignored(pickDueDate(context, now().date().addDays(12)))); }

void openScan(const Context& context) { start(ignored(openCodeScanDialog(context))); }

// This task has no result to begin with, so it goes to start() without ignored().
void openAppearance(const Context& context) { start(showAppearanceSheet(context)); }

// Opens several layers in turn: the form first, the question after it, then three toasts. None of
// the calls waits for the one before, so they are all open together. The toasts are a plain one, a
// failure and one with an action and a long title.
void openQuestion(const Context& context) {
    openForm(context);
    start(ignored(
        showConfirmDialog(context, {.title = "Annuler l’achat ?",
                                    .message = "Ce qui est entré en stock en ressort, et la dette fournisseur tombe.",
                                    .confirmLabel = "Annuler l’achat du 3 mars",
                                    .isDestructive = true})));
    showToast(context, {"Achat enregistré.", "Validez-le pour faire entrer la marchandise en stock."});
    showToast(context, {.title = "WhatsApp n’a pas pu s’ouvrir.", .isFailure = true});
    showToast(context, {.title = "Garder " + longName + " dans vos contacts ?",
                        .description = "Pour le retrouver dans votre liste de clients.",
                        .actionLabel = "Ajouter"});
}

}  // namespace

// Only descriptions are made here; a state comes into being, and a sheet opens, when its page is
// shown. The pages that use FieldsPage as their background each have one of their own, so they
// share no typed text.
GalleryPages formPages() {
    return {{"fields", FieldsPage{}},
            {"devices", DevicePage{}},
            {"form", Opening{FieldsPage{}, openForm}},
            {"payment", Opening{FieldsPage{}, openPayment}},
            {"picker", Opening{FieldsPage{}, openPicker}},
            {"calendar", Opening{FieldsPage{}, openCalendar}},
            {"scan", Opening{FieldsPage{}, openScan}},
            {"appearance", Opening{FieldsPage{}, openAppearance}},
            {"list", DebtList{}},
            {"journal", Journal{}},
            {"narrow", Narrow{}},
            {"question", Opening{FieldsPage{}, openQuestion}}};
}
