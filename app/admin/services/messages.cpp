/*
 * Sends a message to one account or to all sellers, and remembers per recipient the text whose
 * answer was lost. sendMessage posts, then notes the outcome in a shared map that messageInDoubt
 * reads back.
 */
#include "app/admin/services/messages.h"

#include "app/core/paged_list.h"

namespace {

using Texts = std::map<std::optional<qint64>, QString>;

const Provider<Texts> textsInDoubtProvider{nothingChosen<Texts>};

void noteOutcome(const Providers& providers, const SellerMessage& message, bool isInDoubt) {
    Texts texts = providers.read(textsInDoubtProvider);
    // A clear success removes the earlier doubt for these readers, and a new doubt replaces it.
    // The key without a value stands for the message to all.
    texts.erase(message.account);
    if (isInDoubt) texts[message.account] = message.text;
    providers.set(textsInDoubtProvider, std::move(texts));
}

Task<Json> post(Providers providers, SellerMessage message) {
    const ApiClient client = ApiClient{providers}.outsideShopData();
    if (!message.account) return client.post("/admin/messages", {{"contenu", message.text}, {"cible", "tous"}});
    return client.post(QString{"/admin/professionnels/%1/message"}.arg(*message.account), {{"contenu", message.text}});
}

}  // namespace

Task<QString> sendMessage(Providers providers, SellerMessage message) {
    try {
        const Json answer = co_await post(providers, message);
        noteOutcome(providers, message, false);
        co_return looseText(jsonAt(answer, "message")).value_or(QString{});
    } catch (const ApiException& failure) {
        // A plain failure leaves the map alone: it doesn't tell whether an earlier text in doubt
        // has arrived.
        if (!failure.isInDoubt) throw;
        noteOutcome(providers, message, true);
        throw ApiException::inDoubt(failure.message + " Le message est peut-être déjà parti.");
    }
}

std::optional<QString> messageInDoubt(const Providers& providers, std::optional<qint64> account) {
    const Texts& texts = providers.read(textsInDoubtProvider);
    const auto text = texts.find(account);
    return text == texts.end() ? std::nullopt : std::optional{text->second};
}
