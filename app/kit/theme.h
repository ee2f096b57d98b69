#pragma once

#include "engine/views/icon.h"
#include "engine/views/layout.h"
#include "engine/views/tap.h"
#include "engine/views/text.h"

// The colours, text sizes and measures that every screen is drawn with. Parts take them from here, never as fixed
// values, so that light, dark and a shop's own colour reach everything at once.

struct AccentPalette {  // six colours apart from the shop's own, for marks, figures and states
    QColor sky, violet, orange, emerald, amber, rose;
    bool operator==(const AccentPalette&) const = default;
};

enum class Look { Tolvi, Ios };

struct Theme {
    bool isDark = false;
    bool isTouch = false;  // narrow windows: larger targets and texts
    Look look = Look::Tolvi;

    QColor barrier;  // dims what lies behind a dialog
    QColor background, foreground;
    QColor accent, onAccent;
    QColor secondary, onSecondary;
    QColor muted, mutedText;
    QColor destructive, onDestructive;
    QColor card;
    QColor field, fieldBorder;  // what is typed into
    QColor border;              // around buttons, between areas
    QColor hairline;            // around cards, between rows
    TapTints tapTints;
    AccentPalette accents;

    QString family;
    struct Sizes {
        double extraSmall = 12, small = 14, base = 14, large = 16, extraLarge = 20, huge = 24, gigantic = 30;
        bool operator==(const Sizes&) const = default;
    } text;
    double controlHeight = 36;  // 48 where touched
    double controlRadius = 8, cardRadius = 12, dialogRadius = 8;

    bool operator==(const Theme&) const = default;
};

// The theme a part stands in.
const Theme& themeOf(const Context& context);

// Windows this wide show tables and dialogs, narrower ones lists and sheets.
inline constexpr double wideLayoutBreakpoint = 900;
bool isWideLayout(const Context& context);  // the part is built again when the window changes sides

// Shows a child in a theme: its colours and its typeface, also in fields, scroll bars and tooltips.
View withTheme(const Theme& theme, View child);

// The wide look never follows the iOS style. A brand colour becomes the accent, made readable on the background.
const Theme& chooseTheme(bool isDark, bool isWide, std::optional<QColor> brandColor = {}, Look look = Look::Tolvi);

std::optional<QColor> parseBrandColor(const QString& text);  // "#1a2b3c"
double contrastRatio(const QColor& one, const QColor& other);
struct AccessibleAccent {
    QColor accent, onAccent;
};
AccessibleAccent pickAccessibleAccent(const QColor& color, const QColor& background);
QColor readableOn(const QColor& background, QColor color);  // as much darker or lighter as small texts in it need

// A surface with a breath of a colour, and that colour as texts on it need it.
struct Tinted {
    QColor fill, ink;
};
Tinted tinted(const QColor& color, const QColor& surface, double breath = 0.1);

QColor faded(QColor color, double opacity);                             // a tint, to lie on any surface
TapTints strongTints(const QColor& ink);                                // for buttons, on any surface
QColor mixed(const QColor& over, const QColor& under, double opacity);  // the same tint, opaque

// The spacing steps between parts.
inline constexpr double gap4 = 4, gap8 = 8, gap12 = 12, gap16 = 16, gap24 = 24;
