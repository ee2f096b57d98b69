#pragma once

#include "app/core/api_client.h"
#include "app/records/account.h"

// Requests that open, change or close an account's sessions. The session of this computer is another matter: see
// session_actions.h.

struct Registration {
    QString name, phone, shopName, address;
    QString code, confirmation;
    QString referralCode = {};
};

struct AppleIdentity {
    QString token;
    QString name = {};  // only told the first time
};

inline constexpr auto signInCodePrefix = "tolvi-connexion:";

class AuthService {
public:
    explicit AuthService(const ApiClient& client) : client_{client.outsideShopData()} {}

    Task<SessionModel> signIn(QString identifier, QString secret) const;
    Task<SessionModel> registerShop(Registration registration) const;
    Task<SessionModel> signInWithApple(AppleIdentity identity) const;  // fails with SocialSignUpRequired
    Task<SessionModel> registerWithApple(SocialSignUpRequired identity, QString name, QString shopName,
                                         QString phone) const;

    // Gives the token that holds from now on.
    Task<std::optional<QString>> changeCode(QString current, QString newCode, QString confirmation) const;
    Task<void> deleteAccount(QString secret) const;
    Task<void> deleteAccountWithoutSecret() const;  // one that opens with an identity

    // A computer shows a ticket behind `signInCodePrefix` as a QR code and asks for its status until a phone has
    // validated it.
    Task<QrLoginTicket> createQrLogin() const;
    Task<QrLoginStatus> pollQrLogin(QString ticket) const;
    Task<void> validateQrLogin(QString ticket) const;

private:
    ApiClient client_;
};
