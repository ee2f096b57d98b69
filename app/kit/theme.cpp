/*
 * Builds the colour and size sets that screens draw with and hands them down the view tree.
 * chooseTheme starts from a fixed table for the product or the iOS look, corrects its contrast,
 * enlarges it for touch, fits a brand colour and caches the result. withTheme provides such a
 * theme to a subtree, and themeOf reads it there. The contrast corrections rest on luminance and
 * contrastRatio.
 */
#include "app/kit/theme.h"

#include <cmath>
#include <map>
#include <QRegularExpression>

#include "engine/views/field.h"
#include "engine/views/scroll.h"
#include "engine/views/tooltip.h"

namespace {

constexpr AccentPalette lightAccents() {
    return {QColor{0x03, 0x69, 0xA1}, QColor{0x6D, 0x28, 0xD9}, QColor{0xEA, 0x58, 0x0C},
            QColor{0x04, 0x78, 0x57}, QColor{0xB4, 0x53, 0x09}, QColor{0xE1, 0x1D, 0x48}};
}

constexpr AccentPalette darkAccents() {
    return {QColor{0x0E, 0xA5, 0xE9}, QColor{0xA7, 0x8B, 0xFA}, QColor{0xFB, 0x92, 0x3C},
            QColor{0x34, 0xD3, 0x99}, QColor{0xF5, 0x9E, 0x0B}, QColor{0xFB, 0x71, 0x85}};
}

// Leaves onDestructive unset; makeReadable fills it, so a theme from here isn't complete before
// that.
Theme productTheme(bool isDark) {
    Theme theme;
    theme.isDark = isDark;
    theme.family = "Outfit";
    if (isDark) {
        theme.barrier = "#7A000000";
        theme.background = "#121212";
        theme.foreground = "#E2E8F0";
        theme.accent = "#48C990";
        theme.onAccent = "#0E1913";
        theme.secondary = theme.muted = "#1F1F1F";
        theme.onSecondary = "#EDEDED";
        theme.mutedText = "#A2A2A2";
        theme.destructive = "#E5573F";
        theme.card = "#171717";
        theme.field = "#1C1C1C";
        theme.fieldBorder = "#6A6A6A";
        theme.border = "#292929";
        theme.hairline = faded("#E2E8F0", 0.1);
        theme.accents = darkAccents();
    } else {
        theme.barrier = "#33000000";
        theme.background = theme.card = "#FCFCFC";
        theme.foreground = "#171717";
        theme.accent = "#008858";
        theme.onAccent = "#FCFCFC";
        theme.secondary = theme.muted = "#EDEDED";
        theme.onSecondary = "#202020";
        theme.mutedText = "#737373";
        theme.destructive = "#CA3214";
        theme.field = "#FFFFFF";
        theme.fieldBorder = "#919191";
        theme.border = "#DFDFDF";
        theme.hairline = faded("#171717", 0.1);
        theme.accents = lightAccents();
    }
    // Made from the foreground, so this has to follow the branches that set it.
    theme.tapTints = {faded(theme.foreground, 0.05), faded(theme.foreground, 0.1)};
    return theme;
}

Theme iosTheme(bool isDark) {
    Theme theme = productTheme(isDark);
    theme.look = Look::Ios;
    theme.family = "Inter";
    theme.background = isDark ? "#000000" : "#F2F2F7";
    theme.foreground = isDark ? "#FFFFFF" : "#000000";
    theme.muted = isDark ? "#2C2C2E" : "#EEEEEF";
    theme.secondary = isDark ? theme.muted : "#E3E3E8";  // buttons without a line stand out from pages by it
    theme.onSecondary = theme.foreground;
    theme.mutedText = isDark ? "#8D8D93" : "#8A8A8E";
    theme.destructive = isDark ? "#FF453A" : "#FF3B30";
    theme.card = isDark ? "#1C1C1E" : "#FFFFFF";
    if (!isDark) theme.fieldBorder = "#8A8A8E";
    theme.border = isDark ? "#38383A" : "#C6C6C8";
    theme.controlRadius = 14;
    theme.cardRadius = 26;
    theme.dialogRadius = 32;
    return theme;
}

// Small texts have to be readable on every surface.
void makeReadable(Theme& theme) {
    // Secondary is the surface closest to the muted text in lightness, so what is readable there
    // is readable on the page and the cards too. In the light product theme #737373 reaches about
    // 4.05 on #EDEDED, and one step darker gives about 4.7.
    theme.mutedText = readableOn(theme.secondary, theme.mutedText);
    const AccessibleAccent destructive = pickAccessibleAccent(theme.destructive, theme.card);
    theme.destructive = destructive.accent;
    theme.onDestructive = destructive.onAccent;
}

Theme touchable(Theme theme) {
    theme.isTouch = true;
    theme.text = {12, 14, 16, 18, 20, 24, 30};
    theme.controlHeight = 48;
    return theme;
}

// Relative luminance as WCAG defines it, from 0 for black to 1 for white. The channels are made
// linear before they are weighted; alpha plays no part.
double luminance(const QColor& color) {
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

}  // namespace

// Without a theme above, the background is invalid and the light wide theme stands in. It lives in
// chooseTheme's cache, so the reference stays valid.
const Theme& themeOf(const Context& context) {
    const Theme& theme = context.find<Theme>();
    return theme.background.isValid() ? theme : chooseTheme(false, true);
}

bool isWideLayout(const Context& context) { return !themeOf(context).isTouch; }

View withTheme(const Theme& theme, View child) {
    const TextDefaults text{.family = theme.family, .color = theme.foreground, .size = theme.text.base};
    child = Provide<ScrollBarLook>{{faded(theme.foreground, 0.14)}, std::move(child)};
    child = Provide<FieldLook>{{theme.mutedText, theme.accent, faded(theme.accent, 0.25)}, child};
    child = Provide<TooltipLook>{{{.size = theme.text.extraSmall, .color = theme.background}, theme.foreground}, child};
    child = Provide<TapTints>{theme.tapTints, child};
    return Provide<Theme>{theme, Provide<TextDefaults>{text, Provide<FocusLine>{{theme.accent, 2}, child}}};
}

// The reference stays valid while the program runs: entries are not removed, and a std::map
// doesn't move them when others are added.
const Theme& chooseTheme(bool isDark, bool isWide, std::optional<QColor> brandColor, Look look) {
    using Key = std::tuple<bool, bool, std::optional<QRgb>, Look>;
    static std::map<Key, Theme> themes;
    // Settled before the key is built, so both looks share one entry when wide.
    const Look used = isWide ? Look::Tolvi : look;
    const Key key{isDark, isWide, brandColor ? std::optional{brandColor->rgba()} : std::nullopt, used};
    if (const auto known = themes.find(key); known != themes.end()) return known->second;

    Theme theme = used == Look::Ios ? iosTheme(isDark) : productTheme(isDark);
    makeReadable(theme);
    if (!isWide) theme = touchable(theme);
    if (brandColor) {
        const bool hasMarks = isDark && used == Look::Ios;  // lighter than all else that it is written on
        // White at 7% over #2C2C2E gives about #3B3B3D. An accent light enough for that is
        // readable on the darker surfaces as well.
        const QColor surface = hasMarks ? mixed(theme.foreground, theme.muted, 0.07) : theme.background;
        const AccessibleAccent brand = pickAccessibleAccent(*brandColor, surface);
        theme.accent = brand.accent;
        theme.onAccent = brand.onAccent;
    }
    return themes.emplace(key, theme).first->second;
}

std::optional<QColor> parseBrandColor(const QString& text) {
    // \z also refuses a trailing line break, which $ would let through. The pattern keeps out
    // colour names and short forms that QColor itself would accept.
    static const QRegularExpression pattern{"^#[0-9a-fA-F]{6}\\z"};
    if (!pattern.match(text).hasMatch()) return std::nullopt;
    return QColor{text};
}

double contrastRatio(const QColor& one, const QColor& other) {
    // With braces std::minmax returns values; given the two temporaries directly it would return
    // references to them.
    const auto [darker, lighter] = std::minmax({luminance(one), luminance(other)});
    return (lighter + 0.05) / (darker + 0.05);
}

// Moves the lightness by 0.04 at a time, darker on light backgrounds and lighter on others, until
// the contrast is 4.5. A colour that has it already comes back unchanged, and after 20 steps the
// loop ends with what it has reached.
QColor readableOn(const QColor& background, QColor color) {
    constexpr double enough = 4.5, step = 0.04;
    constexpr int mostSteps = 20;
    const double direction = luminance(background) >= 0.5 ? -step : step;
    for (int i = 0; i < mostSteps && contrastRatio(color, background) < enough; ++i) {
        const double lightness = std::clamp(color.lightnessF() + direction, 0.0, 1.0);
        // Qt reports a hue of -1 for greys; 0 replaces it, and with no saturation the colour stays
        // grey.
        color =
            QColor::fromHslF(std::max(0.0f, color.hslHueF()), color.hslSaturationF(), float(lightness), color.alphaF());
    }
    return color;
}

Tinted tinted(const QColor& color, const QColor& surface, double breath) {
    const QColor fill = mixed(color, surface, breath);
    // The ink is measured on a fill shifted by 5%, darker when light and lighter when dark, so
    // that it stays readable when the surface changes under the pointer.
    const QColor underPointer = mixed(luminance(fill) >= 0.5 ? Qt::black : Qt::white, fill, 0.05);
    return {fill, readableOn(underPointer, color)};
}

AccessibleAccent pickAccessibleAccent(const QColor& color, const QColor& background) {
    const QColor accent = readableOn(background, color), white{"#FFFFFF"}, nearBlack{"#111111"};
    // #CA3214 on #FCFCFC has about 5.1 and stays; white on it gives about 5.3 and near black about
    // 3.6, so white is taken.
    return {accent, contrastRatio(white, accent) >= contrastRatio(nearBlack, accent) ? white : nearBlack};
}

QColor faded(QColor color, double opacity) {
    color.setAlphaF(float(color.alphaF() * opacity));
    return color;
}

TapTints strongTints(const QColor& ink) { return {faded(ink, 0.12), faded(ink, 0.22)}; }

QColor mixed(const QColor& over, const QColor& under, double opacity) {
    // The alpha of both colours is ignored: 0.25 of 1.0 over 0.2 gives 0.4.
    const auto part = [opacity](double a, double b) { return float(a * opacity + b * (1 - opacity)); };
    return QColor::fromRgbF(part(over.redF(), under.redF()), part(over.greenF(), under.greenF()),
                            part(over.blueF(), under.blueF()));
}
