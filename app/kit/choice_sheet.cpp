/*
 * Shows a list of choices as tiles in a sheet, and closes that sheet with the index of the tile
 * that was tapped.
 */
#include "app/kit/choice_sheet.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"

namespace {

struct ChoiceSheet {
    QString title;
    std::vector<Choice> choices;

    View build(Context& context) const {
        TileGroup tiles{.dividers = Dividers::Indented};
        // The index is captured by value, since the loop variable is gone by the time of the tap.
        // It refers to the order of the vector as the caller passed it.
        for (int i = 0; i < int(choices.size()); ++i)
            tiles.tiles.push_back(ActionTile{.icon = choices[i].icon,
                                             .title = choices[i].label,
                                             .subtitle = choices[i].description,
                                             .hasChevron = true,
                                             .isDestructive = choices[i].isDestructive,
                                             .onTap = [context, i] { closeOverlay(context, i); }});
        const Column content{.gap = gap12,
                             .across = Across::Stretch,
                             .children = {Text{title, {.size = themeOf(context).text.large, .weight = 600}}, tiles}};
        return Scroll{.child = Box{.padding = {gap16, gap12, gap16, 20}, .child = content}};
    }
};

}  // namespace

// The task gives no value when the sheet closes without a choice, so callers must tell that from
// index 0, which is the first choice.
Task<std::optional<int>> openChoiceSheet(Context from, QString title, std::vector<Choice> choices) {
    return showAdaptiveSheet<int>(from, ChoiceSheet{std::move(title), std::move(choices)},
                                  {.heightFraction = 0.7, .guardsInput = false});
}
