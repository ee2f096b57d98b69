#include "app/kit/form_sheet.h"

#include <cmath>

#include "app/core/navigation.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/buttons.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/layout.h"
#include "engine/views/motion.h"
#include "engine/views/scroll.h"

namespace {

constexpr double sheetMargin = 20;

}  // namespace

class FormSheet::State : public ViewState<FormSheet> {
    View build(Context&) override {
        FormSheet sheet = view();
        if (sheet.form) sheet.isSaving = sheet.form->isSaving(), sheet.error = sheet.form->error();
        *save_ = actionIf(!sheet.isSaving, sheet.onSave);
        const View button = !sheet.onSave ? View{}
                                          : AppButton{.label = sheet.isSaving ? "Enregistrement…" : sheet.saveLabel,
                                                      .isBusy = sheet.isSaving,
                                                      .isWide = true,
                                                      .onTap = *save_};
        const View foot = sheet.actions ? sheet.actions : button;
        const View asked = Box{.padding = {sheetMargin, gap4, sheetMargin, gap24},
                               .child = Column{.gap = gap24, .across = Across::Stretch, .children = sheet.fields}};
        const SmallForm form{sheet.onSave ? save_ : nullptr};
        const View body = Provide<SmallForm>{form, Scroll{.child = lockedWhile(sheet.isSaving, asked)}};
        const View alert =
            sheet.error.isEmpty() ? View{} : Box{.padding = {0, 0, 0, gap12}, .child = DestructiveAlert{sheet.error}};
        const bool hasFields = !sheet.fields.empty();
        const double above =
            hasFields && (foot || alert) ? gap8 : 0;  // so that fields scrolled away don't touch the button
        const View below = Box{.padding = {sheetMargin, above, sheetMargin, foot || alert ? sheetMargin : 0},
                               .child = Column{.across = Across::Stretch, .children = {Growing{.child = alert}, foot}}};
        return doneByEnter(*save_, Column{.across = Across::Stretch,
                                          .children = {SheetHeader{sheet.title, sheet.subtitle, sheet.leading},
                                                       hasFields ? View{Shrinking{body}} : View{}, below}});
    }

    const std::shared_ptr<std::function<void()>> save_ = std::make_shared<std::function<void()>>();
};
OpenedPart FormSheet::open() { return openState<FormSheet>(); }

View FormPage::build(Context& context) const {
    const bool isSaving = form.isSaving();
    const std::function<void()> leave = [context] { popOrGoDashboard(context); };
    const View body =
        PageBody{lockedWhile(isSaving, Column{.gap = gap24, .across = Across::Stretch, .children = fields})};
    const View alert = form.error().isEmpty() ? View{} : DestructiveAlert{form.error()};
    const View button =
        BottomActionButton{.label = saveLabel, .busyLabel = "Enregistrement…", .isBusy = isSaving, .onTap = onSave};
    const View foot = Column{.gap = gap12, .across = Across::Stretch, .children = {alert, button}};
    const Border line{themeOf(context).hairline, 1, Qt::TopEdge};
    const View page = isWideLayout(context)
                          ? View{HeaderPage{.header = PageHeader{.title = title, .subtitle = subtitle, .onBack = leave},
                                            .body = body,
                                            .footer = foot,
                                            .maxWidth = maxWidth}}
                          : TitledSection{.title = title,
                                          .onBack = leave,
                                          .body = body,
                                          .bottom = Box{.padding = {gap16, gap12}, .border = line, .child = foot}};
    return UnsavedInputGuard{.child = page, .holds = holdsEntry};
}

View SheetHeader::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View heading =
        Column{.gap = gap4,
               .children = {
                   Text{title, {.size = theme.text.large, .weight = 600, .maxLines = 2, .lineHeight = 1.3}},
                   subtitle.isEmpty() ? View{} : Text{subtitle, {.size = theme.text.small, .color = theme.mutedText}}}};
    const double aboveTitle = std::floor((theme.controlHeight - 1.3 * theme.text.large) / 2);  // beside the cross
    const View mark = !leading ? View{} : Box{.height = theme.controlHeight, .child = Row{.children = {leading}}};
    return Box{.padding = {sheetMargin, gap8, gap12, gap16},
               .child = Row{.gap = gap8,
                            .across = Across::Start,
                            .children = {mark, Expanded{Box{.padding = {0, aboveTitle, 0, 0}, .child = heading}},
                                         SheetCloseButton{}}}};
}

View SheetCloseButton::build(Context& context) const {
    return IconOnlyButton{.icon = "x", .label = "Fermer", .onTap = [context] { leaveSheet(context); }};
}
