/*
 * A text field whose text lives apart from it: a TextControl and the FieldPart showing it hold the
 * same Shared, so the text outlasts the part and can be set before there is one. A change from the
 * control goes through the part's editor if shownIn finds one, else straight into the stored
 * value. Typing comes back through edited, which tells listeners and then onChanged. Work that
 * depends on layout or focus waits until after the frame. SubmitOnEnterPart moves Enter on through
 * the fields of a form and finally runs its action.
 */
#include "engine/views/field.h"

#include <cmath>
#include <QPointer>

#include "engine/views/scroll.h"
#include "engine/views/stage.h"
#include "engine/views/tab_stops.h"
#include "engine/views/text_editor.h"
#include "engine/views/text_shaping.h"

// Held by controls, the field, snapshots and subscriptions alike. `part` doesn't own the field:
// showText sets it and letGoOfText clears it before the field is gone.
struct TextControl::Shared {
    TextValue value;
    FieldPart* part = nullptr;  // shows it
    bool wantsFocus = false;
    std::map<int, std::function<void()>> listeners;
    int lastListener = 0;

    FieldPart* shownIn() const;
    void tellListeners() const {
        // Goes through a copy, because a listener may add or end others; one added meanwhile is
        // first called at the next change.
        for (const auto& [id, onChange] : std::map{listeners})
            if (listeners.contains(id)) callSafely(onChange);  // an earlier one may have ended it
    }
};

class FieldPart final : public PartOf<Field>, TextEditor::Owner {
public:
    ~FieldPart() override {
        // Focus has to be read before the widget is deleted. letGoOfText leaves `part` alone if
        // another field has taken the text over, so shownIn below finds that field or none.
        const bool hadFocus = widget_ && stage().focusWidget() == widget_;
        letGoOfText();
        delete widget_;
        // A window made narrower shows the same text elsewhere.
        if (FieldPart* other = hadFocus && text_ ? text_->shownIn() : nullptr) other->takeFocus();
    }

    QWidget* widget() const override { return widget_; }
    QString spokenText() const override { return view().hidesText ? QString{} : text_->value.text; }
    std::optional<double> baseline() const override {
        const QFontMetricsF& metrics = face().metrics;
        const Insets& padding = view().padding;
        // One line is centred, several start at the top padding. With height 40, padding 8 above
        // and below, a font 16 high and ascent 12, the slack is 8 and the baseline 8 + 4 + 12 =
        // 24.
        const double slack = size().height() - padding.top - padding.bottom - metrics.height();
        return padding.top + (isOneLine(view()) ? slack / 2 : 0) + metrics.ascent();
    }

    const QString& text() const { return text_->value.text; }
    void setValue(const TextValue& value) {
        editor_->setValue(value);
        textChanged();
    }

    // The edit may have built the field anew, or closed it.
    std::function<void()> snapshot() const {
        // Holds the shared text and not this part, so it may run after the part is gone. Whichever
        // field shows the text by then gets value and history; without one, only the value is put
        // back.
        return [text = text_, value = text_->value, history = editor_->history()] {
            if (FieldPart* field = text->shownIn())
                field->restore(value, history);
            else
                text->value = value;
        };
    }

    // The caller may just have enabled the field, which takes until the next frame.
    void takeFocus() {
        // Setting the focus again would bring no focus event, and so no scrolling from focusMoved.
        if (widget_->hasFocus()) return later([](FieldPart& part) { reveal(part); });  // it may be scrolled away
        if (canHaveFocus()) return widget_->setFocus(Qt::OtherFocusReason);
        later([](FieldPart& part) {
            // Tried once more only: a field that still can't have the focus by then doesn't get it
            // later.
            if (part.canHaveFocus()) part.widget_->setFocus(Qt::OtherFocusReason);
        });
    }

    // Runs the formatters in order as if the text were typed into an empty field, and accepts what
    // comes out unchanged. With one that keeps digits, "12" is accepted, but "1a2" becomes "12"
    // and is not.
    bool accepts(const QString& text) const {
        TextValue typed = TextValue::endingIn(text);
        for (const TextFormatter& format : view().formatters) typed = format({}, typed);
        return typed.text == text;
    }
    bool isEmptyLine() const { return isOneLine(view()) && text().isEmpty(); }

private:
    static bool isOneLine(const Field& field) { return std::max(field.lines, field.maxLines) <= 1; }
    const FontFace& face() const { return fontFace(view().style, defaults_); }

