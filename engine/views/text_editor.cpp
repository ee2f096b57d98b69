#include "engine/views/text_editor.h"

#include <cmath>
#include <QAction>
#include <QApplication>
#include <QContextMenuEvent>
#include <QInputMethodEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPlainTextEdit>
#include <QProxyStyle>
#include <QSyntaxHighlighter>
#include <QTextBlock>
#include <QTextLayout>

#include "engine/views/surface.h"
#include "engine/views/text_shaping.h"
#include "engine/views/typed_run.h"

void TextEditor::attach(std::shared_ptr<TextValue> value) {
    value_ = std::move(value);
    history_ = {};
    write(*value_);
}

void TextEditor::setValue(const TextValue& value) {
    if (value.text != value_->text) remember(*value_, value);
    *value_ = value;
    write(value);
}

void TextEditor::restore(const TextValue& value, History history) {
    *value_ = value;
    write(value);
    history_ = std::move(history);
}

// The text shown was changed by hand.
void TextEditor::takeEdit() {
    TextValue typed{shownText()};
    readSelection(typed);
    const TextValue before = *value_;
    TextValue now = tidied(typed);
    for (const TextFormatter& formatter : formatters) attempt([&] { now = formatter(before, now); });
    const int end = int(now.text.size());
    now.anchor = std::clamp(now.anchor, 0, end);
    now.caret = std::clamp(now.caret, 0, end);
    if (now != typed) write(now);
    *value_ = now;
    if (now.text == before.text) return;
    remember(before, typed);
    history_.lastEdit = now;
    owner_.edited();
}

// Letters typed or deleted in one go are one step, and each word is one.
void TextEditor::remember(const TextValue& before, const TextValue& typed) {
    if (isSecret()) return;
    const int growth = int(typed.text.size() - before.text.size()) + std::abs(before.caret - before.anchor);
    const bool endsWord = growth == 1 && typed.caret > 0 && typed.text[typed.caret - 1].isSpace();
    auto& [past, future, lastEdit, lastGrowth] = history_;
    const bool goesOn = std::abs(growth) == 1 && growth == lastGrowth && before == lastEdit && !endsWord;
    lastGrowth = growth;
    future.clear();
    if (!goesOn) past.push_back(before);
    if (past.size() > 200) past.erase(past.begin());
}

void TextEditor::step(std::vector<TextValue>& from, std::vector<TextValue>& to) {
    if (from.empty()) return;
    to.push_back(std::exchange(*value_, from.back()));
    from.pop_back();
    history_.lastGrowth = 0;
    write(*value_);
    owner_.edited();
}

namespace {

constexpr int caretWidth = 2;

// The time of one blink in milliseconds, on and off. Qt's carets, which nobody sees, then don't blink any more.
int blinkTime() {
    static const int time = [] {
        const int byTheSystem = QApplication::cursorFlashTime();
        QApplication::setCursorFlashTime(0);
        return byTheSystem;
    }();
    return time;
}

// Draws nothing of a line editor but its text.
class BareStyle final : public QProxyStyle {
public:
    BareStyle() : QProxyStyle{"Fusion"} { setParent(qApp); }
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        if (element != PE_PanelLineEdit) QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        return metric == PM_TextCursorWidth ? 0 : QProxyStyle::pixelMetric(metric, option, widget);
    }
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* answer) const override {
        return hint == SH_LineEdit_PasswordCharacter ? u'•' : QProxyStyle::styleHint(hint, option, widget, answer);
    }
};

template <class Widget>
class EditorOf : public Widget, public TextEditor, public Stacked {
public:
    EditorOf(Owner& owner, QWidget* parent) : Widget{parent}, TextEditor{owner} {}

    QWidget& widget() final { return *this; }
    void setHint(const QString& hint) final { this->setPlaceholderText(hint); }
    void setLook(const Look& look) override {
        caretColor_ = look.caret;
        QPalette palette = this->palette();
        palette.setColor(QPalette::Base, Qt::transparent);
        palette.setColor(QPalette::Text, look.text);
        palette.setColor(QPalette::PlaceholderText, look.hint);
        palette.setColor(QPalette::Highlight, look.selection);
        palette.setColor(QPalette::HighlightedText, look.selectedText);
        this->setPalette(palette);
        this->setFont(look.font);
    }

protected:
    virtual QWidget* canvas() { return this; }
    virtual QRect caretArea() const = 0;
    virtual bool usesKey(int key) const = 0;
    virtual void writeToWidget(const TextValue& value) = 0;
    void write(const TextValue& value) final {
        const bool wasBusy = std::exchange(isBusy_, true);
        dueSelection_.reset();
        if (std::exchange(isComposing_, false)) QGuiApplication::inputMethod()->reset();
        writeToWidget(value);
        isBusy_ = wasBusy;
        isEdited_ = false;
        showCaret();
    }
    void markEdited() { isEdited_ = true; }
    bool isComposing() const { return isComposing_; }

