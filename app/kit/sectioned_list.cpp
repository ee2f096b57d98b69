/*
 * Builds a scrolling page of cards, each under a heading that sticks while its rows pass.
 * SectionedList puts a message about the load, if one is due, between the header and the sections,
 * and sectionView turns each section into a heading and a card that asks for its rows by index.
 * The bottom padding takes in what floats over the page.
 */
#include "app/kit/sectioned_list.h"

#include "app/kit/loading_effects.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"

namespace {

constexpr double margin = 24;

struct SectionHead {
    QString title;
    int count;
    bool operator==(const SectionHead&) const = default;
    View build(Context& context) const;
};

View SectionHead::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const TextStyle titleStyle{
        .size = theme.text.extraSmall, .weight = 600, .color = theme.mutedText, .maxLines = 1, .letterSpacing = 0.4};
    const TextStyle countStyle{.size = theme.text.extraSmall, .color = theme.mutedText};
    // The fill is needed: rows scroll beneath the heading and would show through it.
    return Box{.height = 34,
               .fill = theme.background,
               .child = Row{.gap = gap8,
                            .children = {Shrinking{Text{title.toUpper(), titleStyle}},
                                         Text{QString::number(count), countStyle}}}};
}

View sectionView(const ListSection& section, const Theme& theme) {
    // Holds a copy of the section, because the list calls this for rows after sectionView has
    // returned.
    const auto row = [section](int i) { return groupedRow(section.row(i), i, section.count); };
    const View card = Box{.padding = 1,
                          .fill = theme.card,
                          .border = {theme.hairline},
                          .radius = theme.cardRadius,
                          .child = LazyColumn{.count = section.count, .row = row}};
    // The title serves as the key, so the titles within one list should differ.
    return keyed(section.title, StickyHeader{SectionHead{section.title, section.count}, card});
}

}  // namespace

View SectionedList::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const double side = theme.isTouch ? gap16 : margin;
    Column content{.gap = gap12, .children = {header}};
    // An error goes before loading, and the empty message needs neither of them and no sections.
    // Sections are added in any case: if loading fails with two sections at hand, the failure
    // stands above both.
    if (!state.error.isEmpty())
        content.children.push_back(loadFailure(state.error, onRetry));
    else if (state.isLoading)
        content.children.push_back(ListSkeleton{});
    else if (sections.empty())
        content.children.push_back(empty);
    for (const ListSection& section : sections) content.children.push_back(sectionView(section, theme));
    if (!sections.empty()) content.children.push_back(footer);

    const double above = theme.isTouch ? gap16 : gap4;  // a page's head has its own gap
    // Under a CornerButton that floats, with nothing else covered, this is 24 + 88 = 112.
    const double below = margin + context.find<CoveredBelow>().height;
    const View list = Scroll{
        .onNearEnd = onNearEnd,
        .child = Box{.padding = {side, above, side, below},
                     .child = Row{.along = Along::Center, .children = {Box{.width = widestPage, .child = content}}}}};
    return Box{.fill = theme.background, .child = list};
}
