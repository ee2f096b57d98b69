#include "engine/views/overlay.h"

#include <QApplication>
#include <QKeyEvent>
#include <QToolTip>

#include "engine/views/layout.h"
#include "engine/views/spoken.h"
#include "engine/views/stage.h"
#include "engine/views/surface.h"

namespace {

constexpr double noticeMargin = 16;  // room for its shadow

// Handed down to whatever may open or close an overlay.
struct OverlayLink {
    OverlayHost::State* host = nullptr;
    OverlayHost::State* outermost = nullptr;
    quint64 id = 0;  // of the overlay around, if there is one
    bool operator==(const OverlayLink&) const = default;
};

// Places its child within all the room there is.
struct Standing {
    OverlayPlace place;
    double heightShare = 1;
    View child;
    static OpenedPart open();
};

// Lies over all that stands below and keeps clicks and keys from it.
struct Cover {
    QColor fill;
    bool isLeaving = false;
    bool movesByArrows = false;
    std::function<void(CloseBy)> onClose;  // the user asks for it
    Standing child;
    static OpenedPart open();
};

struct HoverWatch {
    std::function<void(bool isHovered)> onChange;
    View child;
    static OpenedPart open();
};

}  // namespace

class StandingPart final : public WrappingPart<Standing> {
    void shown(const Standing*) override {
        layoutChanged();
        show(view().child);
    }

    QSizeF arrange(const Room& room) override {
        // As large as the window where there is no end.
        const QSizeF size{std::min<double>(room.maxWidth, stage().width()),
                          std::min<double>(room.maxHeight, stage().height())};
        if (!child()) return size;
        if (const auto* beside = std::get_if<Beside>(&view().place)) {
            standBeside(*beside, size);
            return size;
        }
        const double height = size.height() * view().heightShare;
        switch (std::get<Stand>(view().place)) {
            case Stand::Center:
                child()->fit({0, size.width(), 0, height});
                child()->moveTo(middle(size - child()->size()));
                break;
            case Stand::Bottom:
                child()->fit({size.width(), size.width(), 0, height});
                child()->moveTo({0, size.height() - child()->size().height()});
                break;
            case Stand::Full:
                child()->fit(Room::exactly(size));
                child()->moveTo({0, 0});
                break;
        }
        return size;
    }
    static QPointF middle(QSizeF left) { return {std::floor(left.width() / 2), std::floor(left.height() / 2)}; }

    void standBeside(const Beside& beside, QSizeF size) {
        button_ = buttonNow(beside);
        const double margin = 8, bottom = size.height() - margin;
        const double above = button_.top() - beside.gap - margin, below = bottom - button_.bottom() - beside.gap;
        QPointF corner = beside.corner, own = beside.own;
        const bool isBelow = corner.y() > own.y(), isAbove = corner.y() < own.y();
        QSizeF content = child()->fit({0, size.width() - 2 * margin, 0, bottom - margin});
        if (isBelow || isAbove) {
            const double here = isBelow ? below : above, there = isBelow ? above : below;
            if (content.height() > here && there > here) {
                corner.setY(1 - corner.y());
                own.setY(1 - own.y());
            }
            content = child()->fit({0, size.width() - 2 * margin, 0, std::max({here, there, 0.0})});
        }
        const auto along = [&](double from, double length, double corner, double own, double ownLength, double end) {
            const double place = from + corner * length - own * ownLength + (corner - own) * beside.gap;
            return std::round(std::max(margin, std::min(place, end - ownLength)));
        };
        child()->moveTo(
            {along(button_.left(), button_.width(), corner.x(), own.x(), content.width(), size.width() - margin),
             along(button_.top(), button_.height(), corner.y(), own.y(), content.height(), bottom)});
    }
    QRectF buttonNow(const Beside& beside) const {
        return beside.button.isShown() ? beside.button.bounds().translated(-boundsInWindow().topLeft()) : button_;
    }
    void settled() override {
        const auto* beside = std::get_if<Beside>(&view().place);
        if (beside && buttonNow(*beside) != button_) layoutChanged();  // the first layout didn't know its own place
    }

    QRectF button_;
};

