/*
 * Lets the user narrow and order the feed. The sheet, the column, the button, the chips and the
 * order field share the choice in feedChoiceProvider. The sheet works on a copy that reaches the
 * provider when confirmed; the column, the chips and the order field write to it at once, apart
 * from typed prices and towns, which wait for a pause. FilterEdit pairs a choice with a way to
 * change it, so the same field builders serve both the sheet and the column.
 */
#include "app/kit/choice_field.h"
#include "app/kit/device_condition.h"
#include "app/kit/form_sheet.h"
#include "app/kit/loading_effects.h"
#include "app/kit/option_picker.h"
#include "app/kit/screen.h"
#include "app/kit/toggles.h"
#include "app/network/market/market_parts.h"
#include "app/network/services/market.h"

namespace {

// A choice while it is made: the sheet keeps it until it is confirmed, the column beside the feed doesn't.
struct FilterEdit {
    // A snapshot from the build that made the fields. Changes start from it, so an edit must be
    // made anew in each build, or a later change would undo an earlier one.
    FeedChoice now;
    std::function<void(const FeedChoice& choice)> change;

    // T is deduced from the member and from the value, so a plain value for an optional member
    // doesn't compile; callers wrap it first.
    template <class T>
    void set(T FeedFilter::*part, const T& value) const {
        FeedChoice next = now;
        next.filter.*part = value;
        change(next);
    }
};

template <class T>
View chips(const FilterEdit& edit, const QString& label, std::optional<T> FeedFilter::*part,
           const FeedOptions<T>& options) {
    using Value = std::optional<T>;
    ChoiceField<Value> field{
        .label = label,
        .choice = {edit.now.filter.*part, [edit, part](const Value& value) { edit.set(part, value); }},
        .isOptional = true};
    for (const auto& [text, value] : options) field.options.push_back({value, text});
    return field;
}

FeedOptions<qint64> storages() {
    FeedOptions<qint64> options;
    for (const qint64 size : feedStorages) options.emplace_back(storageText(size), size);
    return options;
}
// The text holds %1 for the number. The lone percent sign after it is no marker and stays, so 80
// in "%1 %" gives "80 %".
FeedOptions<qint64> batteries(const QString& text) {
    FeedOptions<qint64> options;
    for (const qint64 percent : feedBatteries) options.emplace_back(text.arg(percent), percent);
    return options;
}

// Builds the common part of a drop-down. The callbacks are left to the caller, and nothing is
// selected when the chosen value isn't among the options.
template <class T>
OptionSelectField<T> select(const QString& label, const T& chosen, const FeedOptions<T>& options) {
    OptionSelectField<T> field{.label = label};
    for (const auto& [text, value] : options) {
        field.picker.options.push_back({value, text});
        if (value == chosen) field.selected = field.picker.options.back();
    }
    return field;
}

View select(const FilterEdit& edit, const QString& label, const QString& placeholder,
            std::optional<QString> FeedFilter::*part, const FeedOptions<QString>& options) {
    const std::optional<QString>& chosen = edit.now.filter.*part;
    auto field = select(label, chosen.value_or(QString{}), options);
    // A town missing from the table is shown as its own label; otherwise the filter would be
    // active while the field looks empty.
    if (chosen && !field.selected) field.selected = {*chosen, *chosen};  // typed in a wide window
    field.placeholder = placeholder;
    field.onChanged = [edit, part](const PickerOption<QString>& option) {
        edit.set(part, std::optional{option.value});
    };
    field.onCleared = [edit, part] { edit.set(part, std::optional<QString>{}); };
    return field;
}

// The order is a plain value, not an optional one, so this field gets no handler for clearing it.
View orderField(const FilterEdit& edit, const QString& label) {
    auto field = select(label, edit.now.filter.tri, feedOrders);
    field.picker.title = "Trier par";
    field.onChanged = [edit](const PickerOption<TriFil>& option) { edit.set(&FeedFilter::tri, option.value); };
    return field;
}

// When the higher price comes first, the two are swapped.
void setPrices(FeedFilter& filter, std::optional<qint64> lowest, std::optional<qint64> highest) {
    // 350 000 and 80 000 become 80 000 to 350 000. With one limit missing there is nothing to
    // compare, and that side stays open.
    if (lowest && highest && *highest < *lowest) std::swap(lowest, highest);
    filter.prixMin = lowest;
    filter.prixMax = highest;
}

struct FeedFilterSheet {
    class State;
};

// Holds a draft of the choice. Pills and pickers change the draft and rebuild the sheet; the two
// prices live in their form fields until apply() puts them into the draft and shares it. Leaving
// without confirming keeps the shared choice as it was.
class FeedFilterSheet::State final : public ViewState<FeedFilterSheet> {
    void opened() override {
        choice_ = context().read(feedChoiceProvider);
        const FeedFilter& filter = choice_.filter;
        lowest_.setNumber(filter.prixMin);
        highest_.setNumber(filter.prixMax);
        // Starts unfolded when one of the folded filters is set, so an active filter isn't hidden.
        showsMore_ = filter.typeSim || filter.icloud || filter.batterieMin || filter.stockage;
    }

