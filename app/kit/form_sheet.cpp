/*
 * Lays out forms as a dialog or as a page, with the fields in the middle and the buttons and error
 * below. The dialog takes its saving state and error from the form where it has one, locks the
 * fields while that is busy, and gives Enter and the default button the same action. The page is
 * built alike, but asks before unsaved input is left. Header and foot are views of their own,
 * which other sheets can use as well.
 */
#include "app/kit/form_sheet.h"

#include <cmath>

#include "app/core/navigation.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/landmark.h"
#include "app/kit/message_state.h"
#include "app/kit/page_layout.h"
#include "app/kit/theme.h"
#include "app/kit/toast.h"
#include "engine/views/stage.h"

// Shared by header, fields and foot, so their edges line up.
constexpr double sheetMargin = 20;

// The buttons are as wide as their labels. In a narrow page they fill the row, and the main one takes most of it.
static View footRow(const Context& context, std::vector<AppButton> buttons) {
    if (isWideLayout(context)) return Row{.gap = gap8, .children = keepingFocus(buttons)};
    Row row{.gap = gap8};
    for (AppButton& button : buttons) {
        button.isWide = true;
        // The share grows with the position: two buttons get 1 and 2, three get 1, 2 and 3, so the
        // last is the widest.
        row.children.push_back(Expanded{button, double(row.children.size() + 1)});
    }
    return row;
}

class FormSheet::State : public ViewState<FormSheet> {
    // Where no field takes the focus, the first Tab leads to what is asked instead of the cross above it.
    void opened() override {
        // Waits for a frame, so that a field can take the focus first and the landmark is in
        // place.
        afterFrame([this] {
            Stage& stage = context().part()->stage();
            const QWidget* now = stage.focusWidget();
            const bool isTaken = now && context().part()->holds(*now);
            if (!isTaken && asked_->isShown()) stage.beginTabsIn(*asked_);
        });
    }

    View build(Context& context) override {
        // A copy, since the form's state replaces what the caller set. isBusy also covers a save
        // that waits for pending input, so the fields are locked then too.
        FormSheet sheet = view();
        if (sheet.form) sheet.isSaving = sheet.form->isBusy(), sheet.error = sheet.form->error();
        const std::function<void()> save = actionIf(!sheet.isSaving, sheet.onSave);
        const double gap = context.part()->stage().height() < 600 ? gap16 : gap24;  // more are in sight at once
        const View asked = Box{.padding = {sheetMargin, gap4, sheetMargin, gap},
                               .child = Column{.gap = gap, .children = sheet.fields}};
        const View body =
            Scroll{.cut = {themeOf(context).border}, .child = lockedWhile(sheet.isSaving, Landmark{asked_, asked})};
        const View alert = sheet.error.isEmpty() ? View{} : DestructiveAlert{sheet.error};
        const std::vector<AppButton> buttons = buttonsOf(context, sheet, save);
        // In a narrow sheet the foot stacks its actions, so the whole row of buttons is passed as
        // a single one. Without buttons the list stays empty, or the foot would draw its padding
        // around an empty row.
        const bool isLine = isWideLayout(context) || buttons.empty();
        return SubmitOnEnter{
            save,
            Column{.children = {SheetHeader{sheet.title, sheet.subtitle, sheet.leading},
                                sheet.fields.empty() ? View{} : Shrinking{body},
                                SheetFoot{isLine ? keepingFocus(buttons) : std::vector{buttonRow(buttons)}, alert}}}};
    }

    std::vector<AppButton> buttonsOf(const Context& context, const FormSheet& sheet,
                                     const std::function<void()>& save) const {
        std::vector<AppButton> buttons = sheet.actions;
        const bool isSaved = sheet.form || sheet.onSave;  // if not yet
        if (buttons.empty() && isSaved)
            buttons = {{.label = sheet.isSaving ? "Enregistrement…" : sheet.saveLabel,
                        .isBusy = sheet.isSaving,
                        .onTap = save}};
        // Holds for a single action given by the caller as well as for the default one; beside two
        // or more no cancel button is added.
        if (buttons.size() == 1 && isSaved && isWideLayout(context))
            buttons.insert(buttons.begin(), {.label = "Annuler",
                                             .look = ButtonLook::Outline,
                                             .onTap = actionIf(!sheet.isSaving, [context] { leaveSheet(context); })});
        return buttons;
    }