namespace {

class CoverWidget final : public Surface<QWidget> {
public:
    CoverWidget(Part& part, QWidget* parent) : Surface{part, parent} {
        before_ = window()->focusWidget();
        focusWatch_ = connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
            if (now) keepFocus(*now);
        });
    }
    ~CoverWidget() override { disconnect(focusWatch_); }

    Cover view;
    QRectF content;

    void returnFocus() {
        disconnect(focusWatch_);
        const QWidget* now = window()->focusWidget();
        if (now && now != this && !isAncestorOf(now) && !now->isAncestorOf(this)) return;
        if (before_ && before_->isVisible())
            part().stage().giveKeyboard(*before_);
        else if (parentWidget())
            parentWidget()->setFocus(Qt::PopupFocusReason);
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        if (view.fill.alpha() > 0) QPainter{this}.fillRect(event->rect(), view.fill);
        Surface::paintEvent(event);
    }
    void mousePressEvent(QMouseEvent* event) override {
        setFocus(Qt::MouseFocusReason);  // a click beside a field takes the keyboard from it, but keeps it here
        if (!content.contains(event->position())) callSafely(view.onClose, CloseBy::ClickOutside);
    }
    void wheelEvent(QWheelEvent* event) override { event->accept(); }
    void keyPressEvent(QKeyEvent* event) override {
        const bool isDown = event->key() == Qt::Key_Down, isUp = event->key() == Qt::Key_Up;
        if (view.movesByArrows && (isDown || isUp))
            focusNextPrevChild(isDown);
        else
            event->ignore();
    }

private:
    // What lies below may ask for the keyboard, and gets it when this has closed.
    void keepFocus(QWidget& now) {
        const QWidget* neighbour = &now;
        while (neighbour && neighbour->parentWidget() != parentWidget()) neighbour = neighbour->parentWidget();
        const QObjectList& stack = parentWidget()->children();
        if (!neighbour || stack.indexOf(neighbour) >= stack.indexOf(this)) return;
        before_ = &now;
        (focusWidget() ? focusWidget() : this)->setFocus(Qt::PopupFocusReason);
    }

    QPointer<QWidget> before_;
    QMetaObject::Connection focusWatch_;
};

}  // namespace

class CoverPart final : public WidgetPart<Cover, CoverWidget> {
public:
    bool takesKey(QKeyCombination key) override {
        if (key != QKeyCombination{Qt::Key_Escape}) return false;
        callSafely(view().onClose, CloseBy::Escape);
        return true;
    }
    bool blocksKeysBelow() const override { return !blueprint() || !view().isLeaving; }  // readers ask as it opens

private:
    void attached() override {
        WidgetPart::attached();
        own()->setGeometry(own()->parentWidget()->rect());
        own()->show();
        own()->setFocus(Qt::PopupFocusReason);
    }

    void shown(const Cover* previous) override {
        if (own()->view.fill != view().fill) own()->update();
        own()->view = view();
        own()->setAttribute(Qt::WA_TransparentForMouseEvents, view().isLeaving);
        if (view().isLeaving && !(previous && previous->isLeaving)) own()->returnFocus();
        show(view().child);
    }

    void settled() override {
        const Part* content = child()->children().empty() ? nullptr : child()->children().front();
        own()->content = content ? QRectF{content->place(), content->size()} : QRectF{};
    }
};

namespace {

class HoverSurface final : public Surface<QWidget> {
public:
    using Surface::Surface;
    std::function<void(bool)> onChange;

protected:
    void enterEvent(QEnterEvent*) override { callSafely(onChange, true); }
    void leaveEvent(QEvent*) override { callSafely(onChange, false); }
};

}  // namespace

class HoverWatchPart final : public WidgetPart<HoverWatch, HoverSurface> {
    void shown(const HoverWatch*) override {
        own()->onChange = view().onChange;
        show(view().child);
    }
};

OpenedPart Standing::open() { return std::make_unique<StandingPart>(); }
OpenedPart Cover::open() { return std::make_unique<CoverPart>(); }
OpenedPart HoverWatch::open() { return std::make_unique<HoverWatchPart>(); }

// --- guards

