/*
 * Slides the menu of narrow windows in and out beside the pages. The flag isMenuOpen says whether
 * it is wanted: buttons, entries and the barrier just set it, and the host's state hears the
 * change and runs its motion. While that runs, the state rebuilds, and from the eased position, a
 * share from 0 to 1, come the places of page, panel and entries. A drag goes the other way round:
 * it moves the position directly and writes the flag when it is let go.
 */
#include "app/frame/frame_parts.h"

#include "app/core/destinations.h"
#include "app/kit/avatars.h"
#include "app/kit/brand_marks.h"
#include "app/kit/screen.h"
#include "app/kit/theme.h"
#include "engine/views/drag.h"
#include "engine/views/modal_barrier.h"
#include "engine/views/tab_stops.h"

namespace {

const QColor &green = brandGreen, &white = brandWhite;

const Provider<bool> isMenuOpen{[](Ref&) { return false; }};

// How far the drawer has come.
struct Progress {
    // From 0, out of sight, to 1, fully in. The host has eased it before it gets here.
    double share = 0;
    // Chooses how the entries follow the share: staggered by their index while opening, all with
    // the same value while closing.
    bool isOpening = true;

    // The entries arrive one after the other, and leave together.
    double ofEntry(int index) const { return isOpening ? std::clamp((share - 0.022 * index) / 0.62, 0.0, 1.0) : share; }
};

// Step 0 is 16 to the left, at scale 0.98 and unseen; step 1 is in place. The opacity runs ahead
// of the movement, since 1.35 * step reaches 1 at a step of about 0.74, and min keeps it from
// going past the end of the curve.
View arriving(double step, View child) {
    const double there = Curve::easeOutQuint.at(step);
    return Layer{.opacity = Curve::easeOut.at(std::min(1.0, 1.35 * step)),
                 .scale = 0.98 + 0.02 * there,
                 .origin = {0, 0.5},
                 .shift = {(1 - there) * -16, 0},
                 .child = std::move(child)};
}

View row(const QString& label, View leading, double gap, int weight, std::function<void()> onTap, View trailing = {},
         bool isSelected = false) {
    const View line =
        Row{.gap = gap,
            .children = {std::move(leading), Expanded{Text{label, {.weight = weight, .color = white, .maxLines = 1}}},
                         std::move(trailing)}};
    return Tap{.onTap = std::move(onTap),
               .role = Role::MenuItem,
               .isSelected = isSelected,
               .radius = 8,
               .child = Box{.height = 48, .child = line}};
}

struct MenuDrawerPanel {
    Progress progress;

    View build(Context& context) const {
        const auto& session = context.watch(sessionProvider).session;
        // Sets the flag and leaves the motion alone: the host's state listens and slides the panel
        // away.
        const auto close = [context] { context.providers().set(isMenuOpen, false); };
        // Gives back the handler for a path. It closes the menu before it navigates, so that the
        // drawer also goes when the chosen page is the one already shown.
        const auto goTo = [context, close](const QString& path) {
            return [context, close, path] {
                close();
                goOrPush(context, path);
            };
        };
        Column list{};
        // The index is the number of children so far, titles included, so the delay runs on
        // through all sections. The child at index 5 starts at a share of 0.022 * 5 = 0.11 and has
        // arrived at 0.11 + 0.62 = 0.73.
        const auto add = [&](View element) {
            const int index = int(list.children.size());
            list.children.push_back(arriving(progress.ofEntry(index), std::move(element)));
        };
        const QString path = pathOf(currentLocation(context));
        for (const MenuSection& section : menuFor(session)) {
            // Must be asked before the title is added: an empty list means the first section,
            // which gets no 16 of room above it.
            add(title(section.title, list.children.empty()));
            for (const Destination& entry : section.entries)
                add(row(entry.label, Box{.width = 24, .child = Aligned{.child = Icon{entry.icon, 20, white}}}, 16, 500,
                        goTo(entry.path), WaitingCount{entry.count}, isWithin(path, entry.path)));
        }
        // Without a session this is empty, but it still stands in an Expanded below, which keeps
        // the close button at the right end.
        const View account = session ? accountHeader(session->utilisateur, goTo("/compte")) : View{};
        const View closeButton =
            Tap{.onTap = close,
                .spokenLabel = "Fermer le menu",
                .radius = 24,
                .child = Box{.width = 48, .height = 48, .child = Aligned{.child = Icon{"x", 24, white}}}};
        const View header =
            Box{.padding = {20, 8, 8, 8}, .child = Row{.gap = 8, .children = {Expanded{account}, closeButton}}};
        const View entries = Scroll{.child = Box{.padding = {20, 8, 16, 24}, .child = list}};
        const View menu = Column{.children = {header, Expanded{entries}}};
        // Scroll bar, focus line and tap tints all turn white here, for everything in the panel,
        // to be seen on the green.
        return Provide<ScrollBarLook>{
            {faded(white, 0.3)}, Provide<FocusLine>{{white, 2}, Provide<TapTints>{strongTints(white), TabGroup{menu}}}};
    }

