#pragma once

#include "engine/views/view.h"

// Guards refuse to close an overlay or a page, as long as something would be lost.

enum class CloseBy { ClickOutside, Escape, Back };

// Stands around what an overlay or a page holds. While `holds` is true the user can't close it at once: `onRefused` is
// called instead, and calls `again`, which tries anew, once the user agrees. A close from the content isn't refused.
struct CloseGuard {
    std::function<bool()> holds;
    std::function<void(CloseBy how, std::function<void()> again)> onRefused = {};
    View child;
    class State;
    static OpenedPart open();
};

// Asks the guards of the overlay or page around.
bool mayClose(const Context& within, CloseBy how, const std::function<void()>& again);

// --- for what closes

// The guards of one overlay or page, to which they are handed down.
struct CloseGuards {
    std::shared_ptr<std::vector<CloseGuard::State*>> all;
    static CloseGuards none();  // so far
    bool hold() const;          // without asking anybody
    bool mayClose(CloseBy how, const std::function<void()>& again) const;
    bool operator==(const CloseGuards&) const = default;
};
