/*
 * Answers requests about the signed-in account: its profile, its shops, who brought whom, and
 * which screens it opens. Handlers that write read the form first, call finish(), and only then
 * change the stored account or shop. Screen views gathered by one handler are what another ranks
 * as habits. The table at the end ties each handler to its path and to the access it needs, and
 * the handlers use call.account without testing it.
 */
#include "tests/service/route.h"
#include "tests/service/wire.h"

// The signed-in person: profile, shops, habits; and the program's own version.
namespace server {

namespace {

Answer saveProfile(Call& call) {
    Account& account = *call.account;
    Form form{call};
    // A form with a device token is a separate kind of request: the token is checked but not
    // stored, and the profile stays as it is.
    if (form.has("token_fcm")) {
        form.requiredText("token_fcm", 4000);
        form.finish();
        return data(accountJson(call.world, account));
    }
    // Work on a copy, so that a refused field leaves the stored account untouched.
    Account changed = account;
    changed.name = form.requiredText("nom");
    changed.phone = form.requiredText("telephone", 30);
    changed.email = form.text("email");
    changed.town = form.text("ville");
    changed.district = form.text("quartier");
    changed.description = form.text("description", 1000);
    changed.showsViews = form.truth("afficher_vues").value_or(account.showsViews);
    if (call.request.files.contains("photo")) changed.photo = call.world.keepFile(call.request.files["photo"]);
    // The number may belong to this very account, hence the comparison of addresses below. Length
    // is tested first, so the number gets one refusal at most.
    const Account* other = call.world.accountCalled(changed.phone);
    if (localDigits(changed.phone).size() != 9)
        form.refuse("telephone", "Ce numéro n’est pas valide.");
    else if (other && other != &account)
        form.refuse("telephone", "Ce numéro a déjà un compte.");
    if (!changed.email.isEmpty() && !changed.email.contains('@'))
        form.refuse("email", "Cette adresse n’est pas valide.");
    form.finish();
    account = changed;
    return data(accountJson(call.world, account));
}

Answer listMyShops(Call& call) { return data(accountJson(call.world, *call.account)["boutiques"]); }

// A form that leaves a field out keeps what was there.
Answer saveShop(Call& call) {
    Shop& shop = ownShop(call);
    Form form{call};
    const QString name = form.requiredText("nom", 150);
    // An empty number passes and clears the stored one; a filled one needs nine local digits.
    if (form.has("telephone") && !form.text("telephone").isEmpty() && localDigits(form.text("telephone")).size() != 9)
        form.refuse("telephone", "Ce numéro n’est pas valide.");
    // Read before finish(), while a refusal can still stop the change; an absent value keeps the
    // present setting.
    const std::optional<bool> isStockVisible = form.truth("stock_visible");
    form.finish();
    shop.name = name;
    if (form.has("telephone")) shop.phone = form.text("telephone");
    if (form.has("adresse")) shop.address = form.text("adresse");
    if (form.has("ville")) shop.town = form.text("ville");
    if (form.has("quartier")) shop.district = form.text("quartier");
    shop.isStockVisible = isStockVisible.value_or(shop.isStockVisible);
    if (call.request.files.contains("logo")) shop.logo = call.world.keepFile(call.request.files["logo"]);
    if (call.request.files.contains("couverture")) shop.cover = call.world.keepFile(call.request.files["couverture"]);
    return data(shopJson(shop));
}

Answer showReferral(Call& call) {
    Json referred = Json::array();
    for (const Account& account : call.world.accounts)
        if (account.referrer == call.account->id)
            referred.push_back(
                {{"nom", account.name}, {"ville", orNull(account.town)}, {"created_at", moment(account.joined)}});
    // The same field is read both ways: above, accounts that point here; here, the account this
    // one points to, or null.
    const Account* referrer = find(call.world.accounts, call.account->referrer);
    return data({{"code", call.account->referralCode},
                 {"filleuls", referred},
                 {"parrain", referrer ? Json{{"nom", referrer->name}} : Json()}});
}

// No newer version.
Answer offerNothing(Call&) { return data({{"disponible", false}}); }

Answer listTips(Call& call) {
    Json shown = Json::array();
    for (const Tip& tip : call.world.tips)
        if (tip.isShown) shown.push_back({{"titre", tip.title}, {"texte", tip.text}});
    return data(shown);
}

Answer noteScreenViews(Call& call) {
    const Json& events = jsonAt(call.request.body, "evenements");
    if (!events.is_array() || events.empty()) throw Refusal{422, "Aucun évènement."};
    // A screen seen for the first time starts at zero, so three events for one screen add three.
    for (const Json& event : events) ++call.account->screenViews[jsonText(jsonAt(event, "ecran"))];
    return done("Merci.");
}

// The most opened first.
Answer listHabits(Call& call) {
    const auto& views = call.account->screenViews;
    QStringList screens = views.keys();
    // Screens with equal counts keep the order in which keys() gave them.
    std::stable_sort(screens.begin(), screens.end(),
                     [&](const QString& a, const QString& b) { return views[a] > views[b]; });
    Json habits = Json::array();
    // first() must not be asked for more than the list holds, hence the minimum: 5 screens give 5,
    // 12 give 8.
    for (const QString& screen : screens.first(std::min<qsizetype>(screens.size(), 8)))
        habits.push_back({{"ecran", screen}, {"vues", views[screen]}});
    return data(habits);
}

}  // namespace

const Routes accountRoutes{
    {"PUT /profil", saveProfile, Access::SignedIn},
    {"GET /boutiques/miennes", listMyShops, Access::SignedIn},
    {"PUT /boutiques/:id", saveShop, Access::SignedIn},
    {"GET /communaute/parrainage", showReferral, Access::SignedIn},
    {"GET /application/version", offerNothing, Access::Anybody},
    {"GET /astuces", listTips, Access::SignedIn},
    {"POST /usage", noteScreenViews, Access::SignedIn},
    {"GET /usage/habitudes", listHabits, Access::SignedIn},
};

}  // namespace server
