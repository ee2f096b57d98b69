#pragma once

#include <QPointer>
#include <set>

#include "engine/views/part.h"

// A control and where it stood: somebody goes on beside it, once it has gone.
struct FocusPlace {
    QPointer<QWidget> widget;
    std::vector<QPointer<QWidget>> around;  // the innermost first
    QRect at;
    bool wasButton = false;
};

// The widget that shows a tree of views and keeps it up to date: parts marked since the last frame are built together,
// then laid out, then painted. While a screen's code runs no frame comes.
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
    void giveFocus(QWidget& widget);                // now, or as soon as it can be used
    QWidget* focusOwner() const;                    // who has it, or gets it back as soon as it can be used
    FocusPlace placeOf(QWidget* control) const;     // of none: where the focus was last
    void returnFocus(const FocusPlace& place);
    void beginTabsIn(const Context& part);  // gives the focus to nobody: the next Tab leads there
    bool isUsedByKeys() const;              // at the last press
    int builds() const { return builds_; }  // parts built so far

    // Searches the parts that hear keys now, as those of a dialog do and those of the page below it don't: in a Stack
    // from the uppermost, elsewhere from the first, and outer parts before inner ones. None when no part is meant.
    Part* findInFront(const std::function<bool(Part&)>& isMeant) const;

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void showFocused(QObject* receiver, Qt::FocusReason reason) const;
    bool divertTyping(QEvent& typing);
    void mousePressEvent(QMouseEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    friend Part;
    class Root;
    void buildLater(Part& part);
    void unmark(Part& part);
    void wakeParts();
    void postFrame();
    void buildMarked();
    void updateHover();
    bool isLateClick(const QMouseEvent& press);
    void pointerMoved(QPointF to);
    void noteOthersUnderPointer();
    void rememberFocus();
    void restoreFocus();
    QWidget* besideLostFocus(const std::vector<QWidget*>& focusable) const;
    QWidget* firstWhereTabsBegin() const;

    Providers providers_;
    std::set<std::pair<int, Part*>> marked_;  // by depth: outer parts first
    std::set<std::pair<int, Part*>> asleep_;  // marked while they are hidden: built when they are shown again
    std::vector<std::function<void()>> afterFrame_;
    QPointer<QWidget> lostFocus_;  // had the focus when it was hidden or switched off
    FocusPlace lastFocus_;
    Context tabsBegin_;
    struct LastClick {
        QPoint at;
        QPointer<QWidget> meant, seen;  // what lay there, and does by now
        Timer rest = {}, reading = {};
    };
    std::optional<LastClick> lastClick_;  // until the user has done something else
    int builds_ = 0;
    bool isFrameDue_ = false;
    bool isUsedByKeys_ = false;
    bool hasMoved_ = false;       // a widget since the last frame
    QPointF pointer_;             // on the screen
    std::unique_ptr<Root> root_;  // last, as parts use all of the above until they are gone
};

Part* partOn(const QObject* widget);       // the one whose children stand on it; none for Qt's own editors
Part* partShowing(const QWidget& widget);  // or the innermost that holds it
