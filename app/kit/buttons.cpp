/*
 * Builds the app's buttons and the rows they stand in. Pressable settles colours, tap and focus
 * line from the look and the state, then calls the content closure with the resulting ink;
 * AppButton and IconOnlyButton supply that closure. An empty onTap means "not possible now"
 * throughout, and a busy button takes no taps. TotalActionBar draws its own surface, as it has two
 * parts.
 */
#include "app/kit/buttons.h"

#include "app/kit/badges.h"
#include "app/kit/spoken_sum.h"
#include "app/kit/theme.h"

namespace {

struct ButtonColors {
    QColor fill, ink, border;
};

ButtonColors colorsOf(ButtonLook look, const Theme& theme) {
    switch (look) {
        case ButtonLook::Primary: return {theme.accent, theme.onAccent, {}};
        case ButtonLook::Secondary: return {theme.secondary, theme.onSecondary, {}};
        case ButtonLook::Outline:
            // This look has a filled surface in place of the line around it.
            if (theme.look == Look::Ios) return {theme.secondary, theme.foreground, {}};
            return {theme.card, theme.foreground, theme.border};
        case ButtonLook::Destructive: {
            const auto [fill, ink] = tinted(theme.destructive, theme.card);
            return {fill, ink, {}};
        }
        // There is no fill, so the ink is made readable against the card's colour.
        case ButtonLook::DestructiveGhost: return {{}, readableOn(theme.card, theme.destructive), {}};
        case ButtonLook::Ghost:
        // Both share the return below: no surface and the usual text colour.
        case ButtonLook::Plain: break;
    }
    return {{}, theme.foreground, {}};
}

double heightOf(ButtonSize size, const Theme& theme) {
    return size == ButtonSize::Medium ? theme.controlHeight : theme.controlHeight - 8;
}

// The common part of all buttons: the surface, its colours in every state, and the line around it when it has the
// focus.
struct Pressable {
    ButtonLook look;
    double radius;
    QString spokenLabel, tooltip = {};
    bool isBusy = false;
    // None makes it a plain button; a value, even false, makes it one of a set of choices and
    // changes its spoken role.
    std::optional<bool> isChosen = {};
    std::function<void()> onTap;
    // Called during build(), once the ink for the present state is settled.
    std::function<View(const QColor& ink)> content;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        auto [fill, ink, border] = colorsOf(look, theme);
        // A busy button isn't dimmed, though it takes no taps either: its ring already tells why.
        const bool isDimmed = !onTap && !isBusy;
        if (isDimmed) ink = theme.mutedText;  // one still wants to know what it would do
        if (isDimmed && fill.isValid()) fill = disabledFill(fill, theme);
        const View surface = Tap{.onTap = actionIf(!isBusy, onTap),
                                 .spokenLabel = spokenLabel,
                                 .role = isChosen ? Role::Radio : Role::Button,
                                 .isSelected = isChosen.value_or(false),
                                 .tooltip = tooltip,
                                 .tints = strongTints(theme.foreground),
                                 .radius = radius,
                                 .child = content(ink)};
        // On the accent's own surface a line in the accent colour would not stand out.
        const FocusLine line{look == ButtonLook::Primary ? theme.foreground : theme.accent, 2};
        return Box{.fill = fill.isValid() ? QBrush{fill} : QBrush{},
                   .border = {border},
                   .radius = radius,
                   .child = Provide<FocusLine>{line, surface}};
    }
};

View iconOrRing(const QString& icon, double size, bool isBusy, const QColor& ink) {
    if (isBusy) return Spinner{size, ink};
    return icon.isEmpty() ? View{} : Icon{icon, size, ink};
}

// Counted from the end, where the main one is. One with another icon does something else, and isn't meant by whoever
// presses the same place again.
QString idAmong(const std::vector<AppButton>& all, size_t index) {
    const QString& icon = all[index].icon;
    // With icons "x", "pen", "pen" the ids are "x1", "pen2" and "pen1". If the first button goes,
    // the other two keep theirs, and with them their state. The index must lie within the list.
    return icon + QString::number(std::count_if(all.begin() + index, all.end(),
                                                [&icon](const AppButton& each) { return each.icon == icon; }));
}

}  // namespace

