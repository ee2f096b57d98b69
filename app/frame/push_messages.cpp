/*
 * Ties push messages to the signed-in user. When the user changes, the old handler is taken off
 * the channel, then permission and token are asked for, the token is sent to the profile, and a
 * new handler is set. After that, a message that arrives is shown as a notice of the platform, and
 * one that is opened leads to the notifications.
 */
#include "app/core/api_client.h"
#include "app/core/navigation.h"
#include "app/core/platform_services.h"
#include "app/core/session.h"
#include "app/frame/frame_parts.h"
#include "engine/channels/channel_names.h"

namespace {

constexpr auto inbox = "/notifications", failurePrefix = "Notifications poussées : ";

Task<void> tellToken(Providers providers, Json token) {
    co_await ApiClient{providers}.outsideShopData().put("/profil", {{"token_fcm", token}});
}

// It is negative, since a notice about a debt has the positive id of that debt.
qint64 noticeIdOf(const Json& message) { return -1 - qint64(quint32(qHash(QString::fromStdString(message.dump())))); }

// Scheduled for the present moment, so it appears at once. The id is made from the whole message,
// which gives two messages with the same content the same id.
Task<void> showNow(Json message) {
    co_await askPlatform(notificationsChannel, "schedule",
                         {{"id", noticeIdOf(message)},
                          {"time", now().toUtc().iso()},
                          {"title", message["title"]},
                          {"text", jsonText(jsonAt(message, "text"))},
                          {"location", inbox}});
}

void listen(const Providers& providers) {
    answerChannel(pushEventsChannel, [providers](const QString& event, const Json& told, const Reply& reply) {
        if (event == u"opened") goOrPush(providers, inbox);
        if (event == u"tokenChanged") start(tellToken(providers, jsonAt(told, "token")), failurePrefix);
        // Messages without a title are not shown.
        if (event == u"received" && !jsonText(jsonAt(told, "title")).isEmpty()) start(showNow(told), failurePrefix);
        // Answers for any event, known or not, without waiting for the tasks started above.
        reply.success();
    });
}

}  // namespace

class PushMessages::State final : public ViewState<PushMessages> {
    void opened() override {
        session_ = providers().listen([this] { followSession(); }, sessionProvider);
        // The listener hears of changes, so the session that is already there needs this first
        // call.
        followSession();
    }
    void closed() override { answerChannel(pushEventsChannel, {}); }

    void followSession() {
        const auto& session = providers().read(sessionProvider).session;
        const std::optional<qint64> user = session ? std::optional{session->utilisateur.id} : std::nullopt;
        // The session can change while the user stays the same. Permission and token are then not
        // asked for again.
        if (std::exchange(user_, user) == user) return;
        answerChannel(pushEventsChannel, {});
        if (user) start(reach(*user), failurePrefix);
    }

    // The user may sign out or change during any of the waits, so isStill is asked before the
    // token is sent, before the handler is set and before the page is changed.
    Task<void> reach(qint64 user) {
        if (!co_await isOffered(providers(), pushChannel)) co_return;
        if (co_await askPlatform(pushChannel, "requestPermission") != true) co_return;
        const Json token = co_await askPlatform(pushChannel, "token");
        if (!isStill(user)) co_return;
        if (token.is_string()) co_await tellToken(providers(), token);
        if (!isStill(user)) co_return;
        listen(providers());
        // Asks for a message opened before the handler was there to hear of it, such as one that
        // started the program.
        const bool hasOpened = co_await askPlatform(pushChannel, "hasOpened") == true;
        if (hasOpened && isStill(user)) goOrPush(providers(), inbox);
    }
    bool isStill(qint64 user) const { return isShown() && user_ == user; }

    View build(Context&) override { return nullptr; }

    std::optional<qint64> user_;
    Subscription session_;
};
OpenedPart PushMessages::open() { return openState<PushMessages>(); }
