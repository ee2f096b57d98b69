/*
 * Builds the foldable part of the sale form for discount and tax, with the sums that follow from
 * them. discountSection works out the totals from the draft and hands them to the block as plain
 * values, so the block computes nothing of its own. Entries go back through the sale, by typed,
 * setDiscountInPercent or changeDraft, and the form is then built again with new totals.
 */
#include "app/shop/counter/discount_and_tax.h"

#include "app/kit/chips.h"
#include "app/kit/collapsible.h"
#include "app/kit/input_filters.h"
#include "app/kit/screen.h"
#include "app/kit/text_fields.h"
#include "app/kit/toggles.h"
#include "engine/views/tab_stops.h"

View DiscountTaxBlock::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const bool hasTax = totals.taxRate > 0;
    // A discount above the subtotal is told at once, from the totals, and hides whatever error the
    // field has kept from an earlier attempt.
    const QString refusal = totals.discountExceedsSubtotal() ? "La remise dépasse le panier." : error;
    const View discount =
        LabelledTextField{.label = isInPercent ? QString{"Remise (%)"} : inCurrency("Remise"),
                          .control = sale->discount,
                          .hint = "0",
                          .error = refusal,
                          .formatters = {isInPercent ? percentFormatter : groupedDigitsFormatter},
                          .takesFocus = true,  // a field that takes the focus also comes into sight
                          .trailing = Text{isInPercent ? "%" : currencySign, {.color = theme.mutedText}},
                          .onChanged = [sale = sale](auto&) { sale->typed(); },
                          .onSubmitted = [sale = sale] { sale->phones.field.focus(); }};
    // Tapping the unit that is already chosen does nothing, since setDiscountInPercent returns
    // early for it.
    const auto unit = [this](const QString& label, bool isPercent) -> View {
        return ChoicePill{.label = label, .isSelected = isInPercent == isPercent, .onTap = [sale = sale, isPercent] {
                              sale->setDiscountInPercent(isPercent);
                          }};
    };
    const View tax = LabeledSwitchRow{
        .label = "TVA 18 %",
        .isOn = hasTax,
        .onChanged = [sale = sale](bool isOn) { sale->changeDraft([isOn](SaleDraft& draft) { draft.hasTax = isOn; }); },
        .spokenLabel = "Appliquer la TVA 18 %"};

    Column sums{.gap = gap4};
    const auto add = [&](const QString& label, const QString& amount, bool isEmphasised = false) {
        const TextStyle style{.size = theme.text.small,
                              .weight = isEmphasised ? 700 : 400,
                              .color = isEmphasised ? theme.foreground : theme.mutedText,
                              .maxLines = 2,
                              .equalFigures = true};
        sums.children.push_back(Row{.gap = gap8, .children = {Expanded{Text{label, style}}, Text{amount, style}}});
    };
    // Without discount or tax the sums stay empty, as the total would merely repeat the subtotal.
    // A discount alone gives three rows: subtotal, discount and total. Tax alone gives four, as
    // the amount before tax and the tax itself come between subtotal and total.
    if (totals.discount != 0 || hasTax) {
        add("Sous-total", formatMoney(totals.subtotal));
        if (totals.discount > 0) add("Remise", "− " + formatMoney(totals.discount));
        if (hasTax) {
            add("Hors taxe", formatMoney(totals.net()));
            add("TVA 18 %", "+ " + formatMoney(totals.tax()));
        }
        add(hasTax ? "Total TTC" : "Total", formatMoney(totals.total()), true);
    }
    const View amount = Column{
        .gap = gap12,
        .children = {
            Box{.padding = {0, 0, 0, gap12}, .child = discount},  // its refusal stands there
            TabGroup{
                .child = Row{.gap = gap8, .children = {unit("En %", true), unit(QString{"En "} + currencyName, false)}},
                .isChoice = true}}};
    // In an exchange the discount field and its units are left out, while the tax switch and the
    // sums stay.
    return Column{.gap = gap12, .children = {isExchanged ? View{} : amount, tax, sums}};
}

View discountSection(OpenSale& sale) {
    // A reference into the sale, good for this build; the block gets copies, so that two builds
    // can be compared by value.
    const SaleDraft& draft = sale.draft();
    const SaleTotals totals = saleFormTotals(draft);
    const QString discount = totals.discount > 0 ? "Remise " + formatMoney(totals.discount) : QString{};
    const char* label = draft.deal ? "TVA" : "Remise et TVA";
    // An error on the discount opens the section, or the refusal would stay folded away with its
    // field. The closed hint tells what is in force, so that a discount or tax isn't overlooked.
    return DetailsSection{.closedLabel = label,
                          .openLabel = label,
                          .isOpen = !sale.discount.error().isEmpty(),
                          .closedHint = joinKnown({discount, totals.taxRate > 0 ? QString{"TVA 18 %"} : QString{}}),
                          .child = DiscountTaxBlock{&sale, totals, draft.deal.has_value(), draft.isDiscountInPercent,
                                                    sale.discount.error()}};
}
