/*
 * Draws the number field, its button and the notice from what sale->phones holds, and keeps no
 * state of its own. Enter and the button both hand the text to phones.add, which empties the
 * field, looks the number up and has the sale rebuilt with the outcome. A refused number is put
 * back into the field, and one that may still be sold brings up the offer to sell it off stock.
 */
#include "app/shop/counter/scanned_imei_entry.h"

#include "app/kit/input_filters.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "engine/views/spoken.h"

namespace {

// Room for the first line is kept free, so that nothing moves when the notice appears.
View notice(const ScannedPhones& phones, const Theme& theme) {
    // Searches under way come before any outcome, so the result of an earlier number isn't read as
    // that of the one being looked up.
    if (!phones.onTheirWay().isEmpty())
        return Text{"Recherche de " + phones.onTheirWay().join(", ") + "…",
                    {.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1, .lineHeight = 1.3}};
    // At most one of the two texts is shown, and a refusal wins. With neither, the text is empty
    // and only the reserved height remains.
    const ScannedPhones::Outcome outcome = phones.outcome();
    const bool isRefusal = !outcome.refusal.isEmpty();
    const QString& text = isRefusal ? outcome.refusal : outcome.confirmation;
    const QColor color = readableOn(theme.card, isRefusal ? theme.destructive : theme.accents.emerald);
    const TextStyle style{
        .size = theme.text.extraSmall, .weight = isRefusal ? 400 : 600, .color = color, .lineHeight = 1.3};
    const View line =
        Row{.gap = gap4,
            .across = Across::Start,
            .children = {Icon{isRefusal ? "circle-alert" : "circle-check", 16, color}, Expanded{Text{text, style}}}};
    // The live region lets a screen reader speak the notice without moving the focus out of the
    // field.
    return Box{.minHeight = 16, .child = text.isEmpty() ? View{} : LiveRegion{line}};
}

}  // namespace

View ScannedImeiEntry::build(Context& context) const {
    const Theme& theme = themeOf(context);
    ScannedPhones& phones = sale->phones;
    const ScannedPhones::Outcome outcome = phones.outcome();
    // Reads the field when it is called, not when it is built. The reference points into the sale,
    // which therefore has to outlive these callbacks.
    const auto add = [&phones] { phones.add(phones.field.text()); };
    const View input = TextInput{.field = {.control = phones.field,
                                           .hint = "Scannez ou tapez l’IMEI, puis Entrée",
                                           .spokenLabel = "IMEI du téléphone vendu",
                                           .formatters = {azertyNumberFormatter},
                                           .onChanged = [&phones](const QString&) { phones.typed(); },
                                           .onSubmitted = add,
                                           .takesFocus = true},
                                 .leading = Icon{"scan-barcode", 18, theme.mutedText},
                                 .hasFailed = !outcome.refusal.isEmpty()};
    // Without a number Tab leads past it, to the lines.
    const View button = AppButton{.label = "Ajouter",
                                  .look = ButtonLook::Outline,
                                  .isBusy = !phones.onTheirWay().isEmpty(),
                                  .onTap = actionIf(!phones.field.text().isEmpty(), add)};
    // Sees keys before the input does. postpones returns true only for Tab, while the draft has no
    // line yet and a number is still being looked up; the form then keeps a copy of the key for
    // later.
    const View watched = KeyWatch{[&phones](const QKeyEvent& key) { return phones.postpones(key); }, input};
    const View field =
        FieldWithError{.label = label, .field = Row{.gap = gap8, .children = {Expanded{watched}, button}}};
    const View sell = AppButton{
        .label = "Le vendre hors stock", .look = ButtonLook::Outline, .onTap = [&phones] { phones.sellOffStock(); }};
    const View hint = Text{"Entré en stock sans IMEI ? Choisissez d’abord son modèle, puis scannez-le.",
                           {.size = theme.text.extraSmall, .color = theme.mutedText}};
    // Offered only when the lookup went through and gave no reason against the sale; a failed
    // search or an invalid number shows its refusal alone.
    const View offStock = !outcome.isForSale
                              ? View{}
                              : Box{.padding = {0, 0, 0, gap8}, .child = Column{.gap = gap8, .children = {hint, sell}}};
    return Column{.gap = gap8, .children = {Column{.gap = gap4, .children = {field, notice(phones, theme)}}, offStock}};
}
