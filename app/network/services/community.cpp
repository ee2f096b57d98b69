#include "app/network/services/community.h"

#include "app/core/api_client.h"

const std::vector<std::pair<QString, QString>> accountReportReasons{
    {"appareil_vole", "Appareil volé ou d’origine douteuse"},
    {"annonce_trompeuse", "Annonces trompeuses"},
    {"ne_livre_pas", "Ne livre pas après paiement"},
    {"insultes", "Propos insultants"},
    {"autre", "Autre"}};

Task<void> reportAccount(Providers providers, qint64 user, QString reason) {
    const ApiClient client = ApiClient{providers}.outsideShopData();
    co_await client.post("/communaute/signalements", {{"utilisateur_id", user}, {"motif", reason}});
}

Task<void> blockUser(Providers providers, qint64 user) {
    const ApiClient client = ApiClient{providers}.outsideShopData();
    co_await client.post("/communaute/blocages", {{"utilisateur_id", user}});
}