// The fill is compared by value, so whichever button has the accent's colour gets its share of
// 0.15.
QColor disabledFill(const QColor& fill, const Theme& theme) {
    return mixed(fill, theme.card, fill == theme.accent ? 0.15 : 0.5);
}

// The result is empty when it isn't possible, which is what the buttons test for, and not a
// function that does nothing.
std::function<void()> actionIf(bool isPossible, std::function<void()> action) {
    return isPossible ? std::move(action) : nullptr;
}

View AppButton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const bool isSmall = size == ButtonSize::Small;
    // The closure holds copies of the button and the measures, so it doesn't depend on this object
    // still being there when it runs.
    const auto content = [button = *this, height = heightOf(size, theme), isSmall,
                          accent = theme.accent](const QColor& usualInk) -> View {
        // Where there is no surface, the colour tells that a text can be tapped.
        const bool isGhost = button.look == ButtonLook::Ghost && (button.onTap || button.isBusy);
        const QColor ink = isGhost ? accent : usualInk;
        // Without an icon the ring covers the label, and nothing moves. A label with "…" tells of the work itself.
        const bool isCovered =
            button.isBusy && button.icon.isEmpty() && !button.label.isEmpty() && !button.label.endsWith(u'…');
        // A covered label is transparent but still laid out, so the button keeps its width.
        const TextStyle style{
            .weight = 500, .color = isCovered ? QColor{Qt::transparent} : ink, .maxLines = 1, .shrinks = button.isWide};
        const View text = button.label.isEmpty() ? View{} : Shrinking{Text{button.label, style}};
        // With an icon, the ring takes the icon's place at the same size. With a label that ends
        // in "…" and no icon, the ring stands before the text.
        const View mark = isCovered ? View{} : iconOrRing(button.icon, 16, button.isBusy, ink);
        const bool hasEnd = !button.trailingIcon.isEmpty();  // which stands at the edge, as that of a choice does
        const View row = Row{.gap = isSmall ? 6.0 : gap8,
                             .along = !button.isWide ? Along::Start
                                      : hasEnd       ? Along::Spread
                                                     : Along::Center,
                             .children = {mark, text, hasEnd ? View{Icon{button.trailingIcon, 16, ink}} : View{}}};
        // Pinned to all four edges, so the ring is centred over the whole row and adds nothing to
        // its size.
        const Pinned ring{.left = 0, .top = 0, .right = 0, .bottom = 0, .child = Aligned{.child = Spinner{16, ink}}};
        return Box{.height = height,
                   .padding = {isSmall ? 10.0 : 14.0, 0},
                   .child = isCovered ? View{Stack{{row, ring}}} : row};
    };
    // For a choice this replaces the button's own look, which is then ignored.
    const ButtonLook choiceLook = isChosen.value_or(false) ? ButtonLook::Primary : ButtonLook::Outline;
    const View button = Pressable{.look = isChosen ? choiceLook : look,
                                  .radius = theme.controlRadius,
                                  .spokenLabel = spokenLabel,
                                  .tooltip = tooltip,
                                  .isBusy = isBusy,
                                  .isChosen = isChosen,
                                  .onTap = onTap,
                                  .content = content};
    return isWide ? button : Row{.children = {button}};
}

View buttonRow(std::vector<AppButton> buttons) {
    Row row{.gap = gap8};
    for (AppButton& button : buttons) {
        button.isWide = true;
        // One child is added for each button, so the number of children so far is the index of
        // this one. The keys let a button keep its state when others come or go before it.
        row.children.push_back(keyed(idAmong(buttons, row.children.size()), Expanded{button}));
    }
    return row;
}

View tappableText(Tap text) {
    // The inner padding widens the tap surface by gap8 on both sides, and the negative one outside
    // takes the same away from the layout: the text stays in line with what is above and below it.
    text.child = Box{.padding = {gap8, 0}, .child = text.child};
    return Box{.padding = {-gap8, 0}, .child = std::move(text)};
}

