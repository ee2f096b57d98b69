#pragma once

#include <QFont>
#include <QWidget>

#include "engine/views/box.h"
#include "engine/views/text.h"
#include "engine/views/text_formatters.h"

// Qt's own editors, for one line or several, without a look of their own. What they lack is added once for both:
// formatters, an undo history that knows of them, a coloured caret, and a menu that doesn't hold up the event loop.
class TextEditor {
public:
    // Of a focus that is given as by Tab, but leaves what is in sight as it is.
    static constexpr Qt::FocusReason quietEntry = Qt::ShortcutFocusReason;

    struct Look {
        QFont font;
        QColor text, hint, caret, selection, selectedText;
        TextAlign align;
        Insets padding;
        bool operator==(const Look&) const = default;
    };

    // Hears what the user does, after Qt has dealt with it: the owner may then delete the editor.
    class Owner {
    public:
        virtual void edited() = 0;  // an input method's word counts when it stands
        virtual void focusMoved(Qt::FocusReason reason) = 0;
        virtual bool takesEnter(bool isHeld) = 0;

    protected:
        ~Owner() = default;
    };

    // Both belong to the parent.
    static TextEditor* forOneLine(Owner& owner, QWidget* parent);
    static TextEditor* forLines(Owner& owner, QWidget* parent);

    void attach(std::shared_ptr<TextValue> value);  // kept up to date, with the selection from before it lost the focus
    void setValue(const TextValue& value);          // by the program: tells nobody
    void undoEdit() { step(history_.past, history_.future); }
    void redoEdit() { step(history_.future, history_.past); }

    struct History {
        std::vector<TextValue> past, future;
        TextValue lastEdit;
        int lastGrowth = 0;
    };
    const History& history() const { return history_; }
    void restore(const TextValue& value, History history);  // as both were: tells nobody
    std::vector<TextFormatter> formatters;
    bool isSearch = false;

    virtual QWidget& widget() = 0;
    virtual void setLook(const Look& look) = 0;
    virtual void setHint(const QString& hint) = 0;
    virtual void setSecret(bool isSecret) = 0;
    virtual double lineHeight() const = 0;
    virtual double textHeight(double width) const = 0;  // without the padding

protected:
    explicit TextEditor(Owner& owner) : owner_{owner} {}
    virtual ~TextEditor() = default;
    virtual QString shownText() const = 0;
    virtual void readSelection(TextValue& value) const = 0;
    virtual void write(const TextValue& value) = 0;
    virtual TextValue tidied(const TextValue& typed) const { return typed; }
    virtual bool isSecret() const { return false; }
    void takeEdit();

    Owner& owner_;
    std::shared_ptr<TextValue> value_;

private:
    void remember(const TextValue& before, const TextValue& typed);
    void step(std::vector<TextValue>& from, std::vector<TextValue>& to);

    History history_;
};
