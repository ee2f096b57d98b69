/*
 * Asks before signing out, and offers a button that starts the same question; only a confirmed
 * dialog leads to signOutFromPages.
 */
#include "app/frame/sign_out.h"

#include "app/kit/confirm_dialog.h"
#include "app/kit/screen.h"

Task<void> confirmSignOut(Context from) {
    const Question question{.title = "Se déconnecter ?",
                            .message = "Vous devrez ressaisir votre code secret.",
                            .confirmLabel = "Se déconnecter",
                            .isDestructive = true};
    if (co_await showConfirmDialog(from, question)) signOutFromPages(from);
}

View SignOutButton::build(Context& context) const {
    // Holds its own copy of the context, because the tap comes after build has returned.
    const auto signOut = [context] { start(confirmSignOut(context)); };
    return AppButton{.label = "Se déconnecter", .look = ButtonLook::Ghost, .isWide = true, .onTap = signOut};
}
