/*
 * Lets one choose an option from a sheet, and shows the choice in a form field. pickAnyOption()
 * opens the sheet, whose state either filters the options it was given or asks the picker's search
 * for them. Both ways end in showMatches(), which lists the rows as indices into source() and
 * rebuilds. A tap, Enter, a new record or a contact closes the sheet with an AnyOption as its
 * result. Searching and adding run as tasks, so they check after waiting that the sheet is still
 * shown. SelectField is separate: it draws the current choice and the states of loading and calls
 * back to open, retry or clear.
 */
#include "app/kit/option_picker.h"

#include "app/kit/form_sheet.h"
#include "app/kit/message_state.h"
#include "app/kit/search_field.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "engine/views/scroll.h"
#include "engine/views/spoken.h"

namespace {

// The beginning of the typed text, as much as a button has room for.
QString beginningOf(const QString& text) { return text.size() <= 30 ? text : text.left(29).trimmed() + "…"; }

// Enter makes no record of a barcode, nor of an amount that was meant for the next field. A phone's number may stand
// for its owner.
bool isOnlyNumber(const QString& text) {
    // Lengths from 9 to 14 count as a phone's number, so "0612345678" may become a record, while
    // "12345" may not.
    const bool isPhones = text.size() >= 9 && text.size() < 15;
    // An empty text passes all_of and counts as a number, so Enter in an empty field adds nothing.
    return !isPhones && std::ranges::all_of(text, [](QChar letter) { return letter.isDigit(); });
}

struct OptionRow {
    QString label, subtitle;
    std::function<void()> onTap;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const TextStyle second{.size = theme.text.small, .color = theme.mutedText, .maxLines = 1};
        const View texts = Column{.children = {Text{label, {.weight = 500, .maxLines = 2}},
                                               subtitle.isEmpty() ? View{} : Text{subtitle, second}}};
        return Tap{.onTap = onTap,
                   .role = Role::ListItem,
                   .radius = theme.controlRadius,
                   .child = Box{.minHeight = theme.controlHeight + 4,
                                .padding = {gap12, gap8},
                                .child = Row{.children = {Expanded{texts}}}}};
    }
};

struct PickerSheet {
    // Shared and const, so that copies of the view refer to one picker, which stays the same while
    // the sheet is open.
    std::shared_ptr<const AnyPicker> picker;
    class State;
};

class PickerSheet::State : public ViewState<PickerSheet> {
    void opened() override {
        // One entry for each option, in the same order, as showMatches() looks them up by the
        // option's index. The line break keeps the end of a label and the start of a subtitle from
        // forming a match together.
        for (const AnyOption& option : view().picker->options)
            foldedOptions_.push_back(searchForm(option.label) + '\n' + searchForm(option.subtitle));
        showMatches();
        // With no options to start from, the service is asked at once, with an empty text.
        // Otherwise the given options stay until one types.
        if (view().picker->search && view().picker->options.empty()) start(search());
    }

    // --- what the list shows

    const std::vector<AnyOption>& source() const { return found_ ? *found_ : view().picker->options; }

    void showMatches() {
        shown_.clear();
        const QString query = searchForm(query_);
        // What a service returns is already matched and is shown whole. This also keeps
        // foldedOptions_ valid: it belongs to the given options, and found_ is set only when there
        // is a search.
        const bool filters = !view().picker->search && !query.isEmpty();
        for (int i = 0; i < int(source().size()); ++i)
            if (!filters || foldedOptions_[i].contains(query)) shown_.push_back(i);
        rebuild();
    }
    // Goes from row to option by way of shown_: if that holds 2 and 5, row 1 is option 5.
    // Therefore shown_ must be made anew whenever source() changes.
    const AnyOption& shown(int row) const { return source()[shown_[row]]; }