    void shown(const Field* previous) override {
        const Field& now = view();
        // One line and several need different editors, so a switch builds a new one, which takes
        // over the text and gets every setting afresh. At the first build there is no text yet;
        // showText attaches it.
        if (!previous || isOneLine(*previous) != isOneLine(now)) {
            openEditor();
            if (text_) editor_->attach({text_, &text_->value});
            showSettings(nullptr);
        } else {
            showSettings(previous);
        }
        showText(previous);
        if (!previous && now.takesFocus) takeFocus();
    }

    void openEditor() {
        delete widget_;
        editor_ = isOneLine(view()) ? TextEditor::forOneLine(*this, host()) : TextEditor::forLines(*this, host());
        widget_ = &editor_->widget();
        // Otherwise showLook could find the look unchanged and leave the new editor without it.
        look_ = {};
        layoutChanged();
    }

    void showSettings(const Field* previous) {
        const Field& now = view();
        const auto isNew = [&](auto setting) { return !previous || previous->*setting != now.*setting; };
        editor_->formatters = now.formatters;
        editor_->isSearch = now.isSearch;
        if (isNew(&Field::hint)) editor_->setHint(now.hint);
        if (isNew(&Field::hidesText)) editor_->setSecret(now.hidesText);
        if (isNew(&Field::isEnabled)) widget_->setEnabled(now.isEnabled);
        // The hint stands in for a missing label, so a change of either may change the name.
        if (isNew(&Field::spokenLabel) || isNew(&Field::hint))
            widget_->setAccessibleName(now.spokenLabel.isEmpty() ? now.hint : now.spokenLabel);
        if (isNew(&Field::lines) || isNew(&Field::maxLines)) layoutChanged();
        showLook();
    }

    void showLook() {
        defaults_ = inherited<TextDefaults>();
        const FieldLook& colors = inherited<FieldLook>();
        const TextStyle& style = view().style;
        const QColor text = style.color.isValid() ? style.color : defaults_.color;
        const auto orText = [&text](const QColor& color) { return color.isValid() ? color : text; };
        const TextEditor::Look look{face().font,      text,
                                    colors.hint,      orText(colors.caret),
                                    colors.selection, orText(colors.selectedText),
                                    style.align,      view().padding};
        // What is inherited may change without touching this field; then no new layout is needed.
        if (look == look_) return;
        look_ = look;
        editor_->setLook(look);
        layoutChanged();
    }
    void inheritedChanged() override { showLook(); }

    // --- text

    void restore(const TextValue& value, const TextEditor::History& history) {
        const bool isOtherText = value.text != text_->value.text;
        editor_->restore(value, history);
        // A step that only moves the caret or selection isn't reported as an edit.
        if (isOtherText) edited();
    }

    void showText(const Field* previous) {
        const auto& control = view().control;
        // The text stays if the control still holds the same one, or if there was no control
        // before and is none now; that keeps typed text across builds. When a control is taken
        // away, the field starts a text of its own. A `text_` implies an earlier build, so
        // `previous` isn't null here.
        if (text_ && (control ? control->text_ == text_ : !previous->control)) return;
        letGoOfText();
        text_ = control.value_or(TextControl{}).text_;
        // The latest field to show a text takes it over from any other, and changes from the
        // control go there.
        text_->part = this;
        editor_->attach({text_, &text_->value});
        textChanged();
        // Answers a TextControl::focus from before the field was there, and only once.
        if (std::exchange(text_->wantsFocus, false)) takeFocus();
    }
    void letGoOfText() {
        if (text_ && text_->part == this) text_->part = nullptr;
    }

    void textChanged() {
        // Only a field that can grow needs this, and only when its height differs from that of the
        // last layout; other typing costs no new layout.
        if (view().maxLines > view().lines && textHeight(size().width()) != textHeight_) layoutChanged();
    }

    void edited() override {
        textChanged();
        // In a field of several lines the page stays put while the caret is in sight.
        if (widget_->hasFocus() && (isOneLine(view()) || isCaretHidden())) reveal(*this);  // it may be scrolled away
        text_->tellListeners();
        callSafely(view().onChanged, text_->value.text);
    }

    // --- focus

