/*
 * Builds small marks from the theme's colours at the time of build(). AppBadge and BadgeRow share
 * tintsOf(), which derives a fill and a matching ink from one colour; an invalid QColor stands for
 * "no fill" or "no border" throughout. Marks with nothing to tell, such as a count below 1 or a
 * row without known badges, become an empty view.
 */
#include "app/kit/badges.h"

#include "app/kit/color_names.h"
#include "app/kit/theme.h"
#include "engine/views/motion.h"

namespace {

struct BadgeColors {
    QColor fill, ink, border;
};

BadgeColors tintsOf(const QColor& color, const Theme& theme) {
    const auto [fill, ink] = tinted(color, theme.card);
    return {fill, ink, {}};
}

BadgeColors colorsOf(const AppBadge& badge, const Theme& theme) {
    // A colour of its own wins over the variant, which then has no effect.
    if (badge.color.isValid()) return tintsOf(badge.color, theme);
    switch (badge.variant) {
        case BadgeVariant::Primaire: return {theme.accent, theme.onAccent, {}};
        case BadgeVariant::Destructif: return tintsOf(theme.destructive, theme);
        case BadgeVariant::Contour: return {{}, theme.foreground, theme.border};
        case BadgeVariant::Doux: return tintsOf(theme.accent, theme);
        // Shares the return below, which also serves a value outside the enum.
        case BadgeVariant::Secondaire: break;
    }
    return {theme.secondary, theme.onSecondary, {}};
}

struct KnownBadge {
    const char* icon;
    QColor color;
};

// Gives none for a code that isn't in the table, and BadgeRow then leaves that badge out.
std::optional<KnownBadge> knownBadge(const QString& code, const Theme& theme) {
    const AccentPalette& accents = theme.accents;
    // Built anew on each call because the colours belong to the theme. The icon names are
    // literals, so the pointers in the returned copy stay valid.
    const std::pair<const char*, KnownBadge> badges[] = {{"novice", {"user", theme.mutedText}},
                                                         {"valeur_sure", {"badge-check", accents.emerald}},
                                                         {"meilleur_vendeur", {"trophy", accents.amber}},
                                                         {"mon_fournisseur", {"handshake", accents.violet}},
                                                         {"vendeur_fiable", {"shield-check", accents.emerald}},
                                                         {"tres_actif", {"zap", theme.accent}}};
    for (const auto& [known, badge] : badges)
        if (code == known) return badge;
    return std::nullopt;
}

}  // namespace

View AppBadge::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const auto [fill, ink, border] = colorsOf(*this, theme);
    const View text =
        Text{label, {.size = theme.text.extraSmall, .weight = 500, .color = ink, .maxLines = 1, .lineHeight = 1}};
    return Shrinking{Row{
        .children = {Box{
            .height = 20,
            .padding = {gap8, 0},
            .fill = fill.isValid() ? QBrush{fill} : QBrush{},
            .border = {border},
            .radius = 10,
            .child = Row{.gap = gap4, .children = {icon.isEmpty() ? View{} : Icon{icon, 12, ink}, Shrinking{text}}}}}}};
}

View CountBadge::build(Context& context) const {
    if (count < 1) return {};
    const Theme& theme = themeOf(context);
    // Without a colour 9 is shown as "9" and 10 as "9+"; with one, 10 stays "10". The spoken label
    // has the whole number either way.
    const bool isWhole = color.isValid() || count < 10;
    const QColor fill = color.isValid() ? mixed(color, theme.card, 0.15) : theme.destructive;
    const TextStyle style{.size = 9,
                          .weight = 700,
                          .color = color.isValid() ? readableOn(fill, color) : theme.onDestructive,
                          .align = TextAlign::Center,
                          .lineHeight = 1.2};
    const View pill = Box{.minWidth = 18,
                          .padding = {5, 3},
                          .fill = fill,
                          .border = {theme.background, 2},
                          .radius = 9,
                          .child = Text{isWhole ? QString::number(count) : "9+", style}};
    // A curve value of 0 gives a scale of 0.6 and a value of 1 the full size; where the curve
    // passes 1, the pill is briefly larger than it ends.
    const Transition pop{.in = 260ms,
                         .look = [](double step) { return Layer{.scale = 0.6 + 0.4 * Curve::overshoot.at(step)}; }};
    // The count is the key, so another number counts as another view and appears with the
    // transition again. Under a constant key the text would just change.
    return Spoken{.label = QString::number(count),
                  .hidesChildText = true,
                  .child = Row{.children = {keyed(count, Appearing{.transition = pop, .child = pill})}}};
}

