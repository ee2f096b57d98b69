/*
 * Counts the pieces of screen code that are running, nested ones included, and holds actions back
 * until the count is zero, when they go to the event loop in the order they came.
 */
#include "engine/screen_code.h"

#include <QCoreApplication>
#include <QDebug>

#include "engine/tasks.h"

namespace {

int running = 0;
std::vector<std::function<void()>> waiting;

}  // namespace

ScreenCode::ScreenCode() { ++running; }

ScreenCode::~ScreenCode() {
    if (--running > 0) return;
    // The count is zero by now, so each is posted instead of landing in the list again.
    for (auto& action : std::exchange(waiting, {})) afterwards(std::move(action));
}

bool ScreenCode::isRunning() { return running > 0; }

void ScreenCode::afterwards(std::function<void()> action) {
    if (isRunning())
        waiting.push_back(std::move(action));
    else
        QMetaObject::invokeMethod(qApp, std::move(action), Qt::QueuedConnection);
}

bool attempt(const std::function<void()>& code) {
    const ScreenCode running;
    try {
        code();
        return true;
    } catch (...) {
        qWarning().noquote() << "Action interrompue : " + failureText(std::current_exception());
        return false;
    }
}
