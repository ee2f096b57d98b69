#pragma once

#include "engine/views/close_guard.h"
#include "engine/views/notice.h"
#include "engine/views/overlay.h"
#include "engine/views/tooltip.h"

// The overlays, notices and tooltip of one host. Screens need only overlay.h, notice.h and tooltip.h.

class ShownNotices {  // notice.cpp
public:
    explicit ShownNotices(std::function<void()> onChange) : onChange_{std::move(onChange)} {}

    void add(quint64 id, Notice notice);
    void close(quint64 id);
    void closeAll();
    void shorten();  // they may hide buttons of a dialog that the user has gone on to
    View build(Pinned edges);

private:
    struct Shown {
        quint64 id;
        View content;
        double left;  // of its time, in milliseconds
        double since = 0;
        Timer timer = {};
        bool isLeaving = false;
    };
    void hovered(quint64 id, bool isHovered);
    void countDown(Shown& notice);
    void gone(quint64 id);
    View build(const Shown& notice);

    std::function<void()> onChange_;
    std::vector<Shown> all_;
    quint64 hovered_ = 0;
};

class ShownTooltip {  // tooltip.cpp
public:
    explicit ShownTooltip(std::function<void()> onChange);
    ~ShownTooltip();

    void show(const Context& part, const QString& text);
    void hide();
    View build() const;

private:
    class RestWatch;
    std::function<void()> onChange_;
    Context part_;
    QString text_;
    TooltipLook look_;
    std::unique_ptr<RestWatch> watch_;  // as long as it is shown
};

class OverlayHost::State final : public ViewState<OverlayHost> {  // overlay.cpp
public:
    // The host that shows a part's overlays, and the one that shows its notices and tooltips. Null where there is none.
    static State* nearest(const Context& from);
    static State* outermost(const Context& from);
    static std::vector<State*> allAround(const Context& from);  // all of its window, outer ones first

    Promise<std::any> open(const Context& from, Overlay overlay);
    void showNotice(const Context& from, Notice notice);
    void showTooltip(const Context& part, const QString& text) { tooltip_.show(part, text); }
    void close(quint64 id, std::any value);  // an overlay or a notice
    void closeAll();
    void closeIdle();

    bool isSeen();       // not so on a page that sleeps
    bool holds() const;  // without asking anybody
    bool mayCloseAll(const std::function<void()>& again) const;

private:
    struct Open {
        quint64 id;
        Overlay overlay;
        CloseGuards guards = CloseGuards::none();
        Promise<std::any> answer = {};
        std::shared_ptr<Subscription> ofButton = {};  // what hangs at a button goes with it
        Timer besideButton = {};                      // and when it has moved, or it would seem to be another's
        bool isLeaving = false;
    };

    void opened() override;
    void closed() override;
    View build(Context& context) override;
    View shown(const Open& open);

    View seenFrom(const Context& from, View content, quint64 id);
    void requestClose(quint64 id, CloseBy how);
    void gone(quint64 id);

    State* outermost_ = nullptr;
    std::vector<Open> open_;
    ShownNotices notices_{[this] { rebuild(); }};
    ShownTooltip tooltip_{[this] { rebuild(); }};
    quint64 lastId_ = 0;
};
