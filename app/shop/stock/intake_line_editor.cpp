/*
 * Draws the form of one line, the heading above it and the card that stands for it when it is
 * folded up. The views keep no typed data: they read the shared StockIntakeLine and call its
 * methods, which tell the line's owner of changes. StockIntakeLineEditor picks the blocks by
 * whether goods come in, whether a model is chosen and whether it has device numbers;
 * deviceNumbers then shows either the full list or a notice with the few rows that need a look.
 * Enter and goOn move the focus from number to number and on to the prices.
 */
#include "app/shop/stock/intake_line_editor.h"

#include "app/kit/choice_field.h"
#include "app/kit/collapsible.h"
#include "app/kit/colour_chooser.h"
#include "app/kit/device_number_field.h"
#include "app/kit/input_filters.h"
#include "app/kit/quantity_field.h"
#include "app/kit/screen.h"
#include "app/shop/parts/device_labels.h"
#include "app/shop/parts/model_fields.h"
#include "engine/views/spoken.h"

namespace {

using Line = std::shared_ptr<StockIntakeLine>;
using DeviceRow = StockIntakeLine::Row;

// --- one device

struct IntakeDeviceRowView {
    // Shared pointers, so a row that was just removed stays valid for as long as a view of it or
    // one of its callbacks exists.
    Line line;
    // next is null for the last device and when the following row isn't shown.
    DeviceRow row, next;
    int number, count;
    std::optional<DeviceCode> code;
    bool showsPrice;
    QString refusal, priceHint;
    // The line and the rows are compared as pointers, so a change inside them goes unnoticed here.
    // That is why what is drawn from them, such as the refusal and the code, is also held as a
    // value. The line's first price shows through priceHint, which turns from "Prix" into a
    // figure.
    bool operator==(const IntakeDeviceRowView&) const = default;
    class State;
};

class IntakeDeviceRowView::State final : public ViewState<IntakeDeviceRowView> {
    // Typed without an Enter between them.
    void goOn() {
        // Unlike Enter, this doesn't move into a next number that is already filled: it asks for
        // the price instead, and askPrice decides between the device's own and the line's.
        const DeviceRow next = view().next;
        if (next && next->number.text().isEmpty()) return next->number.focus();
        view().line->askPrice(view().row->cleanNumber());
    }

    // Enter leads to the next number. The price stands above the numbers, so the last one leads back to it while it is
    // missing.
    std::function<void()> onEnter() const {
        // The callback holds the next row itself, not this state, and goes there even if its
        // number is filled.
        if (const DeviceRow next = view().next) return [next] { next->number.focus(); };
        const Line line = view().line;
        if (line->unitPrice()) return {};
        return [line] { line->purchasePrice.focus(); };
    }

    // In a column of prices it leads down, but past no phone whose number is missing.
    std::function<void()> onEnterInPrice() const {
        const DeviceRow next = view().next;
        if (!next) return {};
        // Whether the number is missing is tested when Enter is pressed, not when the row is
        // drawn. The choice yields a reference to one of the two controls, so it is the real field
        // that gets the focus.
        return [next] { (next->number.text().isEmpty() ? next->number : next->price).focus(); };
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const IntakeDeviceRowView& shown = view();
        const View number =
            CompactImeiSerialField{.label = QString{"Appareil %1 sur %2"}.arg(shown.number).arg(shown.count),
                                   .control = shown.row->number,
                                   .kind = shown.code,
                                   .hasFailed = !shown.refusal.isEmpty(),
                                   .onSubmitted = onEnter(),
                                   .goOn = [this] { goOn(); }};
        const View remove = IconOnlyButton{.icon = "x",
                                           .label = QString{"Retirer l’appareil %1"}.arg(shown.number),
                                           .onTap = [line = shown.line, row = shown.row] { line->remove(row); }};
        // The button to remove goes with the last device, so the rows can't be emptied from here.
        const View fields = Row{.gap = gap8,
                                .children = {badge(theme), Expanded{number}, shown.showsPrice ? price(theme) : View{},
                                             shown.count > 1 ? remove : View{}}};
        // Indented by the badge and the gap after it, so the text starts below the number field.
        const View refusal =
            shown.refusal.isEmpty()
                ? View{}
                : Box{.padding = {badgeSize + gap8, 0, 0, gap4},
                      .child =
                          LiveRegion{Text{shown.refusal, {.size = theme.text.extraSmall, .color = theme.destructive}}}};
        return Column{.gap = gap4, .children = {fields, refusal}};
    }

