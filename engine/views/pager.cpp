/*
 * Shows a row of pages at a position counted in pages, which a drag sets directly and a glide
 * eases to a whole number. `position` works it out from `from_`, `to_` and the motion, and `build`
 * places the pages in sight by it.
 */
#include "engine/views/pager.h"

#include "engine/views/drag.h"
#include "engine/views/layout.h"
#include "engine/views/motion.h"

class Pager::State final : public ViewState<Pager> {
    void opened() override { standAt(view().index); }
    void updated(const Pager& previous) override {
        // After a drag `to_` is already the index that `onIndex` reported, so the owner's update
        // doesn't start the glide again.
        if (view().index != previous.index && view().index != to_) glideTo(view().index);
    }

    View build(Context&) override {
        const double now = position();
        Stack pages;
        // At 1.3 this builds page 1 at -0.3 and page 2 at 0.7; at exactly 2 just page 2.
        for (int i = std::max(0, int(std::floor(now))); i < view().count && i < now + 1; ++i)
            pages.children.push_back(keyed(i, Layer{.slide = {i - now, 0}, .child = view().page(i)}));
        return Drag{.mayStart = [this](QPointF) { return !view().isLocked; },
                    .onStart = [this] { heldAt_ = position(); },
                    .onMove = [this](QPointF offset) { standAt(heldAt_ - offset.x() / width()), rebuild(); },
                    .onEnd = [this](QPointF, QPointF speed) { letGo(-speed.x() / width()); },
                    .child = pages};
    }

    // A quick push is enough to turn a page.
    void letGo(double speed) {
        // From 1.2, a speed of 0.6 counts as 0.5 and gives 1.7, so page 2; without speed it falls
        // back to 1.
        const double aim = std::round(position() + std::clamp(speed, -0.5, 0.5));
        glideTo(std::clamp(aim, 0.0, view().count - 1.0));
        if (to_ != view().index) callSafely(view().onIndex, int(to_));
    }

    double width() { return std::max(1.0, context().bounds().width()); }
    double position() const { return mix(from_, to_, Curve::easeOutCubic.at(motion_.position())); }
    void standAt(double position) {
        from_ = to_ = position;
        motion_.set(1);
    }
    void glideTo(double position) {
        // Read before `to_` and the motion change, since it depends on both; otherwise a glide
        // turned midway would jump.
        from_ = this->position();
        to_ = position;
        motion_.set(0);
        motion_.run(250ms);
    }

    double from_ = 0, to_ = 0, heldAt_ = 0;  // in pages
    Motion motion_{[this] { rebuild(); }};
};

OpenedPart Pager::open() { return openState<Pager>(); }
