/*
 * Builds the frames of screens: headers, scrolling bodies, feet, and columns that depend on the
 * room. TitledSection picks a frame for a dialog, a narrow window or a wide one, and RecordPage
 * arranges a record on top of that. Frames and bodies don't call each other: a frame provides a
 * ContentLayout through the context, and the PageBody somewhere within reads its margins and width
 * from it. CoveredBelow travels the same way and tells how much of the bottom is covered; each
 * frame either adds that height to its padding or takes it up itself, so that it counts once.
 */
#include "app/kit/page_layout.h"

#include "app/core/navigation.h"
#include "app/kit/figures.h"
#include "app/kit/form_sheet.h"
#include "app/kit/round_button.h"
#include "app/kit/theme.h"
#include "engine/views/lasting.h"
#include "engine/views/stage.h"

namespace {

View backButton(const std::function<void()>& onBack) {
    return IconOnlyButton{.icon = "arrow-left", .label = "Retour", .onTap = onBack};
}

// The area that the frame of a page gives to its content.
struct ContentLayout {
    // The defaults are for a body whose frame provides no layout, as TitledSection does in a
    // narrow window.
    double margin = gap16, maxWidth = 0;
    double below = gap24;
    Qt::Edges cuts = Qt::TopEdge;  // where a line tells that the content goes on
    bool operator==(const ContentLayout&) const = default;
};
// HeaderPage takes these 4 off the padding under its header and PageBody adds them inside its
// scroll area, so the distance between the two stays gap16.
constexpr double aboveContent = gap4;  // the halo of a first field isn't cut

// Centres the content and limits its width; with a maxWidth of 0 the limit is a width that no page
// reaches. On a page 1500 wide with margins of 24, 1452 are left, so content of at most 1200 has
// 126 more on either side.
View capped(const View& content, const ContentLayout& layout) {
    return Row{.along = Along::Center,
               .children = {Box{.width = layout.maxWidth > 0 ? layout.maxWidth : 1e9, .child = content}}};
}

View secondary(const QString& text, const Theme& theme) {
    if (text.isEmpty()) return {};
    return Text{text, {.color = theme.mutedText, .maxLines = 2}};
}

View stacked(std::vector<View> sections) {
    if (sections.empty()) return {};
    return Column{.gap = gap16, .children = std::move(sections)};
}

// Decides by the room the content really gets, not by the window. From 780 on the summary stands
// at the right: 780 less 320 for it and 24 for the gap leaves 436 to the sections. Below that it
// comes first, above them.
View besideSummary(const RecordPage& page) {
    if (page.summary.empty()) return stacked(page.sections);
    return Measured{
        [summary = stacked(page.summary), sections = stacked(page.sections)](Context&, QSizeF room) -> View {
            constexpr double enoughForTwo = 780, summaryWidth = 320;
            if (room.width() < enoughForTwo) return stacked({summary, sections});
            // Only the narrow column asks the figures for their column layout; stacked above the
            // sections, the summary keeps the layout it has from outside.
            const View column = Provide<FigureLayout>{{.isColumn = true}, summary};
            return Row{.gap = gap24,
                       .across = Across::Start,
                       .children = {Expanded{sections}, Box{.width = summaryWidth, .child = column}}};
        }};
}

}  // namespace

// Takes lineHeight as a height, not as the factor that a text style has; PageHeader multiplies by
// the text size before it calls this.
View backBesideTitle(const std::function<void()>& onBack, double lineHeight, const Theme& theme) {
    if (!onBack) return {};
    const double side = IconOnlyButton::side(ButtonSize::Medium, theme), besideArrow = theme.isTouch ? 14 : 10;
    // The negative left padding pulls the button out, so that its arrow and not its edge lines up
    // with what is below. The top padding centres it on the line: with a line of 36 and a button
    // of 40 it is -2, and the button begins 2 above the text.
    return Box{.padding = {-besideArrow, (lineHeight - side) / 2, 0, 0}, .child = backButton(onBack)};
}

View PageHeader::build(Context& context) const {
    const Theme& theme = themeOf(context);
    constexpr double lineHeight = 1.2;
    const View heading = Text{title,
                              {.size = theme.text.gigantic,
                               .weight = 700,
                               .maxLines = onBack ? 2 : 1,
                               .lineHeight = lineHeight,
                               .letterSpacing = -0.75}};
    const View back = backBesideTitle(onBack, lineHeight * theme.text.gigantic, theme);
    const bool isWide = isWideLayout(context);
    // Made once and placed once: beside the title in a wide window, under the whole header in a
    // narrow one.
    const View shownActions = actions.empty() ? View{} : Wrap{.gap = gap8, .rowGap = gap8, .children = actions};
    const View titleRow =
        Row{.gap = gap12, .across = Across::Start, .children = {Expanded{heading}, isWide ? shownActions : View{}}};
    const Column texts{.gap = 2, .children = {titleRow, secondary(subtitle, theme)}};
    const View first = Row{.gap = gap12, .across = Across::Start, .children = {back, Expanded{texts}}};
    return Column{.gap = gap12, .children = {first, isWide ? View{} : shownActions}};
}