    const std::shared_ptr<Context> asked_ = std::make_shared<Context>();
};
OpenedPart FormSheet::open() { return openState<FormSheet>(); }

View FormPage::build(Context& context) const {
    // Unlike the dialog this looks at isSaving alone, so the page stays open to entry while a save
    // waits for pending input.
    const bool isSaving = form.isSaving();
    const std::function<void()> leave = [context] { popOrGoDashboard(context); };
    const View body = PageBody{lockedWhile(isSaving, Column{.gap = gap24, .children = fields})};
    const View alert = form.error().isEmpty() ? View{} : DestructiveAlert{form.error()};
    std::vector<AppButton> buttons = actions;
    if (buttons.empty())
        buttons = {{.label = isSaving ? "Enregistrement…" : saveLabel, .isBusy = isSaving, .onTap = onSave}};
    const View foot = Column{.gap = gap12, .children = {alert, footRow(context, buttons)}};
    const View page = isWideLayout(context)
                          ? View{HeaderPage{.header = PageHeader{.title = title, .subtitle = subtitle, .onBack = leave},
                                            .body = body,
                                            .footer = foot,
                                            .maxWidth = maxWidth}}
                          : TitledSection{.title = title, .onBack = leave, .body = body, .bottom = foot};
    return UnsavedInputGuard{
        .child = SubmitOnEnter{actionIf(!isSaving, onSave), page}, .holds = holdsEntry, .question = leaveQuestion};
}

void tellRefusal(const Context& page, const FormState& form, const QString& title) {
    // Someone still in front of the page sees the messages in place; for others they are joined,
    // those of the fields included.
    if (!isInFront(page)) showToast(page, {.title = title, .description = form.allErrors(), .isFailure = true});
}

View SheetHeader::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const View heading = Text{title, {.size = theme.text.large, .weight = 600, .maxLines = 2, .lineHeight = 1.3}};
    // Centres the first line of the title on the cross: with a control height of 40 and text of 18
    // it is floor((40 - 23.4) / 2) = 8. A second line grows downwards.
    const double aroundTitle = std::floor((theme.controlHeight - 1.3 * theme.text.large) / 2);  // beside the cross
    const View mark = !leading ? View{} : Box{.height = theme.controlHeight, .child = Row{.children = {leading}}};
    const View first =
        Row{.gap = gap8,
            .across = Across::Start,
            .children = {mark, Expanded{Box{.padding = {0, aroundTitle}, .child = heading}}, SheetCloseButton{}}};
    // Subtracting aroundTitle takes back the space below the title, which leaves gap4 between the
    // two. On the right the padding completes gap12 to the sheet's margin.
    const View second = subtitle.isEmpty() ? View{}
                                           : Box{.padding = {0, gap4 - aroundTitle, sheetMargin - gap12, 0},
                                                 .child = Text{subtitle, {.color = theme.mutedText}}};
    return Box{.padding = {sheetMargin, gap8, gap12, subtitle.isEmpty() ? gap8 : gap16},
               .child = Column{.children = {first, second}}};
}

View SheetFoot::build(Context& context) const {
    if (actions.empty() && !alert) return {};
    const View buttons = isWideLayout(context)
                             ? View{Wrap{.gap = gap8, .rowGap = gap8, .along = Along::End, .children = actions}}
                             : Column{.gap = gap8, .children = actions};
    // The gap belongs to the alert, so none is left without one; AnimatedHeight stays in place to
    // animate its coming and going.
    const View told = !alert ? View{} : Box{.padding = {0, 0, 0, gap12}, .child = alert};
    return Box{.padding = {sheetMargin, gap12, sheetMargin, sheetMargin},
               .child = Column{.children = {AnimatedHeight{.child = told}, buttons}}};
}

View SheetCloseButton::build(Context& context) const {
    return IconOnlyButton{.icon = "x", .label = "Fermer", .onTap = [context] { leaveSheet(context); }};
}
