/*
 * Turns one list of actions into rows within a sheet, a sheet of its own, or buttons. rowsOf()
 * draws the rows for both sheet forms and asks its caller what a tap on row i does: ActionRows
 * closes the overlay and runs the action, while ActionSheet closes with the index and leaves the
 * running to openActionSheet().
 */
#include "app/kit/actions.h"

#include "app/kit/form_sheet.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"

namespace {

View rowsOf(const std::vector<Action>& actions, const std::function<std::function<void()>(int)>& tapOf) {
    const bool haveIcons = std::ranges::any_of(actions, [](const Action& action) { return !action.icon.isEmpty(); });
    TileGroup tiles{.dividers = haveIcons ? Dividers::Indented : Dividers::Full};
    for (int i = 0; i < int(actions.size()); ++i) {
        const Action& action = actions[i];
        // A reason against it or work under way leaves the row without a tap, and so without a
        // chevron.
        const auto onTap = actionIf(action.whyNot.isEmpty() && !action.isBusy, tapOf(i));
        tiles.tiles.push_back(ActionTile{.icon = action.icon,
                                         .title = action.label,
                                         .subtitle = action.whyNot.isEmpty() ? action.subtitle : action.whyNot,
                                         .hasChevron = onTap && !action.isDestructive,
                                         .isDestructive = action.isDestructive,
                                         .onTap = onTap});
    }
    return tiles;
}

struct ActionSheet {
    QString title;
    std::vector<Action> actions;

    View build(Context& context) const {
        // The tap outlives build(), hence the copy of the context. Rows without an onTap can be
        // chosen here too, which is why openActionSheet() tests onTap before it calls it.
        const auto closeWith = [context](int i) { return [context, i] { closeOverlay(context, i); }; };
        return FormSheet{.title = title, .fields = {rowsOf(actions, closeWith)}};
    }
};

}  // namespace

std::function<void()> closingFirst(const Context& overlay, std::function<void()> action) {
    // An empty action stays empty instead of becoming a tap that merely closes the sheet.
    return actionIf(bool(action), [overlay, action] {
        closeOverlay(overlay);
        action();
    });
}

View ActionRows::build(Context& context) const {
    if (actions.empty()) return nullptr;
    return rowsOf(actions, [&](int i) { return closingFirst(context, actions[i].onTap); });
}

Task<std::optional<int>> openActionSheet(Context from, QString title, std::vector<Action> actions) {
    // The sheet gets a copy of the list, as the index it closes with is looked up in this one
    // after the wait.
    const std::optional<int> chosen =
        co_await showAdaptiveSheet<int>(from, ActionSheet{std::move(title), actions}, {.guardsInput = false});
    // The part that offered them may be gone by then, as when the session has ended meanwhile.
    if (chosen && from.isShown() && actions[*chosen].onTap) actions[*chosen].onTap();
    co_return chosen;
}

// The reason against an action takes the place of its subtitle as the tooltip, and also removes
// the tap.
std::vector<AppButton> buttonsFor(const std::vector<Action>& actions) {
    std::vector<AppButton> buttons;
    for (const Action& action : actions)
        buttons.push_back({.label = action.label,
                           .look = action.isMain ? ButtonLook::Primary : ButtonLook::Outline,
                           .icon = action.icon,
                           .isBusy = action.isBusy,
                           .tooltip = action.whyNot.isEmpty() ? action.subtitle : action.whyNot,
                           .onTap = actionIf(action.whyNot.isEmpty(), action.onTap)});
    return buttons;
}
