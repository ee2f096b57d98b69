#include "app/account/services/session_actions.h"

#include "app/core/session.h"
#include "engine/channels/channel_names.h"

namespace {

AuthService serviceOf(const Providers& providers) { return AuthService{ApiClient{providers}}; }

Task<void> openWith(Providers providers, Task<SessionModel> answer) {
    providers.set(sessionProvider, {.isLoading = true});
    try {
        co_await openSession(providers, co_await std::move(answer));
    } catch (...) {
        const bool hasSignedInOtherwise = providers.read(sessionProvider).session.has_value();
        if (!hasSignedInOtherwise) providers.set(sessionProvider, {.failure = std::current_exception()});
    }
}

constexpr auto accountIsInDoubt =
    "La connexion a coupé : on ne sait pas encore si votre compte est créé. Réessayez sans rien changer, Tolvi "
    "vérifiera d’abord.";
constexpr auto noAccountOpened = "La connexion a coupé avant la création du compte. Réessayez.";

// The phone number of a registration that got no answer.
const Provider<QString> lostRegistrationProvider{[](Ref& ref) {
    ref.watch(sessionRevisionProvider);
    return QString{};
}};

using Answered = std::function<Task<SessionModel>()>;
using SignIn = std::function<Task<SessionModel>(QString phone)>;

Task<std::optional<SessionModel>> sessionIfThere(Task<SessionModel> signIn) {
    try {
        co_return co_await std::move(signIn);
    } catch (const ApiException& refusal) {
        if (refusal.isConnectivity || refusal.isInDoubt) throw ApiException::inDoubt(accountIsInDoubt);
    } catch (const SocialSignUpRequired&) {  // the identity has no account
    }
    co_return std::nullopt;
}

// After a registration without an answer, a sign-in as the new user tells whether the account is there: also before the
// next attempt, when that has another number. If the request arrives even later, the next attempt is refused because
// the number has an account, which is then the user's own.
Task<SessionModel> sessionOfNewAccount(Providers providers, QString phone, Answered open, SignIn signIn) {
    const QString lost = providers.read(lostRegistrationProvider);
    if (!lost.isEmpty() && lost != phone)
        if (const auto session = co_await sessionIfThere(signIn(lost))) co_return *session;
    ApiException failure{noAccountOpened};
    bool isInDoubt = true;
    try {
        co_return co_await open();
    } catch (const ApiException& known) {
        if (known.statusCode || known.isConnectivity) failure = known;
        isInDoubt = known.isInDoubt;
    } catch (const JsonFailure&) {  // the account was made, though its answer can't be read
    }
    if (isInDoubt) providers.set(lostRegistrationProvider, phone);
    const bool isOwnNumber = providers.read(lostRegistrationProvider) == phone;
    if (!isInDoubt && !(isOwnNumber && !failure.fieldError("telephone").isEmpty())) throw failure;
    if (const auto session = co_await sessionIfThere(signIn(phone))) co_return *session;
    throw failure;
}

Task<SessionModel> signInChecked(AuthService service, QString identifier, QString secret) {
    if (identifier.isEmpty()) throw ApiException{"Entrez votre numéro de téléphone."};
    if (secret.isEmpty()) throw ApiException{"Entrez votre code secret."};
    co_return co_await service.signIn(identifier, secret);
}

constexpr auto sessionIsGone = "Session introuvable. Reconnectez-vous.";
constexpr auto codeIsInDoubt =
    "La connexion a coupé : on ne sait pas encore quel code est valable. Enregistrez à nouveau, Tolvi vérifiera "
    "d’abord.";

struct CodeChange {
    QString current, newCode, confirmation;
};

class TokenChange {
public:
    explicit TokenChange(Providers providers) : providers_{std::move(providers)} {
        providers_.set(isTokenChangingProvider, true);
    }
    ~TokenChange() { providers_.set(isTokenChangingProvider, false); }
    TokenChange(const TokenChange&) = delete;
    TokenChange& operator=(const TokenChange&) = delete;

private:
    const Providers providers_;
};

// A second attempt does no harm, and its answer tells what became of the first.
Task<std::optional<QString>> tokenForNewCode(Providers providers, SessionModel session, CodeChange codes) {
    const TokenChange change{providers};
    const AuthService service = serviceOf(providers);
    std::optional<ApiException> failure;
    for (int attempt = 0; attempt < 2; ++attempt) {
        try {
            co_return co_await service.changeCode(codes.current, codes.newCode, codes.confirmation);
        } catch (const ApiException& known) {
            failure = known;
        } catch (const JsonFailure&) {
            failure = ApiException::inDoubt(codeIsInDoubt);  // the code was changed, though the token can't be read
        }
        if (!failure->isInDoubt) break;
        providers.set(codeInDoubtProvider, codes.newCode);
    }
    const bool wasLost = !providers.read(codeInDoubtProvider).isEmpty();
    if (wasLost && !failure->statusCode) throw ApiException::inDoubt(codeIsInDoubt);

    // Once the new code is valid, the old one and its token are refused.
    const bool isOldRefused = wasLost && !failure->fieldError("ancien_mot_de_passe").isEmpty();
    if (failure->statusCode != 401 && !isOldRefused) throw *failure;
    const UtilisateurModel& user = session.utilisateur;
    const QString identifier = user.telephone.isEmpty() ? user.email.value_or("") : user.telephone;
    try {
        co_return (co_await service.signIn(identifier, codes.newCode)).token;
    } catch (const ApiException& refusal) {
        if (!refusal.statusCode) throw ApiException{codeIsInDoubt};
    }
    throw *failure;
}

const Provider<bool> isDeletionInDoubtProvider{[](Ref& ref) {
    ref.watch(sessionRevisionProvider);
    return false;
}};

// Gives nothing once the account is gone. When an earlier attempt got no answer, a refused session tells that it had
// succeeded.
Task<std::optional<ApiException>> whyNotDeleted(Providers providers, std::optional<QString> secret) {
    const TokenChange change{providers};
    const AuthService service = serviceOf(providers);
    try {
        co_await (secret ? service.deleteAccount(*secret) : service.deleteAccountWithoutSecret());
    } catch (const ApiException& failure) {
        const bool isGone = failure.statusCode == 401 && providers.read(isDeletionInDoubtProvider);
        if (!isGone) co_return failure;
    }
    co_return std::nullopt;
}

}  // namespace

