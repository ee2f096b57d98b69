#pragma once

#include <QPointer>
#include <set>

#include "engine/views/part.h"

// The widget that shows a tree of views and keeps it up to date: parts marked since the last frame are built together,
// then laid out, then painted.
class Stage : public QWidget {
public:
    explicit Stage(Providers providers = {}, QWidget* parent = nullptr);
    ~Stage() override;

    void show(View root);
    using QWidget::show;

    const Providers& providers() const { return providers_; }
    Part& root() const;

    void requestFrame();
    void frame();                                   // now, instead of at the next turn of the event loop
    void afterFrame(std::function<void()> action);  // once, when the next frame stands
    void giveKeyboard(QWidget& widget);             // now, or as soon as it can be used
    void beginTabsIn(const Context& part);          // gives the keyboard to nobody: the next Tab leads there
    bool reaches(const Part& part) const;   // whether it can be used: it isn't hidden, nor does a dialog lie above
    int builds() const { return builds_; }  // parts built so far

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    friend Part;
    class Root;
    void buildLater(Part& part);
    void forget(Part& part);
    void wakeParts();
    void buildMarked();
    void rememberFocus();
    void settleFocus();
    QWidget* besideLostFocus(const std::vector<QWidget*>& focusable) const;
    QWidget* firstWhereTabsBegin() const;

    Providers providers_;
    std::set<std::pair<int, Part*>> marked_;  // by depth: outer parts first
    std::set<std::pair<int, Part*>> asleep_;  // marked while they are hidden: built when they are shown again
    std::vector<std::function<void()>> afterFrame_;
    QPointer<QWidget> lostFocus_;  // had the keyboard when it was hidden or switched off
    struct {
        QPointer<QWidget> widget, parent, grandparent;
        QRect place;
    } lastFocus_;
    Context tabsBegin_;
    int builds_ = 0;
    bool isFrameDue_ = false, isInFrame_ = false;
    std::unique_ptr<Root> root_;  // last, as parts use all of the above until they are gone
};

// Calls that come from the event loop: a failure goes to the debug log instead of ending the program.
template <class... Arguments>
void callSafely(const std::function<void(Arguments...)>& call, std::type_identity_t<Arguments>... arguments);

// ---

void logHandlerFailure();

template <class... Arguments>
void callSafely(const std::function<void(Arguments...)>& call, std::type_identity_t<Arguments>... arguments) {
    if (!call) return;
    const auto kept = call;  // the part that holds it may go away meanwhile
    try {
        kept(std::forward<Arguments>(arguments)...);
    } catch (...) {
        logHandlerFailure();
    }
}