View BadgeRow::build(Context& context) const {
    constexpr size_t mostShown = 2;
    const Theme& theme = themeOf(context);
    Wrap row{.gap = gap4, .rowGap = gap4};
    for (const BadgeModel& badge : badges) {
        const auto known = knownBadge(badge.code, theme);
        // Unknown codes are passed over without using up a place: with an unknown one first, the
        // second and third badges are shown if both are known.
        if (!known || row.children.size() == mostShown) continue;
        const auto [fill, ink, border] = tintsOf(known->color, theme);
        const TextStyle style{.size = theme.text.extraSmall, .weight = 600, .color = ink, .maxLines = 1};
        row.children.push_back(Box{
            .maxWidth = 170,
            .padding = {6, 2},
            .fill = fill,
            .radius = 4,
            .child = Row{.gap = 3, .children = {Icon{known->icon, 11, ink}, Shrinking{Text{badge.libelle, style}}}}});
    }
    return row.children.empty() ? View{} : row;
}

View VerifiedMark::build(Context& context) const {
    return Spoken{.label = "Professionnel vérifié",
                  .child = Icon{"badge-check", size == Size::Entete ? 20.0 : 14.0, themeOf(context).accents.sky}};
}

View ColorSwatchDot::build(Context& context) const {
    // A name that isn't recognised leaves the dot unfilled, with just its outline.
    const auto color = colorFromName(colorName);
    return Box{.width = diameter,
               .height = diameter,
               .fill = color ? QBrush{*color} : QBrush{},
               .border = {faded(themeOf(context).foreground, 0.4)},  // white and black ones are seen, too
               .radius = diameter / 2};
}

// The border is outside and the tap surface inside with the same radius, so the tint of a press
// follows the outline.
View ItemPill::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View content =
        Box{.padding = {gap12, 6}, .child = Row{.gap = 6, .across = Across::Baseline, .children = texts}};
    return Row{.children = {Box{.border = {theme.border},
                                .radius = theme.controlRadius,
                                .child = Tap{.onTap = onTap, .radius = theme.controlRadius, .child = content}}}};
}

View PageDots::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const QColor strong = isOnPhoto ? QColor{Qt::white} : theme.accent;
    const QColor faint = isOnPhoto ? faded(Qt::white, 0.5) : theme.border;
    // The position glides from the old page to the new one, and the dots are drawn for each value
    // between. The closure copies the count, as it runs after build() has returned.
    const View dots = Eased<double>{
        double(current), [=, count = count](double now) -> View {
            Row row{.gap = gap4};
            for (int i = 0; i < count; ++i) {
                // Falls from 1 at the position itself to 0 one dot away. At 1.25 dot 1 has 0.75
                // and is 13.5 wide, dot 2 has 0.25 and is 8.5; together they keep the 22 of one
                // long and one short dot, so the row's width stays even during the move.
                const double nearness = std::max(0.0, 1 - std::abs(i - now));
                row.children.push_back(
                    Box{.width = 6 + 10 * nearness, .height = 6, .fill = mix(faint, strong, nearness), .radius = 3});
            }
            return row;
        }};
    const View ground = Box{.padding = {gap8, 6}, .fill = faded(Qt::black, 0.45), .radius = 9, .child = dots};
    // The dots have no text, so the position is told by spokenText alone.
    return Spoken{.label = spokenText, .hidesChildText = true, .child = isOnPhoto ? ground : dots};
}
