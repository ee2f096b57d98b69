/*
 * Checks that finishWork() returns only once both owners' work is done, though one waits for the
 * other.
 */
#include "engine/channels/work_threads.h"

#include <gtest/gtest.h>

#include <QSemaphore>

TEST(WorkThreads, AreWaitedForWhoeverHasThem) {
    QSemaphore begun;
    std::atomic written = 0;
    OwnThreads one, other;
    one.start([&] { begun.acquire(), ++written; });
    other.start([&] { begun.release(), ++written; });
    finishWork();
    EXPECT_EQ(written, 2);
}
