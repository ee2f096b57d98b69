#include "engine/views/tab_stops.h"

#include <QAccessible>
#include <span>

#include "engine/views/part.h"
#include "engine/views/stage.h"

namespace {

// Leaves a group one stop: the control that has the focus, or else the selected one.
void keepOneStop(std::vector<QWidget*>& found, size_t first, const QWidget* has) {
    const std::span group = std::span{found}.subspan(first);
    if (group.empty()) return;
    auto kept = std::ranges::find(group, has);
    const auto isSelected = [](const QWidget* each) {
        const Part* part = partOn(each);
        const QAccessible::State state = part ? part->spokenState() : QAccessible::State{};
        return state.selected || state.checked;
    };
    if (kept == group.end()) kept = std::ranges::find_if(group, isSelected);
    if (kept != group.end()) group.front() = *kept;
    found.resize(first + 1);
}

void collectFocusable(const Part& part, std::vector<QWidget*>& found, const QWidget* has) {
    for (Part* child : part.children()) {
        if (QWidget* widget = child->widget()) {
            if (!widget->isVisible() || widget->testAttribute(Qt::WA_TransparentForMouseEvents)) continue;
            if (widget == has || (widget->isEnabled() && widget->focusPolicy() & Qt::TabFocus)) found.push_back(widget);
            if (!widget->isEnabled()) continue;
        }
        const size_t before = found.size();
        collectFocusable(*child, found, has);
        if (child->shows(typeid(TabGroup))) keepOneStop(found, before, has);
    }
}

}  // namespace

std::vector<QWidget*> tabStopsWithin(const Part& part, const QWidget* has) {
    std::vector<QWidget*> found;
    collectFocusable(part, found, has);
    return found;
}
