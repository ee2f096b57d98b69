/*
 * Keeps the focus in a search field while keys move a marked hit among the buttons below it.
 * Typing clears the hit and reports the text to the owner, at once or after a pause. Enter and the
 * first Down go through onceFound, which reports the text right away and holds the step back until
 * the owner is no longer searching. Then the step marks a hit or clicks the marked one. told_
 * holds the text last exchanged with the owner and keeps the two from echoing each other.
 */
#include "app/kit/search_field.h"

#include <QApplication>

#include "app/kit/input_filters.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
#include "engine/views/awaited.h"
#include "engine/views/spoken.h"
#include "engine/views/stage.h"
#include "engine/views/tab_stops.h"
#include "engine/views/tap.h"

class SearchField::State : public ViewState<SearchField> {
    void opened() override {
        field_ = view().control.value_or(field_);
        told_ = view().text;
        field_.setText(told_);
    }
    void updated(const SearchField& previous) override {
        // The owner may just have ended its search; the check waits for the frame so that the new
        // rows are there to be found.
        if (found_) afterFrame([this] { goOnIfFound(); });
        const QString& text = view().text;
        // Skips a text that the owner hasn't changed, one that this field reported itself, and a
        // foreign one unless followsText is set. If "ip" was reported and comes back while the
        // field already holds "iph", the newer letters stay.
        if (text == previous.text || text == told_ || !(text.isEmpty() || view().followsText)) return;
        pause_.stop();
        told_ = text;
        field_.setText(text);
        reach(nullptr);
    }

    // A user who comes back to a search mostly begins another one, so its text is selected: at a click by the field.
    void focusChanged(bool hasFocus) {
        if (!hasFocus)
            isLeft_ = QApplication::focusWidget();  // not for another program
        else if (std::exchange(isLeft_, false) && QApplication::mouseButtons() == Qt::NoButton)
            field_.selectAll();
        if (hit_) showReached(*hit_, hasFocus);
        // With no pause running, a text that differs from told_ was set through the control and
        // not typed here.
        const bool isFromElsewhere = hasFocus && !pause_.isRunning() && told_ != field_.text();
        if (isFromElsewhere) onceFound([this] { reachFirst(); });  // it was entered there
    }

    void typed() {
        isLeft_ = false;  // what opened it may have typed its first letters
        reach(nullptr);
        rebuild();  // the cross comes and goes
        // An emptied field reports at once, whatever the delay.
        if (view().delay == 0ms || field_.text().isEmpty())
            reportText();
        else
            pause_ = after(view().delay, [this] { reportText(); });
    }
    void reportText() {
        pause_.stop();
        // exchange returns the old text, while told_ on the right is a reference and already reads
        // as the new one. The owner thus hears only of real changes.
        if (std::exchange(told_, field_.text()) != told_) view().onChanged(told_);
    }
    void clear() {
        field_.setText({});
        field_.focus();
        rebuild();
        reportText();
    }

    // --- hits

    // The buttons of the rows below, past those and the filters between.
    std::vector<QWidget*> hits() {
        bool isBelow = false;
        const Part* window = nullptr;
        std::vector<QWidget*> found;
        // Walks the parts in front and collects buttons only after passing this field. The first
        // rows with a button fix the scroll area, and rows in another one are then left out. The
        // callback returns false throughout, so the walk isn't cut short.
        context().part()->stage().findInFront([&](const Part& each) {
            isBelow |= &each == context().part();
            const bool isRows = each.shows(typeid(LazyColumn)) || each.shows(typeid(ArrowRows));
            if (!isBelow || !isRows || (window && window != scrollAround(each))) return false;
            for (QWidget* stop : tabStopsWithin(each))
                if (qobject_cast<QAbstractButton*>(stop)) found.push_back(stop);
            if (!found.empty()) window = scrollAround(each);
            return false;
        });
        return found;
    }
    static const Part* scrollAround(const Part& rows) {
        // Without a Scroll above the rows this ends at the topmost part, so such rows count as
        // sharing one area.
        const Part* around = rows.parent();
        while (around->parent() && !around->shows(typeid(Scroll))) around = around->parent();
        return around;
    }

