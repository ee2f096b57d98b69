/*
 * Plays the assistant with ready sentences, filled with figures from the shop where there are
 * some. A question comes either as a named intention, which answerTo resolves, or as sound, which
 * is checked for its format and then answered by a counter in the world. The answer names a voice,
 * which the client can fetch through the last route. Sale figures are summed from the shop's sales
 * at each request.
 */
#include <QLocale>

#include "engine/clock.h"
#include "tests/service/route.h"
#include "tests/service/sample.h"
#include "tests/service/wire.h"

// The assistant. She hears no words: spoken questions are understood as a sale, as goods that arrive, and as a
// question, in turn, and spoken fields always in the same way.
namespace server {

namespace {

// question() hands out this name and speak() accepts no other, so both must use the same constant.
constexpr auto voice = "reponse";

Answer tellWhetherItIsThere(Call& call) { return data({{"disponible", call.world.hasAssistant}}); }

// French grouping separates the thousands, so 180000 reads as 180 000 F.
QString francs(Francs amount) { return QLocale{QLocale::French}.toString(amount) + " F"; }

Json soldToday(const Shop& shop) {
    Francs amount = 0;
    int count = 0;
    // Compares calendar days, not the last 24 hours: a sale made yesterday evening is not counted
    // this morning.
    for (const Sale& sale : shop.sales)
        if (sale.date.date() == now().date() && !sale.isCancelled) amount += sale.total(), ++count;
    // The plural begins at two: 0 vente, 1 vente, 2 ventes.
    return {
        {"reponse", QString{"%1 vente%2 aujourd’hui, pour %3."}.arg(count).arg(count > 1 ? "s" : "", francs(amount))},
        {"wolof", "Tey jaay nga bu baax."}};
}

QString earnedThisMonth(const Shop& shop) {
    // Steps back to the first of the month: on the 17th, 1 - 17 = -16 days.
    const QDate today = now().date(), first = today.addDays(1 - today.day());
    Francs profit = 0;
    for (const Sale& sale : shop.sales)
        if (!sale.isCancelled && sale.date.date() >= first) profit += sale.margin();
    return "Tu as gagné " + francs(profit) + " ce mois-ci.";
}

Json answerTo(const Call& call, const QString& intent) {
    const Shop& shop = *call.shop;
    if (intent == "ventes") return soldToday(shop);
    if (intent == "benefice") return {{"reponse", earnedThisMonth(shop)}};
    if (intent == "stock") return {{"reponse", "Ton stock vaut " + francs(shop.stockValue()) + "."}};
    if (intent == "dettes") return {{"reponse", "On te doit " + francs(shop.openDebts(true).amount) + "."}};
    if (intent == "demande_prix_achat") return {{"reponse", "Tu l’as acheté à combien ?"}};
    if (intent == "demande_montant_vente") return {{"reponse", "Le client paie combien ?"}};
    if (intent == "demande_client") return {{"reponse", "C’est pour quel client ?"}};
    if (intent == "demande_fournisseur") return {{"reponse", "Il vient de quel fournisseur ?"}};
    if (intent == "vente_prete" || intent == "entree_prete") return {{"reponse", "Vérifie, puis enregistre."}};
    // An intention not listed above ends here, with a hint instead of an error.
    return {{"reponse", "Demande-moi tes ventes, ton stock ou qui te doit de l’argent."}};
}

Json answerToSpoken(Call& call) {
    // The counter belongs to the world, so questions from different shops advance the same cycle:
    // 0 sale, 1 goods, 2 question, 3 sale again. Tests that rely on the order must count every
    // spoken question.
    switch (call.world.spokenQuestions++ % 3) {
        case 0:
            return {
                {"question", "Dama bëgg jaay."}, {"reponse", "D’accord. Scanne le téléphone."}, {"action", "vente"}};
        case 1:
            return {{"question", "Dama bëgg def entrée de stock."},
                    {"reponse", "D’accord. Scanne le téléphone."},
                    {"action", "entree_stock"}};
        default: break;
    }
    Json answer = soldToday(*call.shop);
    answer["question"] = "Ñaata laa jaay tey ?";
    return answer;
}

void refuseSilence(Call& call) {
    // A WAV file begins with these four letters; an empty upload or another format is refused.
    if (call.request.files["audio"].startsWith("RIFF")) return;
    throw Refusal{422, "Le son est illisible.", {{"audio", {"Je n’ai rien entendu."}}}};
}

Answer question(Call& call) {
    const QString intent = jsonText(jsonAt(call.request.body, "intention"));
    // Sound is required only if no intention was sent, since the intention alone is enough to
    // answer.
    if (intent.isEmpty()) refuseSilence(call);
    Json answer = intent.isEmpty() ? answerToSpoken(call) : answerTo(call, intent);
    answer["intention"] = orNull(intent);
    answer["voix"] = voice;
    return data(answer);
}

Answer field(Call& call) {
    refuseSilence(call);
    const QString expected = Form{call}.choice("attendu", {"montant", "client", "fournisseur"});
    // The words and the number must say the same amount, 180 000.
    if (expected == "montant") return data({{"texte", "Cent quatre-vingt mille"}, {"montant", 180'000}});
    if (expected == "fournisseur")
        return data({{"texte", "Il vient de chez " + call.shop->suppliers.front().name},
                     {"fournisseur", {{"nom", call.shop->suppliers.front().name}, {"connu", true}}}});
    // The first client stands for whoever was named, so the shop needs at least one; the supplier
    // above is chosen in the same way.
    const Client& client = call.shop->clients.front();
    return data({{"texte", "Pour " + client.name},
                 {"client", {{"id", client.id}, {"nom", client.name}, {"telephone", client.phone}}}});
}

Answer speak(Call& call) {
    if (call.parameters[0] != voice) throw Refusal{404, "Cette voix n’existe plus."};
    return {soundCalled("reponse.m4a")};
}

}  // namespace

// No access is given, so the default of the route type applies. It has to provide a shop, because
// question() and field() use call.shop without a test.
const Routes assistantRoutes{
    {"GET /assistant/disponible", tellWhetherItIsThere},
    {"POST /assistant/question", question},
    {"POST /assistant/champ", field},
    {"GET /assistant/voix/:nom", speak},
};

}  // namespace server
