#include "engine/channels/work_threads.h"

#include <set>

namespace {

std::set<QThreadPool*>& all() {
    static std::set<QThreadPool*> all;
    return all;
}

}  // namespace

OwnThreads::OwnThreads(int most) {
    setMaxThreadCount(most);
    all().insert(this);
}
OwnThreads::~OwnThreads() { all().erase(this); }

QThreadPool& workThreads() {
    static OwnThreads threads{QThread::idealThreadCount()};
    return threads;
}

void finishWork() {
    for (QThreadPool* each : all()) each->waitForDone();
}
