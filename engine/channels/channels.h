#pragma once

#include <functional>
#include <memory>

#include "engine/json.h"

// Named channels between the application and whatever only a platform can do. The application asks, the host's
// plugins answer; neither includes the other. A test answers a channel itself and sees the exact calls.

struct ChannelFailure : std::runtime_error {
    ChannelFailure(QString code, const QString& message)
        : std::runtime_error{message.toStdString()}, code{std::move(code)} {}

    QString code;
};

// The codes of a failure: the platform has no such service, or it could not do what was asked.
inline constexpr auto notAvailable = "not_available";
inline constexpr auto notPossible = "not_possible";

// The way back to the caller, who may be answered at once or later. Only the first answer counts; a reply dropped
// without any answer fails with `notAvailable`.
class Reply {
public:
    using Done = std::function<void(Json value, std::optional<ChannelFailure> failure)>;

    explicit Reply(Done done);
    void success(Json value = nullptr) const;
    void failure(const QString& code, const QString& message) const;
    void operator()(Json value, std::optional<ChannelFailure> failure) const;  // hands on what another call gave

private:
    struct Pending;
    std::shared_ptr<Pending> pending_;
};

using ChannelHandler = std::function<void(const QString& method, const Json& arguments, Reply reply)>;

// A channel has one handler; a later one replaces it, an empty one closes the channel.
void answerChannel(const QString& channel, ChannelHandler handler);

// Fails with `notAvailable` when nobody answers the channel.
void callChannel(const QString& channel, const QString& method, const Json& arguments, Reply::Done done);