    static View title(const QString& text, bool isFirst) {
        const TextStyle style{.size = 12, .weight = 600, .color = faded(white, 0.6), .letterSpacing = 1.2};
        return Box{.padding = {0, isFirst ? 0.0 : 16.0, 0, 4}, .child = Text{text.toUpper(), style}};
    }
    static View accountHeader(const UtilisateurModel& user, std::function<void()> onTap) {
        const InitialsAvatar avatar{
            .name = user.nom, .photo = userPhotoPath(user), .size = 40, .fill = faded(white, 0.18), .ink = white};
        return Spoken{"Mon compte", false, row(user.nom, avatar, 12, 600, std::move(onTap))};
    }
};

}  // namespace

// Joins the flag, the motion and the drags. What is drawn follows drawer_ and isOpening_; the flag
// alone moves nothing until the listener has called slideTo.
class MenuDrawerHost::State final : public ViewState<MenuDrawerHost> {
    void opened() override {
        flag_ = providers().listen([this] { slideTo(providers().read(isMenuOpen)); }, isMenuOpen);
    }

    void updated(const MenuDrawerHost&) override {
        // A host that is switched off, as in a wide window, also drops the wish for the menu.
        // Otherwise the flag would still be set when the window is narrow again.
        if (!view().isOn) providers().set(isMenuOpen, false);
    }

    void slideTo(bool isOpen) {
        if (isOpen)
            drawer_.run(320ms);
        else
            drawer_.runBack(420ms);
        isOpening_ = isOpen;
    }
    // A quick swipe decides by its direction, a slow one by the place reached. At a speed of -500
    // the menu closes even from 0.9; at 100 it opens from 0.6 and closes from 0.4.
    void release(double speed) {
        const bool isOpen = std::abs(speed) > 400 ? speed > 0 : drawer_.position() > 0.5;
        providers().set(isMenuOpen, isOpen);
        // Called here directly, so that the motion runs to its end even when the flag already had
        // this value, as after a short drag that changes nothing.
        slideTo(isOpen);
    }
    // Serves both the page, to pull the menu in, and the strip beside the open panel, to push it
    // out. The offset counts from where the drawer stood at the start: 100 to the right in a
    // window 400 wide adds 0.25.
    Drag swipe() {
        return {.onStart = [this] { startedAt_ = drawer_.position(); },
                .onMove =
                    [this](QPointF offset) {
                        // At least 1, so that a width of 0 can't be divided by.
                        const double way = offset.x() / std::max(1.0, context().bounds().width());
                        drawer_.set(std::clamp(startedAt_ + way, 0.0, 1.0));
                        // Under the finger the entries are staggered in both directions, and the
                        // barrier doesn't count as leaving.
                        isOpening_ = true;
                        rebuild();
                    },
                .onEnd = [this](QPointF, QPointF speed) { release(speed.x()); }};
    }