View ScrollPage::build(Context& context) const {
    Column column{.gap = gap, .children = {header}};
    column.children.insert(column.children.end(), sections.begin(), sections.end());
    // What covers the bottom is added to the margin, so the last section can be scrolled clear of
    // it.
    const double below = pageMargin + context.find<CoveredBelow>().height;
    return Box{.fill = themeOf(context).background,
               .child = Scroll{.control = control,
                               .onNearEnd = onNearEnd,
                               .child = Box{.padding = {pageMargin, gap16, pageMargin, below}, .child = column}}};
}

View HeaderPage::build(Context& context) const {
    const Theme& theme = themeOf(context);
    // Header, foot and body share this one layout, which keeps their edges in line at every width.
    const ContentLayout layout{pageMargin, maxWidth, pageMargin};
    const View foot = !footer ? View{}
                              : Box{.padding = {pageMargin, gap12},
                                    .border = {theme.hairline, 1, Qt::TopEdge},
                                    .child = capped(footer, layout)};
    return Box{.fill = theme.background,
               .child = Column{.children = {Box{.padding = {pageMargin, gap16, pageMargin, gap16 - aboveContent},
                                                .child = capped(header, layout)},
                                            Expanded{Provide<ContentLayout>{layout, body}}, foot}}};
}

View FootedPage::build(Context& context) const {
    // Without a foot the body still sees the CoveredBelow from outside and has to leave room for
    // it itself.
    if (!foot) return Column{.children = {Expanded{body}}};
    const Theme& theme = themeOf(context);
    const Box framed{
        .padding = {gap16, gap12}, .fill = theme.background, .border = {theme.hairline, 1, Qt::TopEdge}, .child = foot};
    // With a foot, this empty strip holds the foot above what covers the bottom. The body is
    // therefore given a fresh CoveredBelow; with the outer one it would leave the same room a
    // second time.
    const Box covered{.height = context.find<CoveredBelow>().height};
    return Column{.children = {Expanded{Provide<CoveredBelow>{{}, body}}, framed, covered}};
}

View PageBody::build(Context& context) const {
    ContentLayout layout = context.find<ContentLayout>();
    // Only a narrow window adds the covered height here. Inside a FootedPage with a foot the value
    // has been reset, so nothing is added twice.
    if (!isWideLayout(context)) layout.below += context.find<CoveredBelow>().height;
    // The margins are inside the scroll area and the width limit is inside the margins, so the
    // scroll area itself spans the page however narrow its content is.
    const Scroll body{.onNearEnd = onNearEnd,
                      .cut = {themeOf(context).hairline, 1, layout.cuts},
                      .child = Box{.padding = {layout.margin, aboveContent, layout.margin, layout.below},
                                   .child = capped(child, layout)}};
    return lasting("contenu", body);
}

View TitledSection::build(Context& context) const {
    // Asked before the width, since a dialog keeps its own frame in a wide window too. It leaves
    // out onBack, bottom and maxWidth, and draws a line at both edges because its content scrolls
    // between a head and a foot.
    if (context.find<PageFrame>().isInDialog) {
        const ContentLayout layout{.margin = 20, .cuts = Qt::TopEdge | Qt::BottomEdge};
        return Column{.children = {SheetHeader{title, subtitle}, Shrinking{Provide<ContentLayout>{layout, body}},
                                   SheetFoot{actions}}};
    }
    // Captures the context by value, as the arrow is tapped long after this build has returned.
    const std::function<void()> leave = [context] { popOrGoDashboard(context); };
    const auto& back = onBack ? onBack : leave;
    if (!isWideLayout(context))
        return Column{.children = {ScreenTopBar{.title = title, .onBack = back}, Expanded{FootedPage{body, bottom}}}};
    // A wide page shows the arrow only with an onBack of its own or a page to go back to. The
    // narrow bar above always has one, and leave then decides where it leads.
    return HeaderPage{.header = PageHeader{title, subtitle, onBack || canPop(context) ? back : nullptr, actions},
                      .body = body,
                      .maxWidth = maxWidth};
}