    // Unmarks the old hit before marking the new one; null only unmarks. The text is selected at
    // the end so that the next letter typed replaces it.
    void reach(QWidget* hit) {
        if (hit_) showReached(*hit_, false);
        hit_ = hit;
        if (!hit) return;
        showReached(*hit, true);
        reveal(*partShowing(*hit));
        announce(context(), spokenName(*partShowing(*hit)));
        field_.selectAll();
    }
    void reachFirst() {
        const std::vector<QWidget*> found = hits();
        if (!found.empty()) reach(found.front());
    }
    void submit() {
        // A hit that was scrolled out of sight is only brought back by this Enter; the next one
        // clicks it.
        if (hit_ && hit_->visibleRegion().isEmpty()) return reach(hit_);  // nobody knows any more which it is
        if (hit_) return static_cast<QAbstractButton*>(hit_.data())->click();
        // A blank text leads nowhere, and onsubmitted may settle the Enter itself; otherwise the
        // first hit is marked, not clicked.
        const bool isDone = field_.text().trimmed().isEmpty() || (view().onSubmitted && view().onSubmitted());
        if (!isDone) reachFirst();
    }

    // Keys are meant for what is found for the text as it is now.
    void onceFound(std::function<void()> goOn) {
        // Reporting comes first: it ends the pause and lets the owner start searching before the
        // wait begins. A later key replaces the step that was waiting.
        reportText();
        goOn_ = std::move(goOn);
        found_ = std::make_unique<Awaited>(context());
        afterFrame([this] { goOnIfFound(); });
    }
    void goOnIfFound() {
        // While the owner is searching nothing happens here, and updated() tries again later.
        // Taking found_ out before going on makes the step run once.
        if (!found_ || view().isSearching) return;
        if (std::exchange(found_, {})->arrives()) callSafely(goOn_);
    }

    bool takesKey(const QKeyEvent& key) {
        const bool isArrow =
            key.key() >= Qt::Key_Left && key.key() <= Qt::Key_Down && key.modifiers() == Qt::NoModifier;
        const bool isLine = key.key() == Qt::Key_Up || key.key() == Qt::Key_Down;
        if (!field_.hasFocus()) return false;
        if (!hit_ && isArrow && key.key() == Qt::Key_Down) return onceFound([this] { reachFirst(); }), true;
        if (hit_ && key.key() == Qt::Key_Tab) hit_->setFocus(Qt::TabFocusReason);  // and the next one gets it
        QWidget* next = hit_ && isArrow ? nextByArrow(hits(), *hit_, key.key()) : nullptr;
        if (next) reach(next);
        // At the end of the rows Up and Down are still swallowed, while Left and Right pass on to
        // the text's cursor.
        return next || (hit_ && isArrow && isLine);
    }

    View build(Context& context) override {
        const View cross =
            field_.text().isEmpty() ? View{} : FieldButton{"x", "Effacer la recherche", [this] { clear(); }};
        const std::vector<TextFormatter> formatters(view().takesScans ? 1 : 0, azertyNumberFormatter);
        const View input = TextInput{.field = {.control = field_,
                                               .hint = view().hint,
                                               .formatters = formatters,
                                               .onChanged = [this](const QString&) { typed(); },
                                               .onSubmitted = [this] { onceFound([this] { submit(); }); },
                                               .onFocusChanged = [this](bool hasFocus) { focusChanged(hasFocus); },
                                               .isSearch = true,
                                               .takesFocus = view().takesFocus},
                                     .leading = Icon{"search", 18, themeOf(context).mutedText},
                                     .trailing = cross};
        const View field = KeyWatch{[this](const QKeyEvent& key) { return takesKey(key); }, input};
        return Row{.gap = gap8, .children = {Expanded{field}, view().action}};
    }

    TextControl field_;
    QString told_;
    bool isLeft_ = true;
    Timer pause_;
    // Becomes null by itself when the button is destroyed, for example as the rows are rebuilt.
    QPointer<QWidget> hit_;           // that the next Enter takes
    std::unique_ptr<Awaited> found_;  // what a key waits for, before it goes on
    std::function<void()> goOn_;
};
OpenedPart SearchField::open() { return openState<SearchField>(); }