    View build(Context& context) override {
        constexpr double edge = 24;
        // Switched off, the share is 0 wherever the motion stands, so no menu is built and the
        // page lies at its full size.
        const double share = view().isOn ? Curve::easeInOutCubic.at(drawer_.position()) : 0;
        const bool isIos = themeOf(context).look == Look::Ios;
        Drag page = swipe();
        // Drags that start further in than 24 are left to the page, which may have sideways
        // movements of its own.
        page.mayStart = [isOn = view().isOn](QPointF at) { return isOn && at.x() < edge; };
        page.child = view().child;
        const View ground = share > 0 && !isIos ? View{Box{.fill = green}} : View{};
        // The key keeps the page the same part of the tree while the ground and the menu beside it
        // come and go, so it doesn't lose its state.
        const View shown = keyed("page", isIos ? Layer{.child = page} : aside(share, page));
        return Stack{{ground, shown, share > 0 ? keyed("menu", menu(share, isIos)) : View{}}};
    }

    // Nothing behind it hears keys or clicks.
    View menu(double share, bool isIos) {
        const auto close = [this] { providers().set(isMenuOpen, false); };
        Drag outside = swipe();
        outside.onTap = close;
        outside.child = Box{};
        // With the iOS look the panel comes in by its whole width, over the page. Otherwise it
        // moves by just a quarter of its width, and clipOfPanel uncovers it.
        Layer panel{.slide = {isIos ? share - 1 : -0.25 * (1 - share), 0},
                    .child = MenuDrawerPanel{{share, isOpening_}}};
        if (isIos)
            panel.child = Box{.fill = green,
                              .border = {faded(Qt::white, 0.35), 1, Qt::RightEdge},
                              .radius = {0, 28, 28, 0},
                              .shadow = {faded(Qt::black, 0.2), 30},
                              .child = panel.child};
        else if (share < 1)
            panel.clip = [share](const QRectF& bounds) { return clipOfPanel(bounds, share); };
        const View all = Row{.across = Across::Stretch,
                             .children = {Expanded{panel, widthShare}, Expanded{outside, 1 - widthShare}}};
        return ModalBarrier{.fill = isIos ? faded(Qt::black, 0.18 * share) : QColor{Qt::transparent},
                            .isLeaving = !isOpening_,
                            .movesByArrows = true,
                            .onClose = [close](CloseBy) { close(); },
                            .child = {.position = Stand::Full, .child = all}};
    }

    // The pages make room, smaller and with round corners.
    static Layer aside(double share, View page) {
        // 0.11 is half of the 0.22 that the page loses in width, so its left edge keeps to the
        // edge of the uncovered panel. At share 1 it is 0.75 + 0.11 = 0.86, which is widthShare;
        // at 0.6 it is 0.45 + 0.066 = 0.516, which is 0.86 * 0.6.
        Layer layer{.scale = 1 - 0.22 * share, .slide = {(widthShare - 0.11) * share, 0}};
        if (share > 0)
            layer.clip = [radius = 28 * share](const QRectF& bounds) { return Corners{radius}.path(bounds); };
        layer.child = std::move(page);
        return layer;
    }
    static QPainterPath clipOfPanel(QRectF panel, double share) {
        // Makes up for the slide to the left, so that the visible edge stands at the share itself.
        // At 0.6 the panel is slid by 0.1 of its width and cut at 0.7, which leaves the edge at
        // 0.6.
        panel.setWidth(panel.width() * (share + 0.25 * (1 - share)));
        QPainterPath path;
        path.addRect(panel);
        return path;
    }

    static constexpr double widthShare = 0.86;  // of the window
    Motion drawer_{[this] { rebuild(); }};
    double startedAt_ = 0;
    bool isOpening_ = true;
    Subscription flag_;
};

OpenedPart MenuDrawerHost::open() { return openState<MenuDrawerHost>(); }

// Needs no hold on the host, since the flag is shared through the providers.
void openSideMenu(const Providers& providers) { providers.set(isMenuOpen, true); }