View RecordPage::build(Context& context) const {
    // In a wide window the record's actions go to the footer, outside the scrolling body. In a
    // narrow one they become buttons of full width after the last section and scroll with it,
    // while the frame is left to TitledSection.
    if (isWideLayout(context))
        return HeaderPage{
            .header =
                PageHeader{.title = title, .onBack = [context] { popOrGoDashboard(context); }, .actions = actions},
            .body = PageBody{besideSummary(*this)},
            .footer = recordActions.empty()
                          ? View{}
                          : Wrap{.gap = gap8, .rowGap = gap8, .children = keepingFocus(buttonsFor(recordActions))},
            .maxWidth = widestPage};
    Column below{.gap = gap8};
    for (AppButton& button : buttonsFor(recordActions)) {
        button.isWide = true;
        below.children.push_back(std::move(button));
    }
    const View content = stacked({stacked(summary), stacked(sections), recordActions.empty() ? View{} : below});
    return TitledSection{.title = title, .body = PageBody{content}, .bottom = bottom};
}

View ScreenTopBar::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const bool isIos = theme.look == Look::Ios;
    const View texts = Column{
        .across = isIos ? Across::Center : Across::Stretch,
        .children = {Text{title, {.size = isIos ? 17 : theme.text.large, .weight = 600, .maxLines = 1}},
                     subtitle.isEmpty()
                         ? View{}
                         : Text{subtitle, {.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1}}}};
    // On iOS the title is centred between the two ends of the bar, so the right end gets at least
    // the width of the back button. If that is 44, both ends take 44 and the title is in the
    // middle; actions wider than this move it to the left. Without a back button nothing has to be
    // balanced.
    const double besideTitle = isIos && onBack ? IconOnlyButton::side(ButtonSize::Medium, theme) : 0;
    return Box{.height = 56,
               .padding = {onBack ? gap4 : gap16, 0, gap4, 0},
               .child = Row{.gap = gap4,
                            .children = {onBack ? backButton(onBack) : View{}, Expanded{texts},
                                         Box{.minWidth = besideTitle,
                                             .child = Row{.children = {Row{.children = actions}, BarButton{}}}}}}};
}

View SectionTitleRow::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const TextStyle linkStyle{.size = theme.text.small, .weight = 500, .color = theme.mutedText};
    const Row label{.gap = gap4, .children = {Text{linkLabel, linkStyle}, Icon{"chevron-right", 16, theme.mutedText}}};
    // The visible link says only "Voir tout", the same in each section. Spoken, it has the title
    // too, as in "Voir tout : Ventes", and the child's text is hidden so that it isn't read a
    // second time.
    const View link = !onLink ? View{}
                              : tappableText({.onTap = onLink,
                                              .spokenLabel = linkLabel + " : " + title,
                                              .hidesChildText = true,
                                              .radius = theme.controlRadius,
                                              .child = Box{.padding = {0, gap4}, .child = label}});
    return Box{
        .minHeight = 40,  // the same with and without a link
        .padding = {0, 0, 0, gap12},
        .child =
            Row{.gap = gap12,
                .children = {Expanded{Text{title, {.size = theme.text.large, .weight = 600, .maxLines = 1}}}, link}}};
}

View PageSection::build(Context&) const { return Column{.children = {heading, content}}; }

View SheetSectionCaption::build(Context& context) const {
    const Theme& theme = themeOf(context);
    return Box{.padding = {gap16, 0, gap16, gap8},  // as the rows below
               .child = Text{text, {.size = theme.text.small, .color = theme.mutedText}}};
}

View SectionCaption::build(Context& context) const {
    const Theme& theme = themeOf(context);
    return Text{
        text.toUpper(),
        {.size = theme.text.extraSmall, .weight = 600, .color = theme.mutedText, .maxLines = 2, .letterSpacing = 0.5}};
}

View ResponsiveColumns::build(Context&) const {
    // The columns are copied into the function, because it runs when the room is known, after
    // build has returned.
    return Measured{[columns = *this](Context&, QSizeF room) -> View {
        constexpr double narrow = 640;
        std::vector<View> children;
        // Named by position before the arrangement is chosen, so a child is "colonne 0" whether it
        // stands beside the others or above them. Reordering the children gives them other names.
        for (const View& child : columns.children)
            children.push_back(lasting(QString{"colonne %1"}.arg(children.size()), child));
        if (room.width() < narrow) return Column{.gap = gap16, .children = children};
        Row row{.gap = gap16, .across = columns.haveEqualHeights ? Across::Stretch : Across::Start};
        // Shares are read by position: when there are some, there must be one for each child. With
        // shares of 2 and 1 and 916 of room, the gap takes 16 and the columns get 600 and 300.
        for (size_t i = 0; i < children.size(); ++i)
            row.children.push_back(Expanded{children[i], columns.shares.empty() ? 1 : columns.shares[i]});
        return row;
    }};
}
