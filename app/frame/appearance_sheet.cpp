/*
 * Builds a sheet with two groups of tiles, one for brightness and one for style, and shows it.
 * Each group marks the value in force; a tap closes the sheet and hands the new value to the
 * setter that came with the group. The texts of the tiles come from one overload per enumeration,
 * and labelOf lends the brightness labels to callers outside.
 */
#include "app/frame/frame_parts.h"

#include "app/core/preferences.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"

namespace {

struct ChoiceTexts {
    QString label, line;
};

// Dark leaves the switch by its break and gets the return below it, so the function returns a text
// on every path.
ChoiceTexts choiceTexts(ModeTheme mode) {
    switch (mode) {
        case ModeTheme::systeme: return {"Comme le système", "Suit le réglage de l’appareil"};
        case ModeTheme::clair: return {"Clair", "Toujours en clair"};
        case ModeTheme::sombre: break;
    }
    return {"Sombre", "Toujours en sombre"};
}

ChoiceTexts choiceTexts(StyleInterface style) {
    if (style == StyleInterface::ios) return {"iOS", "Verre et arrondis, comme sur iPhone"};
    return {"Tolvi", "Épuré, comme le site"};
}

// One template serves both enumerations: the type of the current value selects the members to
// list, the overload of choiceTexts and the setter. A new enumeration needs its own choiceTexts.
template <class Choice>
View section(const Context& context, const QString& title, Choice current, void (*choose)(const Providers&, Choice)) {
    TileGroup group;
    for (const Choice each : membersOf<Choice>()) {
        const auto [label, line] = choiceTexts(each);
        // The lambda outlives this call, so it holds copies of the context, the setter and the
        // member.
        group.tiles.push_back(ActionTile{.title = label, .subtitle = line, .isChosen = each == current, .onTap = [=] {
                                             closeOverlay(context);
                                             choose(context, each);
                                         }});
    }
    return Column{.children = {SheetSectionCaption{title}, group}};
}

struct AppearanceSheet {
    View build(Context& context) const {
        const View brightness = section(context, "Luminosité", currentThemeMode(context), setThemeMode);
        const View style = section(context, "Style", currentInterfaceStyle(context), setInterfaceStyle);
        const Theme& theme = themeOf(context);
        // In a wide window a new style changes nothing that can be seen, so this line explains it
        // there; a narrow window gets an empty view in its place.
        const View where = Box{.padding = {gap16, gap8, gap16, 0},
                               .child = Text{"Le style ne se voit que dans une fenêtre étroite.",
                                             {.size = theme.text.small, .color = theme.mutedText}}};
        const View styles = Column{.children = {style, isWideLayout(context) ? where : View{}}};
        const View sections = Column{.gap = gap16, .children = {brightness, styles}};
        return Column{.children = {SheetHeader{"Apparence"},
                                   Shrinking{Scroll{.child = Box{.padding = {20, 0, 20, 20}, .child = sections}}}}};
    }
};

}  // namespace

Task<void> showAppearanceSheet(Context from) {
    co_await showAdaptiveSheet<Nothing>(std::move(from), AppearanceSheet{});
}

QString labelOf(ModeTheme mode) { return choiceTexts(mode).label; }
