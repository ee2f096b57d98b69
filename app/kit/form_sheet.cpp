#include "app/kit/form_sheet.h"

#include <cmath>

#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/message_state.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "engine/views/motion.h"
#include "engine/views/scroll.h"

namespace {

constexpr double sheetMargin = 20;

}  // namespace

View FormSheet::build(Context&) const {
    const std::function<void()> save = actionIf(!isSaving, onSave);
    const View button = !onSave ? View{}
                                : AppButton{.label = isSaving ? "Enregistrement..." : saveLabel,
                                            .isBusy = isSaving,
                                            .isWide = true,
                                            .onTap = save};
    const View foot = actions ? actions : button;
    const View asked = Box{.padding = {sheetMargin, gap4, sheetMargin, gap24},
                           .child = Column{.gap = gap24, .across = Across::Stretch, .children = fields}};
    const View body = Scroll{.child = lockedWhile(isSaving, asked)};
    const View alert = error.isEmpty() ? View{} : Box{.padding = {0, 0, 0, gap12}, .child = DestructiveAlert{error}};
    const double above =
        fields.empty() || (!foot && !alert) ? 0 : gap8;  // so that fields scrolled away don't touch the button
    const View below = Box{.padding = {sheetMargin, above, sheetMargin, foot || alert ? sheetMargin : 0},
                           .child = Column{.across = Across::Stretch, .children = {Growing{.child = alert}, foot}}};
    return doneByEnter(
        save, Column{.across = Across::Stretch,
                     .children = {SheetHeader{title, subtitle}, fields.empty() ? View{} : Shrinking{body}, below}});
}

View SheetHeader::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View heading =
        Column{.gap = gap4,
               .children = {
                   Text{title, {.size = theme.text.large, .weight = 600, .maxLines = 2, .lineHeight = 1.3}},
                   subtitle.isEmpty() ? View{} : Text{subtitle, {.size = theme.text.small, .color = theme.mutedText}}}};
    const double aboveTitle = std::floor((theme.controlHeight - 1.3 * theme.text.large) / 2);  // beside the cross
    return Box{.padding = {sheetMargin, gap8, gap12, gap16},
               .child = Row{.gap = gap8,
                            .across = Across::Start,
                            .children = {Expanded{Box{.padding = {0, aboveTitle, 0, 0}, .child = heading}},
                                         SheetCloseButton{}}}};
}

View SheetCloseButton::build(Context& context) const {
    return IconOnlyButton{.icon = "x", .label = "Fermer", .onTap = [context] { leaveSheet(context); }};
}
