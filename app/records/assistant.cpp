#include "app/records/assistant.h"

#include "app/records/value.h"

Fields ReponseAssistant::fields() const {
    return {"ReponseAssistant",
            {{"question", question},
             {"reponse", reponse},
             {"wolof", wolof},
             {"voix", voix},
             {"video", video},
             {"action", action}}};
}

Fields FournisseurEntendu::fields() const { return {"FournisseurEntendu", {{"nom", nom}, {"connu", connu, isTrue}}}; }

Fields ClientEntendu::fields() const { return {"ClientEntendu", {{"id", id}, {"nom", nom}, {"telephone", telephone}}}; }

Fields ChampEntendu::fields() const {
    return {"ChampEntendu", {{"texte", texte}, {"montant", montant}, {"fournisseur", fournisseur}, {"client", client}}};
}