class CloseGuard::State final : public ViewState<CloseGuard> {
public:
    bool holds() const { return view().holds(); }
    bool mayClose(CloseBy how, const std::function<void()>& again) const {
        bool isHeld = false;  // also when it fails: nobody is locked in by a fault
        attempt([&] { isHeld = holds(); });
        if (isHeld && view().onRefused) attempt([&] { view().onRefused(how, again); });
        return !isHeld;
    }

private:
    void opened() override {
        guards_ = context().find<CloseGuards>();
        if (guards_.all) guards_.all->push_back(this);
    }
    void closed() override {
        if (guards_.all) std::erase(*guards_.all, this);
    }
    View build(Context&) override { return view().child; }

    CloseGuards guards_;
};

CloseGuards CloseGuards::none() { return {std::make_shared<std::vector<CloseGuard::State*>>()}; }

bool CloseGuards::hold() const {
    return all && std::ranges::any_of(*all, [](const CloseGuard::State* guard) { return guard->holds(); });
}

bool CloseGuards::mayClose(CloseBy how, const std::function<void()>& again) const {
    if (!all) return true;
    const ScreenCode running;  // no guard goes while another asks
    const std::vector innermostFirst(all->rbegin(), all->rend());
    return std::ranges::all_of(innermostFirst,
                               [&](const CloseGuard::State* guard) { return guard->mayClose(how, again); });
}

bool mayClose(const Context& within, CloseBy how, const std::function<void()>& again) {
    return CloseGuards{within.find<CloseGuards>()}.mayClose(how, again);
}

// --- the host

class OverlayHost::State final : public ViewState<OverlayHost> {
public:
    Answer<std::any> open(const Context& from, Overlay overlay) {
        Open opened{++lastId_, std::move(overlay)};
        View& content = opened.overlay.content;
        content = seenFrom(from, Provide<CloseGuards>{opened.guards, content}, opened.id);
        open_.push_back(opened);
        hideTooltip();
        if (opened.overlay.barrier.alpha() > 0) outermost_->shortenNotices();
        rebuild();
        return opened.answer;
    }

    void close(quint64 id, std::any value) {
        for (Open& each : open_)
            if (each.id == id && !each.isLeaving) leave(each, std::move(value));
        for (ShownNotice& each : notices_)
            if (each.id == id) each.isLeaving = true;
        if (id == hovered_) noticeHovered(id, false);
        rebuild();
    }
    void closeAll() {
        for (const Open& each : open_) close(each.id, {});
        for (const ShownNotice& each : notices_) close(each.id, {});
    }

    void showNotice(const Context& from, Notice notice) {
        const quint64 id = ++lastId_;
        notices_.push_back({id, seenFrom(from, notice.content, id), double(notice.time.count())});
        if (!hovered_) countDown(notices_.back());
        rebuild();
    }

    void showTooltip(const Context& part, const QString& text) {
        hideTooltip();
        auto watch = std::make_unique<RestWatch>(*part.part()->widget(), [this] { hideTooltip(); });
        tooltip_ = Tooltip{part, text, part.find<TooltipLook>(), std::move(watch)};
        rebuild();
    }

    bool holds() const {
        return std::ranges::any_of(open_, [](const Open& each) { return !each.isLeaving && each.guards.hold(); });
    }
    bool mayCloseAll(const std::function<void()>& again) const {
        const std::vector uppermostFirst(open_.rbegin(), open_.rend());  // a question is one more
        return std::ranges::all_of(uppermostFirst, [&again](const Open& each) {
            return each.isLeaving || each.guards.mayClose(CloseBy::Back, again);
        });
    }
    bool isSeen() { return context().part()->host()->isVisible(); }  // not so on a page that sleeps

