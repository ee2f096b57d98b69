/*
 * Builds the inputs with which a listing is written, and the checks on some of them. The fields
 * hold handles to form entries, write each choice or text back through them and show the entry's
 * error beside the input. BrandField alone keeps state of its own, because its name field can
 * appear before the catalogue has loaded. The lines of a batch change through TypedLot, which
 * copies the list, renumbers the entries and then sets the new list in one go. The whyNot
 * functions return the reason for refusal, or an empty string for an acceptable value.
 */
#include "app/network/parts/listing_form.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/avatars.h"
#include "app/kit/chips.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/kit/toggles.h"
#include "app/network/services/listing_facts.h"
#include "app/network/services/market.h"
#include "engine/views/tab_stops.h"

View ListingKindField::build(Context&) const {
    // The order here is the order of the buttons. A kind left out of the table would have no
    // button, and while it was chosen the help below would be empty.
    static const struct {
        TypeAnnonce kind;
        const char *label, *meaning;
    } kinds[]{
        {TypeAnnonce::vente, "À vendre", "Un appareil que vous avez et que vous proposez au réseau."},
        {TypeAnnonce::recherche, "Je cherche", "Un modèle qu’un client vous demande et que vous n’avez pas."},
        {TypeAnnonce::arrivage, "Arrivage", "Un lot qui vient d’arriver : la liste, et les prix si vous voulez."}};
    std::vector<AppButton> buttons;
    QString meaning;
    for (const auto& each : kinds) {
        const bool isChosen = each.kind == *kind;
        if (isChosen) meaning = each.meaning;
        // Both captures are copies, so the tap depends neither on this view nor on the loop still
        // being there.
        buttons.push_back({.label = each.label, .isChosen = isChosen, .onTap = [choice = kind, kind = each.kind] {
                               choice.choose(kind);
                           }});
    }
    return FieldWithError{.label = "Nature de l’annonce",
                          .field = TabGroup{.child = buttonRow(buttons), .isChoice = true},
                          .help = meaning,
                          .entry = kind};
}

// A brand is held either as the id of a catalogue entry or as a typed name. Each way of choosing
// writes a whole new BrandChoice, so the one replaces the other and the two are never set together
// from here.
class BrandField::State final : public ViewState<BrandField> {
    const FormChoice<BrandChoice>& brand() const { return view().brand; }

    // A listing that already has a typed brand starts with that name in the field; build then
    // finds nom set and shows it under "Autre".
    void opened() override { name_.setText(brand()->nom.value_or(QString{})); }

    // Serves the chips: an id picks that brand, and nullopt takes the choice back. Either way the
    // typed name is dropped and its field closes.
    void choose(std::optional<qint64> id) {
        isOther_ = false;
        name_.setText({});
        brand().choose({.id = id});
    }

    View nameField(const QString& label, const QString& hint) {
        // The trimmed name goes to the form while the field keeps what was typed. Blanks alone
        // count as no brand rather than as an empty name.
        const auto keep = [this](const QString& text) {
            const QString name = text.trimmed();
            brand().choose({.nom = name.isEmpty() ? std::nullopt : std::optional{name}});
        };
        return LabelledTextField{
            .label = label, .control = name_, .hint = hint, .error = brand().error(), .onChanged = keep};
    }

    View chip(const MarqueCatalogue& each) {
        // With no id chosen the comparison is false for each chip. Tapping the chosen chip again
        // clears the choice.
        const bool isChosen = brand()->id == each.id;
        return ChoicePill{
            .label = each.nom,
            .isSelected = isChosen,
            .leading = MiniAvatar{each.nom},
            .isRefused = !brand().error().isEmpty(),
            .onTap = [this, isChosen, id = each.id] { choose(isChosen ? std::nullopt : std::optional{id}); }};
    }

    View choice(const std::vector<MarqueCatalogue>& brands, bool isOther) {
        Wrap chips{.gap = gap8, .rowGap = gap8};
        for (const MarqueCatalogue& each : brands) chips.children.push_back(chip(each));
        chips.children.push_back(ChoicePill{.label = "Autre",
                                            .isSelected = isOther,
                                            .icon = "plus",
                                            .isRefused = !brand().error().isEmpty(),
                                            .onTap = [this, isOther] {
                                                // Unlike the chips, "Autre" does not toggle: a
                                                // second tap returns here, so a name already typed
                                                // is not lost.
                                                if (isOther) return;
                                                // The next line empties the brand so that no
                                                // catalogue id remains. From then until a name is
                                                // typed the form holds nothing that tells "Autre"
                                                // from no choice at all, and this flag alone keeps
                                                // the name field in view.
                                                isOther_ = true;
                                                brand().choose({});
                                                name_.focus();
                                            }});
        return FieldWithError{
            .label = view().label, .field = TabGroup{.child = chips, .isChoice = true}, .entry = brand()};
    }

