/*
 * Reads talks and their messages from the service's JSON and derives what is shown of them. Each
 * table ties a key to a member and the reader that converts it, while partnersIn and citedListing
 * build the nested records. A talk's page goes through readConversationDetail instead of a table,
 * and takes the full listing rather than the short citation.
 */
#include "app/records/messages.h"

namespace {

// Null alone counts as not given; false or an empty text still gives true.
bool isGiven(const Json& value) { return !value.is_null(); }

// A number written as text, such as "1500", gives nothing rather than being converted.
std::optional<double> looseNumber(const Json& value) {
    return value.is_number() ? std::optional{value.get<double>()} : std::nullopt;
}

// An empty object counts as no listing; otherwise {} would pass for a citation.
std::optional<AnnonceCitee> citedListing(const Json& listing) {
    const bool isThere = listing.is_object() && !listing.empty();
    return isThere ? std::optional{readRecord<AnnonceCitee>(listing)} : std::nullopt;
}

// Keeps the order of the list, on which partner() and readConversationDetail rely when they take
// the first.
std::vector<InterlocuteurModel> partnersIn(const Json& list) {
    std::vector<InterlocuteurModel> partners;
    for (const Json& each : objectsIn(list)) partners.push_back(readRecord<InterlocuteurModel>(each));
    return partners;
}

}  // namespace

// An empty shop name counts as missing: "" with the town "Dakar" gives "Dakar".
QString InterlocuteurModel::shopOrTown() const {
    const QString shop = boutique.value_or(QString{});
    return shop.isEmpty() ? ville.value_or(QString{}) : shop;
}

Fields InterlocuteurModel::fields() const {
    return {"InterlocuteurModel",
            {{"id", id, looseWholeNumber},
             {"nom", nom, jsonText},
             {"photo", photo, looseText},
             {"telephone", telephone, jsonText},
             {"ville", ville, jsonText},
             {"boutique", boutique, jsonText},
             {"est_verifie", estVerifie, isTrue}}};
}

Fields AnnonceCitee::fields() const {
    return {"AnnonceCitee",
            {{"titre", titre, jsonText},
             {"prix", prix, looseNumber},
             {"prix_final", prixFinal, looseNumber},
             {"photo", photo, looseText},
             {"ville", ville, jsonText}}};
}

// front() is undefined on an empty vector, so a talk without partners gets a fresh record, named
// "Professionnel".
InterlocuteurModel ConversationModel::partner() const {
    return interlocuteurs.empty() ? InterlocuteurModel{} : interlocuteurs.front();
}

QString ConversationModel::name() const { return estSupport ? QString{"Support Tolvi"} : partner().nom; }

Fields ConversationModel::fields() const {
    return {"ConversationModel",
            {{"id", id, looseWholeNumber},
             {"interlocuteurs", interlocuteurs, partnersIn},
             {"dernier_message", dernierMessage, jsonText},
             {"dernier_message_a", dernierMessageA, looseDate},
             {"non_lus", nonLus, looseWholeNumber},
             {"epingle", epingle, isTrue},
             {"archive", archive, isTrue},
             {"est_support", estSupport, isTrue},
             {"publication", publication, citedListing}}};
}

ConversationDetail readConversationDetail(const Json& data) {
    ConversationDetail detail{.isSupport = isTrue(jsonAt(data, "est_support"))};
    const std::vector<InterlocuteurModel> partners = partnersIn(jsonAt(data, "interlocuteurs"));
    if (!partners.empty()) detail.partner = partners.front();
    try {
        const Json& listing = jsonAt(data, "publication");
        // Assigned only once the whole listing has been read, so a failure leaves it empty and
        // keeps the partner and the support flag set above.
        if (listing.is_object() && !listing.empty()) detail.listing = readRecord<PublicationModel>(listing);
    } catch (const JsonFailure&) {  // the talk goes on without it
    }
    return detail;
}

MessageKind MessageModel::kind() const {
    // An offer needs no file, so it is settled before the file is looked at. An "image" whose path
    // is blank ends as Text.
    if (type == u"offre") return MessageKind::Offer;
    const bool hasFile = !fichier.value_or(QString{}).trimmed().isEmpty();
    if (hasFile && type == u"image") return MessageKind::Photo;
    if (hasFile && type == u"audio") return MessageKind::Voice;
    return hasFile && type == u"fichier" ? MessageKind::Document : MessageKind::Text;
}

// "talks/7/devis.pdf" gives "devis.pdf"; a path that ends in a slash leaves nothing and gives
// "Document".
QString MessageModel::fileName() const {
    const QString name = fichier.value_or(QString{}).section('/', -1);
    return name.isEmpty() ? QString{"Document"} : name;
}

Fields MessageModel::fields() const {
    return {"MessageModel",
            {{"id", id, looseWholeNumber},
             {"de_moi", deMoi, isTrue},
             {"type", type, jsonText},
             {"contenu", contenu, jsonText},
             {"fichier", fichier, looseText},
             {"montant_propose", montantPropose, looseNumber},
             {"created_at", createdAt, looseDate},
             {"lu_a", estLu, isGiven},
             {"recu_a", estRecu, isGiven},
             {"delivre_a", estRecu, isGiven},
             {"publication", publication, citedListing}}};
}