    // Looks at what the user did when Qt is done with it, and with the events it sends itself meanwhile.
    template <class Handler>
    bool handle(Handler handler) {
        const ScreenCode running;  // Qt holds up the event loop while text is dragged
        if (std::exchange(isBusy_, true)) return handler();
        const bool result = handler();
        isBusy_ = false;
        if (!value_ || (isComposing_ && !hasNewWord_)) return result;
        if (std::exchange(isEdited_, false)) {
            showCaret();
            takeEdit();
        } else if (this->hasFocus()) {
            const int before = value_->caret;
            readSelection(*value_);
            if (value_->caret != before) showCaret();
        }
        return result;
    }

    bool event(QEvent* event) override {
        if (event->isInputEvent() || event->type() == QEvent::InputMethod) selectNow();
        if (event->type() == QEvent::KeyPress && !isComposing_ && takeKey(static_cast<QKeyEvent&>(*event))) return true;
        if (event->type() == QEvent::InputMethod) {
            isComposing_ = !static_cast<QInputMethodEvent*>(event)->preeditString().isEmpty();
            hasNewWord_ = !static_cast<QInputMethodEvent*>(event)->commitString().isEmpty();
        }
        return handle([&] { return Widget::event(event); });
    }

    void focusInEvent(QFocusEvent* event) override {
        const Qt::FocusReason reason = event->reason();
        const bool isEntered =
            isOneLine && (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason || reason == quietEntry);
        QFocusEvent withoutSelecting{QEvent::FocusIn, Qt::OtherFocusReason};
        Widget::focusInEvent(isEntered ? &withoutSelecting : event);
        if (isEntered) selectSoon({value_->text, 0, int(value_->text.size())});
        const bool isBack = reason == Qt::OtherFocusReason || reason == Qt::PopupFocusReason;
        if (isBack) selectSoon(*value_);  // Qt has dropped the selection
        showCaret();
        owner_.focusMoved(event->reason());
    }
    void focusOutEvent(QFocusEvent* event) override {
        Widget::focusOutEvent(event);
        isComposing_ = false;
        const bool isGone = event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason;
        if (isGone && !isEdited_)
            write({value_->text, value_->caret, value_->caret});  // its selection comes back later
        caretTimer_.stop();
        canvas()->update();
        owner_.focusMoved(event->reason());
    }

    void paintEvent(QPaintEvent* event) override {
        Widget::paintEvent(event);
        if (!isCaretShown_ || !this->hasFocus()) return;
        QPainter painter{canvas()};
        painter.fillRect(caretArea(), caretColor_);
    }

    void contextMenuEvent(QContextMenuEvent* event) override {
        auto* menu = new QMenu{this};
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->setFont(this->font());
        const auto add = [&](const QString& text, bool isEnabled, auto action) {
            QAction* entry = menu->addAction(text);
            entry->setEnabled(isEnabled);
            QObject::connect(entry, &QAction::triggered, this,
                             [this, action] { handle([action] { return action(), true; }); });
        };
        const bool canCopy = value_->hasSelection() && !isSecret();
        add("Annuler", !history().past.empty(), [this] { undoEdit(); });
        add("Rétablir", !history().future.empty(), [this] { redoEdit(); });
        menu->addSeparator();
        add("Couper", canCopy, [this] { this->cut(); });
        add("Copier", canCopy, [this] { this->copy(); });
        add("Coller", true, [this] { this->paste(); });
        menu->addSeparator();
        add("Tout sélectionner", !value_->text.isEmpty(), [this] { this->selectAll(); });
        menu->popup(event->globalPos());
    }

private:
    static constexpr bool isOneLine = std::is_same_v<Widget, QLineEdit>;

    // Once screen readers have heard who has the focus: told of the selection before, they leave out the field's
    // name.
    void selectSoon(const TextValue& value) {
        dueSelection_ = {shown(), value};
        QMetaObject::invokeMethod(
            this, [this] { selectNow(); }, Qt::QueuedConnection);
    }
    void selectNow() {
        if (!dueSelection_) return;
        const auto [before, value] = *std::exchange(dueSelection_, std::nullopt);
        if (shown() != before || value.text != before.text) return;  // it was changed meanwhile
        *value_ = value;
        write(value);
    }
    TextValue shown() const {
        TextValue shown{shownText()};
        readSelection(shown);
        return shown;
    }

    bool takeKey(QKeyEvent& event) {
        if (event.matches(QKeySequence::Undo)) return undoEdit(), true;
        if (event.matches(QKeySequence::Redo)) return redoEdit(), true;
        const bool isSubmitted = isEnter(event) && !(event.modifiers() & Qt::ShiftModifier);
        if (isSubmitted && owner_.takesEnter(event.isAutoRepeat())) return true;
        if (usesKey(event.key())) return false;
        event.ignore();  // a part above may use it
        return true;
    }

