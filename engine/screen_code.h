#pragma once

#include <functional>

// The engine calls a screen's code through these. A failure in it is written to the debug log, and the program goes on.
// No screen is built before the code has returned, even when it holds up the event loop, as some dialogs of the
// platform do: the parts that it belongs to are still there then.

// Lives while a screen's code runs.
class ScreenCode {
public:
    ScreenCode();
    ~ScreenCode();
    ScreenCode(const ScreenCode&) = delete;

    static bool isRunning();
    static void afterwards(std::function<void()> action);  // from the event loop, once none runs any more
};

bool attempt(const std::function<void()>& code);  // false when it failed

template <class... Arguments>
void callSafely(const std::function<void(Arguments...)>& call, std::type_identity_t<Arguments>... arguments) {
    if (call) attempt([&] { call(std::forward<Arguments>(arguments)...); });
}
