/*
 * Steers the sample service by hand and tells what it has received. DELETE is looked at first and
 * ends all trouble, whatever the body; a JSON object as body asks for trouble; any other request
 * gets the list of past ones.
 */
#include "tests/service/control.h"

namespace server {

namespace {

bool makeTrouble(LocalService& service, const Json& wish) {
    const QString line = jsonText(jsonAt(wish, "ligne"));
    // Without "fois" the trouble lasts for LocalService::always. Only one kind is taken from a
    // wish, the first in the order below: {"lent": 100, "statut": 500} slows the answer and sets
    // no status.
    const int times = wish.value("fois", LocalService::always);
    if (wish.contains("lent"))
        service.answerSlowly(Millis{wish.value("lent", 0)}, line, times);
    else if (wish.contains("statut"))
        service.failWith(wish.value("statut", 500), line, times);
    else if (wish.contains("muet"))
        service.neverAnswer(line, times);
    else if (wish.contains("coupe"))
        service.dropConnection(line, times);
    else if (wish.contains("tronque"))
        service.cutAnswer(line, times);
    else if (wish.contains("jeton_refuse"))
        service.refuseToken(line, times);
    else if (wish.contains("texte"))
        service.answerInstead(jsonText(wish["texte"]).toUtf8(), line, times);
    else if (wish.contains("taille"))
        service.answerInstead(QByteArray(wish.value("taille", 0), ' '), line, times);
    else
        return false;
    return true;
}

}  // namespace

Json control(LocalService& service, const ReceivedRequest& request) {
    if (request.method == "DELETE") {
        service.behave();
        return {{"message", "Tout va bien."}};
    }
    if (request.body.is_object())
        return {{"message", makeTrouble(service, request.body) ? "C’est noté." : "Quel ennui ? Voir control.h."}};
    Json received = Json::array();
    for (const ReceivedRequest& past : service.requests())
        received.push_back({{"ligne", past.line()}, {"requete", past.query}, {"corps", past.body}});
    return received;
}

}  // namespace server
