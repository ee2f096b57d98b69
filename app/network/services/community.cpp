/*
 * Sends reports and blocks to the service; `reportAccount` only puts the body together and leaves
 * the sending to `sendReport`, which takes other reports as well.
 */
#include "app/network/services/community.h"

#include "app/core/write_once.h"

const std::vector<std::pair<QString, QString>> accountReportReasons{
    {"appareil_vole", "Appareil volé ou d’origine douteuse"},
    {"annonce_trompeuse", "Annonces trompeuses"},
    {"ne_livre_pas", "Ne livre pas après paiement"},
    {"insultes", "Propos insultants"},
    {"autre", "Autre"}};

// When the connection breaks off, it is unknown whether the report arrived. The text handed along
// therefore says that it may have.
Task<void> sendReport(Providers providers, Json report) {
    return sendUnseen(providers, {"POST", "/communaute/signalements", report, true},
                      "La connexion a coupé : votre signalement est peut-être déjà transmis.");
}

Task<void> reportAccount(Providers providers, qint64 user, QString reason) {
    co_await sendReport(providers, {{"utilisateur_id", user}, {"motif", reason}});
}

Task<void> blockUser(Providers providers, qint64 user) {
    return changeOnce(providers, {"POST", "/communaute/blocages", {{"utilisateur_id", user}}, true});
}
