/*
 * Turns a failed write, and what a later look at the service showed, into the error its user
 * reads: surely not done, perhaps done, or done without a readable answer.
 */
#include "app/core/lost_writes.h"

static constexpr auto notFound =
    "La connexion a coupé pendant l’enregistrement : vérifiez la liste avant de recommencer.";

// Also of an answer that can't be read, though the service has said yes.
Task<std::optional<ApiException>> lossOf(Task<void> write) {
    try {
        co_await write;
        co_return std::nullopt;
    } catch (const ApiException& known) {
        co_return known;
    } catch (const JsonFailure&) {
    }
    auto unreadable = ApiException::inDoubt(notFound);
    unreadable.isDone = true;
    co_return unreadable;
}

ApiException notKnownYet() {
    return ApiException::inDoubt(
        "La connexion a coupé : on ne sait pas encore si c’est enregistré. Réessayez, Tolvi vérifiera d’abord.");
}

ApiException beforeSending(ApiException look) {
    // Without a status code no answer came, so it counts as a lost connection; a refusal such as
    // 500 does not.
    look.isConnectivity = !look.statusCode;
    look.isInDoubt = false;
    return look;
}

ApiException withoutEffect(ApiException loss) {
    // This comes first: a write still under way may succeed after the look found nothing.
    if (loss.mayStillCome) return notKnownYet();
    if (loss.isDone) return ApiException{notFound};  // somebody has undone it
    if (!loss.statusCode) return ApiException{"La connexion a coupé : rien n’a été enregistré. Réessayez."};
    loss.isInDoubt = false;
    return loss;
}
