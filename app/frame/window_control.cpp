/*
 * Drives the window through named requests on the platform's window channel and keeps no state of
 * its own. window() sends a request, isWindow() reads the answer as a yes or no, and the public
 * functions combine the two. In setUpWindow() each request is awaited before the next, so the
 * order holds, and one that throws leaves out the rest.
 */
#include "app/frame/window_control.h"

#include "engine/channels/channel_names.h"

namespace {

Task<Json> window(QString method, Json arguments = Json::object()) {
    return askPlatform(windowChannel, std::move(method), std::move(arguments));
}

Task<bool> isWindow(QString state) { co_return (co_await window(std::move(state))).get<bool>(); }

}  // namespace

Task<void> setUpWindow() {
    co_await window("prepare");
    co_await window("waitUntilReady");
    co_await window("setTitleBarStyle", {{"titleBarStyle", "hidden"}});
    // However the system brought it back: a plain window first, so that its smallest size and title hold.
    if (co_await isWindow("isFullScreen")) co_await window("setFullScreen", {{"isFullScreen", false}});
    if (co_await isWindow("isMaximised")) co_await window("unmaximise");
    if (co_await isWindow("isMinimised")) co_await window("restore");
    co_await window("setMinimumSize", {{"width", 900}, {"height", 600}});
    co_await window("setTitle", {{"title", "Tolvi"}});
    // Has to follow the steps that make the window plain, or unmaximise would undo it.
    co_await window("maximise");
    co_await window("show");
    co_await window("focus");
}

Task<void> startWindowDrag() {
    if (!co_await isWindow("isFullScreen")) co_await window("startDragging");
}

Task<void> toggleMaximised() {
    const bool isMaximised = co_await isWindow("isMaximised");
    co_await window(isMaximised ? "unmaximise" : "maximise");
}

Task<void> minimiseWindow() { co_await window("minimise"); }

Task<void> closeWindow() { co_await window("close"); }

Task<std::optional<bool>> isSystemDark() {
    // An answer that isn't a boolean becomes none and not false, so that a caller can tell
    // "unknown" from "light".
    const Json answer = co_await window("isSystemDark");
    co_return answer.is_boolean() ? std::optional{answer.get<bool>()} : std::nullopt;
}
