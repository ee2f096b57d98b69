/*
 * Asks the user how a sale is paid and how much money was received, and hands back that choice, or
 * nothing if the sheet is closed without confirming. The state takes its start from the shared
 * `last` and keeps only the method and the text of the amount; what is still owed, the change and
 * whether confirming is barred are worked out from these again at each build. Picking a tile or
 * typing rebuilds the sheet, and that build writes the choice into `last`. The button, Enter and
 * F2 all end in the same confirming method, which closes the sheet with the choice.
 */
#include "app/shop/counter/payment_choice.h"

#include "app/kit/code_scan.h"
#include "app/kit/form_sheet.h"
#include "app/kit/input_filters.h"
#include "app/kit/screen.h"
#include "engine/views/part.h"
#include "engine/views/stage.h"
#include "engine/views/tab_stops.h"

namespace {

// One method of payment as a radio button. It holds no state: the sheet says whether it is
// selected, and a tap only calls `onTap`.
struct PaymentOptionTile {
    ModePaiement method;
    bool isSelected = false, isLow = false;
    std::function<void()> onTap;

    // The selection fades in or out over 120 ms. Tile and theme are copied into the function,
    // since it draws later steps of the fade after this build has returned.
    View build(Context& context) const {
        return Eased<double>{isSelected ? 1.0 : 0.0,
                             [tile = *this, theme = themeOf(context)](double now) { return tile.look(now, theme); },
                             120ms};
    }

    // `chosen` runs from 0 (not selected) to 1 (selected), with the steps of the fade between.
    // Halfway, at 0.5, the second line of text has an opacity of 0.75 + 0.125 = 0.875.
    View look(double chosen, const Theme& theme) const {
        const QColor ink = mix(theme.foreground, theme.onAccent, chosen);
        const View texts = Column{
            .children = {
                Text{labelOf(method), {.weight = 600, .color = ink, .maxLines = 2, .lineHeight = 1.3}},
                isLow
                    ? View{}
                    : Text{kindOf(method),
                           {.size = theme.text.extraSmall, .color = faded(ink, 0.75 + 0.25 * chosen), .maxLines = 2}}}};
        // The check mark follows `isSelected` and not `chosen`, so it is there at once while the
        // colours still change.
        const View content = Box{.padding = {gap12, 6},
                                 .child = Row{.gap = gap12,
                                              .children = {Icon{iconOf(method), 20, ink}, Expanded{texts},
                                                           isSelected ? Icon{"check", 18, ink} : View{}}}};
        // A selected tile is filled with the accent colour, on which a focus line of the same
        // colour couldn't be seen. It gets the foreground colour instead.
        return Box{.fill = mix(theme.card, theme.accent, chosen),
                   .border = {mix(theme.border, theme.accent, chosen)},
                   .radius = theme.controlRadius,
                   .child = Provide<FocusLine>{{isSelected ? theme.foreground : theme.accent},
                                               Tap{.onTap = onTap,
                                                   .spokenLabel = labelOf(method),
                                                   .role = Role::Radio,
                                                   .isSelected = isSelected,
                                                   .hidesChildText = true,
                                                   .tints = strongTints(theme.foreground),
                                                   .radius = theme.controlRadius,
                                                   .child = content}}};
    }
};

struct PaymentSheet {
    qint64 due = 0;
    bool hasClient = false;
    std::shared_ptr<PaymentChoice> last;
    class State;
};

class PaymentSheet::State : public ViewState<PaymentSheet> {
    void opened() override {
        method_ = view().last->method;
        // Without a part from the last attempt, all that is due is proposed. The basket may have
        // become cheaper since: a part of 50000 with 30000 now due becomes 30000.
        const qint64 received = std::min(view().last->part.value_or(due()), due());
        // Zero leaves the field empty, so that no digit has to be deleted first.
        received_.setText(received > 0 ? groupDigitsWithDots(QString::number(received)) : "");
        received_.selectAll();
    }

    qint64 due() const { return view().due; }
    // An empty field counts as 0, but so does a text that can't be read as a number. `isTooLong`
    // tells the two apart.
    qint64 received() const { return typedNumber(received_.text()).value_or(0); }
    bool isTooLong() const { return !received_.text().isEmpty() && !typedNumber(received_.text()); }
    // A part is given only when less than the due sum was received. With 10000 due, 4000 gives a
    // part of 4000, while 10000 and 12000 both give none: change to hand back isn't part of the
    // choice.
    PaymentChoice choice() const { return {method_, received() < due() ? std::optional{received()} : std::nullopt}; }
    // What remains unpaid becomes a client's debt, so without a client the full sum is needed.
    // With one, even 0 can be confirmed.
    bool isBlocked() const { return isTooLong() || (!view().hasClient && received() < due()); }