Task<void> signIn(Providers providers, QString identifier, QString secret) {
    return openWith(providers, signInChecked(serviceOf(providers), identifier.trimmed(), secret));
}

Task<void> registerShop(Providers providers, Registration registration) {
    const AuthService service = serviceOf(providers);
    const auto open = [=] { return service.registerShop(registration); };
    const auto signIn = [=](QString phone) { return service.signIn(phone, registration.code); };
    co_await openSession(providers, co_await sessionOfNewAccount(providers, registration.phone, open, signIn));
}

Task<std::optional<AppleIdentity>> askForAppleIdentity() {
    Json told;
    try {
        told = co_await askPlatform(appleIdentityChannel, "identify");
    } catch (const ChannelFailure& failure) {
        if (failure.code == notPossible) throw AppleIdentityNotConfirmed{};
        throw;
    }
    if (told.is_null()) co_return std::nullopt;
    const QString name = jsonText(jsonAt(told, "givenName")) + ' ' + jsonText(jsonAt(told, "familyName"));
    const AppleIdentity identity{jsonText(jsonAt(told, "token")), name.trimmed()};
    if (identity.token.isEmpty()) throw AppleIdentityNotConfirmed{};
    co_return identity;
}

Task<void> signInWithApple(Providers providers, AppleIdentity identity) {
    co_await openSession(providers, co_await serviceOf(providers).signInWithApple(identity));
}

Task<void> registerWithApple(Providers providers, AppleRegistration registration) {
    const AuthService service = serviceOf(providers);
    const auto open = [=] {
        return service.registerWithApple(registration.known, registration.name, registration.shopName,
                                         registration.phone);
    };
    const auto signIn = [=](const QString&) { return service.signInWithApple(registration.identity); };
    co_await openSession(providers, co_await sessionOfNewAccount(providers, registration.phone, open, signIn));
}

const Provider<QString> typedNumberProvider{[](Ref& ref) {
    ref.watch(sessionRevisionProvider);
    return QString{};
}};

static Task<void> replaceCode(Providers providers, CodeChange codes) {
    const auto before = co_await loadStoredSession(providers);
    if (!before) throw ApiException{sessionIsGone};
    std::optional<QString> token;
    try {
        token = co_await tokenForNewCode(providers, *before, codes);
    } catch (const ApiException& failure) {
        if (failure.statusCode == 401) start(refreshSession(providers));  // this ends the refused session
        throw;
    }
    auto session = co_await loadStoredSession(providers);
    if (!session || session->token != before->token) throw ApiException{sessionIsGone};
    if (token) session->token = *token;
    session->utilisateur.motDePasseProvisoire = false;
    storeSession(providers, *session);
    providers.set(codeInDoubtProvider, QString{});
}

Task<void> changeCode(Providers providers, QString current, QString newCode, QString confirmation) {
    const QString inDoubt = providers.read(codeInDoubtProvider);
    if (!inDoubt.isEmpty() && inDoubt != newCode) {  // that change is finished first, and tells which code holds
        co_await replaceCode(providers, {current, inDoubt, inDoubt});
        current = inDoubt;
    }
    co_await replaceCode(providers, {current, newCode, confirmation});
    bumpSessionRevision(providers);
}

bool isCurrent(const Providers& providers, const SessionModel& session) {
    const auto& now = providers.read(sessionProvider).session;
    return now && now->token == session.token;
}

Task<void> deleteAccount(Providers providers, std::optional<QString> secret) {
    if (const auto failure = co_await whyNotDeleted(providers, secret)) {
        if (failure->statusCode == 401) start(refreshSession(providers));  // this ends the refused session
        if (!failure->isInDoubt) throw *failure;
        providers.set(isDeletionInDoubtProvider, true);
        throw ApiException::inDoubt(
            "La connexion a coupé : on ne sait pas encore si votre compte est supprimé. Réessayez, Tolvi vérifiera "
            "d’abord.");
    }
    providers.set(sessionMessageProvider, "Votre compte est supprimé.");
    endSession(providers);
}