    // It stands still after a while: a page that is left alone has nothing to paint.
    void showCaret() {
        constexpr double whileBlinking = 5'000;
        isCaretShown_ = true;
        canvas()->update();
        if (!this->hasFocus() || blinkTime() < 2) return;
        caretTimer_ = every(Millis{blinkTime() / 2}, [this, shownAt = uptime()] {
            isCaretShown_ = !isCaretShown_;
            canvas()->update(caretArea());
            if (isCaretShown_ && uptime() - shownAt > whileBlinking) caretTimer_.stop();
        });
    }

    QColor caretColor_;
    Timer caretTimer_;
    std::optional<std::pair<TextValue, TextValue>> dueSelection_;
    bool isBusy_ = false, isEdited_ = false, isComposing_ = false, hasNewWord_ = false, isCaretShown_ = true;
};

class LineEditor final : public EditorOf<QLineEdit> {
public:
    LineEditor(Owner& owner, QWidget* parent) : EditorOf{owner, parent} {
        static BareStyle* const style = new BareStyle;
        setStyle(style);
        setFrame(false);
        connect(this, &QLineEdit::textEdited, this, [this] { markEdited(), isInHand_ = !isSearch; });
        connect(this, &QLineEdit::textChanged, this, [this] { colourEmojis(); });
    }

private:
    // Whoever comes to an amount or a search mostly types another one, which must not join the last. The next click
    // puts the caret into it.
    void mouseReleaseEvent(QMouseEvent* event) override {
        QLineEdit::mouseReleaseEvent(event);
        const bool isAmount = std::ranges::all_of(text(), [](QChar each) { return each.isDigit() || each == '.'; });
        const bool isFirst = event->button() == Qt::LeftButton && !std::exchange(isInHand_, true);
        if (isFirst && !hasSelectedText() && (isSearch || isAmount)) selectAll();
    }

    // Qt takes what stands between two dots or blanks for a word, and whoever then types a price would get a far higher
    // one.
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        QLineEdit::mouseDoubleClickEvent(event);
        if (std::ranges::none_of(text(), [](QChar each) { return each.isLetter(); })) selectAll();
    }

    // Qt takes formats for one line only as input methods give them, told from the caret.
    void colourEmojis() {
        const auto formats = emojiFormats(text(), font());
        if ((formats.isEmpty() && !hasColours_) || isComposing()) return;
        hasColours_ = !formats.isEmpty();
        QList<QInputMethodEvent::Attribute> colours;
        for (const auto& [start, length, format] : formats)
            colours.emplace_back(QInputMethodEvent::TextFormat, start - cursorPosition(), length, format);
        QInputMethodEvent event{{}, colours};
        inputMethodEvent(&event);
    }

    void setLook(const Look& look) override {
        EditorOf::setLook(look);
        const Insets& padding = look.padding;
        constexpr QMargins inBuilt{2, 1, 2, 1};  // Qt keeps them free around the text
        setTextMargins(QMarginsF{padding.left, padding.top, padding.right, padding.bottom}.toMargins() - inBuilt);
        setAlignment(Qt::AlignVCenter | (look.align == TextAlign::Start    ? Qt::AlignLeft
                                         : look.align == TextAlign::Center ? Qt::AlignHCenter
                                                                           : Qt::AlignRight));
    }
    void setSecret(bool isSecret) override { setEchoMode(isSecret ? Password : Normal); }
    bool isSecret() const override { return echoMode() != Normal; }
    double lineHeight() const override { return fontMetrics().height(); }
    double textHeight(double) const override { return lineHeight(); }

    QString shownText() const override { return text(); }
    void readSelection(TextValue& value) const override {
        value.caret = cursorPosition();
        value.anchor = !hasSelectedText()                ? value.caret
                       : selectionStart() == value.caret ? selectionEnd()
                                                         : selectionStart();
    }
    void writeToWidget(const TextValue& value) override {
        isInHand_ &= hasFocus() && !value.hasSelection();
        // Qt scrolls to the caret. Without the focus a long text is read from its beginning.
        const int caret = window()->focusWidget() == this || value.hasSelection() ? value.caret : 0;
        if (text() != value.text) setText(value.text);
        if (hasSelectedText()) deselect();  // a screen reader hears of it, and misses the focus that comes with it
        if (cursorPosition() != caret) setCursorPosition(caret);
        if (value.hasSelection()) setSelection(value.anchor, value.caret - value.anchor);
    }

    // Pasted line breaks become blanks, and go at the end.
    TextValue tidied(const TextValue& typed) const override {
        const auto isBreak = [](QChar letter) {
            return letter == '\n' || letter == '\r' || letter.category() == QChar::Separator_Line ||
                   letter.category() == QChar::Separator_Paragraph;
        };
        const QString& text = typed.text;
        if (std::ranges::none_of(text, isBreak)) return typed;
        return rewrite(typed, [&](int at) -> QString {
            if (!isBreak(text[at])) return text[at];
            const int next = at + 1;
            return next == text.size() || next == typed.caret || isBreak(text[next]) ? "" : " ";
        });
    }

    QRect caretArea() const override {
        const QRect area = cursorRect();                           // begins 5 before the caret
        const int besideHint = text().isEmpty() ? caretWidth : 0;  // not on its first letter
        return {std::clamp(area.left() + 5 - besideHint, 0, std::max(0, width() - caretWidth)), area.top(), caretWidth,
                area.height()};
    }
    bool usesKey(int key) const override { return key != Qt::Key_Return && key != Qt::Key_Enter; }

    bool hasColours_ = false, isInHand_ = false;
};

