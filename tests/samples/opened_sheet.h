/*
 * Turns a sheet function into a sample page, passed either as a field or as a template argument.
 */
#pragma once

#include "engine/views/box.h"
#include "engine/views/stage.h"
#include "tests/support/look_sample.h"

// For samples of sheets: an empty page that opens one.
struct OpenedSheet {
    Task<void> (*sheet)(Context from);
    class State;
};
class OpenedSheet::State final : public ViewState<OpenedSheet> {
    void opened() override {
        // Waits for a frame, so the sheet opens over a page already drawn.
        context().part()->stage().afterFrame([this] { start(view().sheet(context())); });
    }
    View build(Context&) override { return Box{}; }
};

template <Task<void> (*sheet)(Context)>
View opened() {
    return OpenedSheet{sheet};
}
