#pragma once

#include "app/records/account.h"
#include "engine/views/view.h"

// Small marks within rows, cards and headings.

enum class BadgeVariant { Secondaire, Primaire, Destructif, Contour, Doux };

// With a colour it is a tint of it.
struct AppBadge {
    QString label;
    QColor color = {};
    BadgeVariant variant = BadgeVariant::Secondaire;
    QString icon = {};
    bool operator==(const AppBadge&) const = default;
    View build(Context& context) const;
};

// How much is new or waiting; nothing below 1. It pops when the number changes. What is new calls in red, up to "9+";
// what only waits has a colour of its own and its whole number.
struct CountBadge {
    int count = 0;
    QColor color = {};
    bool operator==(const CountBadge&) const = default;
    View build(Context& context) const;
};

// The first two badges of a professional.
struct BadgeRow {
    std::vector<BadgeModel> badges;
    View build(Context& context) const;
};

struct VerifiedMark {
    enum class Size { Entete, Ligne } size = Size::Ligne;
    bool operator==(const VerifiedMark&) const = default;
    View build(Context& context) const;
};

// The colour of a device, from its French or its maker's name.
struct ColorSwatchDot {
    QString colorName;
    double diameter = 12;
    bool operator==(const ColorSwatchDot&) const = default;
    View build(Context& context) const;
};

// One model of a trend list with its figures.
struct ItemPill {
    std::vector<View> texts;
    std::function<void()> onTap = {};
    View build(Context& context) const;
};

// The position among pages, photos or steps.
struct PageDots {
    int count = 0, current = 0;
    QString spokenText;
    bool isOnPhoto = false;  // light, on a dark pill
    bool operator==(const PageDots&) const = default;
    View build(Context& context) const;
};
