/*
 * Offers to write to, call or copy a phone number, and reports with a toast when the computer
 * can't do it. The buttons of the sheet start small coroutines that wait for the outside program
 * and close the sheet only if it could be opened. Calling is also available without the sheet and
 * shares its code and its failure message, and a text can be shared in the same manner.
 */
#include "app/kit/contact_sheet.h"

#include "app/core/outside_links.h"
#include "app/core/phone_numbers.h"
#include "app/kit/form_sheet.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"

namespace {

Task<void> writeTo(Context sheet, QString phone, QString message) {
    const bool hasOpened = co_await openWhatsAppChat(phone, message);
    // The user may have closed the sheet during the wait, and then there is nothing left to close
    // or to show a toast on. After a failure the sheet stays, so that another way can be tried.
    if (!sheet.isShown()) co_return;
    if (hasOpened)
        closeOverlay(sheet);
    else
        showToast(sheet, {.title = "WhatsApp n’est pas disponible ici.", .isFailure = true});
}

// Tells whether the call could be started, for callers that have something to close afterwards.
// The toast of a failure carries the number itself, to be dialled on another phone.
Task<bool> hasCalled(Context from, QString phone) {
    const bool isCalling = co_await callPhoneNumber(phone);
    if (!isCalling)
        showToast(from, {.title = "Appelez le " + formatPhone(phone),
                         .description = "Aucun programme ne peut appeler ici.",
                         .isFailure = true});
    co_return isCalling;
}

Task<void> callAndClose(Context sheet, QString phone) {
    // The order matters: isShown() is asked after the wait, when the sheet may be gone, and not at
    // all if the call failed.
    if (co_await hasCalled(sheet, phone) && sheet.isShown()) closeOverlay(sheet);
}

struct ContactSheet {
    QString name, phone, message;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // The type of run is left open because each button passes a lambda of its own.
        const auto button = [](const QString& label, const QString& icon, ButtonLook look, auto run) -> View {
            return AppButton{.label = label, .look = look, .icon = icon, .isWide = true, .onTap = run};
        };
        const View number = Text{formatPhone(phone),
                                 {.size = theme.text.gigantic,
                                  .weight = 700,
                                  .align = TextAlign::Center,
                                  .equalFigures = true,
                                  .shrinks = true}};
        // The handlers keep copies of the context and the texts, as they run after this build is
        // over. start() sets a coroutine going from a plain handler, which can't wait for it
        // itself.
        const View buttons = Column{
            .gap = gap8,
            .children = {button("Écrire sur WhatsApp", "message-circle", ButtonLook::Primary,
                                [context, sheet = *this] { start(writeTo(context, sheet.phone, sheet.message)); }),
                         button("Appeler", "phone", ButtonLook::Outline,
                                [context, phone = phone] { start(callAndClose(context, phone)); }),
                         button("Copier le numéro", "copy", ButtonLook::Ghost, [context, phone = phone] {
                             // Copying comes before closing, because the confirmation needs the
                             // context of a sheet that is still there.
                             copyWithConfirmation(context, phone, "Numéro copié.");
                             closeOverlay(context);
                         })}};
        return Column{
            .children = {SheetHeader{name}, Box{.padding = {20, 0, 20, 20},
                                                .child = Column{.gap = gap24, .children = {number, buttons}}}}};
    }
};

}  // namespace

// The sheet has no result, so the caller learns only that it is closed, not which way was taken.
Task<void> showContactSheet(Context from, QString name, QString phone, QString message) {
    co_await showAdaptiveSheet<Nothing>(from, ContactSheet{name, phone, message});
}

// The result can be dropped: a failure has already been told by the toast.
Task<void> callNumber(Context from, QString phone) { co_await hasCalled(from, phone); }

Task<void> shareWithOthers(Context from, QString text) {
    if (!co_await shareText(text)) showToast(from, {.title = "Le partage n’est pas possible ici.", .isFailure = true});
}