    // A brand may be typed before the list of brands is there: its field then stays, and keeps the focus.
    View build(Context& context) override {
        const auto& brands = context.watch(brandsProvider);
        // The exchange stores the new state and yields the old one, so the test below holds only
        // in the build where the list first arrives. By then someone may be in the field without
        // having typed a letter; nom would still be empty and, without the flag, the field would
        // vanish under the caret.
        const bool isListed = brands.hasData() && !brands->empty(), wasListed = std::exchange(isListed_, isListed);
        if (isListed && !wasListed && name_.hasFocus()) isOther_ = true;
        const bool isOther = isOther_ || brand()->nom;
        // While the list is loading, empty or failed, this field stands alone under the usual
        // label, so a brand can be given without the catalogue. Once there are chips it shows only
        // for another brand.
        const View name =
            !isListed ? nameField(brands.isLoading ? "Chargement des marques…" : view().label, "Apple, Samsung, itel…")
            : isOther ? nameField("Nom de la marque", "itel, Oscal, Blackview…")
                      : View{};
        return Column{.gap = gap24, .children = {isListed ? choice(*brands, isOther) : View{}, name}};
    }

    // One control serves both forms of the name field, so the text carries over when the chips
    // appear.
    TextControl name_;
    bool isOther_ = false, isListed_ = false;
};
OpenedPart BrandField::open() { return openState<BrandField>(); }

// --- a batch

namespace {

// Checked twice: add refuses to go beyond it, and LotField offers its button only below it.
constexpr size_t mostLines = 60;

// An entry's name holds its position, as in "lignes.0.prix". When the first of three lines goes,
// the former "lignes.1" must become "lignes.0", or an error named by position would land on the
// wrong line. Call it after each change of order or size.
void renumber(const std::vector<TypedLot::Line>& lines) {
    for (size_t i = 0; i < lines.size(); ++i) {
        lines[i].model.rename(QString{"lignes.%1.designation"}.arg(i));
        lines[i].price.rename(QString{"lignes.%1.prix"}.arg(i));
    }
}

// The index holds only for the list as it is now; removing a line shifts those after it, and the
// rows are then built anew with fresh indices. The callback keeps the bare lot pointer, so the
// TypedLot must outlive the view.
View lineOf(const Context& context, const TypedLot* lot, size_t index) {
    const TypedLot::Line& line = (*lot->lines)[index];
    const auto remove = [context, lot, index] {
        noteEntry(context);
        lot->remove(index);
    };
    const View model = LabelledTextField{.label = "Modèle", .control = line.model, .hint = "13 Pro 256 Go"};
    const View price = AmountInputField{.label = "Prix", .control = line.price, .hint = "350.000"};
    const IconOnlyButton button{.icon = "x", .label = QString{"Retirer la ligne %1"}.arg(index + 1), .onTap = remove};
    const View removal = Box{.width = 36, .child = FieldWithError{.label = " ", .field = button}};  // below no label
    return Row{.gap = gap12, .across = Across::Start, .children = {Expanded{model, 3}, Expanded{price, 2}, removal}};
}

}  // namespace

// Gives the texts as typed, blank lines included, in the order of the entries, so the position in
// the result matches the number in the entry names.
std::vector<ListingLotLine> TypedLot::texts() const {
    std::vector<ListingLotLine> texts;
    for (const Line& line : *lines) texts.push_back({line.model.text(), line.price.text()});
    return texts;
}

// At 60 lines this returns without a word, so a longer list added line by line loses its tail. The
// new entries start with an empty name and get their real one from renumber, before the list is
// set and others can see them.
void TypedLot::add(const ListingLotLine& line) const {
    std::vector<Line> all = *lines;
    if (all.size() >= mostLines) return;
    all.push_back({{form_, {}}, {form_, {}}});
    all.back().model.setText(line.designation);
    all.back().price.setText(line.prix);
    renumber(all);
    lines.set(std::move(all));
}

// The index must be below the number of lines, since erasing at or past the end is undefined.
void TypedLot::remove(size_t index) const {
    std::vector<Line> all = *lines;
    all.erase(all.begin() + index);
    renumber(all);
    lines.set(std::move(all));
}

