/*
 * Works out where the keyboard focus can go. Tab stops are gathered by walking the parts depth
 * first, in the order of their children, and a TabGroup shrinks to one stop once all within it has
 * been walked. Arrow keys instead pick from a given list by where the widgets lie in their window.
 * Nothing is remembered between calls, and the focus itself isn't moved.
 */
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
    // Only the group's first place outlasts the resize: A, B, C with B selected leaves B. With
    // none focused or selected, A stays.
    if (kept != group.end()) group.front() = *kept;
    found.resize(first + 1);
}

void collectFocusable(const Part& part, std::vector<QWidget*>& found, const QWidget* has) {
    for (Part* child : part.children()) {
        if (QWidget* widget = child->widget()) {
            if (!widget->isVisible() || widget->testAttribute(Qt::WA_TransparentForMouseEvents)) continue;
            // The one in has counts even when disabled, so that the caller finds its place in the
            // list and goes on from there.
            if (widget == has || (widget->isEnabled() && widget->focusPolicy() & Qt::TabFocus)) found.push_back(widget);
            if (!widget->isEnabled()) continue;
        }
        // Taken after the child's own widget went in, which therefore stays a stop besides the one
        // its group keeps.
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

QWidget* nextByArrow(const std::vector<QWidget*>& stops, const QWidget& from, int arrow) {
    // Turned so that the arrow points downwards.
    const auto areaOf = [arrow](const QWidget& widget) {
        const QPoint at = widget.mapTo(widget.window(), QPoint{});
        const bool isAcross = arrow == Qt::Key_Left || arrow == Qt::Key_Right;
        const QRect area = isAcross ? QRect{at.y(), at.x(), widget.height(), widget.width()} : QRect{at, widget.size()};
        const bool isBack = arrow == Qt::Key_Left || arrow == Qt::Key_Up;
        // Mirrored, rows 60 to 79 become -79 to -60. Going up from rows 100 to 119, the gap is -79
        // + 100 = 21.
        return isBack ? QRect{area.left(), -area.bottom(), area.width(), area.height()} : area;
    };
    const QRect start = areaOf(from);
    std::map<int, QWidget*> byDistance;
    for (QWidget* other : stops) {
        const QRect to = areaOf(*other);
        const int gap = to.top() - start.bottom();
        const int shift = std::abs(to.left() - start.left()) + std::abs(to.right() - start.right());
        // Whatever overlaps or lies behind has no positive gap. Unequal edges count as further
        // away, and of equals the earlier stop wins, as emplace keeps the first.
        if (gap > 0) byDistance.emplace(gap + shift, other);
    }
    return byDistance.empty() ? nullptr : byDistance.begin()->second;
}