    bool canAdd() const {
        const QString query = searchForm(query_);
        const auto isSame = [&](int index) { return searchForm(source()[index].label) == query; };
        // The text in the field runs ahead of query_ while the search waits for a pause. Until
        // both agree and the answer is in, the rows say nothing about whether the typed name
        // exists, and adding could make a duplicate.
        return view().picker->add && query.size() >= 2 && !isSearching_ && query_ == field_.text() &&
               std::ranges::none_of(shown_, isSame);
    }

    // --- typing

    void typed(const QString& text) {
        // Set first, as both showMatches() and search() read the text from here.
        query_ = text;
        error_.clear();
        scroll_.jumpTo(0);
        if (!view().picker->search) return showMatches();
        start(search());
    }

    Task<void> search() {
        // A copy, to be compared with query_ after the wait. It is compared untrimmed, though the
        // service gets it trimmed.
        const QString text = query_;
        isSearching_ = true;
        hasSearchFailed_ = false;
        error_.clear();
        rebuild();
        std::optional<std::vector<AnyOption>> answer;
        QString error;
        try {
            answer = co_await view().picker->search(text.trimmed());
        } catch (...) {
            // The failure is only noted here and takes effect after the check below, so that a
            // late failure of an older text is dropped like a late answer.
            error = failureMessage(std::current_exception(), "La recherche a échoué.");
        }
        // isSearching_ stays set here, because it now belongs to the search for the newer text.
        if (!isShown() || text != query_) co_return;  // another text was typed meanwhile
        isSearching_ = false;
        error_ = error;
        hasSearchFailed_ = !error.isEmpty();
        // Rows index into found_, so showMatches() must follow directly, before anything reads
        // shown_ again.
        if (answer) found_ = std::move(answer);
        showMatches();
    }

    // Enter takes the only match, or the only one that begins with the words typed, and makes a record of what isn't
    // found.
    bool submit() {
        const std::optional<int> meant = onlyMatch();
        // This comes before the match, since after a failure the rows are still those of an
        // earlier text.
        if (hasSearchFailed_)
            start(search());
        else if (meant)
            choose(*meant);
        else if (shown_.empty() && view().picker->add && !isOnlyNumber(query_))
            start(addAsTyped());
        // False when several rows are left and none of them stands out.
        return meant || shown_.empty();
    }
    std::optional<int> onlyMatch() const {
        // A single row is taken whatever was typed, even with an empty field.
        if (shown_.size() == 1) return 0;
        // The space at the end makes the match stop at a whole word: "lait" finds "lait entier"
        // but not "laitue". With an empty query it leaves a lone space, which a label with text at
        // its start doesn't match.
        const QString words = searchForm(query_).trimmed() + ' ';
        std::optional<int> found;
        for (int row = 0; row < int(shown_.size()); ++row) {
            if (!(searchForm(shown(row).label) + ' ').startsWith(words)) continue;
            // A second match makes the choice unclear, so none is returned.
            if (found) return {};
            found = row;
        }
        return found;
    }

    // --- choosing

    void choose(int row) { closeOverlay(context(), AnyOption{shown(row)}); }

    Task<void> add() { return addBy(view().picker->add); }
    Task<void> addAsTyped() {
        // Falls back on add where the picker has no separate way for Enter and the wide button.
        return addBy(view().picker->addAsTyped ? view().picker->addAsTyped : view().picker->add);
    }
    Task<void> addBy(std::function<Task<std::optional<AnyOption>>(QString)> way) {
        // The text is copied now, so that typing on while the record is made doesn't change its
        // name.
        return addFrom([way, text = query_.trimmed()] { return way(text); }, view().picker->addFailure);
    }
    Task<void> takeContact() { return addFrom(view().picker->contacts, "Les contacts n’ont pas pu être lus."); }