    void setChoice(const FeedChoice& choice) {
        choice_ = choice;
        rebuild();
    }

    // Empties the draft, not the feed: the user still has to confirm. The prices are cleared by
    // hand because the draft doesn't hold what was typed.
    void clear() {
        lowest_.setNumber({});
        highest_.setNumber({});
        showsMore_ = false;
        setChoice(withoutFilters(choice_));
    }

    void apply() {
        // When the form refuses its input, nothing is written and the sheet stays open.
        if (!form_.accepts()) return;
        setPrices(choice_.filter, lowest_.number(), highest_.number());
        setFeedChoice(context(), choice_);
        leaveSheet(context());
    }

    View kinds() {
        Wrap chips{.gap = gap8, .rowGap = gap8};
        for (const auto& [label, kind] : feedKinds) {
            const bool isOn = choice_.kinds.contains(kind);
            chips.children.push_back(ChoicePill{.label = label, .isChecked = isOn, .onTap = [this, kind, isOn] {
                                                    // The casts give both branches one type, as erase
                                                    // returns a count and insert a pair.
                                                    isOn ? void(choice_.kinds.erase(kind))
                                                         : void(choice_.kinds.insert(kind));
                                                    rebuild();
                                                }});
        }
        chips.children.push_back(
            ChoicePill{.label = "Ventes flash", .isChecked = choice_.isFlashOnly, .icon = "zap", .onTap = [this] {
                           choice_.isFlashOnly = !choice_.isFlashOnly;
                           rebuild();
                       }});
        return FieldWithError{.label = "Nature", .field = chips};
    }

    // Gives either the button that unfolds or the four further fields, which then stay until the
    // filters are cleared.
    std::vector<View> more(const FilterEdit& edit) {
        if (!showsMore_)
            return {AppButton{.label = "Plus de filtres",
                              .look = ButtonLook::Outline,
                              .trailingIcon = "chevron-down",
                              .isWide = true,
                              .spokenLabel = "Plus de filtres : type de SIM, iCloud, batterie, stockage",
                              .onTap = [this] { showsMore_ = true, rebuild(); }}};
        return {select(edit, "Type de SIM", "Peu importe", &FeedFilter::typeSim, feedSims),
                select(edit, "iCloud", "Peu importe", &FeedFilter::icloud, feedLocks),
                chips(edit, "Batterie minimale", &FeedFilter::batterieMin, batteries("%1 % et plus")),
                chips(edit, "Stockage", &FeedFilter::stockage, storages())};
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const FilterEdit edit{choice_, [this](const FeedChoice& choice) { setChoice(choice); }};
        const auto count = restrictionsOf(choice_).size();
        const char* several = count > 1 ? "s" : "";
        // Prices typed since the sheet opened aren't in the draft yet, so the texts are looked at
        // too; otherwise the button couldn't clear them.
        const bool holdsAny = count > 0 || !lowest_.text().isEmpty() || !highest_.text().isEmpty();
        const Row prices{
            .gap = gap12,
            .children = {Expanded{AmountInputField{.label = "Minimum", .control = lowest_, .hint = "80 000"}},
                         Expanded{AmountInputField{.label = "Maximum", .control = highest_, .hint = "350 000"}}}};
        std::vector<View> fields{kinds(), orderField(edit, "Trier par"),
                                 FieldWithError{.label = "Prix", .field = prices},
                                 select(edit, "Ville", "Partout", &FeedFilter::ville, feedTowns),
                                 chips(edit, "État", &FeedFilter::etat, feedConditions)};
        std::ranges::move(more(edit), std::back_inserter(fields));
        fields.push_back(Text{"Le fil ne montre que les annonces des confrères : les vôtres restent dans Ma boutique.",
                              {.size = theme.text.small, .color = theme.mutedText}});
        // The plural ending fills both places of %2: one filter gives "1 filtre posé.", three give
        // "3 filtres posés."
        return FormSheet{.title = "Filtrer le fil",
                         .subtitle = count ? QString{"%1 filtre%2 posé%2."}.arg(count).arg(several)
                                           : "Le prix, la ville, l’état : ce qu’on règle tous les jours.",
                         .fields = std::move(fields),
                         .form = &form_,
                         .onSave = [this] { apply(); },
                         .actions = {{.label = "Tout effacer",
                                      .look = ButtonLook::Outline,
                                      .onTap = actionIf(holdsAny, [this] { clear(); })},
                                     {.label = "Filtrer", .onTap = [this] { apply(); }}}};
    }

