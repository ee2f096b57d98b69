/*
 * Draws the frame of the entry pages: a green panel that presents the product, beside a centred
 * page with a heading, a form and a link. The frame fills that centred page from its own fields,
 * but the page also works alone and can hold a foot below its scrolling content. Both halves
 * measure their room before they settle their margins or gaps. Links go through one navigation
 * function, which first asks whether the open pages may be closed.
 */
#include <QPainter>

#include "app/account/entry_parts.h"
#include "app/kit/brand_marks.h"
#include "app/kit/screen.h"
#include "engine/views/spoken.h"

namespace {

// The width of the form's column, and the upper limit for the blocks of text in the panel.
constexpr double pageWidth = 448;

constexpr const char* features[] = {
    "Entrez votre stock en scannant l’IMEI de chaque boîte", "Encaissez une vente et envoyez la facture en un geste",
    "Suivez votre stock, vos IMEI et vos marges réelles", "Sachez qui vous doit quoi, et ce que vous devez"};

// A panel in the product's green, with its texts in `ink`.
struct WelcomePanel {
    QColor fill, ink;
    bool operator==(const WelcomePanel&) const = default;

    View build(Context& context) const {
        TextDefaults texts = context.find<TextDefaults>();
        // Only the colour changes in this copy, so the other text defaults still come from the
        // views around the panel.
        texts.color = ink;
        // The panel is copied into the lambda, which can run after build() has returned, when the
        // object behind `this` may be gone.
        const View content = Measured{[panel = *this](Context& context, QSizeF room) -> View {
            // A twelfth of the width, held between 40 and 80: a width of 600 gives 50, one of 300
            // gives 40 and one of 1200 gives 80.
            const double margin = std::clamp(room.width() / 12, 40.0, 80.0);
            return Box{
                .padding = margin,
                .child = Column{.along = Along::Spread,
                                .across = Across::Start,
                                .children = {panel.brand(context), panel.presentation(context), panel.audience()}}};
        }};
        // The discs come first in the stack, so the texts are drawn over them.
        const View all = Stack{{Pinned{0, 0, 0, 0, discs()}, content}};
        // Clipping is needed because the discs are centred on two corners, which puts three
        // quarters of each outside the panel.
        return Box{
            .fill = fill, .clips = true, .child = Provide<FocusLine>{{ink, 2}, Provide<TextDefaults>{texts, all}}};
    }

    View discs() const {
        const auto paint = [ink = ink](QPainter& painter, const QRectF& bounds) {
            const double height = bounds.height();
            painter.setPen(Qt::NoPen);
            painter.setBrush(faded(ink, 0.05));
            // This form of drawEllipse() takes a centre and two radii. At a height of 800 the two
            // discs have radii of 320 and 240, whatever the width.
            painter.drawEllipse(bounds.topRight(), 0.4 * height, 0.4 * height);
            painter.drawEllipse(bounds.bottomLeft(), 0.3 * height, 0.3 * height);
        };
        return Painted{.paint = paint, .inputs = {ink}};
    }

    View brand(const Context& context) const {
        const Theme& theme = themeOf(context);
        const auto paint = [ink = ink](QPainter& painter, const QRectF& bounds) {
            paintLogoMark(painter, bounds, ink);
        };
        const View mark = Painted{.size = {32, 32}, .paint = paint, .inputs = {ink}};
        const View name = Text{"Tolvi", {.size = theme.text.extraLarge, .weight = 600, .letterSpacing = -0.4}};
        return Row{.children = {Tap{.onTap = [context] { goToEntryPage(context, "/"); },
                                    .spokenLabel = "Accueil Tolvi",
                                    .hidesChildText = true,
                                    .takesFocus = false,  // the first Tab leads into the form
                                    .tints = TapTints{},
                                    .radius = theme.controlRadius,
                                    .child = Row{.gap = gap8, .children = {mark, name}}}}};
    }

    View presentation(const Context& context) const {
        const Theme::Sizes& sizes = themeOf(context).text;
        const TextStyle headline{.size = sizes.gigantic, .weight = 600, .lineHeight = 1.15, .letterSpacing = -0.5};
        Column lines{
            .gap = gap12,
        };
        for (const char* feature : features) lines.children.push_back(featureLine(feature));
        return Box{.maxWidth = pageWidth,
                   .child = Column{
                       .gap = gap16,
                       .across = Across::Start,
                       .children = {Text{"Le stock et les ventes des revendeurs de téléphones.", headline},
                                    Text{"Le carnet de commerce des professionnels de la téléphonie, en application.",
                                         {.size = sizes.large, .color = faded(ink, 0.9)}},
                                    Box{.padding = {0, gap8, 0, 0}, .child = lines}}}};
    }

    View featureLine(const QString& text) const {
        // The radius is half of the side, which turns the square into a disc behind the tick.
        const View mark = Box{.width = 20,
                              .height = 20,
                              .fill = faded(ink, 0.16),
                              .radius = 10,
                              .child = Aligned{.child = Icon{"check", 12}}};
        return Row{.gap = gap12, .across = Across::Start, .children = {mark, Expanded{Text{text}}}};
    }

