#pragma once

#include "engine/record_fields.h"

// The assistant's answers, and what she understood.

struct ReponseAssistant {
    std::optional<QString> question;  // what she heard
    QString reponse, wolof;
    QString voix;  // by which the answer can be heard; empty when it can't
    std::optional<QString> video, action;

    Fields fields() const;
};

struct FournisseurEntendu {
    std::optional<QString> nom;
    bool connu = false;  // the shop has it in its book

    Fields fields() const;
};

struct ClientEntendu {
    std::optional<qint64> id;  // of one of the shop's clients
    std::optional<QString> nom, telephone;

    Fields fields() const;
};

// One value that was asked for.
struct ChampEntendu {
    QString texte;  // the words that were heard
    std::optional<qint64> montant;
    FournisseurEntendu fournisseur;
    ClientEntendu client;

    Fields fields() const;
};