    FeedChoice choice_;
    bool showsMore_ = false;
    // Must stay before the number fields, which are built with it: members are constructed in the
    // order they are declared.
    FormState form_{[this] { rebuild(); }};
    const FormNumber lowest_{form_, "prix_min"}, highest_{form_, "prix_max"};
};

// Waits for the sheet to close and compares the shared choice before and after. Closing without
// confirming, or confirming the same filters, therefore doesn't run onFiltered; nor does a page
// that is no longer shown.
Task<void> openFilters(Context from, std::function<void()> onFiltered) {
    const FeedChoice before = from.read(feedChoiceProvider);
    co_await showAdaptiveSheet<Nothing>(from, FeedFilterSheet{}, {.guardsInput = false});
    if (from.isShown() && from.read(feedChoiceProvider) != before) callSafely(onFiltered);
}

}  // namespace

// Shows a fixed text without filters, the label of a single one, and a number from two on. The
// spoken text lists the labels, which the number alone doesn't tell.
View FeedFilterButton::build(Context& context) const {
    QStringList labels;
    for (const FeedRestriction& each : restrictionsOf(context.watch(feedChoiceProvider))) labels += each.label;
    const auto count = labels.size();
    const QString told = count == 0 ? "Tout le fil" : count == 1 ? labels.front() : QString{"%1 filtres"}.arg(count);
    // %2 and %3 are filled in one call, so a label that happens to contain a marker is left as it
    // is.
    const QString spoken = count == 0 ? "Filtrer le fil"
                                      : QString{"Filtrer le fil, %1 filtre%2 : %3"}.arg(count).arg(count > 1 ? "s" : "",
                                                                                                   labels.join(", "));
    const AppButton button{.label = told,
                           .look = count ? ButtonLook::Secondary : ButtonLook::Outline,
                           .icon = "sliders-horizontal",
                           .trailingIcon = "chevron-down",
                           .isWide = true,
                           .spokenLabel = spoken,
                           .onTap = [context, done = onFiltered] { start(openFilters(context, done)); }};
    return Stack{{button, Pinned{.top = -6, .right = -6, .child = Layer{.child = CountBadge{int(count)}}}}};
}

// Each restriction carries the choice as it would be without it, so a tap just stores that choice.
// Watching the provider rebuilds the chips after a change, which keeps these prepared choices up
// to date.
View feedFilterChips(Context& context) {
    const FeedChoice& choice = context.watch(feedChoiceProvider);
    const std::vector<FeedRestriction> restrictions = restrictionsOf(choice);
    if (restrictions.empty()) return {};
    Wrap chips{.gap = gap8, .rowGap = gap8};
    for (const FeedRestriction& each : restrictions)
        chips.children.push_back(keyed(each.label, RemovableChip{each.label, [context, without = each.without] {
                                                                     setFeedChoice(context, without);
                                                                 }}));
    if (restrictions.size() > 1)
        chips.children.push_back(ChoicePill{.label = "Tout effacer", .onTap = [context, rest = withoutFilters(choice)] {
                                                setFeedChoice(context, rest);
                                            }});
    return chips;
}