// Uses the same keys as buttonRow(), but leaves the buttons at their own width.
std::vector<View> keepingFocus(const std::vector<AppButton>& buttons) {
    std::vector<View> children;
    for (const AppButton& button : buttons) children.push_back(keyed(idAmong(buttons, children.size()), button));
    return children;
}

View IconOnlyButton::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // The qualified name is needed, as the new variable hides the method of the same name.
    const double side = IconOnlyButton::side(size, theme);
    const auto content = [button = *this, side](const QColor& ink) -> View {
        const double iconSize = side > 40 ? 20 : 16;
        const View mark = Aligned{.child = iconOrRing(button.icon, iconSize, button.isBusy, ink)};
        // Puts the badge's lower left corner at the middle of the button, so it grows up and to
        // the right over the icon. A count of 0 gives an empty view.
        const Pinned count{.left = side / 2, .bottom = side / 2, .child = CountBadge{button.count}};
        return Box{.width = side, .height = side, .child = Stack{{mark, count}}};
    };
    return Row{.children = {Pressable{.look = look,
                                      .radius = isRound ? side / 2 : theme.controlRadius,
                                      .spokenLabel = label,
                                      .tooltip = label,
                                      .isBusy = isBusy,
                                      .onTap = onTap,
                                      .content = content}}};
}

double IconOnlyButton::side(ButtonSize size, const Theme& theme) {
    // Small ones keep a side of 40 for fingers and shrink to 32 elsewhere.
    return size == ButtonSize::Medium ? theme.controlHeight : theme.isTouch ? 40 : 32;
}

View BottomActionButton::build(Context&) const {
    // A busyLabel that ends in "…" stays visible beside the ring; another one is covered by it.
    return AppButton{.label = isBusy ? busyLabel : label, .isBusy = isBusy, .isWide = true, .onTap = onTap};
}

View TotalActionBar::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // Unlike the other buttons, this one is dimmed while it is busy.
    const bool isEnabled = onTap && !isBusy;
    const QColor fill = isEnabled ? theme.accent : disabledFill(theme.accent, theme),
                 ink = isEnabled ? theme.onAccent : theme.mutedText;
    const View total = Column{
        .along = Along::Center,
        .children = {
            Text{amount, {.size = theme.text.large, .weight = 700, .color = ink, .lineHeight = 1.2, .shrinks = true}},
            Text{caption, {.size = theme.text.extraSmall, .color = ink, .maxLines = 1}}}};
    const View action = Box{
        .padding = {gap8, 0},
        .fill = faded(Qt::black, 0.149),
        .radius = {0, theme.cardRadius, theme.cardRadius, 0},
        .child = Aligned{
            .child = Text{
                isBusy ? "Un instant…" : label,
                {.size = theme.text.small, .weight = 600, .color = ink, .maxLines = 2, .align = TextAlign::Center}}}};
    // The amount gets four parts of the width and the action three: of 350 that is 200 and 150.
    // The spoken label keeps the action's name even while the bar shows "Un instant…".
    const View bar =
        Tap{.onTap = actionIf(isEnabled, onTap),
            .spokenLabel = label + " - " + amount,
            .hidesChildText = true,
            .tints = strongTints(theme.foreground),
            .radius = theme.cardRadius,
            .child = Row{.across = Across::Stretch,
                         .children = {Expanded{Box{.padding = {gap16, 0}, .child = total}, 4}, Expanded{action, 3}}}};
    return Box{
        .height = 60, .fill = fill, .radius = theme.cardRadius, .child = Provide<FocusLine>{{theme.foreground}, bar}};
}

std::vector<View> buildFormActions(const FormActions& actions) {
    // Without a total an empty view holds its place, so the two buttons keep their positions in
    // the list.
    return {actions.total.isEmpty() ? View{} : SpokenSum{Spoken{"Total", false, Text{actions.total, {.weight = 600}}}},
            AppButton{.label = "Annuler", .look = ButtonLook::Outline, .onTap = actions.onCancel},
            AppButton{.label = actions.label, .isBusy = actions.isBusy, .onTap = actions.onSave}};
}
