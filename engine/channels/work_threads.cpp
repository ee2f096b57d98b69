#include "engine/channels/work_threads.h"

QThreadPool& workThreads() {
    static QThreadPool threads;
    return threads;
}