    static std::vector<State*> allAround(const Context& from) {
        std::vector<State*> found;
        for (State* host : hosts)
            if (from.isShown() && &host->context().part()->stage() == &from.part()->stage()) found.push_back(host);
        return found;
    }
    static OverlayLink linkFor(const Context& from) {
        const OverlayLink above = from.find<OverlayLink>();
        if (above.host) return above;
        const std::vector<State*> all = allAround(from);
        return all.empty() ? OverlayLink{} : OverlayLink{all.front(), all.front()};
    }

private:
    struct Open {
        quint64 id;
        Overlay overlay;
        CloseGuards guards = CloseGuards::none();
        Answer<std::any> answer = {};
        bool isLeaving = false;
    };
    struct ShownNotice {
        quint64 id;
        View content;
        double left;  // of its time, in milliseconds
        double since = 0;
        Timer timer = {};
        bool isLeaving = false;
    };
    // Tells when the pointer no longer rests on a widget.
    class RestWatch final : public QObject {
    public:
        RestWatch(QWidget& widget, std::function<void()> onEnd) : onEnd_{std::move(onEnd)} {
            widget.installEventFilter(this);
            connect(&widget, &QObject::destroyed, this, [this] { callSafely(std::function{onEnd_}); });
        }

    private:
        bool eventFilter(QObject*, QEvent* event) override {
            switch (event->type()) {
                case QEvent::Leave:
                case QEvent::Hide:
                case QEvent::MouseButtonPress:
                case QEvent::KeyPress:
                case QEvent::Wheel: callSafely(std::function{onEnd_}); break;  // ends this watch, too
                default: break;
            }
            return false;
        }
        std::function<void()> onEnd_;
    };
    struct Tooltip {
        Context part;
        QString text;
        TooltipLook look;
        std::unique_ptr<RestWatch> watch;
    };

    void opened() override {
        outermost_ = context().find<OverlayLink>().outermost;
        if (!outermost_) outermost_ = this;
        hosts.push_back(this);
    }
    void closed() override {
        std::erase(hosts, this);
        closeAll();
    }

    // What the opener saw holds in the overlay too.
    View seenFrom(const Context& from, View content, quint64 id) {
        content = Provide<OverlayLink>{{this, outermost_, id}, std::move(content)};
        return from.part()->withValuesSeenBelow(*context().part(), std::move(content));
    }

    // The opener goes on once whoever closes has finished.
    static void leave(Open& open, std::any value) {
        open.isLeaving = true;
        ScreenCode::afterwards([answer = open.answer, value = std::move(value)] { answer.give(value); });
    }

    void ask(quint64 id, CloseBy how) {
        const auto open = std::ranges::find(open_, id, &Open::id);
        if (open == open_.end() || open->isLeaving) return;
        if (how == CloseBy::ClickOutside && !open->overlay.closesOutside) return;
        const CloseGuards guards = open->guards;  // one may open a question, which moves what is open already
        if (guards.mayClose(how, [this, id, how] { ask(id, how); })) close(id, {});
    }

    void noticeHovered(quint64 id, bool isHovered) {
        hovered_ = isHovered ? id : 0;
        for (ShownNotice& each : notices_) {
            if (isHovered && each.timer.isRunning()) each.left -= uptime() - each.since;
            each.timer.stop();
            if (!isHovered) countDown(each);
        }
    }
    // They may hide buttons of the dialog that the user has gone on to.
    void shortenNotices() {
        constexpr double stillReadable = 2000;
        for (ShownNotice& each : notices_) {
            if (!each.timer.isRunning()) continue;
            each.left = std::min(each.left - (uptime() - each.since), stillReadable);
            countDown(each);
        }
    }
    void countDown(ShownNotice& notice) {
        notice.since = uptime();
        notice.timer =
            after(Millis{std::lround(std::max(0.0, notice.left))}, [this, id = notice.id] { close(id, {}); });
    }

    void hideTooltip() {
        if (!tooltip_) return;
        tooltip_.reset();
        rebuild();
    }

    void rested(quint64 id) {
        std::erase_if(open_, [id](const Open& each) { return each.id == id && each.isLeaving; });
        std::erase_if(notices_, [id](const ShownNotice& each) { return each.id == id && each.isLeaving; });
        rebuild();
    }

    View build(Context&) override {
        Layers layers{{Layer{.child = view().child}}};
        for (const Open& each : open_) layers.children.push_back(keyed(each.id, cover(each)));
        Column notices{.gap = 8 - 2 * noticeMargin, .across = Across::End};
        for (const ShownNotice& each : notices_) notices.children.push_back(keyed(each.id, shown(each)));
        if (!notices_.empty())
            layers.children.push_back(keyed(
                "notices",
                Pinned{.right = 16 - noticeMargin, .bottom = view().belowNotices - noticeMargin, .child = notices}));
        if (tooltip_) layers.children.push_back(keyed("tooltip", shown(*tooltip_)));
        return Provide<OverlayLink>{{this, outermost_}, layers};
    }

