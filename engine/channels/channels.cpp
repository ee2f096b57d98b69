/*
 * Routes calls by channel name to the handler registered in one table. callChannel wraps the
 * caller's callback in a Reply, whose copies share one Pending, and that passes on a single
 * answer.
 */
#include "engine/channels/channels.h"

#include <QHash>

static QHash<QString, ChannelHandler>& handlers() {
    static QHash<QString, ChannelHandler> all;
    return all;
}

struct Reply::Pending {
    Done done;

    void finish(Json value, std::optional<ChannelFailure> failure) {
        if (!done) return;
        // The callback is emptied before it runs, so a second answer, even one given from inside
        // it, finds nothing to call.
        std::exchange(done, nullptr)(std::move(value), std::move(failure));
    }
    // Runs when the last copy of the Reply is gone; after an answer it does nothing.
    ~Pending() { finish(nullptr, ChannelFailure{notAvailable, "no answer"}); }
};

Reply::Reply(Done done) : pending_{std::make_shared<Pending>()} { pending_->done = std::move(done); }

void Reply::success(Json value) const { pending_->finish(std::move(value), std::nullopt); }

void Reply::failure(const QString& code, const QString& message) const {
    pending_->finish(nullptr, ChannelFailure{code, message});
}

void Reply::operator()(Json value, std::optional<ChannelFailure> failure) const {
    pending_->finish(std::move(value), std::move(failure));
}

void answerChannel(const QString& channel, ChannelHandler handler) {
    if (handler)
        handlers()[channel] = std::move(handler);
    else
        handlers().remove(channel);
}

void callChannel(const QString& channel, const QString& method, const Json& arguments, Reply::Done done) {
    // A copy, so the handler may replace or close its own channel while it runs.
    const ChannelHandler handler = handlers().value(channel);
    Reply reply{std::move(done)};
    if (handler)
        handler(method, arguments, std::move(reply));
    else
        reply.failure(notAvailable, "no plugin answers " + channel);
}
