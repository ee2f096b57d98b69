/*
 * Keeps a host's notices from arrival to removal. `add` starts a countdown, `close` only marks a
 * notice as leaving, and `gone` erases it once its exit has come to rest; all three end in
 * `onChange_`. The pointer counts for the whole list: while it rests on one notice, no countdown
 * runs.
 */
#include "engine/views/notice.h"

#include "engine/views/overlay_host.h"
#include "engine/views/spoken.h"
#include "engine/views/surface.h"

namespace {

constexpr double shadowRoom = 8;  // around each notice

struct HoverWatch {
    std::function<void(bool isHovered)> onChange;
    View child;
    static OpenedPart open();
};

class HoverSurface final : public Surface<QWidget> {
public:
    using Surface::Surface;
    std::function<void(bool)> onChange;

protected:
    void enterEvent(QEnterEvent*) override { callSafely(onChange, true); }
    void leaveEvent(QEvent*) override { callSafely(onChange, false); }
    void mousePressEvent(QMouseEvent*) override {}  // whoever types below it goes on typing
};

}  // namespace

class HoverWatchPart final : public WidgetPart<HoverWatch, HoverSurface> {
    void shown(const HoverWatch*) override {
        widget()->onChange = view().onChange;
        show(view().child);
    }
};

OpenedPart HoverWatch::open() { return std::make_unique<HoverWatchPart>(); }

void showNotice(const Context& from, Notice notice) {
    if (OverlayHost::State* host = OverlayHost::State::outermost(from)) host->showNotice(from, std::move(notice));
}

void ShownNotices::add(quint64 id, Notice notice) {
    all_.push_back({id, std::move(notice.content), double(notice.time.count())});
    // One that comes while the pointer rests on another keeps its full time until `hovered` starts
    // them all.
    if (!hovered_) countDown(all_.back());
    onChange_();
}

void ShownNotices::close(quint64 id) {
    for (Shown& each : all_)
        if (each.id == id) each.isLeaving = true;
    if (id == hovered_) hovered(id, false);
    onChange_();
}

void ShownNotices::closeAll() {
    for (const Shown& each : all_) close(each.id);
}

void ShownNotices::shorten() {
    constexpr double stillReadable = 2000, usualTime = 5000;
    for (Shown& each : all_) {
        if (!each.timer.isRunning() || each.left > usualTime) continue;  // it needs more than that
        // `left` is what remained at `since`, so the time run since then comes off first: 5000
        // begun 1000 ms ago leaves 4000, cut to 2000, while 5000 begun 4500 ms ago keeps its 500.
        each.left = std::min(each.left - (uptime() - each.since), stillReadable);
        countDown(each);
    }
}

void ShownNotices::hovered(quint64 id, bool isHovered) {
    hovered_ = isHovered ? id : 0;
    for (Shown& each : all_) {
        // Stopped timers have had their time taken off already.
        if (isHovered && each.timer.isRunning()) each.left -= uptime() - each.since;
        each.timer.stop();
        if (!isHovered) countDown(each);
    }
}

void ShownNotices::countDown(Shown& notice) {
    notice.since = uptime();
    // Holds the id, since a reference into `all_` may not outlast a change of the vector.
    notice.timer = after(Millis{std::lround(std::max(0.0, notice.left))}, [this, id = notice.id] { close(id); });
}

void ShownNotices::gone(quint64 id) {
    // `onRest` also comes after an arrival, which must erase nothing.
    std::erase_if(all_, [id](const Shown& each) { return each.id == id && each.isLeaving; });
    onChange_();
}

View ShownNotices::build(Pinned edges) {
    if (all_.empty()) return nullptr;
    // This is -8: two paddings of 8 meet between neighbours, and 8 + 8 - 8 leaves 8 to be seen.
    constexpr double gap = 8 - 2 * shadowRoom;
    Wrap rows{.gap = gap, .rowGap = gap, .along = Along::End, .across = Across::Start};
    for (const bool isLeaving : {true, false})  // those that stay have their final position at once
        for (const Shown& each : all_ | std::views::reverse)
            if (each.isLeaving == isLeaving) rows.children.push_back(keyed(each.id, build(each)));
    // The padding makes up for it: an edge of 16 becomes 8, plus 8 of padding.
    for (auto* distance : {&edges.left, &edges.top, &edges.right, &edges.bottom})
        if (*distance) **distance -= shadowRoom;
    edges.child = rows;
    return edges;
}

View ShownNotices::build(const Shown& notice) {
    return Appearing{.transition = Transition::notice,
                     .isLeaving = notice.isLeaving,
                     .onRest = [this, id = notice.id] { gone(id); },
                     .child = HoverWatch{[this, id = notice.id](bool isHovered) { hovered(id, isHovered); },
                                         Box{.padding = shadowRoom, .child = LiveRegion{notice.content}}}};
}
