#pragma once

#include "app/kit/actions.h"
#include "engine/views/scroll.h"

// The frame of a screen: what stands at its top, how its content is placed, and how that content is divided.

struct PageHeader {
    QString title, subtitle = {};
    std::function<void()> onBack = {};
    std::vector<View> actions = {};
    View build(Context& context) const;
};

// The arrow stands in the middle of the title's first line, above the left edge of what is below.
View backBesideTitle(const std::function<void()>& onBack, double lineHeight, const Theme& theme);

// Scrolls as a whole.
struct ScrollPage {
    View header;
    std::vector<View> sections;
    double gap = 16;
    std::optional<ScrollControl> control = {};
    std::function<void()> onNearEnd = {};  // time to load more
    View build(Context& context) const;
};

inline constexpr double pageMargin = 24;
inline constexpr double widestPage = 1200;    // of what isn't a table
inline constexpr double readableWidth = 720;  // of what is read or filled in from top to bottom

// The header stays; the body has the height that is left.
struct HeaderPage {
    View header;
    View body;            // a PageBody, or what stands in the middle while there is none
    View footer = {};     // under a line
    double maxWidth = 0;  // what is narrower than its page stands in the middle; as wide as the page when 0
    View build(Context& context) const;
};

// A narrow page with a foot that stays in sight.
struct FootedPage {
    View body, foot;
    View build(Context& context) const;
};

// The content of a page with a header, as wide as that. It scrolls wherever the pointer is, with the bar at the edge.
struct PageBody {
    View child;
    std::function<void()> onNearEnd = {};  // time to load more
    View build(Context& context) const;
};

// The same content as a page of its own or within a dialog, where its actions stand at the foot. A narrow window shows
// the bottom instead of the actions.
struct TitledSection {
    QString title, subtitle = {};
    std::function<void()> onBack = {};  // instead of leaving the page
    std::vector<View> actions = {};
    View body;
    View bottom = {};
    double maxWidth = widestPage;
    View build(Context& context) const;
};
struct PageFrame {
    bool isInDialog = false;  // provided by the dialog
    bool operator==(const PageFrame&) const = default;
};

// One record: its facts, and the actions that are possible. In a wide window the actions stay in sight, at the foot.
struct RecordPage {
    QString title;
    std::vector<View> actions = {};  // as in TitledSection, as is the bottom
    std::vector<View> summary = {};  // who it is about and what it amounts to: beside the sections, where there is room
    std::vector<View> sections;
    std::vector<Action> recordActions = {};
    View bottom = {};
    View build(Context& context) const;
};

// The top of a screen in a narrow window.
struct ScreenTopBar {
    QString title, subtitle = {};
    std::function<void()> onBack = {};
    std::vector<View> actions = {};
    View build(Context& context) const;
};

struct SectionTitleRow {
    QString title;
    QString linkLabel = "Voir tout";
    std::function<void()> onLink = {};
    View build(Context& context) const;
};

struct PageSection {
    SectionTitleRow heading;
    View content;
    View build(Context& context) const;
};

// Above a group within a sheet.
struct SheetSectionCaption {
    QString text;
    bool operator==(const SheetSectionCaption&) const = default;
    View build(Context& context) const;
};

// The same in small capitals, where there is no room for a heading.
struct SectionCaption {
    QString text;
    bool operator==(const SectionCaption&) const = default;
    View build(Context& context) const;
};

// Side by side, or one below the other in a narrow window.
struct ResponsiveColumns {
    std::vector<double> shares = {};  // equal when left out
    bool haveEqualHeights = false;
    std::vector<View> children;
    View build(Context& context) const;
};