class EmojiColours final : public QSyntaxHighlighter {
public:
    using QSyntaxHighlighter::QSyntaxHighlighter;

private:
    void highlightBlock(const QString& text) override {
        for (const auto& [start, length, format] : emojiFormats(text, document()->defaultFont()))
            setFormat(start, length, format);
    }
};

class LinesEditor final : public EditorOf<QPlainTextEdit> {
public:
    LinesEditor(Owner& owner, QWidget* parent) : EditorOf{owner, parent} {
        setFrameShape(NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setTabChangesFocus(true);
        setUndoRedoEnabled(false);
        setCursorWidth(0);
        document()->setDocumentMargin(0);
        viewport()->setAutoFillBackground(false);
        setCursor(Qt::IBeamCursor);
        new EmojiColours{document()};  // the document owns and deletes it
        connect(this, &QPlainTextEdit::textChanged, this, [this] { markEdited(); });
    }

private:
    void setLook(const Look& look) override {
        EditorOf::setLook(look);
        const Insets& padding = look.padding;
        setViewportMargins(QMarginsF{padding.left, padding.top, padding.right, padding.bottom}.toMargins());
    }
    void setSecret(bool) override {}
    double lineHeight() const override { return heightOf("x", caretWidth); }
    double textHeight(double width) const override {
        double height = 0;
        for (QTextBlock block = document()->begin(); block.isValid(); block = block.next())
            height += heightOf(block.text(), width);
        return height;
    }
    double heightOf(const QString& paragraph, double width) const {
        QTextLayout layout{paragraph, font()};
        layout.setFormats(emojiFormats(paragraph, font()));
        layout.setTextOption(document()->defaultTextOption());
        layout.beginLayout();
        double height = 0;
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLeadingIncluded(true);
            line.setLineWidth(std::floor(width));
            height += line.height();
        }
        layout.endLayout();
        return height;
    }

    bool viewportEvent(QEvent* event) override {
        return handle([&] { return QPlainTextEdit::viewportEvent(event); });
    }
    // Qt leaves what is clicked around the letters, or with another button, to the page, which takes the focus then.
    bool event(QEvent* event) override {
        const auto* mouse = dynamic_cast<QMouseEvent*>(event);
        if (!mouse) return EditorOf::event(event);
        QMouseEvent onText{mouse->type(),           viewport()->mapFromParent(mouse->position()),
                           mouse->globalPosition(), mouse->button(),
                           mouse->buttons(),        mouse->modifiers()};
        viewportEvent(&onText);
        return true;
    }
    QWidget* canvas() override { return viewport(); }
    QString shownText() const override {  // with the hard blanks that toPlainText() softens
        return document()->toRawText().replace(QChar::ParagraphSeparator, '\n').replace(QChar::LineSeparator, '\n');
    }
    void readSelection(TextValue& value) const override {
        value.anchor = textCursor().anchor();
        value.caret = textCursor().position();
    }
    void writeToWidget(const TextValue& value) override {
        if (shownText() != value.text) setPlainText(value.text);
        QTextCursor cursor = textCursor();
        const int end = document()->characterCount() - 1;
        cursor.setPosition(std::min(value.anchor, end));
        cursor.setPosition(std::min(value.caret, end), QTextCursor::KeepAnchor);
        setTextCursor(cursor);
    }

    QRect caretArea() const override {
        const QRect area = cursorRect();
        return {std::min(area.left(), viewport()->width() - caretWidth), area.top(), caretWidth, area.height()};
    }
    bool usesKey(int key) const override { return key != Qt::Key_PageUp && key != Qt::Key_PageDown; }
};

}  // namespace

TextEditor* TextEditor::forOneLine(Owner& owner, QWidget* parent) { return new LineEditor{owner, parent}; }
TextEditor* TextEditor::forLines(Owner& owner, QWidget* parent) { return new LinesEditor{owner, parent}; }