    View audience() const {
        return Box{.maxWidth = pageWidth,
                   .child = Text{"Réservé aux professionnels. Aujourd’hui vous vendez, demain vous achetez : c’est le "
                                 "même compte.",
                                 {.color = faded(ink, 0.9)}}};
    }
};

// The green is deep enough for small texts to be read on it, and dimmed in the dark theme.
WelcomePanel welcomePanel(const Theme& theme) {
    // Fill and ink are chosen here as a pair, and the paler tones inside the panel are derived
    // from the ink. A change to one colour has to be judged together with the other.
    if (!theme.isDark) return {mixed(theme.accent, Qt::black, 0.85), theme.onAccent};
    return {mixed(chooseTheme(false, true).accent, theme.background, 0.45), theme.foreground};
}

View headingOf(const CentredPage& page, const Theme& theme) {
    // Without a title the subtitle and the back button are dropped too. A page can then put a
    // heading of its own among the children, as the setup page for Apple does.
    if (page.title.isEmpty()) return nullptr;
    const View subtitle = page.subtitle.isEmpty() ? View{} : Text{page.subtitle, {.color = theme.mutedText}};
    constexpr double lineHeight = 1.25;
    const TextStyle titleStyle{.size = theme.text.huge, .weight = 600, .lineHeight = lineHeight};
    const View texts = Column{.gap = gap4, .children = {PageTitle{Text{page.title, titleStyle}}, subtitle}};
    // The product is the height of one title line, so the button can be fitted to the first line
    // even when the title wraps. At a text size of 24 it is 30. The factor must stay the one used
    // in titleStyle.
    const View back = backBesideTitle(page.onBack, lineHeight * theme.text.huge, theme);
    return Row{.gap = gap4, .across = Across::Start, .children = {back, Expanded{texts}}};
}

}  // namespace

void goToEntryPage(const Context& from, const QString& path) {
    // When closing is refused, nothing happens here. The function handed over repeats the whole
    // step, question included, and owns copies of the context and the path so that it can be
    // called later.
    if (mayCloseAllPages(from, [from, path] { goToEntryPage(from, path); })) navigateTo(from, path);
}

View AuthPageFrame::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const TextStyle linkStyle{.weight = 500, .color = theme.accent};
    const auto follow = [context, path = linkPath] { goToEntryPage(context, path); };
    // Only the second run carries the action, so the prompt before the link does not react to a
    // tap.
    const View link = Paragraph{.runs = {{prompt + " "}, {linkLabel, linkStyle, follow}},
                                .style = {.color = theme.mutedText, .align = TextAlign::Center}};
    const CentredPage page{.title = title, .subtitle = subtitle, .children = {notice, form, link}};
    // The figures are shares of the width: of 1050 units, the panel gets 550 and the page 500.
    return Row{.across = Across::Stretch, .children = {Expanded{welcomePanel(theme), 11}, Expanded{page, 10}}};
}

View EntryHeading::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const TextStyle second{.color = theme.mutedText, .align = TextAlign::Center};
    return Column{
        .gap = gap8,
        .across = Across::Center,
        .children = {BrandMark{56}, Text{title, {.size = theme.text.huge, .weight = 700, .align = TextAlign::Center}},
                     text.isEmpty() ? View{} : Text{text, second}}};
}

View CentredPage::build(Context& context) const {
    // The heading goes into the same list as the children, so it scrolls with them and is spaced
    // by the same gap.
    std::vector<View> all{headingOf(*this, themeOf(context))};
    all.insert(all.end(), children.begin(), children.end());
    return Measured{[all, foot = foot](Context& context, QSizeF room) -> View {
        // The gap grows with the height in three steps: gap8 below 460, gap16 from 460 to just
        // under 640, and gap24 from 640 on.
        const double gap = room.height() < 460 ? gap8 : room.height() < 640 ? gap16 : gap24;
        // Used for the content and for the foot, so that both have the same width and their edges
        // line up.
        const auto centred = [](const Insets& padding, View child) -> View {
            return Column{.across = Across::Center,
                          .children = {Box{.width = pageWidth, .padding = padding, .child = std::move(child)}}};
        };
        // Half of the gap, but never less than gap8, so that the lowest windows keep some room
        // too.
        const double aboveFoot = std::max(gap8, gap / 2);  // this stays free when the page scrolls
        const Column page{.gap = gap, .children = all};
        const Insets around{gap24, gap, gap24, foot ? aboveFoot : gap};
        // The line at the lower edge marks where the content is cut off above the foot. Without a
        // foot there is no edge to mark.
        const Scroll content{.cut = {themeOf(context).hairline, 1, foot ? Qt::BottomEdge : Qt::Edges{}},
                             .child = centred(around, page)};
        // The chosen gap is provided to the views below, which cannot derive it from their own
        // height. Only the scrolling part may shrink, so in a low window the content scrolls and
        // the foot stays in view.
        return Provide<PageGap>{
            {gap},
            Column{.along = Along::Center,
                   .children = {Shrinking{content}, foot ? centred({gap24, aboveFoot, gap24, gap}, foot) : View{}}}};
    }};
}
