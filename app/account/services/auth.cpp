#include "app/account/services/auth.h"

namespace {

constexpr auto termsVersion = "1.2";

// The tasks below are free functions because they outlive the service that starts them.
template <class T>
Task<T> recordIn(Task<Json> answer) {
    co_return readRecord<T>(jsonAt(co_await std::move(answer), "data"));
}

Task<void> done(Task<Json> answer) { co_await std::move(answer); }

Task<SessionModel> sessionOrSignUp(Task<Json> answer) {
    const Json told = jsonAt(co_await std::move(answer), "data");
    if (isTrue(jsonAt(told, "inscription_requise"))) throw readRecord<SocialSignUpRequired>(told);
    co_return readRecord<SessionModel>(told);
}

Task<std::optional<QString>> tokenIn(Task<Json> answer) {
    co_return readValue<QString>(jsonAt(co_await std::move(answer), "data"), "token");
}

Task<QrLoginStatus> statusIn(Task<Json> answer) {
    co_return readQrLoginStatus(jsonAt(co_await std::move(answer), "data"));
}

Json withAcceptedTerms(Json form) {
    form["conditions_acceptees"] = true;
    form["conditions_version"] = termsVersion;
    return form;
}

}  // namespace

Task<SessionModel> AuthService::signIn(QString identifier, QString secret) const {
    return recordIn<SessionModel>(
        client_.post("/auth/connexion", {{"identifiant", identifier}, {"mot_de_passe", secret}}));
}

Task<SessionModel> AuthService::registerShop(Registration registration) const {
    Json form{{"nom", registration.name},
              {"telephone", registration.phone},
              {"nom_boutique", registration.shopName},
              {"adresse", registration.address},
              {"mot_de_passe", registration.code},
              {"mot_de_passe_confirmation", registration.confirmation}};
    if (!registration.referralCode.isEmpty()) form["code_parrainage"] = registration.referralCode;
    return recordIn<SessionModel>(client_.post("/auth/inscription", withAcceptedTerms(form)));
}

Task<SessionModel> AuthService::signInWithApple(AppleIdentity identity) const {
    Json form{{"fournisseur", "apple"}, {"jeton", identity.token}};
    if (!identity.name.isEmpty()) form["nom"] = identity.name;
    return sessionOrSignUp(client_.post("/auth/social", form));
}

Task<SessionModel> AuthService::registerWithApple(SocialSignUpRequired identity, QString name, QString shopName,
                                                  QString phone) const {
    Json form{{"nom", name}, {"telephone", phone}};
    if (const QString shop = shopName.trimmed(); !shop.isEmpty()) form["nom_boutique"] = shop;
    if (identity.email) form["email"] = *identity.email;
    form["fournisseur_social"] = "apple";
    form["identifiant_social"] = identity.identifiantSocial;
    return recordIn<SessionModel>(client_.post("/auth/inscription", withAcceptedTerms(form)));
}

Task<std::optional<QString>> AuthService::changeCode(QString current, QString newCode, QString confirmation) const {
    return tokenIn(client_.post(
        "/auth/mot-de-passe",
        {{"ancien_mot_de_passe", current}, {"mot_de_passe", newCode}, {"mot_de_passe_confirmation", confirmation}}));
}

Task<void> AuthService::deleteAccount(QString secret) const {
    return done(client_.deleteJson("/auth/compte", {{"mot_de_passe", secret}}));
}

Task<void> AuthService::deleteAccountWithoutSecret() const {
    return done(client_.deleteJson("/auth/compte", {{"confirmation", "SUPPRIMER"}}));
}

Task<QrLoginTicket> AuthService::createQrLogin() const { return recordIn<QrLoginTicket>(client_.post("/auth/qr")); }

Task<QrLoginStatus> AuthService::pollQrLogin(QString ticket) const {
    return statusIn(client_.getJson("/auth/qr/" + pathSegment(ticket)));
}

Task<void> AuthService::validateQrLogin(QString ticket) const {
    return done(client_.post("/auth/qr/" + pathSegment(ticket) + "/valider"));
}
