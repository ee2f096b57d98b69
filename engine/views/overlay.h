#pragma once

#include <any>
#include <variant>

#include "engine/views/box.h"
#include "engine/views/layout.h"
#include "engine/views/motion.h"
#include "engine/views/text.h"

// Overlays lie above the screen for a while: dialogs, sheets and menus that answer with a value. notice.h and tooltip.h
// have what answers nothing, close_guard.h keeps an overlay open. An overlay sees the values that its opener saw, and
// lives on when the opener goes.

// The area that overlays cover. They show in the nearest one above their opener, notices in the outermost; whatever is
// opened beside it, from a title bar say, shows there too.
struct OverlayHost {
    View child;
    Pinned notices = {.left = 16, .right = 16, .bottom = 16};  // the room they have, from the right
    class State;
    static OpenedPart open();
};

// The position of an overlay: in the middle, at the bottom and as wide as the host, everywhere, or with one of its
// corners on a corner of a button. Corners are shares of the size: {1, 0} is top right, {0.5, 1} the middle of the
// bottom edge. Without room there it moves to the button's other side.
enum class Stand { Center, Bottom, Full };
struct Beside {
    Context button;
    QPointF corner = {1, 1}, own = {1, 0};
    double gap = 4;
};

using OverlayPosition = std::variant<Stand, Beside>;

struct Overlay {
    View content;
    OverlayPosition position = Stand::Center;
    double heightShare = 1;          // of the host, at most
    QColor barrier = {0, 0, 0, 51};  // laid over what it covers
    Transition transition = Transition::dialog;
    std::function<void(Context& host, Overlay& overlay)> adapt = {};  // to a window that changes while it is open
};

// A menu or small panel at its button. The arrow keys move in it.
Overlay popover(const Context& button, View content, QPointF corner = {1, 1}, QPointF own = {1, 0});

// Gives what the content closes with, or nothing when it is closed otherwise. Nothing below hears keys or clicks
// meanwhile, and the focus returns to where it was.
template <class T>
Task<std::optional<T>> showOverlay(Context from, Overlay overlay);

// From within the content.
template <class T>
void closeOverlay(const Context& within, T value);
void closeOverlay(const Context& within);

void closeAllOverlays(const Context& from);   // and notices, in the host above, whatever they hold
void closeIdleOverlays(const Context& from);  // all of the window that hold nothing typed

// Before the program ends: all overlays of the window, above whichever page.
bool doOverlaysHold(const Context& from);                                           // without asking anybody
bool mayCloseAllOverlays(const Context& from, const std::function<void()>& again);  // asks those that can be seen

// ---

Task<std::any> showAnyOverlay(Context from, Overlay overlay);
void closeAnyOverlay(const Context& within, std::any value);

template <class T>
Task<std::optional<T>> showOverlay(Context from, Overlay overlay) {
    const std::any value = co_await showAnyOverlay(std::move(from), std::move(overlay));
    if (!value.has_value()) co_return std::nullopt;
    co_return std::any_cast<T>(value);  // fails when the content closes with another type
}

template <class T>
void closeOverlay(const Context& within, T value) {
    closeAnyOverlay(within, std::any{std::move(value)});
}
