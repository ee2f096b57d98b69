#pragma once

#include "app/records/listings.h"

// Talks between professionals, and with the support.

// The other side of a conversation.
struct InterlocuteurModel {
    qint64 id = 0;
    QString nom = "Professionnel";
    std::optional<QString> photo, telephone, ville, boutique;
    bool estVerifie = false;

    QString shopOrTown() const;  // the shop, or else the town
    Fields fields() const;
};

// The listing that a talk or a message is about, as far as it is told there.
struct AnnonceCitee {
    QString titre = "Annonce";
    std::optional<double> prix, prixFinal;
    std::optional<QString> photo, ville;

    Fields fields() const;
};

// As the list shows it.
struct ConversationModel {
    qint64 id = 0;  // 0 when it can't be opened
    std::vector<InterlocuteurModel> interlocuteurs;
    QString dernierMessage;
    std::optional<DateTime> dernierMessageA;
    qint64 nonLus = 0;
    bool epingle = false, archive = false, estSupport = false;
    std::optional<AnnonceCitee> publication;

    InterlocuteurModel partner() const;
    QString name() const;
    Fields fields() const;
};

// The facts that its page tells above the messages.
struct ConversationDetail {
    std::optional<InterlocuteurModel> partner;
    bool isSupport = false;
    std::optional<PublicationModel> listing;

    bool operator==(const ConversationDetail&) const = default;
};
ConversationDetail readConversationDetail(const Json& data);

enum class MessageKind { Text, Photo, Voice, Document, Offer };

struct MessageModel {
    qint64 id = 0;  // 0 for one that the service hasn't told yet
    bool deMoi = false;
    QString type = "texte", contenu;
    std::optional<QString> fichier;  // where it lies
    std::optional<double> montantPropose;
    std::optional<DateTime> createdAt;
    bool estLu = false, estRecu = false;  // by the other side
    std::optional<AnnonceCitee> publication;

    MessageKind kind() const;  // text, too, when its file is missing
    QString fileName() const;
    Fields fields() const;
};
