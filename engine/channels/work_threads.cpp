/*
 * Each OwnThreads pool lists itself in a shared set while it lives, and finishWork waits for the
 * listed pools one after another.
 */
#include "engine/channels/work_threads.h"

#include <set>

static std::set<QThreadPool*>& all() {
    static std::set<QThreadPool*> all;
    return all;
}

OwnThreads::OwnThreads(int most) {
    setMaxThreadCount(most);
    all().insert(this);
}
OwnThreads::~OwnThreads() { all().erase(this); }

QThreadPool& workThreads() {
    // The pool's constructor creates the set first, so at exit the set outlives this pool and can
    // still be erased from.
    static OwnThreads threads{QThread::idealThreadCount()};
    return threads;
}

void finishWork() {
    for (QThreadPool* each : all()) each->waitForDone();
}