    void confirm() {
        // Enter and F2 come here even while the button is disabled, so the condition has to be
        // tested here too.
        if (!isBlocked()) closeOverlay(context(), choice());
    }

    // All is to be in sight at once.
    bool isWindowLow() {
        // Only a window that is also wide enough counts as low, because the low layout puts three
        // tiles side by side.
        const QWidget& window = context().part()->stage();
        return window.height() < 600 && window.width() >= 640;
    }

    View build(Context& context) override {
        *view().last = choice();  // however this is closed
        const std::function<void()> done = [this] { confirm(); };
        const FormSheet sheet{
            .title = "Encaissement",
            .subtitle = isWindowLow() ? "" : "Sélectionnez le mode de paiement",
            .fields = {Column{.gap = gap12, .children = {amount(themeOf(context)), methods(), amountField()}}},
            .actions = {
                {.label = "Annuler", .look = ButtonLook::Outline, .onTap = [context] { closeOverlay(context); }},
                {.label = "Confirmer · " + formatMoney(std::min(received(), due())),
                 .onTap = actionIf(!isBlocked(), done)}}};
        // A scanned number must not end up in the field for the amount.
        const auto refuseScan = [context](const QString&) {
            showToast(context, {.title = "Terminez l’encaissement avant de scanner.", .isFailure = true});
        };
        // F2 opens this sheet and confirms it. While the key is still held down, it must not confirm.
        const auto isHeld = [](const QKeyEvent& key) { return key.key() == Qt::Key_F2 && key.isAutoRepeat(); };
        // Held F2 is caught around the shortcut that would confirm. Enter and a fresh press of F2
        // share `done`.
        return ScanListener{refuseScan, KeyWatch{isHeld, SubmitOnEnter{done, Shortcuts{{{Qt::Key_F2, done}}, sheet}}}};
    }

    View amount(const Theme& theme) const {
        const auto [fill, ink] = tinted(theme.accent, theme.background, 0.08);
        const TextStyle style{.size = theme.text.gigantic,
                              .weight = 700,
                              .color = ink,
                              .align = TextAlign::End,
                              .lineHeight = 1.2,
                              .shrinks = true};
        return Box{.padding = {gap16, gap4},
                   .fill = fill,
                   .radius = theme.controlRadius,
                   .child = Row{
                       .gap = gap16,
                       .children = {SectionCaption{"Montant à encaisser"}, Expanded{Text{formatMoney(due()), style}}}}};
    }

    View methods() {
        const bool isLow = isWindowLow();
        Grid methods{.columns = isLow ? 3 : 2, .gap = gap12, .rowGap = gap12};
        // The tiles come from the enum itself: a method added there appears here, and needs its
        // label, kind and icon.
        for (const ModePaiement each : membersOf<ModePaiement>())
            methods.children.push_back(
                PaymentOptionTile{each, each == method_, isLow, [this, each] { method_ = each, rebuild(); }});
        return FieldWithError{.label = "Mode de paiement", .field = TabGroup{.child = methods, .isChoice = true}};
    }

    View amountField() {
        // Positive when money is missing, negative when there is change: 10000 due and 12000
        // received give -2000, shown as 2000 to hand back.
        const qint64 rest = due() - received();
        AmountInputField field{.label = "Montant reçu",
                               .control = received_,
                               .help = " ",  // keeps its place, so that no button moves while the amount is typed
                               .takesFocus = true,
                               .onChanged = [this](const QString&) { rebuild(); },
                               .onSubmitted = [this] { confirm(); }};
        if (rest < 0) field.help = "À rendre au client : " + formatMoney(-rest) + ".";
        if (rest > 0 && view().hasClient) field.help = "Reste dû : " + formatMoney(rest) + ", en dette du client.";
        // Tested before `isBlocked`, which holds here too: an unreadable number counts as 0, and
        // the other message would claim that the whole sum is still owed.
        if (isTooLong())  // a number that a scan gun has typed, say
            field.error = "Ce nombre est trop grand.";
        else if (isBlocked())
            field.error = "Reste dû : " + formatMoney(rest) +
                          ". Fermez et associez d’abord le client : il vous devra cette somme.";
        return field;
    }

    ModePaiement method_ = ModePaiement::especes;
    // The text is the only record of the amount; `received` reads it anew each time.
    const TextControl received_;
};

}  // namespace

Task<std::optional<PaymentChoice>> openPaymentSheet(Context from, qint64 due, bool hasClient,
                                                    std::shared_ptr<PaymentChoice> last) {
    // The sheet writes into the caller's `last` at each build, so closing it doesn't lose the
    // choice and its input needs no guard.
    return showAdaptiveSheet<PaymentChoice>(std::move(from), PaymentSheet{due, hasClient, std::move(last)},
                                            {.dialogWidth = 680, .guardsInput = false});
}
