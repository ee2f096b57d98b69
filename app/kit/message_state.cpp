/*
 * Builds what a screen shows in place of its content, and the notes that stand beside it.
 * Ready-made messages such as loadFailure() fill in a MessageState, whose build() lays out icon,
 * texts and actions according to its frame. whileLoading() turns a LoadState into a ring, a
 * failure with a retry button or a way back, and recordWhileLoading() puts the shape of a record
 * page in place of the ring. DestructiveAlert and InfoNote share the look of tintedNote(), but the
 * alert also keeps a state, so that it can scroll itself into view when it appears or changes.
 */
#include "app/kit/message_state.h"

#include "app/core/navigation.h"
#include "app/kit/loading_effects.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "engine/views/spoken.h"
#include "engine/views/stage.h"

namespace {

// None without an action.
View outlineButton(const QString& label, std::function<void()> onTap, const QString& icon = {},
                   ButtonSize size = ButtonSize::Medium) {
    if (!onTap) return {};
    return AppButton{
        .label = label, .look = ButtonLook::Outline, .size = size, .icon = icon, .onTap = std::move(onTap)};
}

View retryButton(std::function<void()> onRetry) { return outlineButton("Réessayer", std::move(onRetry), "refresh-cw"); }

// The one colour serves both the icon and, at 0.08, the ground behind it. The texts may hold an
// empty View for a missing heading.
View tintedNote(const QString& icon, const QColor& color, std::vector<View> texts, const Theme& theme) {
    return Box{
        .padding = {gap12, 10},
        .fill = faded(color, 0.08),
        .radius = theme.controlRadius,
        .child = Row{.gap = gap8,
                     .across = Across::Start,
                     .children = {Icon{icon, 18, color}, Expanded{Column{.gap = 2, .children = std::move(texts)}}}}};
}

// The least width at which a text takes no more lines: they are of like length then, and none has a single word.
double balancedWidth(const QString& text, const TextStyle& style, const Theme& theme, double widest) {
    const TextDefaults defaults{.family = theme.family};
    // The height at the full width sets the number of lines that a narrower width must not exceed.
    // Family and style have to be those the text is drawn with, or the lines would break elsewhere
    // than measured.
    const double height = measureText(text, style, defaults, widest).height();
    double least = widest / 2;
    // Halves the interval around the turning point. With widest 384 it starts at 192 and moves by
    // 96, 48, 24, 12, 6 and 3. If the text needs 250, it passes 288, 240, 264, 252 and 246 and
    // ends at 249.
    for (double step = widest / 4; step > 2; step /= 2)
        least += measureText(text, style, defaults, least).height() > height ? step : -step;
    // After the last step of 3 the result may still be up to 3 too narrow, so 4 are added: 249
    // becomes 253. The minimum keeps a text that needs the full width from going beyond it.
    return std::min(widest, least + 4);
}

// A view of its own, because whileLoading() has no Context to hand on: the button finds its
// PageFrame when it is built, at the place where it sits.
struct WayBack {
    View build(Context& context) const {
        const bool isInDialog = context.find<PageFrame>().isInDialog;
        return outlineButton(
            "Revenir",
            [context, isInDialog] {
                if (isInDialog)
                    closeOverlay(context);
                else
                    popOrGoDashboard(context);
            },
            "arrow-left");
    }
};

}  // namespace

View MessageState::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // A tinted message counts as framed, too, so it shares the plate, the text sizes and the
    // border with the outlined one and differs in fill and padding.
    const bool isFramed = frame != Frame::None, isTinted = frame == Frame::Tinted;
    const View plate = Box{.width = 32,
                           .height = 32,
                           .fill = faded(theme.foreground, 0.06),
                           .radius = theme.controlRadius,
                           .child = Aligned{.child = Icon{icon}}};
    const View mark = icon.isEmpty() ? View{} : isFramed ? plate : Icon{icon, 44, theme.mutedText};
    const TextStyle titleStyle{.size = isFramed ? theme.text.base : theme.text.large,
                               .weight = isFramed ? 500 : 600,
                               .align = TextAlign::Center};
    // Without a title the message is the main text and takes the full foreground colour.
    const TextStyle messageStyle{.size = isFramed ? theme.text.base : theme.text.small,
                                 .color = title.isEmpty() ? theme.foreground : theme.mutedText,
                                 .align = TextAlign::Center,
                                 .lineHeight = 1.45};
    const View heading = title.isEmpty() ? View{} : Text{title, titleStyle};
    constexpr double widest = 384;
    // The width is measured with the very style the text is drawn in; a change to one must reach
    // the other.
    const View words =
        Box{.maxWidth = balancedWidth(message, messageStyle, theme, widest), .child = Text{message, messageStyle}};
    const View texts = Column{.gap = gap8, .across = Across::Center, .children = {heading, words}};
    const View offered =
        actions.empty() ? View{} : Wrap{.gap = gap8, .rowGap = gap8, .along = Along::Center, .children = actions};
    const View content =
        Box{.maxWidth = widest,
            .child = Column{.gap = gap16, .across = Across::Center, .children = {mark, texts, offered}}};
    return LiveRegion{Box{.minHeight = minHeight,
                          .padding = {gap24, isTinted   ? 40.0
                                             : isFramed ? gap24
                                                        : 32.0},
                          .fill = isTinted ? QBrush{mixed(theme.accent, theme.card, 0.06)} : QBrush{},
                          .border = {isFramed ? theme.hairline : QColor{}},
                          .radius = theme.cardRadius,
                          .child = Row{.along = Along::Center, .children = {content}}}};
}

