/*
 * Opens accounts, shops and sessions, and ends them again. Forms are checked in full before the
 * world is changed, and a session is known by a token kept in the world. Signing in goes by phone
 * and code, by an outside identity, or by a QR ticket: one machine shows the ticket and polls it,
 * a signed-in account validates it, and the next poll gets the session. Changing the code or
 * deleting the account ends all the sessions of that account.
 */
#include <QRegularExpression>

#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/wire.h"

// Opening, changing and closing a session.
namespace server {

namespace {

// Only adds refusals to the form; the caller has to finish it before it keeps the code.
void checkNewSecret(Form& form) {
    const QString secret = form.requiredText("mot_de_passe");
    // The next test reads secret[0], which needs the non-empty text that a match guarantees. It
    // refuses four equal digits, such as 7777, and runs up or down, such as 3456 or 6543. The
    // space between the two rows keeps a run from crossing them: without it 8998 would count as
    // one.
    if (!QRegularExpression("^\\d{4}$").match(secret).hasMatch())
        form.refuse("mot_de_passe", "Le code secret compte 4 chiffres.");
    else if (secret.count(secret[0]) == 4 || QString("0123456789 9876543210").contains(secret))
        form.refuse("mot_de_passe", "Ce code est trop simple.");
    if (form.text("mot_de_passe_confirmation") != secret)
        form.refuse("mot_de_passe", "La confirmation ne correspond pas.");
}

Answer signIn(Call& call) {
    Form form{call};
    const QString identifier = form.requiredText("identifiant"), secret = form.requiredText("mot_de_passe");
    form.finish();
    const Account* account = call.world.accountCalled(identifier);
    // An account opened through an outside identity has no code, so it can't sign in here even
    // with a matching empty text.
    if (!account)
        form.refuse("identifiant", "Aucun compte ne porte ce numéro.");
    else if (account->secret.isEmpty() || account->secret != secret)
        form.refuse("mot_de_passe", "Code secret incorrect.");
    // The second finish is what makes it possible to dereference account below.
    form.finish();
    return data(sessionJson(call.world, *account));
}

// The catalogue is the same for all.
void fitOut(World& world, Shop& shop) {
    // Copies the catalogue with its ids from the first shop, so the world must already hold one.
    // Depot and boxes are the shop's own and get new ids. The address must be set beforehand, as
    // the depot takes it over.
    const Shop& other = world.shops.front();
    shop.brands = other.brands;
    shop.categories = other.categories;
    shop.products = other.products;
    shop.depots = {{world.newId(), "Boutique", shop.address, true}};
    shop.boxes = {{world.newId(), "Téléphones", "telephones"}, {world.newId(), "Bénéfices", "benefices"}};
}

Answer openShop(Call& call) {
    Form form{call};
    Shop shop;
    shop.id = call.world.newId();
    shop.name = form.requiredText("nom", 150);
    shop.address = form.text("adresse");
    form.finish();
    // The form has passed by now, so a refusal can't leave a membership without its shop.
    fitOut(call.world, shop);
    call.account->memberships.push_back({shop.id, "proprietaire"});
    call.world.shops.push_back(shop);
    return created("Boutique ouverte.", shopJson(shop));
}

Answer openAccount(Call& call) {
    Form form{call};
    Account account{.id = call.world.newId(),
                    .name = form.requiredText("nom"),
                    .phone = form.requiredText("telephone", 30),
                    .email = form.text("email"),
                    .role = "gerant"};
    Shop shop;
    shop.id = call.world.newId();
    shop.name = form.text("nom_boutique");
    shop.address = form.text("adresse");
    shop.phone = account.phone;
    // An account comes with either an outside identity or a code. With an identity, the shop may
    // go unnamed and takes the name of its owner.
    if (form.has("fournisseur_social")) {
        account.socialProvider = form.choice("fournisseur_social", {"apple"});
        account.socialId = form.requiredText("identifiant_social");
        if (shop.name.isEmpty()) shop.name = account.name;
    } else {
        checkNewSecret(form);
        account.secret = form.text("mot_de_passe");
        // Called for its refusal alone; the name itself was read above.
        form.requiredText("nom_boutique");
    }
    if (localDigits(account.phone).size() != 9)
        form.refuse("telephone", "Ce numéro n’est pas valide.");
    else if (call.world.accountCalled(account.phone))
        form.refuse("telephone", "Ce numéro a déjà un compte.");
    // The answer may be missing, and comparing with true refuses that just like a plain no.
    if (form.truth("conditions_acceptees") != true) form.refuse("conditions_acceptees", "Acceptez les conditions.");
    if (form.has("code_parrainage") && !call.world.accountWithCode(form.text("code_parrainage")))
        form.refuse("code_parrainage", "Ce code de parrainage n’existe pas.");
    form.finish();

    fitOut(call.world, shop);
    account.referralCode = QString("TOLVI%1").arg(account.id);
    account.joined = now();
    // Looked up before the new account is stored, so nobody can be their own referrer.
    if (const Account* referrer = call.world.accountWithCode(form.text("code_parrainage")))
        account.referrer = referrer->id;
    account.memberships.push_back({shop.id, "proprietaire"});
    // Shop and account are both stored before sessionJson reads the world.
    call.world.shops.push_back(shop);
    call.world.accounts.push_back(account);
    return created("Compte créé.", sessionJson(call.world, account));
}

// The identity's token stands for the identity itself here: nobody else's service is asked.
Answer signInWithIdentity(Call& call) {
    Form form{call};
    form.choice("fournisseur", {"apple"});
    const QString token = form.requiredText("jeton", 4000);
    const QString name = form.text("nom");
    form.finish();
    // A known identity gets its session at once. Otherwise the token goes back as
    // identifiant_social, ready for openAccount to store and for this search to find the next
    // time.
    for (const Account& account : call.world.accounts)
        if (account.socialId == token) return data(sessionJson(call.world, account));
    return data(
        {{"inscription_requise", true}, {"identifiant_social", token}, {"email", nullptr}, {"nom", orNull(name)}});
}

Answer changeSecret(Call& call) {
    Form form{call};
    const QString old = form.requiredText("ancien_mot_de_passe");
    // An empty old code is already refused by requiredText, so it doesn't get a second message.
    if (!old.isEmpty() && old != call.account->secret)
        form.refuse("ancien_mot_de_passe", "Ce n’est pas votre code actuel.");
    checkNewSecret(form);
    form.finish();
    call.account->secret = form.text("mot_de_passe");
    call.account->mustChangeSecret = false;
    // Ends the present session as well, so the caller gets a new token; made before this call,
    // that token would be ended with the rest.
    call.world.endSessions(*call.account);
    return data({{"token", call.world.newToken(*call.account)}});
}

Answer signOut(Call& call) {
    // Removes the token of this call alone, so other devices stay signed in.
    call.world.tokens.remove(call.token());
    return done("Déconnecté.");
}

Answer deleteAccount(Call& call) {
    Form form{call};
    // Without a code to ask for, an account with an outside identity confirms by sending a fixed
    // word.
    if (!call.account->socialProvider.isEmpty())
        form.choice("confirmation", {"SUPPRIMER"});
    else if (form.requiredText("mot_de_passe") != call.account->secret)
        form.refuse("mot_de_passe", "Code secret incorrect.");
    form.finish();
    call.world.endSessions(*call.account);
    // The id is captured by value because erasing shifts the accounts, and call.account would then
    // point at another one. The account's shops stay in the world.
    std::erase_if(call.world.accounts, [id = call.account->id](const Account& account) { return account.id == id; });
    return done("Compte supprimé.");
}

Answer whoAmI(Call& call) {
    Json session = {{"utilisateur", accountJson(call.world, *call.account)}};
    // Signing in doesn't require a shop, so 0 stands for none.
    session.update(membershipJson(call.world, *call.account, call.shop ? call.shop->id : 0));
    return data(session);
}

Answer showQrCode(Call& call) {
    // The id is written in base 36 and padded to 12 characters: 1295 gives ten zeros and zz. The
    // ticket holds for 120 seconds and names no account yet.
    const QString token = QString("qr%1").arg(call.world.newId(), 12, 36, QChar{'0'});
    const QrTicket ticket{now().addMilliseconds(120'000)};
    call.world.qrTickets[token] = ticket;
    return created("Code créé.", {{"jeton", token}, {"expire_a", moment(ticket.expiry)}});
}

Answer pollQrCode(Call& call) {
    const auto ticket = call.world.qrTickets.find(call.parameters[0]);
    // An unknown, used or expired token gets the same answer, so the screen knows to ask for a new
    // one.
    if (ticket == call.world.qrTickets.end() || ticket->expiry.isBefore(now())) return data({{"statut", "expiree"}});
    const Account* account = find(call.world.accounts, ticket->account);
    // No account has validated the ticket yet, so it is kept for the next poll.
    if (!account) return data({{"statut", "en_attente"}});
    call.world.qrTickets.erase(ticket);  // it opens one session
    Json answer = {{"statut", "validee"}};
    answer.update(sessionJson(call.world, *account));
    return data(answer);
}

Answer validateQrCode(Call& call) {
    const auto ticket = call.world.qrTickets.find(call.parameters[0]);
    // A ticket that already has an account is refused too, so a second person can't take over the
    // session before it is fetched.
    if (ticket == call.world.qrTickets.end() || ticket->account || ticket->expiry.isBefore(now()))
        throw Refusal{422, "Ce code a expiré. Visez le nouveau code affiché."};
    ticket->account = call.account->id;
    return done("Ordinateur connecté.");
}

}  // namespace

// Routes open to Anybody have handlers that don't touch call.account; those that use it, like
// changeSecret or validateQrCode, need SignedIn.
const Routes sessionRoutes{
    {"POST /auth/connexion", signIn, Access::Anybody},
    {"POST /auth/inscription", openAccount, Access::Anybody},
    {"POST /boutiques", openShop, Access::SignedIn},
    {"POST /auth/social", signInWithIdentity, Access::Anybody},
    {"POST /auth/mot-de-passe", changeSecret, Access::SignedIn},
    {"POST /auth/deconnexion", signOut, Access::SignedIn},
    {"DELETE /auth/compte", deleteAccount, Access::SignedIn},
    {"GET /auth/moi", whoAmI, Access::SignedIn},
    {"POST /auth/qr", showQrCode, Access::Anybody},
    {"GET /auth/qr/:jeton", pollQrCode, Access::Anybody},
    {"POST /auth/qr/:jeton/valider", validateQrCode, Access::SignedIn},
};

}  // namespace server
