/*
 * Turns signing in and registering into states of sessionProvider, and renews the session after a
 * new code or another shop. signIn and registerShop pass a checked request to openWith, so a field
 * that is refused ends as the provider's failure, just as a failed request does. changeCode and
 * switchSpace throw to their caller instead, and call bumpSessionRevision last, once everything
 * before it has succeeded.
 */
#include "app/account/session_actions.h"

#include "app/account/secret_code.h"
#include "app/core/navigation.h"
#include "app/core/session.h"
#include "app/core/startup_values.h"
#include "app/kit/confirm_dialog.h"

namespace {

AuthService serviceOf(const Providers& providers) { return AuthService{providers.read(apiClientProvider)}; }

Task<void> openWith(Providers providers, Task<SessionModel> answer) {
    // Replaces the whole state, so an earlier session or failure is gone while the answer is
    // awaited.
    providers.set(sessionProvider, {.isLoading = true});
    try {
        co_await openSession(providers, co_await std::move(answer));
    } catch (...) {
        // The state set above has no session. One that is here now was opened during the wait, and
        // this failure must not wipe it out.
        const bool hasSignedInOtherwise = providers.read(sessionProvider).session.has_value();
        if (!hasSignedInOtherwise) providers.set(sessionProvider, {.failure = std::current_exception()});
    }
}

// Gives the first refusal in the order of these checks, or an empty text when there is none. The
// texts must be trimmed before, or a name made of spaces would pass.
QString refusalOf(const Registration& registration) {
    if (registration.name.isEmpty()) return "Entrez votre nom.";
    if (registration.phone.isEmpty()) return "Entrez votre numéro de téléphone.";
    if (registration.shopName.isEmpty()) return "Entrez le nom de votre boutique.";
    if (const QString rule = codeRuleMessage(registration.code); !rule.isEmpty()) return rule;
    return registration.code == registration.confirmation ? "" : "Les deux codes ne sont pas identiques.";
}

Task<SessionModel> registerChecked(AuthService service, Registration registration) {
    // Trims the coroutine's own copy in place. The two codes stay as they were typed.
    for (QString* text : {&registration.name, &registration.phone, &registration.shopName, &registration.address})
        *text = text->trimmed();
    if (const QString refusal = refusalOf(registration); !refusal.isEmpty()) throw ApiException{refusal};
    co_return co_await service.registerShop(registration);
}

Task<SessionModel> signInChecked(AuthService service, QString identifier, QString secret) {
    // Thrown inside the task, so that openWith catches it while awaiting and signIn itself doesn't
    // fail.
    if (identifier.isEmpty()) throw ApiException{"Entrez votre numéro de téléphone."};
    if (secret.isEmpty()) throw ApiException{"Entrez votre code secret."};
    co_return co_await service.signIn(identifier, secret);
}

}  // namespace

Task<void> signIn(Providers providers, QString identifier, QString secret) {
    return openWith(providers, signInChecked(serviceOf(providers), identifier.trimmed(), secret));
}

Task<void> registerShop(Providers providers, Registration registration) {
    return openWith(providers, registerChecked(serviceOf(providers), std::move(registration)));
}

Task<void> changeCode(Providers providers, QString current, QString newCode, QString confirmation) {
    const auto token = co_await serviceOf(providers).changeCode(current, newCode, confirmation);
    // Loaded after the request, so that the changes go into the session as it is stored by then.
    auto session = co_await loadStoredSession(providers);
    if (!session) throw ApiException{"Session introuvable. Reconnectez-vous."};
    // Without a new token in the answer, the session keeps the one it has.
    if (token) session->token = *token;
    session->utilisateur.motDePasseProvisoire = false;
    storeSession(providers, *session);
    bumpSessionRevision(providers);
}

Task<void> switchSpace(Providers providers, qint64 shop) {
    // Read before the switch, since a failed reload has to put this shop back before the failure
    // goes on to the caller.
    const auto before = providers.read(activeSpaceIdProvider);
    setActiveSpace(providers, shop);
    try {
        co_await reloadSession(providers);
    } catch (...) {
        setActiveSpace(providers, before);
        throw;
    }
    bumpSessionRevision(providers);
}

Task<void> confirmLogout(Context from) {
    const Question question{.title = "Se déconnecter ?",
                            .message = "Vous devrez ressaisir votre code secret.",
                            .confirmLabel = "Se déconnecter",
                            .isDestructive = true};
    if (co_await showConfirmDialog(from, question)) signOutFromPages(from);
}