// With an empty onRetry the button is an empty View, and the message stands without a way to try
// again.
MessageState loadFailure(const QString& message, std::function<void()> onRetry) {
    return {.icon = "triangle-alert", .message = message, .actions = {retryButton(std::move(onRetry))}};
}

MessageState pageLoadFailure(const QString& message, std::function<void()> onRetry) {
    const char* usual = "Les données n’ont pas pu être récupérées. Vérifiez votre connexion, puis réessayez.";
    return {.icon = "triangle-alert",
            .title = "Le chargement a échoué",
            .message = message.isEmpty() ? usual : message,
            .actions = {retryButton(std::move(onRetry))},
            .frame = MessageState::Frame::Outlined,
            .minHeight = 320};
}

MessageState noMatchInList(std::function<void()> onShowAll) {
    return {.icon = "search",
            .title = "Rien ne correspond",
            .message = "Aucune ligne ne correspond à cette recherche ou à ce filtre.",
            .actions = {outlineButton("Tout afficher", std::move(onShowAll))}};
}

MessageState noMatchInTable(std::function<void()> onClearFilters) {
    return {.title = "Aucun résultat",
            .message = "Rien ne correspond à cette recherche ou à ce filtre.",
            .actions = {outlineButton("Effacer les filtres", std::move(onClearFilters), {}, ButtonSize::Small)},
            .frame = MessageState::Frame::Outlined};
}

View LoadingView::build(Context& context) const {
    return Box{
        .padding = 32,
        .child = Row{.along = Along::Center,
                     .children = {Spoken{.label = "Chargement", .child = Spinner{24, themeOf(context).mutedText}}}}};
}

View whileLoading(const LoadState& state, std::function<void()> onRetry) {
    // An empty error means that loading goes on, and it is tested first: isGone has no effect
    // unless an error text comes with it.
    if (state.error.isEmpty()) return LoadingView{};
    // Trying again wouldn't bring back what is gone, so this offers the way back and leaves
    // onRetry unused.
    if (state.isGone) return MessageState{.icon = "search", .message = state.error, .actions = {WayBack{}}};
    return loadFailure(state.error, std::move(onRetry));
}

View recordWhileLoading(const QString& title, const LoadState& state, std::function<void()> onRetry) {
    // A failure keeps the title above it; the skeleton below is for the time when there is no
    // error.
    if (!state.error.isEmpty()) return TitledSection{.title = title, .body = whileLoading(state, std::move(onRetry))};
    const View heading = Box{.height = 24, .child = Row{.children = {PulsingPlaceholder{120, 14, 4}}}};
    return RecordPage{
        .title = title, .summary = {CardSkeleton{72}, CardSkeleton{152}}, .sections = {heading, ListSkeleton{4}}};
}

class DestructiveAlert::State final : public ViewState<DestructiveAlert> {
    void opened() override { comeIntoSight(); }
    void updated(const DestructiveAlert& previous) override {
        // A rebuild with the same text and title must not scroll, or it would pull the page back
        // while one is reading elsewhere.
        if (view() != previous) comeIntoSight();
    }
    // At the foot of a low window it takes its room from the field that one is in, which stays in sight, too.
    void comeIntoSight() {
        // Focus and visibility are taken now, before the alert claims its room, since afterwards
        // the field may already be pushed out. The QPointer becomes null if the widget is deleted
        // before the callback runs.
        const QPointer<QWidget> field = context().part()->stage().focusWidget();
        // The visible region is empty for a field that is hidden or scrolled out entirely. Such a
        // field isn't brought back, as one wasn't looking at it.
        const bool isInSight = field && !field->visibleRegion().isEmpty();
        afterFrame([this, field, isInSight] {
            const Part* typedIn = isInSight && field ? partShowing(*field) : nullptr;
            if (typedIn) reveal(*typedIn);
            // The alert comes last, so that it has the final say where the two don't fit together.
            reveal(*context().part());
        });
    }

    View build(Context& context) override {
        const Theme& theme = themeOf(context);
        const TextStyle style{.size = theme.text.small, .color = theme.destructive};
        TextStyle headingStyle = style;
        headingStyle.weight = 600;
        const View heading = view().title.isEmpty() ? View{} : Text{view().title, headingStyle};
        return LiveRegion{tintedNote("circle-alert", theme.destructive, {heading, Text{view().text, style}}, theme)};
    }
};
OpenedPart DestructiveAlert::open() { return openState<DestructiveAlert>(); }

View InfoNote::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View heading = title.isEmpty() ? View{} : Text{title, {.size = theme.text.small, .weight = 600}};
    // The accent colours the icon and the ground; the texts name no colour of their own, unlike
    // those of the alert.
    return tintedNote("info", theme.accent, {heading, Text{text, {.size = theme.text.small}}}, theme);
}
