/*
 * Offers a text field for a count of pieces and a check to await before the count is used. The
 * check lets usual amounts through and has larger ones confirmed in a dialog.
 */
#include "app/kit/quantity_field.h"

#include "app/kit/confirm_dialog.h"
#include "app/kit/text_fields.h"
#include "app/kit/text_format.h"

View QuantityField::build(Context&) const {
    return LabelledTextField{.label = label,
                             .control = control,
                             .help = help,
                             .formatters = {keepDigits()},
                             .takesFocus = takesFocus,
                             .onChanged = onChanged,
                             .onSubmitted = onSubmitted};
}

Task<bool> isQuantityMeant(Context page, FormNumber quantity) {
    constexpr qint64 usuallyMost = 1'000;
    const qint64 count = quantity.number().value_or(0);
    // Exactly 1000 passes without a question, 1001 asks. A field without a number counts as 0 and
    // passes too, so this check doesn't tell whether anything was entered.
    if (count <= usuallyMost) co_return true;
    const Question question{.title = "Vraiment " + formatCount(count) + " pièces ?",
                            .message =
                                "C’est beaucoup pour une fois : le numéro d’un appareil a peut-être été tapé "
                                "dans la quantité.",
                            .confirmLabel = "Oui, " + formatCount(count),
                            .isDestructive = true,  // the Enter of a gun is no answer
                            .refusalLabel = "Corriger"};
    const bool isMeant = co_await showConfirmDialog(page, question);
    // The page may have gone while the dialog was open, so the field is asked anew only if the
    // page is still shown.
    if (!isMeant && page.isShown()) askAnew(quantity);
    co_return isMeant;
}