    bool isCaretHidden() const {
        const QRect caret = widget_->inputMethodQuery(Qt::ImCursorRectangle).toRect();
        // The visible region leaves out what widgets above clip away. A caret only partly in sight
        // counts as hidden.
        return !widget_->visibleRegion().boundingRect().contains(caret);
    }
    bool canHaveFocus() const { return widget_->isVisibleTo(&stage()) && widget_->isEnabled(); }

    void later(std::function<void(FieldPart&)> action) {
        // Captures the context instead of `this`, since the part may be closed before the frame is
        // over.
        stage().afterFrame([context = context(), action] {
            if (context.isShown()) action(static_cast<FieldPart&>(*context.part()));
        });
    }

    void focusMoved(Qt::FocusReason reason) override {
        // A click lands on something already in sight, so it needs no scrolling.
        const bool mayBeHidden =
            reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason || reason == Qt::OtherFocusReason;
        later([mayBeHidden](FieldPart& part) {
            const bool hasFocus = part.widget_->hasFocus();
            if (hasFocus && mayBeHidden) reveal(part);
            // Compared only after the frame, so focus that leaves and returns within it isn't
            // reported.
            if (std::exchange(part.hadFocus_, hasFocus) != hasFocus) callSafely(part.view().onFocusChanged, hasFocus);
        });
    }

    bool takesEnter(bool isHeld) override {
        // True means the key is used up. Without onSubmitted, several lines get their line break
        // and one line leaves the key to others. A held key is swallowed where it breaks no line,
        // so it doesn't submit again and again.
        const bool breaksLine = !view().onSubmitted && !isOneLine(view());
        if (breaksLine || isHeld) return !breaksLine;
        if (!view().onSubmitted) return false;
        return callSafely(view().onSubmitted), true;
    }

    // --- layout

    double textHeight(double width) const {
        const Insets& padding = view().padding;
        return editor_->textHeight(width - padding.left - padding.right);
    }

    QSizeF arrange(const Constraints& constraints) override {
        constexpr double usualWidth = 200;
        const Field& now = view();
        // Takes all the width on offer; where that is unbounded, 200 or the minimum if larger.
        const double width =
            constraints.maxWidth == unbounded ? std::max(constraints.minWidth, usualWidth) : constraints.maxWidth;
        const double line = editor_->lineHeight();
        double height = 0, around = now.padding.top + now.padding.bottom;
        if (isOneLine(now)) {
            // The style's line height is a multiple of the font size: 14 at 1.5 gives 21, which
            // wins over an editor line of 17.
            height =
                std::max(line, face().size * (now.style.lineHeight > 0 ? now.style.lineHeight : defaults_.lineHeight));
        } else {
            textHeight_ = now.maxLines > now.lines ? textHeight(width) : 0;
            height = std::clamp(textHeight_, now.lines * line, std::max(now.lines, now.maxLines) * line);
            // Whole pixels and one more, or Qt takes the last line for hidden, and scrolls.
            height = std::ceil(height) + 1;
            // Each side is rounded up by itself: 7.5 and 7.5 make 16, not 15.
            around = std::ceil(now.padding.top) + std::ceil(now.padding.bottom);
        }
        return {width, height + around};
    }

    TextEditor* editor_ = nullptr;
    QPointer<QWidget> widget_;  // the editor's; goes earlier when a widget above it goes
    std::shared_ptr<TextControl::Shared> text_;
    TextDefaults defaults_;
    TextEditor::Look look_;
    double textHeight_ = 0;
    bool hadFocus_ = false;
};

// While what is around a field is closed its widget may be gone, and screens still put in order what they leave.
FieldPart* TextControl::Shared::shownIn() const { return part && part->widget() ? part : nullptr; }

TextControl::TextControl(const QString& text) : text_{std::make_shared<Shared>(TextValue::endingIn(text))} {}

const TextValue& TextControl::value() const { return text_->value; }

void TextControl::setText(const QString& text) const {
    if (text != this->text()) setValue(TextValue::endingIn(text));
}

void TextControl::setValue(const TextValue& value) const {
    // Compared before the value is stored, as afterwards both would be equal. Listeners hear of
    // other text, not of a moved caret.
    const bool isOtherText = value.text != text();
    const auto text = text_;  // a listener may drop this control
    if (FieldPart* field = text->shownIn())
        field->setValue(value);
    else
        text->value = value;
    if (isOtherText) text->tellListeners();
}

void TextControl::insert(const QString& text) const {
    TextValue value = this->value();
    value.replaceSelection(text);
    setValue(value);
}

