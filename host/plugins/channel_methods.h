#pragma once

#include <QHash>
#include <QString>
#include <type_traits>

#include "engine/channels/channels.h"

// One method of a channel: gives its answer at once, or takes the reply along and answers later.
class Method {
public:
    template <class Answer>
    Method(Answer answer) {
        if constexpr (std::is_invocable_v<Answer, const Json&, const Reply&>)
            run_ = std::move(answer);
        else if constexpr (std::is_void_v<std::invoke_result_t<Answer, const Json&>>)
            run_ = [answer = std::move(answer)](const Json& arguments, const Reply& reply) {
                answer(arguments);
                reply.success();
            };
        else
            run_ = [answer = std::move(answer)](const Json& arguments, const Reply& reply) {
                reply.success(answer(arguments));
            };
    }
    void operator()(const Json& arguments, const Reply& reply) const { run_(arguments, reply); }

private:
    std::function<void(const Json& arguments, const Reply& reply)> run_;
};

// Answers a channel by a table of its methods. Other methods are not available; one that throws fails with
// `notPossible`, unless it throws a ChannelFailure of its own.
void answerMethods(const QString& channel, QHash<QString, Method> methods);

// Does the work on another thread and answers on the event loop.
void answerOffLoop(Reply reply, std::function<Json()> work);

// Tells the application something on a channel that it answers. `wasHeard` is false when it doesn't listen yet.
void tellApplication(const QString& channel, const QString& event, const Json& arguments = Json::object(),
                     std::function<void(bool wasHeard)> done = {});