    // The parameters are taken by value because a coroutine keeps them in its frame. References
    // could point to something gone by the time it resumes, and the function must live as long as
    // the task it returned.
    Task<void> addFrom(std::function<Task<std::optional<AnyOption>>()> source, QString failureText) {
        // One at a time: a second tap or Enter during the wait does nothing, so it can't make the
        // record twice.
        if (isBusy_) co_return;
        error_.clear();
        const auto busy = markMeanwhile(isBusy_);
        try {
            const std::optional<AnyOption> option = co_await source();
            // No option means that nothing was chosen or made, and the sheet stays open. The sheet
            // may also have been closed during the wait, and then there is nothing left to close.
            if (option && isShown()) closeOverlay(context(), *option);
        } catch (...) {
            error_ = failureMessage(std::current_exception(), failureText);
        }
    }

    // --- look

    View build(Context& context) override {
        const AnyPicker& picker = *view().picker;
        const double side = 20;
        const View search = SearchField{.hint = picker.searchHint,
                                        .control = field_,
                                        .takesFocus = true,
                                        .takesScans = true,
                                        .delay = picker.search ? 350ms : 0ms,
                                        .onChanged = [this](const QString& text) { typed(text); },
                                        .isSearching = isSearching_,
                                        .onSubmitted = [this] { return submit(); }};
        const View results = Column{.children = {Expanded{list(context)}, addButton(side)}};
        return Column{.children = {SheetHeader{picker.title}, Box{.padding = {side, 0, side, gap12}, .child = search},
                                   buttonsAbove(side),
                                   Shrinking{Box{.height = height(themeOf(context)), .child = results}}}};
    }

    // Of the results: the same while one types, so that nothing moves.
    double height(const Theme& theme) const {
        // More than any screen has; Shrinking in build() brings it down to the room that is left.
        if (theme.isTouch) return 1e9;
        // Counts the options given, not the rows shown, so filtering 8 options down to 1 keeps the
        // height at 400.
        const bool isLong = view().picker->search || view().picker->options.size() > 5;
        return isLong ? 400 : 240;
    }

    View buttonsAbove(double side) {
        const AnyPicker& picker = *view().picker;
        std::vector<AppButton> buttons;
        const auto offer = [&](const QString& label, const QString& icon, Task<void> (State::*run)()) {
            // The task is made on tap and not while building; the member pointer tells which one
            // to run.
            const auto take = [this, run] { start((this->*run)()); };
            buttons.push_back(
                {.label = label, .look = ButtonLook::Outline, .icon = icon, .onTap = actionIf(!isBusy_, take)});
        };
        if (picker.contacts) offer("Mes contacts", "book-user", &State::takeContact);
        if (picker.add && !picker.addLabel.isEmpty()) offer(picker.addLabel, "plus", &State::add);
        if (buttons.empty()) return {};
        return Box{.padding = {side, 0, side, gap12}, .child = buttonRow(buttons)};
    }

    View list(Context& context) {
        const Theme& theme = themeOf(context);
        const auto note = [&](const QString& text, const QColor& color) -> View {
            const View words = Text{text, {.color = color, .align = TextAlign::Center}};
            return Aligned{.child = Box{.padding = gap24, .child = LiveRegion{words}}};
        };
        if (isSearching_) return Aligned{.child = Spinner{24, theme.mutedText}};
        // Tested before error_, which a failed search sets as well: this case offers a retry,
        // while the next is for a failure to add or to read the contacts.
        if (hasSearchFailed_) return Aligned{.child = loadFailure(error_, [this] { start(search()); })};
        if (!error_.isEmpty()) return note(error_, theme.destructive);
        if (shown_.empty() && view().picker->whenEmpty)
            return Aligned{.child = view().picker->whenEmpty(query_.trimmed())};
        if (shown_.empty()) return note(emptyText(), theme.mutedText);
        return Scroll{
            .control = scroll_,
            .child = Box{
                .padding = {gap8, 0, gap8, gap12},
                .child = LazyColumn{.count = int(shown_.size()), .usualHeight = 40, .row = [this](int row) -> View {
                                        const AnyOption& option = shown(row);
                                        // The row number stays good because showMatches() rebuilds
                                        // the list whenever it changes shown_.
                                        return OptionRow{option.label, option.subtitle, [this, row] { choose(row); }};
                                    }}}};
    }
    QString emptyText() const {
        if (!query_.trimmed().isEmpty()) return "Rien ne correspond à « " + query_ + " ».";
        return view().picker->add ? "Tapez un nom pour l’ajouter." : "Rien pour l’instant.";
    }

