/*
 * Folds part of a screen away and brings it back at a tap. In both states one flag decides what
 * build() shows, and the tap handler flips that flag and asks for a rebuild. The text version
 * measures itself at the width it is given and offers its link only if something is cut off. The
 * section version also takes its owner's wish into account, reports each tap back to the owner and
 * scrolls the opened content into view.
 */
#include "app/kit/collapsible.h"

#include "app/kit/buttons.h"
#include "app/kit/landmark.h"
#include "app/kit/theme.h"
#include "engine/views/motion.h"
#include "engine/views/scroll.h"
#include "engine/views/spoken.h"

class ExpandableText::State : public ViewState<ExpandableText> {
    View build(Context&) override {
        // The height of a text depends on its width, which is known only during layout, so the
        // real building is left to shown().
        return Measured{[this](Context& context, QSizeF room) { return shown(themeOf(context), room.width()); }};
    }

    View shown(const Theme& theme, double width) {
        constexpr int foldedLines = 2;
        const TextStyle whole{.size = theme.text.base, .lineHeight = 1.35};
        TextStyle folded = whole;
        folded.maxLines = foldedLines;
        const TextDefaults defaults{.family = theme.family};
        // A text of five lines is taller whole than cut at two and gets the link, while one of two
        // lines measures the same both ways and gets none. The test leaves isExpanded_ out on
        // purpose: otherwise the link would vanish once the text is unfolded, with no way back.
        const bool isTooLong = measureText(view().text, whole, defaults, width).height() >
                               measureText(view().text, folded, defaults, width).height();
        return Column{.children = {Text{view().text, isExpanded_ ? whole : folded}, isTooLong ? link(theme) : View{}}};
    }

    View link(const Theme& theme) {
        const TextStyle style{.weight = 600, .color = theme.mutedText};
        return Row{.children = {tappableText(
                       {.onTap = [this] { isExpanded_ = !isExpanded_, rebuild(); },
                        .spokenLabel = isExpanded_ ? "Réduire la présentation" : "Voir la présentation en entier",
                        .hidesChildText = true,
                        .tints = TapTints{},
                        .radius = 4,
                        .child = Text{isExpanded_ ? "Voir moins" : "Voir plus", style}})}};
    }

    bool isExpanded_ = false;
};

class DetailsSection::State : public ViewState<DetailsSection> {
    void opened() override { isOpen_ = view().isOpen; }
    // The owner's true opens the section, and its false changes nothing, so an update can't fold
    // away what the user has opened. While the owner keeps it at true, the next update opens a
    // section again that the user has closed.
    void updated(const DetailsSection&) override { isOpen_ = isOpen_ || view().isOpen; }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const View hint = view().closedHint.isEmpty()
                              ? View{}
                              : Text{view().closedHint, {.size = theme.text.small, .color = theme.mutedText}};
        // The child is in the view only while the section is open. The landmark ties it to
        // content_, through which toggle() finds it.
        const View below = isOpen_ ? View{Landmark{content_, view().child}} : hint;
        // The distance to the label belongs to what is below, so a closed section without a hint
        // takes no extra room.
        const View padded = below ? View{Box{.padding = {0, gap8, 0, 0}, .child = below}} : View{};
        return Column{.children = {view().isButton ? button() : line(theme), AnimatedHeight{.child = padded}}};
    }

    QString label() const { return isOpen_ ? view().openLabel : view().closedLabel; }
    QString chevron() const { return isOpen_ ? "chevron-up" : "chevron-down"; }
    // The flag is flipped first, because the owner, the announcement and the rebuild all go by the
    // new value.
    std::function<void()> toggle() {
        return [this] {
            isOpen_ = !isOpen_;
            callSafely(view().onToggled, isOpen_);
            announce(context(), isOpen_ ? "Déplié" : "Replié");
            rebuild();
            // The child comes into being with the rebuild, so there is nothing to scroll to before
            // the next frame. By then another tap may have closed the section, hence the second
            // look at isOpen_.
            afterFrame([this] {
                if (isOpen_ && content_->isShown()) reveal(*content_->part());
            });
        };
    }

    View button() {
        return AppButton{.label = label(),
                         .look = ButtonLook::Outline,
                         .trailingIcon = chevron(),
                         .isWide = true,
                         .onTap = toggle()};
    }
    View line(const Theme& theme) {
        const View text = Text{label(), {.weight = 600, .color = theme.accent, .maxLines = 2}};
        const View mark = Spoken{.label = isOpen_ ? "déplié" : "replié", .child = Icon{chevron(), 16, theme.accent}};
        const View content =
            Box{.minHeight = theme.controlHeight, .child = Row{.gap = gap8, .children = {mark, Shrinking{text}}}};
        return Row{.children = {tappableText({.onTap = toggle(), .radius = theme.controlRadius, .child = content})}};
    }

    bool isOpen_ = false;
    // One context for the life of the state, shared with the landmark of each build.
    const std::shared_ptr<Context> content_ = std::make_shared<Context>();
};

OpenedPart ExpandableText::open() { return openState<ExpandableText>(); }
OpenedPart DetailsSection::open() { return openState<DetailsSection>(); }
