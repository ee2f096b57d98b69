/*
 * Pairs the members of the assistant's answers with their JSON keys; ChampEntendu nests a supplier
 * and a client, which have tables of their own.
 */
#include "app/records/assistant.h"

#include "app/records/value.h"

Fields ReponseAssistant::fields() const {
    return FIELDS(ReponseAssistant, question, reponse, wolof, voix, video, action);
}

Fields FournisseurEntendu::fields() const { return {"FournisseurEntendu", {{"nom", nom}, {"connu", connu, isTrue}}}; }

Fields ClientEntendu::fields() const { return FIELDS(ClientEntendu, id, nom, telephone); }

Fields ChampEntendu::fields() const { return FIELDS(ChampEntendu, texte, montant, fournisseur, client); }
