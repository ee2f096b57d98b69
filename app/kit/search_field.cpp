#include "app/kit/search_field.h"

#include <QApplication>

#include "app/kit/input_filters.h"
#include "app/kit/text_fields.h"
#include "app/kit/theme.h"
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
        const QString& text = view().text;
        if (text == previous.text || text == told_ || !(text.isEmpty() || view().followsText)) return;
        pause_.stop();
        told_ = text;
        field_.setText(text);
    }

    // A user who comes back to a search mostly begins another one, so its text is selected. A click puts the caret into
    // it instead.
    void focusChanged(bool hasFocus) {
        if (!hasFocus)
            isLeft_ = QApplication::focusWidget();  // not for another program
        else if (std::exchange(isLeft_, false) && QApplication::mouseButtons() == Qt::NoButton)
            field_.selectAll();
    }

    void typed() {
        isLeft_ = false;  // what opened it may have typed its first letters
        rebuild();        // the cross comes and goes
        if (view().delay == 0ms || field_.text().isEmpty())
            reportText();
        else
            pause_ = after(view().delay, [this] { reportText(); });
    }
    void reportText() {
        pause_.stop();
        if (std::exchange(told_, field_.text()) != told_) view().onChanged(told_);
    }
    void clear() {
        field_.setText({});
        field_.focus();
        rebuild();
        reportText();
    }
    // Enter begins a search that still waits for a pause. Otherwise it goes on to what was found, for the next Enter.
    void submit() {
        const bool isSearched = told_ == field_.text() && !told_.isEmpty();
        reportText();
        if (view().onSubmitted) return view().onSubmitted();
        if (isSearched) goToRows();
    }

    // Past the buttons and filters between.
    void goToRows() {
        bool isBelow = false;
        const Part* rows = context().part()->stage().findInFront([&](Part& each) {
            isBelow |= &each == context().part();
            const bool isRows = each.shows(typeid(LazyColumn)) || each.shows(typeid(ArrowRows));
            return isBelow && isRows && !tabStopsWithin(each).empty();
        });
        if (rows) tabStopsWithin(*rows).front()->setFocus(Qt::TabFocusReason);
    }
    bool takesKey(const QKeyEvent& key) {
        const bool isTaken = key.key() == Qt::Key_Down && field_.hasFocus();
        if (isTaken) goToRows();
        return isTaken;
    }

    View build(Context& context) override {
        const View cross =
            field_.text().isEmpty() ? View{} : FieldButton{"x", "Effacer la recherche", [this] { clear(); }};
        const std::vector<TextFormatter> formatters(view().takesScans ? 1 : 0, azertyNumberFormatter);
        const View input = TextInput{.field = {.control = field_,
                                               .hint = view().hint,
                                               .formatters = formatters,
                                               .onChanged = [this](const QString&) { typed(); },
                                               .onSubmitted = [this] { submit(); },
                                               .onFocusChanged = [this](bool hasFocus) { focusChanged(hasFocus); },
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
};
OpenedPart SearchField::open() { return openState<SearchField>(); }
