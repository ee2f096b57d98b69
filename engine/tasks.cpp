/*
 * Joins coroutines to the platform's channels and to other threads, and turns failures into log
 * lines. A callback settles a Promise that a coroutine awaits. Work off the loop is counted from
 * the call until its return arrives on the event loop.
 */
#include "engine/tasks.h"

#include <QCoreApplication>
#include <QDebug>
#include <unordered_set>

#include "engine/channels/work_threads.h"

namespace {

Task<void> runLogged(Task<void> task, QString prefix) {
    try {
        co_await task;
    } catch (...) {
        qDebug().noquote() << prefix + failureText(std::current_exception());
    }
}

std::unordered_set<const void*>& awaited() {
    static auto* answers = new std::unordered_set<const void*>;  // outlives every test
    return *answers;
}

}  // namespace

void noteWaiting(const void* answer) { awaited().insert(answer); }

void noteSettled(const void* answer) { awaited().erase(answer); }

void start(Task<void> task, QString prefix) {
    // The coroutine goes on when this Task is dropped: it frees its own frame at its end.
    [[maybe_unused]] const Task<void> goesOn = runLogged(std::move(task), std::move(prefix));
}

QString failureText(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception& known) {
        return QString::fromUtf8(known.what());
    } catch (...) {
        return "unknown failure";
    }
}

Task<Json> askPlatform(QString channel, QString method, Json arguments) {
    const Promise<Json> answer;
    callChannel(channel, method, arguments, [answer](Json value, std::optional<ChannelFailure> failure) {
        if (failure)
            answer.reject(std::make_exception_ptr(*failure));
        else
            answer.resolve(std::move(value));
    });
    co_return co_await answer;
}

static int piecesOffLoop = 0;

bool isWorkOffLoop() { return piecesOffLoop > 0; }

void runOffLoop(QThreadPool* pool, std::function<void()> work, std::function<void()> backOnLoop) {
    if (!pool) pool = &workThreads();
    ++piecesOffLoop;
    const auto back = [backOnLoop = std::move(backOnLoop)] {
        // Counted down first, so that what resumes in backOnLoop no longer finds its own piece
        // counted.
        --piecesOffLoop;
        backOnLoop();
    };
    pool->start([work = std::move(work), back] {
        // The work has to catch its own failures, as offLoop's does: nothing here passes them on.
        work();
        QMetaObject::invokeMethod(qApp, back, Qt::QueuedConnection);
    });
}
