/*
 * Draws what stands in for content until it arrives: blocks that fade in and out, typing dots, and
 * skeletons of lists, cards and listing grids put together from those blocks. The skeletons are
 * plain views; the part behind PulsingPlaceholder holds the colour and does the painting. Its
 * paint reads the depth of the fade from uptime() and then sets a timer for the next one, so
 * blocks keep in step without shared state. The typing indicator instead keeps a counter that a
 * repeating timer moves on. List, card and grid each carry one spoken loading label, while
 * ListingCardSkeleton leaves that to the grid around it.
 */
#include "app/kit/loading_effects.h"

#include <cmath>
#include <QPainter>

#include "app/kit/avatars.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "engine/views/motion.h"

// All blocks breathe together, and each picture asks for the next, so that what is out of sight costs nothing.
class PulsingPlaceholderPart final : public PartOf<PulsingPlaceholder> {
    void shown(const PulsingPlaceholder* previous) override {
        fill_ = inherited<Theme>().muted;
        // A new width or height may change what arrange() returns; on the first showing there is
        // no earlier size to correct.
        if (previous) layoutChanged();
        lookChanged();
    }
    void inheritedChanged() override {
        // The colour is a copy that paint() uses, so it has to be read again here, or a change of
        // theme would leave the block in its old colour.
        fill_ = inherited<Theme>().muted;
        lookChanged();
    }

    QSizeF arrange(const Constraints& constraints) override {
        // A size of its own wins, even over a smaller maximum. Otherwise the block fills the
        // maximum, and where that is unbounded there is nothing to fill, so the length becomes 0.
        const auto length = [](double own, double most) { return own > 0 ? own : most == unbounded ? 0 : most; };
        return {length(view().width, constraints.maxWidth), length(view().height, constraints.maxHeight)};
    }

    bool paintsItself() const override { return true; }
    void paint(QPainter& painter, const QRectF& bounds) const override {
        constexpr double breath = 1100;  // milliseconds in, and as many out
        // The phase runs from 0 to 2 and is folded back at 1, which gives a wave without jumps. At
        // 1650 ms it is 1.5, so the depth is 0.5 and the fade 0.45 + 0.55 × 0.5 = 0.725.
        const double phase = std::fmod(uptime() / breath, 2), depth = phase < 1 ? phase : 2 - phase;
        paintBox(painter, bounds, faded(fill_, 0.45 + 0.55 * depth), {}, view().radius);
        // Painting is const, so the timer is mutable and the cast is needed to ask for a repaint.
        next_ = after(33ms, [this] { const_cast<PulsingPlaceholderPart*>(this)->lookChanged(); });
    }

    QColor fill_;
    mutable Timer next_;
};

View StaggeredEntrance::build(Context&) const {
    // The delay stops growing at index 5, so that a long list isn't held up: index 3 waits 135 ms,
    // 5 and above wait 225 ms. A negative index counts as 0.
    return Entrance{.delay = std::clamp(index, 0, 5) * 45ms, .child = child};
}

OpenedPart PulsingPlaceholder::open() { return std::make_unique<PulsingPlaceholderPart>(); }

// Three dots that light up in turn.
class AssistantTypingIndicator::State : public ViewState<AssistantTypingIndicator> {
    void opened() override {
        // The remainder keeps lit_ within the three dots that build() draws; a full round takes
        // 1.2 s.
        next_ = every(400ms, [this] { lit_ = (lit_ + 1) % 3, rebuild(); });
    }
    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        Row dots;
        for (int i = 0; i < 3; ++i) {
            const QColor ink = faded(theme.mutedText, i == lit_ ? 1 : 0.35);
            dots.children.push_back(
                Box{.padding = {2, 0}, .child = Box{.width = 7, .height = 7, .fill = ink, .radius = 3.5}});
        }
        const TextStyle style{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1};
        return Row{.gap = gap8,
                   .children = {InitialsAvatar{.name = "Yova", .size = 28, .letters = 1},
                                Box{.padding = gap12, .fill = theme.muted, .radius = 12, .child = dots},
                                Shrinking{Text{"Yova écrit…", style}}}};
    }
    Timer next_;
    int lit_ = 0;
};
OpenedPart AssistantTypingIndicator::open() { return openState<AssistantTypingIndicator>(); }

View ListSkeleton::build(Context&) const {
    TileGroup group;
    for (int i = 0; i < rows; ++i) {
        const auto bar = [i](double height, int step) -> View {
            // Twice the row plus an odd step leaves a remainder of 1 or 3, so a bar gets 0.4 or
            // 0.6 of the width. In row 0 the upper bar has 0.4 and the lower 0.6, in row 1 it is
            // the reverse. The empty box beside it takes the rest.
            const double share = 0.3 + 0.1 * ((2 * i + step) % 4);
            return Row{.children = {Expanded{PulsingPlaceholder{.height = height, .radius = 4}, share},
                                    Expanded{Box{}, 1 - share}}};
        };
        group.tiles.push_back(
            Box{.padding = {gap16, 14},
                .child = Row{.gap = gap16,
                             .children = {Expanded{Column{.gap = 9, .children = {bar(13, 1), bar(10, 3)}}},
                                          PulsingPlaceholder{64, 13, 4}}}});
    }
    return Spoken{.label = "Chargement", .child = group};
}

View CardSkeleton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const Column bars{.gap = gap12,
                      .across = Across::Start,
                      .children = {PulsingPlaceholder{140, 12, 4}, PulsingPlaceholder{96, 20, 4}}};
    return Spoken{.label = "Chargement",
                  .child = Box{.height = height,
                               .padding = gap16,
                               .fill = theme.card,
                               .border = {theme.hairline},
                               .radius = theme.cardRadius,
                               .child = Aligned{.x = 0, .y = 0, .child = bars}}};
}

View ListingCardSkeleton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View author =
        Row{.gap = gap8,
            .children = {PulsingPlaceholder{18, 18, 9}, Expanded{PulsingPlaceholder{.height = 9, .radius = 4}}}};
    return Box{.padding = gap12,
               .border = {theme.hairline},
               .radius = theme.cardRadius,
               .child = Column{.gap = gap8,
                               .children = {AspectRatio{.child = PulsingPlaceholder{}}, PulsingPlaceholder{0, 11, 4},
                                            Row{.children = {PulsingPlaceholder{90, 11, 4}}},
                                            Row{.children = {PulsingPlaceholder{70, 14, 4}}}, author}}};
}

View ListingGridSkeleton::build(Context& context) const {
    // With the usual 2 rows this makes 4 cards on touch and 6 elsewhere. The number of rows must
    // not be negative, since the cast to size_t below would turn it into a huge count.
    const std::vector<View> cards(themeOf(context).isTouch ? 2 : 3, Expanded{ListingCardSkeleton{}});
    const Row row{.gap = gap12, .children = cards};
    return Spoken{.label = "Chargement des annonces",
                  .child = Column{.gap = gap12, .children = std::vector<View>(size_t(rows), row)}};
}