View LotField::build(Context& context) const {
    // The new line is the last one, so back() finds it and the caret moves there. The size test
    // matters for this too: if add had refused, the focus would go to an old line.
    const auto add = actionIf(lot->lines->size() < mostLines, [lot = lot] {
        lot->add();
        lot->lines->back().model.focus();
    });
    const View heading =
        FieldWithError{.label = "Les téléphones du lot",
                       .help = "Un modèle par ligne. Le prix reste facultatif : beaucoup de listes circulent sans."};
    Column rows{.gap = gap24, .children = {heading}};
    // The key is the address of the entry's value, not the index, so that after a removal the
    // remaining rows are matched with their own lines. This needs the value to stay at its address
    // while the vector around it is copied.
    for (size_t i = 0; i < lot->lines->size(); ++i)
        rows.children.push_back(keyed(quint64(&(*lot->lines)[i].model.value()), lineOf(context, lot, i)));
    const AppButton more{.label = lot->lines->empty() ? "Un téléphone" : "Un autre téléphone",
                         .look = ButtonLook::Outline,
                         .icon = "plus",
                         .onTap = add};
    // Errors about the batch as a whole show here by the button; those about one line show at its
    // own fields.
    rows.children.push_back(FieldWithError{.field = Row{.children = {more}}, .entry = lot->lines});
    return rows;
}

View DiscountPreview::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // No result means no preview. Below, price and percent are dereferenced unchecked, which
    // relies on reducedPrice giving a value only when both are there.
    const auto reduced = reducedPrice(price, percent);
    if (!reduced) return {};
    const QString before = formatMoney(double(*price)), now = formatMoney(double(*reduced));
    // The first arg fills %1 and %2 together, which leaves %3 as the lowest marker for the
    // percentage.
    return Spoken{
        .label = QString{"Prix remisé : %1 au lieu de %2, moins %3 pour cent"}.arg(now, before).arg(*percent),
        .hidesChildText = true,
        .child =
            Row{.gap = gap8,
                .children = {Text{before, {.color = theme.mutedText, .isStruck = true}},
                             Icon{"arrow-right", 14, theme.mutedText}, Text{now, {.weight = 700}},
                             AppBadge{.label = QString{"-%1 %"}.arg(*percent), .variant = BadgeVariant::Primaire}}}};
}

View priceField(const FormNumber& price, bool isWanted) {
    if (!isWanted) return AmountInputField{.label = "Prix (FCFA)", .control = price, .hint = "350.000"};
    return AmountInputField{.label = "Budget (FCFA)",
                            .control = price,
                            .hint = "300.000",
                            .help = "Facultatif. Sans budget, la carte dit « à discuter »."};
}

// Two digits at most, so 99 is the highest discount that can be typed.
View discountField(const FormNumber& percent, const QString& help) {
    return LabelledTextField{
        .label = "Remise (%)", .control = percent, .hint = "10", .help = help, .formatters = {keepDigits(), atMost(2)}};
}

// Three digits are needed for 100 but also let 101 to 999 through, which whyNotBattery then
// refuses.
View batteryField(const FormNumber& percent) {
    return LabelledTextField{
        .label = "Batterie (%)", .control = percent, .hint = "89", .formatters = {keepDigits(), atMost(3)}};
}

View switchRow(const QString& label, const FormChoice<bool>& choice) {
    return LabeledSwitchRow{.label = label, .isOn = *choice, .onChanged = [choice](bool isOn) { choice.choose(isOn); }};
}

// A town of blanks counts as none. The help changes along with the text: it asks for the town in
// one case and tells where to change it in the other.
View ListingTown::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QString known = town.trimmed();
    const View name = Text{known.isEmpty() ? "Non renseignée" : known,
                           {.color = known.isEmpty() ? theme.mutedText : theme.foreground, .maxLines = 2}};
    const View box = Box{.padding = gap12,
                         .fill = theme.muted,
                         .radius = theme.controlRadius,
                         .child = Row{.gap = gap8, .children = {Icon{"map-pin", 16, theme.mutedText}, Expanded{name}}}};
    return FieldWithError{.label = "Ville",
                          .field = box,
                          .help = known.isEmpty()
                                      ? "Renseignez votre ville dans votre profil : le fil se filtre par ville."
                                      : "Celle de votre compte. Elle se change depuis votre profil."};
}

// An empty title gets its own message, so the one about length is for one or two characters: "13"
// is refused, "S23" passes.
QString whyNotTitle(const QString& title) {
    constexpr int shortest = 3;
    if (title.isEmpty()) return "Donnez un titre à votre annonce.";
    return title.size() < shortest ? "Le titre est trop court pour être trouvé." : "";
}

QString whyNotPrice(std::optional<qint64> price) {
    return price ? "" : "Indiquez un prix : une annonce sans prix ne se vend pas.";
}

// An empty optional compares as less than any number, so a battery that isn't given passes. 100
// passes as well, and 101 is the first to be refused.
QString whyNotBattery(std::optional<qint64> percent) {
    return percent > 100 ? "La batterie est un pourcentage, entre 0 et 100." : "";
}