    View badge(const Theme& theme) const {
        const TextStyle figure{.size = theme.text.extraSmall, .weight = 700, .equalFigures = true};
        // A radius of half the side makes the square a circle.
        return Box{.width = badgeSize,
                   .height = badgeSize,
                   .fill = theme.muted,
                   .radius = badgeSize / 2,
                   .child = Aligned{.child = Text{QString::number(view().number), figure}}};
    }

    View price(const Theme& theme) {
        constexpr double width = 136;
        // priceTyped gets each change, since it decides whether the text is the line's price or
        // this device's own. The callback asks for view() at that moment and so works on the row
        // shown then.
        return Box{
            .width = width,
            .child = TextInput{.field = {.control = view().row->price,
                                         .hint = view().priceHint,
                                         .spokenLabel = QString{"Prix de l’appareil %1"}.arg(view().number),
                                         .formatters = {groupedDigitsFormatter},
                                         .onChanged = [this](const QString&) { view().line->priceTyped(view().row); },
                                         .onSubmitted = onEnterInPrice()},
                               .trailing = Text{currencySign, {.color = theme.mutedText}}}};
    }

    // Used for the badge and for the indent of the refusal, which have to agree.
    static constexpr double badgeSize = 24;
};

// --- all of them

View codeChoice(const Line& line) {
    if (!line->isTablet()) return {};
    // Switching to the other kind clears the numbers typed so far, as setCode does.
    return TabletCodeChoice{line->code(), [line](DeviceCode code) { line->setCode(code); }};
}

View withoutImeiNotice(const Line& line) {
    // A mistyped number counts as missing, too: of 12 devices with 9 rightly numbered, 3 are
    // missing, whatever the other boxes hold.
    const int count = int(line->rows().size()), missing = count - line->numberedDeviceCount();
    if (missing == 0) return {};
    // No button to type them now in this case: setWithoutNumbers(false) wouldn't open the list,
    // since hidesRows() stays true above the limit. The 30 in the text has to follow
    // mostShownRows.
    if (count > StockIntakeLine::mostShownRows)
        return Column{
            .gap = gap8,
            .children = {InfoNote{.text = "Au-delà de 30 appareils, les numéros se complètent depuis le détail du "
                                          "modèle, un par un."},
                         Text{"Vous pouvez aussi les scanner maintenant, l’un après l’autre."}}};
    const QString text = missing > 1 ? "%1 appareils entreront sans IMEI. Vous les retrouverez marqués « sans IMEI » "
                                       "dans le détail du modèle, pour les compléter un par un."
                                     : "%1 appareil entrera sans IMEI. Vous le retrouverez marqué « sans IMEI » dans "
                                       "le détail du modèle, pour le compléter.";
    return Column{
        .gap = gap12,
        .children = {InfoNote{.text = text.arg(missing)},
                     AppButton{.label = "Saisir les IMEI maintenant", .look = ButtonLook::Outline, .onTap = [line] {
                                   // The rows kept their numbers and prices in the meantime, so
                                   // the list opens with what was typed before.
                                   line->setWithoutNumbers(false);
                               }}}};
}

View deviceRows(const Line& line) {
    const std::vector<DeviceRow>& rows = line->rows();
    const int count = int(rows.size());
    // Stands as a hint in the price box of each device, so an emptied box still tells which price
    // applies.
    const QString usualPrice = line->unitPrice() ? formatCount(*line->unitPrice()) : "Prix";
    Column shown{.gap = gap8};
    for (int i = 0; i < count; ++i) {
        if (!line->shows(rows[i])) continue;
        // The next row is passed on only if it is shown, or Enter would lead to a field that isn't
        // there. The number is the place in the whole list: the 35th of 40 is called that even if
        // it is the only one shown.
        const IntakeDeviceRowView row{.line = line,
                                      .row = rows[i],
                                      .next = i + 1 < count && line->shows(rows[i + 1]) ? rows[i + 1] : nullptr,
                                      .number = i + 1,
                                      .count = count,
                                      .code = line->codeAsked(),
                                      .showsPrice = line->showsPriceOf(rows[i]),
                                      .refusal = rows[i]->refusal,
                                      .priceHint = usualPrice};
        // Keyed by the row and not by its place, so that removing the second device doesn't hand
        // its state and focus to the third.
        shown.children.push_back(keyed(quint64(rows[i].get()), Entrance{.child = row}));
    }
    return shown.children.empty() ? View{} : shown;
}

View numbersToType(const Line& line, const Theme& theme) {
    const int count = int(line->rows().size());
    const bool isSerial = line->code() == DeviceCode::SerialNumber;
    // addRow changes the quantity, whose listener adds the row, so back() is already the new one
    // when it gets the focus.
    const View another = AppButton{.label = "Un autre", .look = ButtonLook::Outline, .icon = "plus", .onTap = [line] {
                                       line->addRow();
                                       line->rows().back()->number.focus();
                                   }};
    const View later = AppButton{.label = isSerial ? "Compléter plus tard" : "Compléter les IMEI plus tard",
                                 .look = ButtonLook::Ghost,
                                 .onTap = [line] { line->setWithoutNumbers(true); }};
    // "Un autre" ends at 30 rows, as the 31st would close the list. Putting the numbers off is
    // offered only while one is missing.
    const View ways = Wrap{.gap = gap8,
                           .rowGap = gap8,
                           .children = {count < StockIntakeLine::mostShownRows ? another : View{},
                                        line->numberedDeviceCount() < count ? later : View{}}};
    QString help = isSerial
                       ? "Le numéro de série est sur la boîte, au dos de la tablette, ou dans Réglages > Général > "
                         "Informations. "
                       : "Scannez le code-barres de la boîte, ou tapez le numéro. ";
    if (line->perDevicePricesShown())
        help += "Le prix du premier vaut pour les autres ; changez celui d’un appareil qui a coûté autre chose.";
    // Both help texts end with a space, so that the sentence on prices can follow; trimmed() takes
    // it away when none does.
    const View explained = Text{help.trimmed(), {.size = theme.text.extraSmall, .color = theme.mutedText}};
    return Column{.gap = gap8, .children = {deviceRows(line), ways, explained}};
}

View deviceNumbers(const Line& line, const Theme& theme) {
    const int count = int(line->rows().size()), numbered = line->numberedDeviceCount();
    // Only refusals of rightly numbered devices count, because these are subtracted from the
    // numbered ones below.
    const int refused = int(std::ranges::count_if(
        line->rows(), [](const DeviceRow& row) { return row->isNumbered && !row->refusal.isEmpty(); }));
    // With the rows hidden, 40 devices of which 12 are numbered give "28 sans numéro". In the open
    // list, 5 devices with 4 numbered and 1 of these refused give "3 / 5".
    const QString counter = line->hidesRows() && numbered < count
                                ? QString{"%1 sans numéro"}.arg(count - numbered)
                                : QString{"%1 / %2"}.arg(numbered - refused).arg(count);
    // The refusal is tested first: when all are numbered but one is refused, the counter must not
    // turn green.
    const QColor ink = refused > 0         ? theme.destructive
                       : numbered == count ? readableOn(theme.background, theme.accents.emerald)
                                           : theme.mutedText;
    const QString title = line->code() == DeviceCode::SerialNumber ? "Numéros de série" : "Numéros IMEI";
    const View heading = Row{.gap = gap8,
                             .children = {Expanded{Text{title, {.size = theme.text.small, .weight = 600}}},
                                          Text{counter, {.weight = 600, .color = ink, .equalFigures = true}}}};
    Column numbers{.gap = gap12, .children = {codeChoice(line), heading}};
    if (line->hidesRows())
        numbers.children.insert(numbers.children.end(), {withoutImeiNotice(line), deviceRows(line)});
    else
        numbers.children.push_back(numbersToType(line, theme));
    return numbers;
}

// --- what else is known of a line

View recognition(const Line& line) {
    // Goes on to the price and passes over the quantity, as a scanned number already stands for
    // one device.
    return ItemPickerField{.number = line->scanned, .model = line->chosenModel, .goOn = [line] { line->askPrice(); }};
}

// Shows the numbers that were scanned before the model was chosen.
View waitingNumbers(const Line& line) {
    if (line->waiting().isEmpty()) return {};
    Wrap numbers{.gap = gap8, .rowGap = gap8};
    // The chip's callback holds its own copy of the number, because forgetWaiting removes the
    // entry this reference points to.
    for (const QString& number : line->waiting())
        numbers.children.push_back(
            keyed(number, RemovableChip{formatImeiGroups(number), [line, number] { line->forgetWaiting(number); }}));
    return Column{.gap = gap8, .children = {Text{"Scannés aussi, en attente du modèle :", {.weight = 600}}, numbers}};
}

View simType(const Line& line) {
    if (!line->simTypeApplies()) return {};
    // The choice holds the bare code, "sim" or "esim"; simLabel only supplies the words shown. It
    // is optional, so the line can be sent without it.
    ChoiceField<std::optional<QString>> field{.label = "Type de SIM", .choice = line->simType, .isOptional = true};
    for (const QString code : {"sim", "esim"}) field.options.push_back({code, simLabel(code)});
    return field;
}

QString quantityLabel(SensMouvement kind) {
    switch (kind) {
        case SensMouvement::entrer: return "Quantité";
        case SensMouvement::sortir: return "Quantité sortie";
        case SensMouvement::ajuster: return "Quantité comptée";
    }
    return {};
}

View amounts(const Context& context, const Line& line) {
    QuantityField quantity{.label = quantityLabel(line->kind), .control = line->quantity};
    if (!line->isEntry()) {
        // Asks the model directly, since isTracked() is false for anything but an entry.
        if (line->model() && line->model()->suiviImei)
            quantity.help = "Tolvi choisit lesquels. Pour un appareil précis, ouvrez sa fiche dans le stock.";
        return quantity;
    }
    AmountInputField price{.label = inCurrency("Prix d’achat"),
                           .control = line->purchasePrice,
                           .hint = "180.000",
                           .help = "Sans lui, la marge de la vente ne peut pas se calculer."};
    // While the price is blank or the model can't be told from the number, Enter asks for the
    // model. If one is chosen by then, askModel asks nothing and the focus isn't sent on.
    if (line->purchasePrice.text().isEmpty() ||
        line->wantsModel())  // Enter, as guns send it, passes nothing by that is missing
        price.onSubmitted = [context, line] { line->askModel(context); };
    return Row{.gap = gap12, .across = Across::Start, .children = {Expanded{quantity}, Expanded{price, 2}}};
}

View costs(const Line& line, const Theme& theme) {
    // Both boxes share one error, held by costs, so typing in either clears it. The line listens
    // only to its quantity and purchase price, so changed() has to be called here for the preview
    // to follow. The inner callback copies the line, as it outlives this function.
    const auto field = [&](const char* label, const char* hint, const FormNumber& control) {
        return AmountInputField{.label = label, .control = control, .hint = hint, .onChanged = [line](const QString&) {
                                    line->costs.forgetError();
                                    line->changed();
                                }};
    };
    const View fields = Row{.gap = gap12,
                            .across = Across::Start,
                            .children = {Expanded{field("Livraison", "2.000", line->delivery)},
                                         Expanded{field("Réparation", "5.000", line->repair)}}};
    const QString preview = line->costPreview();
    const QString explained = line->quantityValue() < 2 ? "Ils s’ajoutent au prix d’achat."
                                                        : "Pour tout le lot : ils se partagent entre les appareils.";
    // The preview is empty without fees or without a quantity; the explanation stands in its place
    // then.
    const View note = preview.isEmpty() ? Text{explained, {.color = theme.mutedText}} : Text{preview, {.weight = 700}};
    // Opens when there is an error on the costs, which would otherwise stay hidden in the closed
    // section.
    return DetailsSection{
        .closedLabel = "Livraison, réparation",
        .openLabel = "Masquer les frais",
        .isOpen = !line->costs.error().isEmpty(),
        .child = FieldWithError{.field = Column{.gap = gap12, .children = {fields, note}}, .entry = line->costs}};
}

View condition(const Line& line) {
    // Opens for an error on the battery, for it to be seen. The editor gets a plain pointer into
    // the line, so the line has to outlive it.
    return DetailsSection{.closedLabel = "Préciser l’état",
                          .openLabel = "Masquer l’état",
                          .isOpen = !line->condition.battery.error().isEmpty(),
                          .child = DeviceConditionEditor{&line->condition}};
}

}  // namespace

