#pragma once

#include <deque>

#include "engine/tasks.h"

// Lets only so many go on at a time. The others wait, and follow in the order in which they came.
//     const Turn turn = co_await nextTurn(turns);
class Turns {
public:
    explicit Turns(int atOnce) : left_{atOnce} {}

    Task<void> acquire() {
        if (left_ > 0) co_return void(--left_);
        const Promise<Nothing> turn;
        waiting_.push_back(turn);
        co_await turn;
    }
    void release() {
        if (waiting_.empty()) return void(++left_);
        const Promise<Nothing> next = waiting_.front();
        waiting_.pop_front();
        next.resolve({});
    }

private:
    int left_;
    std::deque<Promise<Nothing>> waiting_;
};

using Turn = std::shared_ptr<void>;  // ends with its last copy

inline Task<Turn> nextTurn(std::shared_ptr<Turns> turns) {
    co_await turns->acquire();
    co_return Turn{turns.get(), [turns](void*) { turns->release(); }};
}