    View addButton(double side) {
        if (!canAdd()) return {};
        // The label may be shortened, but addAsTyped() takes the whole text.
        return Box{.padding = {side, gap8, side, side},
                   .child = AppButton{.label = "Ajouter « " + beginningOf(query_.trimmed()) + " »",
                                      .look = ButtonLook::Outline,
                                      .icon = "plus",
                                      .isBusy = isBusy_,
                                      .isWide = true,
                                      .onTap = [this] { start(addAsTyped()); }}};
    }

    QStringList foldedOptions_;
    std::optional<std::vector<AnyOption>> found_;  // on the service
    std::vector<int> shown_;
    QString query_, error_;
    const TextControl field_;
    // Rebuilds at each change of the text, ahead of the delayed typed(), so that canAdd() hides
    // the button at once. It must be declared after field_, which it uses; being destroyed in
    // reverse order, it also goes first.
    const Subscription typing_ = field_.listen([this] { rebuild(); });
    ScrollControl scroll_;
    bool isSearching_ = false, hasSearchFailed_ = false, isBusy_ = false;
};

}  // namespace

Task<std::optional<AnyOption>> pickAnyOption(Context from, AnyPicker picker) {
    return showAdaptiveSheet<AnyOption>(
        std::move(from), PickerSheet{std::make_shared<const AnyPicker>(std::move(picker))}, {.guardsInput = false});
}

View SelectField::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const bool hasFailed = !loadError.isEmpty();
    // The order decides: a choice made stays readable even if loading the options failed, and a
    // failure comes before loading and emptiness.
    const QString shownText = selected    ? selected->label
                              : hasFailed ? loadError
                              : isLoading ? "Chargement…"
                              : isEmpty   ? emptyText
                                          : placeholder;
    // A failure to load marks the field as wrong only while nothing is chosen.
    const bool isUnanswered = hasFailed && !selected;
    const QColor ink = selected ? theme.foreground : hasFailed ? theme.destructive : theme.mutedText;
    const TextStyle second{.size = theme.text.extraSmall, .color = theme.mutedText, .maxLines = 1};
    const View texts = Column{
        .children = {Text{shownText, {.color = ink, .maxLines = 1}},
                     hasFailed && onRetry ? View{Text{"Toucher pour réessayer", second}} : View{},
                     selected && !selected->subtitle.isEmpty() ? View{Text{selected->subtitle, second}} : View{}}};
    const View mark = hasFailed ? Icon{"refresh-cw", 16, ink} : Icon{"chevrons-up-down", 16, theme.mutedText};
    // After a failure a tap retries instead of opening, even with a choice made. An empty list can
    // still be opened while it loads. The spoken label already holds the shown text, so the
    // child's text is hidden from speech.
    const View choice = Tap{.onTap = hasFailed ? onRetry : actionIf(!isEmpty || isLoading, onOpen),
                            .spokenLabel = label.isEmpty() ? shownText : label + " : " + shownText,
                            .role = Role::Choice,
                            .isSelected = selected.has_value(),
                            .hidesChildText = true,
                            .radius = theme.controlRadius,
                            .child = Box{.minHeight = theme.controlHeight,
                                         .padding = {gap12, gap4},
                                         .child = Row{.gap = gap8, .children = {Expanded{texts}, mark}}}};
    const View clear =
        Box{.padding = gap4,
            .child = IconOnlyButton{
                .icon = "x", .label = "Retirer " + shownText, .size = ButtonSize::Small, .onTap = onCleared}};
    const View field =
        InputFrame{.hasFailed = isUnanswered || !error.isEmpty() || !entry.error().isEmpty(),
                   .child = selected && onCleared ? View{Row{.children = {Expanded{choice}, clear}}} : choice};
    return FieldWithError{label, field, {}, error, entry};
}