View FeedOrderField::build(Context& context) const {
    return orderField(
        {context.watch(feedChoiceProvider), [context](const FeedChoice& choice) { setFeedChoice(context, choice); }},
        {});
}

namespace {

// The filter holds the service's code, the field shows its label. A code missing from the table is
// shown as it is, and no town gives an empty text.
QString townShown(const std::optional<QString>& code) {
    const auto known = std::ranges::find(feedTowns, code.value_or(QString{}), &std::pair<QString, QString>::second);
    return known == feedTowns.end() ? code.value_or(QString{}) : known->first;
}

// The user may type any town; the service has its own spelling of some.
std::optional<QString> townTyped(const QString& text) {
    if (text.isEmpty()) return std::nullopt;
    // Label and code both match, whatever the case, and give the table's spelling. Other text is
    // passed on unchanged.
    for (const auto& [label, code] : feedTowns)
        if (text.compare(label, Qt::CaseInsensitive) == 0 || text.compare(code, Qt::CaseInsensitive) == 0) return code;
    return text;
}

}  // namespace

// Has no draft: pills, pickers and the switch store their change at once. The text fields keep
// their own text, and shown_ remembers the filter they stand for, so a change made elsewhere can
// be told from one typed here.
class FeedFilterColumn::State final : public ViewState<FeedFilterColumn> {
    void opened() override { setFields(context().read(feedChoiceProvider).filter); }

    // A field keeps its text when the filter was changed by typing in it.
    void setFields(const FeedFilter& filter) {
        // A limit that is the same as last time isn't written, so digits being typed survive a
        // rebuild caused by another filter.
        if (filter.prixMin != shown_.prixMin) lowest_.setNumber(filter.prixMin);
        if (filter.prixMax != shown_.prixMax) highest_.setNumber(filter.prixMax);
        if (filter.ville != shown_.ville) town_.setText(townShown(filter.ville));
        shown_ = filter;
    }

    // Typed filters take effect after a pause.
    void typed() {
        pause_ = after(400ms, [this] {
            if (!form_.accepts()) return;
            // Read when the pause ends, not when the key was pressed, so a filter picked meanwhile
            // isn't overwritten.
            FeedChoice choice = context().read(feedChoiceProvider);
            choice.filter.prixMin = lowest_.number();
            choice.filter.prixMax = highest_.number();
            choice.filter.ville = townTyped(town_.trimmed());
            // Set before the choice is shared: the rebuild that follows then finds nothing
            // changed. Otherwise it would rewrite the field, turning a typed code into its label
            // under the user's hands.
            shown_ = choice.filter;
            setFeedChoice(context(), choice);
        });
    }

    // The last typed filter may not have taken effect yet.
    void clear() {
        pause_.stop();
        // Text typed during the pause is unknown to shown_, so setFields() could see no change and
        // leave it; hence the fields are emptied here.
        lowest_.setNumber({});
        highest_.setNumber({});
        town_.setText({});
        // A default choice also resets the kinds, the flash switch and the order.
        setFeedChoice(context(), {});
    }

    // Unlike the sheet, this offers one kind at a time. A pill stands for a whole set and is
    // selected when the sets are equal, the empty set being "Tout". Two kinds chosen in the sheet
    // select no pill, and a tap then replaces both. Tapping the selected pill goes back to the
    // empty set.
    View kinds(const FilterEdit& edit) {
        const auto& now = edit.now.kinds;
        const auto pill = [&](const QString& label, const std::set<TypeAnnonce>& kinds) {
            return ChoicePill{.label = label, .isSelected = now == kinds, .onTap = [edit, kinds] {
                                  FeedChoice next = edit.now;
                                  next.kinds = next.kinds == kinds ? std::set<TypeAnnonce>{} : kinds;
                                  edit.change(next);
                              }};
        };
        Wrap pills{.gap = gap8, .rowGap = gap8, .children = {pill("Tout", {})}};
        for (const auto& [label, kind] : feedKinds) pills.children.push_back(pill(label, {kind}));
        return FieldWithError{.label = "Type d’annonce", .field = TabGroup{pills}};
    }