void TextControl::selectAll() const { setValue({text(), 0, int(text().size())}); }

void TextControl::focus() const {
    if (FieldPart* field = text_->shownIn())
        field->takeFocus();
    else
        text_->wantsFocus = true;
}

bool TextControl::hasFocus() const {
    const FieldPart* field = text_->shownIn();
    return field && field->widget()->hasFocus();
}

Subscription TextControl::listen(std::function<void()> onChange) const {
    // Ids count up and aren't used again, so ending an old subscription can't remove a newer
    // listener. The subscription keeps the shared text alive, and may outlast the control.
    const int id = ++text_->lastListener;
    text_->listeners.emplace(id, std::move(onChange));
    return Subscription{[text = text_, id] { text->listeners.erase(id); }};
}

static FieldPart* focusedField(const Context& around) {
    const QWidget* focused = around.isShown() ? around.part()->stage().focusWidget() : nullptr;
    auto* field = focused ? dynamic_cast<FieldPart*>(partShowing(*focused)) : nullptr;
    // The focus must be on the field's own editor and inside `around`; a field elsewhere on the
    // stage gives null.
    return field && field->widget() == focused && around.part()->holds(*focused) ? field : nullptr;
}

void focusFirstField(const Context& within) {
    // A field within that already has the focus keeps it.
    if (!within.isShown() || focusedField(within)) return;
    for (QWidget* each : tabStopsWithin(*within.part())) {
        const Part& part = *partShowing(*each);
        const bool isToChoose = part.spokenRole() == QAccessible::ComboBox && !part.spokenState().selected;
        // The beginning of the page stays in sight: the field comes there once somebody types.
        if (isToChoose || dynamic_cast<const FieldPart*>(&part)) return each->setFocus(TextEditor::quietEntry);
    }
}

class SubmitOnEnterPart final : public WrappingPart<SubmitOnEnter> {
    bool takesKey(QKeyCombination key) override {
        if (key.key() != Qt::Key_Return && key.key() != Qt::Key_Enter) return false;
        const QWidget* now = stage().focusWidget();
        // Enter still counts for this form when nothing has the focus, or when the host or a
        // widget around it has; focus on anything beside the form leaves the key alone.
        const bool isElsewhere = now && !holds(*now) && now != host() && !now->isAncestorOf(host());
        if (isElsewhere) return false;
        // From a filled name field, Enter goes to the next empty line, say the mail address; when
        // none is left, the action runs. Unticked boxes are looked for only if there is no action.
        QWidget* next = nextAfter(now, isEmptyLine);
        if (!next && !view().action) next = nextAfter(now, isUnticked);  // the form may wait for a consent
        if (next) return next->setFocus(Qt::TabFocusReason), true;
        if (!view().action) return false;
        return callSafely(view().action), true;
    }

    // An empty line ends the form.
    QWidget* nextAfter(const QWidget* now, bool (*isWanted)(const QWidget*)) const {
        const std::vector<QWidget*> stops = tabStopsWithin(*this);
        const auto own = std::ranges::find(stops, now);
        // The search begins at the focused stop itself. With stops A, B and C and the focus on A,
        // an empty A is found first and gives null, so the form ends there; a filled A leads on to
        // B or C. Focus on something that is no stop gives null too.
        const auto next = std::find_if(own, stops.end(), isWanted);
        return next == own || next == stops.end() ? nullptr : *next;
    }
    static bool isEmptyLine(const QWidget* each) {
        const auto* field = dynamic_cast<const FieldPart*>(partShowing(*each));
        return field && field->isEmptyLine();
    }
    static bool isUnticked(const QWidget* each) {
        const Part& part = *partShowing(*each);
        return part.spokenRole() == QAccessible::CheckBox && !part.spokenState().checked;
    }
};
OpenedPart SubmitOnEnter::open() { return std::make_unique<SubmitOnEnterPart>(); }

std::function<void()> snapshotFocusedField(const Context& within) {
    const FieldPart* field = focusedField(within);
    // Null tells the caller that no field within has the focus, so there is nothing to put back.
    return field ? field->snapshot() : nullptr;
}

bool focusedFieldAccepts(const Context& within, const QString& text) {
    const FieldPart* field = focusedField(within);
    return field && field->accepts(text);
}

OpenedPart Field::open() { return std::make_unique<FieldPart>(); }