View StockIntakeLineEditor::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const bool isKnown = line->model().has_value(), isEntry = line->isEntry();
    // New models can be added only when goods come in. The callback copies the shared pointer, so
    // it depends on the line and not on this view.
    const View model = ModelPickerField{
        .model = line->chosenModel, .addsModels = isEntry, .goOn = [line = line] { line->askAmounts(); }};
    const View quantityMissing = Text{"Indiquez la quantité : un champ IMEI s’ouvrira par appareil."};
    // A tracked model has no rows while the quantity is blank or 0, so the hint tells how to get
    // them.
    const View numbers = !line->isTracked()     ? View{}
                         : line->rows().empty() ? quantityMissing
                                                : deviceNumbers(line, theme);
    Column fields{.gap = gap24,
                  .children = {isEntry && !isKnown ? recognition(line) : View{}, waitingNumbers(line), model}};
    // The colours come from the model, so this block waits for it. The chooser is keyed by the
    // model's id: another model gets a fresh one instead of the state left by the last.
    if (isEntry && isKnown)
        fields.children.insert(
            fields.children.end(),
            {PhotoPicker{.photos = line->condition.photo, .label = "Photo"},
             keyed(quint64(line->model()->id), ColourChooser{line->model()->couleurs, line->colour}), simType(line)});
    // The blocks above come and go once a model is chosen. The key lets the quantity and price
    // keep their state and focus although their place in the column shifts.
    fields.children.insert(fields.children.end(),
                           {keyed("amounts", amounts(context, line)), numbers, isEntry ? costs(line, theme) : View{},
                            line->isTracked() ? condition(line) : View{}});
    return fields;
}

View IntakeLineHeader::build(Context&) const {
    return Row{
        .gap = gap8,
        .children = {Expanded{Text{QString{"Modèle %1"}.arg(number), {.weight = 700}}},
                     IconOnlyButton{
                         .icon = "trash-2", .label = QString{"Retirer le modèle %1"}.arg(number), .onTap = onRemove}}};
}

View IntakeLineSummary::build(Context& context) const {
    const QString label = line->label(), facts = line->facts();
    // Only an entry needs a price. The words go both on the badge and into the spoken label, so
    // the gap can be heard as well as seen.
    const QString missing = line->isEntry() && !line->unitPrice() ? "Prix d’achat à taper" : "";
    const View mark = missing.isEmpty() ? View{} : AppBadge{missing, themeOf(context).accents.amber};
    // Names the model, so that several cards can be told apart when they are read aloud.
    const View remove = IconOnlyButton{.icon = "trash-2", .label = "Retirer " + label, .onTap = onRemove};
    return BorderedCard{
        .onTap = onReopen,
        .spokenLabel = "Rouvrir " + joinKnown({label, facts, missing}, ", "),
        .child =
            RowContent{.title = label, .subtitle = facts, .trailing = Row{.gap = gap8, .children = {mark, remove}}}};
}