    View brands(Context& context, const FilterEdit& edit) {
        const auto& known = context.watch(brandsProvider);
        if (!known.hasData() && known.isLoading)
            return FieldWithError{.label = "Marque",
                                  .field = PulsingPlaceholder{.height = themeOf(context).controlHeight}};
        // Without brands the field is left out, whether the load failed or the list is empty; the
        // other filters still work.
        if (!known.hasData() || known->empty()) return {};
        FeedOptions<qint64> options;
        for (const MarqueCatalogue& brand : *known) options.emplace_back(brand.nom, brand.id);
        // Id and name change in one step: two changes from the same snapshot would lose the first.
        const auto set = [edit](std::optional<qint64> id, std::optional<QString> name) {
            FeedChoice next = edit.now;
            next.filter.marqueId = id;
            next.filter.marqueNom = name;
            edit.change(next);
        };
        // 0 stands for no brand here. Unless a brand has that id, nothing is selected and the
        // placeholder is left to show.
        auto field = select("Marque", edit.now.filter.marqueId.value_or(0), options);
        field.placeholder = "Toutes les marques";
        field.onChanged = [set](const PickerOption<qint64>& option) { set(option.value, option.label); };
        field.onCleared = [set] { set({}, {}); };
        return field;
    }

    View price(const char* label, const FormNumber& number) {
        return Expanded{AmountInputField{
            .label = label, .control = number, .unit = {}, .onChanged = [this](const QString&) { typed(); }}};
    }

    View build(Context& context) override {
        const FilterEdit edit{context.watch(feedChoiceProvider),
                              [context](const FeedChoice& choice) { setFeedChoice(context, choice); }};
        // Brings in changes made outside the text fields, such as a price removed by its chip,
        // before the fields are built.
        setFields(edit.now.filter);
        const View flash = LabeledSwitchRow{
            .label = "Ventes flash uniquement", .isOn = edit.now.isFlashOnly, .onChanged = [edit](bool isOn) {
                FeedChoice next = edit.now;
                next.isFlashOnly = isOn;
                edit.change(next);
            }};
        // A copy, so the extra option appears in this column and not in the sheet, which reads the
        // same table.
        FeedOptions<QString> sims = feedSims;
        sims.emplace_back("Vrac", "vrac");
        const View heading = Row{.gap = gap8,
                                 .children = {Icon{"sliders-horizontal", 18, themeOf(context).foreground},
                                              Text{"Filtrer", {.size = themeOf(context).text.large, .weight = 600}}}};
        const View prices = Row{.gap = gap8, .children = {price("Min", lowest_), price("Max", highest_)}};
        const View town = LabelledTextField{
            .label = "Ville", .control = town_, .hint = "Dakar, Thiès, Touba…", .onChanged = [this](const QString&) {
                typed();
            }};
        return Column{
            .gap = gap16,
            .children = {
                Box{.height = 36, .child = heading}, kinds(edit), brands(context, edit),
                chips(edit, "Stockage", &FeedFilter::stockage, storages()),
                FieldWithError{.label = "Prix (FCFA)", .field = prices},
                chips(edit, "Batterie minimum", &FeedFilter::batterieMin, batteries("%1 %")),
                chips(edit, "État", &FeedFilter::etat, feedConditions), chips(edit, "SIM", &FeedFilter::typeSim, sims),
                chips(edit, "iCloud", &FeedFilter::icloud, feedLocks), town, flash,
                AppButton{
                    .label = "Réinitialiser les filtres", .look = ButtonLook::Ghost, .onTap = [this] { clear(); }}}};
    }

    FormState form_{[this] { rebuild(); }};
    const FormNumber lowest_{form_, "prix_min"}, highest_{form_, "prix_max"};
    const FormText town_{form_, "ville"};
    // The filter the text fields were last matched with. It can lag behind the shared one until
    // the next build, and that difference is what setFields() acts on.
    FeedFilter shown_;
    Timer pause_;
};
OpenedPart FeedFilterColumn::open() { return openState<FeedFilterColumn>(); }
