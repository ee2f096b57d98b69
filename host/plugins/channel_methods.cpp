#include "host/plugins/channel_methods.h"

#include <QCoreApplication>

#include "engine/channels/work_threads.h"

void answerMethods(const QString& channel, QHash<QString, Method> methods) {
    answerChannel(channel, [channel, methods = std::move(methods)](const QString& method, const Json& arguments,
                                                                   const Reply& reply) {
        const auto found = methods.find(method);
        if (found == methods.end()) return reply.failure(notAvailable, channel + " has no method " + method);
        try {
            (*found)(arguments, reply);
        } catch (const ChannelFailure& failure) {
            reply.failure(failure.code, failure.what());
        } catch (const std::exception& failure) {
            reply.failure(notPossible, QString::fromUtf8(failure.what()));
        }
    });
}

void answerOffLoop(Reply reply, std::function<Json()> work) {
    // An answer that comes too late fails at the program's end, and whoever waited for it may want to try another way.
    // Nobody would wait for that work any more.
    if (QCoreApplication::closingDown()) return;
    workThreads().start([reply = std::move(reply), work = std::move(work)]() mutable {
        std::function<void()> answer;
        try {
            answer = [reply, value = work()] { reply.success(value); };
        } catch (const std::exception& failure) {
            answer = [reply, text = QString::fromUtf8(failure.what())] { reply.failure(notPossible, text); };
        }
        QMetaObject::invokeMethod(qApp, answer, Qt::QueuedConnection);
    });
}

void tellApplication(const QString& channel, const QString& event, const Json& arguments,
                     std::function<void(bool)> done) {
    callChannel(channel, event, arguments, [done = std::move(done)](const Json&, const auto& failure) {
        if (done) done(!failure);
    });
}