    View cover(const Open& open) {
        const Overlay& overlay = open.overlay;
        return Appearing{
            .transition = overlay.transition,
            .isLeaving = open.isLeaving,
            .onRest = [this, id = open.id] { rested(id); },
            .child = overlay.content,
            .around = [this, id = open.id, isLeaving = open.isLeaving, place = overlay.place,
                       share = overlay.heightShare, barrier = overlay.barrier](double step, View content) -> View {
                QColor fill = barrier;
                fill.setAlphaF(float(barrier.alphaF() * step));
                return Cover{.fill = fill,
                             .isLeaving = isLeaving,
                             .movesByArrows = std::holds_alternative<Beside>(place),
                             .onClose = [this, id](CloseBy how) { ask(id, how); },
                             .child = {place, share, std::move(content)}};
            }};
    }

    View shown(const ShownNotice& notice) {
        return Appearing{.transition = Transition::notice,
                         .isLeaving = notice.isLeaving,
                         .onRest = [this, id = notice.id] { rested(id); },
                         .child = HoverWatch{[this, id = notice.id](bool isHovered) { noticeHovered(id, isHovered); },
                                             Box{.padding = noticeMargin, .child = News{notice.content}}}};
    }

    static View shown(const Tooltip& tooltip) {
        const TooltipLook& look = tooltip.look;
        return Standing{Beside{tooltip.part, {0.5, 1}, {0.5, 0}, 6}, 1,
                        Layer{.takesInput = false,
                              .child = Box{.maxWidth = 280,
                                           .padding = {8, 4},
                                           .fill = look.fill,
                                           .radius = look.radius,
                                           .child = Text{tooltip.text, look.text}}}};
    }

    inline static std::vector<State*> hosts;  // outer ones first

    State* outermost_ = nullptr;
    std::vector<Open> open_;
    std::vector<ShownNotice> notices_;
    std::optional<Tooltip> tooltip_;
    quint64 lastId_ = 0, hovered_ = 0;
};

OpenedPart CloseGuard::open() { return openState<CloseGuard>(); }
OpenedPart OverlayHost::open() { return openState<OverlayHost>(); }

// --- opening and closing

Overlay popover(const Context& button, View content, QPointF corner, QPointF own) {
    return {.content = std::move(content),
            .place = Beside{button, corner, own},
            .barrier = Qt::transparent,
            .transition = Transition::popover};
}

Task<std::any> showAnyOverlay(Context from, Overlay overlay) {
    OverlayHost::State* host = OverlayHost::State::linkFor(from).host;
    if (!host) co_return std::any{};
    co_return co_await host->open(from, std::move(overlay));
}

void closeAnyOverlay(const Context& within, std::any value) {
    const OverlayLink link = within.find<OverlayLink>();
    if (link.id) link.host->close(link.id, std::move(value));
}

void closeOverlay(const Context& within) { closeAnyOverlay(within, {}); }

void closeAllOverlays(const Context& from) {
    if (OverlayHost::State* host = OverlayHost::State::linkFor(from).host) host->closeAll();
}

bool doOverlaysHold(const Context& from) {
    return std::ranges::any_of(OverlayHost::State::allAround(from), &OverlayHost::State::holds);
}

bool mayCloseAllOverlays(const Context& from, const std::function<void()>& again) {
    return std::ranges::all_of(OverlayHost::State::allAround(from), [&again](OverlayHost::State* host) {
        return !host->isSeen() || host->mayCloseAll(again);
    });
}

void showNotice(const Context& from, Notice notice) {
    if (OverlayHost::State* host = OverlayHost::State::linkFor(from).outermost)
        host->showNotice(from, std::move(notice));
}

void showTooltip(const Context& part, const QString& text) {
    if (!part.isShown() || !part.part()->widget()) return;
    if (OverlayHost::State* host = OverlayHost::State::linkFor(part).outermost)
        host->showTooltip(part, text);
    else
        QToolTip::showText(QCursor::pos(), text, part.part()->widget());
}
