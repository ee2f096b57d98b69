/*
 * Lets a date be chosen from a calendar or typed, for several kinds of form fields and for callers
 * without a form. Each field turns its entry into a DateQuestion with a range, a selected day and
 * perhaps a label for clearing, and DateBox opens the sheet with it. The sheet keeps text,
 * selected day and visible month in step and closes with a date. An invalid QDate stands for "no
 * date" throughout, while an empty optional means that the sheet was closed without an answer. The
 * labels for days and the reading of typed dates are at the end.
 */
#include "app/kit/date_field.h"

#include <QLocale>
#include <QRegularExpression>

#include "app/kit/form_sheet.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "engine/views/scroll.h"
#include "engine/views/stage.h"

namespace {

QDate today() { return now().date(); }

// A field that opens a calendar.
struct DateBox {
    // The box shows text, while spokenLabel is read out in its place, since the text within is
    // hidden from speech.
    QString label, text, spokenLabel;
    FormChoice<QDate> date;
    DateQuestion question;
    View build(Context& context) const;
};

Task<void> pickInto(Context from, DateQuestion question, FormChoice<QDate> date) {
    const std::optional<QDate> chosen = co_await pickDate(from, std::move(question));
    // Without an answer the entry stays as it was. An invalid date is an answer, though, and goes
    // through to empty the entry. The field itself may have gone while the sheet was open.
    if (!chosen || !from.isShown()) co_return;
    noteEntry(from);
    date.choose(*chosen);
}

View DateBox::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const TextStyle style{.color = question.selected.isValid() ? theme.foreground : theme.mutedText, .maxLines = 1};
    const View content = Box{
        .height = theme.controlHeight,
        .padding = {gap12, 0},
        .child = Row{.gap = gap8, .children = {Expanded{Text{text, style}}, Icon{"calendar", 16, theme.mutedText}}}};
    // The handler copies the question as it is at this build; a new choice reaches it with the
    // next one.
    const auto open = [context, question = question, date = date] { start(pickInto(context, question, date)); };
    const Tap button{.onTap = open,
                     .spokenLabel = spokenLabel,
                     .role = Role::Choice,
                     .isSelected = question.selected.isValid(),
                     .hidesChildText = true,
                     .radius = theme.controlRadius,
                     .child = content};
    // The frame only turns to its failed look; the message itself is shown by FieldWithError from
    // the same entry.
    const View box = InputFrame{.hasFailed = !date.error().isEmpty(), .child = button};
    return FieldWithError{.label = label, .field = box, .entry = date};
}

// --- the calendar

struct MonthGrid {
    QDate month, selected, first, last;
    std::function<void(const QDate& date)> onPicked;
    View build(Context& context) const;
    View day(const QDate& date, const Theme& theme) const;
};

View MonthGrid::build(Context& context) const {
    const Theme& theme = themeOf(context);
    const bool isLow = context.part()->stage().height() < 520;  // all weeks are to be in sight
    // The names (24), six weeks and six gaps of 2 take 24 + 6 × 44 + 12 = 300 with the high rows
    // and 240 with the low ones. A low window gets the low ones even on a touch screen.
    const double height = theme.isTouch && !isLow ? 44 : 34;
    Column weeks{.gap = 2};
    Row names;
    for (const char* name : {"L", "M", "M", "J", "V", "S", "D"})
        names.children.push_back(Expanded{
            Box{.height = 24,
                .child = Aligned{.child = Text{name, {.size = theme.text.extraSmall, .color = theme.mutedText}}}}});
    // Single letters would say nothing to a listener, so they are kept from being read out.
    weeks.children.push_back(Spoken{.hidesChildText = true, .child = names});

    const QDate monthStart{month.year(), month.month(), 1};
    // Goes back to the Monday on or before the 1st. Qt counts Monday as 1: the 1st of January 2025
    // is a Wednesday, 3, so the grid begins 2 days earlier, on the 30th of December.
    QDate date = monthStart.addDays(1 - monthStart.dayOfWeek());
    // Six rows for every month, so that the height stays the same when the page is turned. Five
    // aren't enough: a month of 31 days that begins on a Saturday needs 5 + 31 = 36 cells.
    for (int week = 0; week < 6; ++week) {
        Row days;
        // The date moves on through the neighbouring months too, but their days are left as empty
        // cells, which keeps the columns in line. Comparing the month alone is enough, as 42 days
        // can't reach the same month of another year.
        for (int i = 0; i < 7; ++i, date = date.addDays(1))
            days.children.push_back(
                Expanded{Box{.height = height, .child = date.month() == month.month() ? day(date, theme) : View{}}});
        weeks.children.push_back(days);
    }
    return weeks;
}

View MonthGrid::day(const QDate& date, const Theme& theme) const {
    const bool isSelected = date == selected, isToday = date == today(), isOffered = date >= first && date <= last;
    // The first case that fits wins: a selected day is readable on its fill even outside the
    // range, and today is faded like any other day if it isn't on offer.
    const QColor ink = isSelected   ? theme.onAccent
                       : !isOffered ? faded(theme.mutedText, 0.5)
                       : isToday    ? theme.accent
                                    : theme.foreground;
    return Tap{
        .onTap = actionIf(isOffered, [onPicked = onPicked, date] { onPicked(date); }),
        .spokenLabel = formatLongDateFr(date),
        .isSelected = isSelected,
        .hidesChildText = true,
        .takesFocus = false,  // the keyboard types the date
        .radius = theme.controlRadius,
        .child = Box{.fill = isSelected ? QBrush{theme.accent} : QBrush{},
                     .border = {isToday && !isSelected ? faded(theme.accent, 0.4) : QColor{}},
                     .radius = theme.controlRadius,
                     .child = Aligned{.child = Text{QString::number(date.day()),
                                                    {.weight = isToday || isSelected ? 600 : 400, .color = ink}}}}};
}

struct DateSheet {
    DateQuestion question;
    class State;
};

class DateSheet::State : public ViewState<DateSheet> {
    void opened() override {
        const DateQuestion& question = view().question;
        selected_ = question.selected;
        // The first valid one of the selected day, the suggested one and the end of the range
        // decides the month that is opened. month_ may be any day of its month; only its year and
        // month are used for drawing.
        month_ = selected_.isValid() ? selected_ : question.shown.isValid() ? question.shown : question.last;
        // An invalid date is written as an empty text. What is there is selected, so that the
        // first key typed replaces it.
        text_.setText(written(selected_));
        text_.selectAll();
    }
    // Has to remain a form that parseTypedDate() can read, since the user goes on editing this
    // text.
    static QString written(const QDate& date) { return date.toString("dd/MM/yyyy"); }

    // Runs at each change, so the calendar follows half a date as well: "5" already selects a day.
    // Text that gives no date leaves the month in sight. The range isn't checked before submit(),
    // and the text isn't rewritten under the user's hands.
    void typed(const QString& text) {
        selected_ = parseTypedDate(text, view().question);
        if (selected_.isValid()) month_ = selected_;
        error_.clear();
        rebuild();
    }
    void submit() {
        const DateQuestion& question = view().question;
        const bool isOffered = selected_ >= question.first && selected_ <= question.last;
        if (selected_.isValid() && isOffered) return pick(selected_);
        // Tells two cases apart: a date that exists but lies outside the range, and a text that
        // gives none. An empty field belongs to the second, as only the button for clearing
        // answers with no date.
        error_ = selected_.isValid() ? "Choisissez une date entre le " + formatDateDayMonthYear(question.first) +
                                           " et le " + formatDateDayMonthYear(question.last) + "."
                                     : "Cette date n’existe pas.";
        rebuild();
    }
    void step(int days, int months) {
        const DateQuestion& question = view().question;
        const QDate from = selected_.isValid() ? selected_ : std::clamp(today(), question.first, question.last);
        // Without a selected day the first key press only lands on today, or on the nearer end of
        // the range, and moves nothing. After that Qt keeps to the length of the month: a month
        // after the 31st of January is the last day of February.
        const QDate to = selected_.isValid() ? from.addDays(days).addMonths(months) : from;
        // The clamp stops the keys at the ends of the range, and setting month_ as well keeps the
        // selected day in sight.
        selected_ = month_ = std::clamp(to, question.first, question.last);
        text_.setText(written(selected_));
        rebuild();
    }
    void pick(const QDate& date) { closeOverlay(context(), date); }

    View build(Context&) override {
        const DateQuestion& question = view().question;
        const View field =
            FieldWithError{.field = TextInput{.field = {.control = text_,
                                                        .hint = "jj/mm/aaaa",
                                                        .spokenLabel = question.title,
                                                        .onChanged = [this](const QString& text) { typed(text); },
                                                        .onSubmitted = [this] { submit(); },
                                                        .takesFocus = true},
                                              .hasFailed = !error_.isEmpty()},
                           .error = error_};
        // A click on a day answers at once, while a typed date waits for Enter.
        const View grid =
            MonthGrid{month_, selected_, question.first, question.last, [this](const QDate& date) { pick(date); }};
        const View clear =
            question.clearLabel.isEmpty()
                ? View{}
                : AppButton{.label = question.clearLabel, .look = ButtonLook::Outline, .isWide = true, .onTap = [this] {
                                // Closes with an invalid date, which the caller can tell from
                                // closing without any.
                                pick({});
                            }};
        const View typing = Column{.gap = error_.isEmpty() ? gap12 : gap24, .children = {field, clear}};
        const View month = Column{.gap = gap12, .children = {monthRow(), grid}};
        const Grid content{.tileWidth = 280, .columns = 2, .gap = gap24, .rowGap = gap24, .children = {typing, month}};
        // Up and Down go by days, the page keys by months. Left and Right aren't taken, as the
        // text field needs them for its cursor.
        const Shortcuts keys{{{Qt::Key_Up, [this] { step(-1, 0); }},
                              {Qt::Key_Down, [this] { step(1, 0); }},
                              {Qt::Key_PageUp, [this] { step(0, -1); }},
                              {Qt::Key_PageDown, [this] { step(0, 1); }}},
                             Box{.padding = {20, gap4, 20, 20}, .child = content}};
        return Column{.children = {SheetHeader{question.title}, Shrinking{Scroll{.child = keys}}}};
    }

    View monthRow() {
        const DateQuestion& question = view().question;
        const auto turn = [this](const QString& icon, const QString& label, int by, bool isOffered) -> View {
            // Turning the page moves only what is in sight; the selected day and the text stay.
            const auto go = [this, by] { month_ = month_.addMonths(by), rebuild(); };
            return IconOnlyButton{
                .icon = icon, .label = label, .size = ButtonSize::Small, .onTap = actionIf(isOffered, go)};
        };
        const QDate start{month_.year(), month_.month(), 1};
        const QString name = QLocale{QLocale::French}.toString(start, "MMMM yyyy");
        // A month can be reached if at least one of its days is on offer. With a range from the
        // 15th of March, April leads back, since the 1st of April is later, but March doesn't.
        // Forward, the 1st of the next month must not lie beyond the end.
        return Row{.children = {turn("chevron-left", "Mois précédent", -1, start > question.first),
                                Expanded{Text{name, {.weight = 600, .align = TextAlign::Center}}},
                                turn("chevron-right", "Mois suivant", 1, start.addMonths(1) <= question.last)}};
    }

    TextControl text_;
    QDate selected_, month_;
    QString error_;
};

}  // namespace

View DateField::build(Context&) const {
    // An entry without a valid date is shown as today, also as the selected day in the calendar.
    // The entry itself changes only when a date is picked.
    const QDate day = date->isValid() ? *date : today();
    return DateBox{.label = label,
                   .text = dayLabel(day),
                   .spokenLabel = label + " : " + dayLabel(day),
                   .date = date,
                   .question = {.title = label, .selected = day, .first = first, .last = last}};
}

// From 730 days ago, about two years, up to today, so nothing in the future can be picked.
View PastDateField::build(Context&) const { return DateField{label, date, today().addDays(-730), today()}; }

View PeriodDateField::build(Context&) const {
    return Box{
        .width = 176,
        .child = DateBox{
            .label = label,
            .text = date->toString("dd/MM/yyyy"),
            .spokenLabel = label + " " + formatDateDayMonthYear(*date),
            .date = date,
            .question = {.title = label, .selected = *date, .first = {2020, 1, 1}, .last = today().addDays(366)}}};
}

// A due date that has passed is out of the range and so isn't selected: on the 10th of March, one
// of the 1st of March opens the calendar at the 9th of April, 30 days ahead. It can still be
// removed, since the clearing label depends only on there being a date. An invalid date compares
// as earlier than today and ends up unselected too.
static DateQuestion dueDateQuestion(const QDate& current) {
    return {.title = "Échéance",
            .selected = current >= today() ? current : QDate{},
            .first = today(),
            .last = today().addDays(730),
            .shown = today().addDays(30),
            .clearLabel = current.isValid() ? "Sans échéance" : ""};
}

View DueDateField::build(Context&) const {
    // Empty text stands for no due date, and both labels below go by it. One that has passed is
    // still written out, but in the muted colour, as its question has no selected day.
    const QString chosen = date->isValid() ? formatDateDayMonthYear(*date) : QString{};
    return DateBox{.label = "Échéance",
                   .text = chosen.isEmpty() ? "Sans échéance" : chosen,
                   .spokenLabel = chosen.isEmpty() ? "Choisir une échéance" : "Échéance : " + chosen,
                   .date = date,
                   .question = dueDateQuestion(*date)};
}

// For callers without a form entry, who have to tell the answers apart themselves: an empty
// optional leaves the due date alone, an invalid date removes it.
Task<std::optional<QDate>> pickDueDate(Context from, QDate current) { return pickDate(from, dueDateQuestion(current)); }

Task<std::optional<QDate>> pickDate(Context from, DateQuestion question) {
    return showAdaptiveSheet<QDate>(from, DateSheet{std::move(question)}, {.dialogWidth = 322, .guardsInput = false});
}

QString dayLabel(const QDate& date) {
    // Counts from the date to today, so yesterday is 1 and tomorrow -1, which is written out like
    // other days. The date has to be valid: Qt gives 0 for an invalid one, and that would read as
    // today.
    switch (date.daysTo(today())) {
        case 0: return "Aujourd’hui";
        case 1: return "Hier";
        default: return formatDateDayMonthYear(date);
    }
}

QString weekdayLabel(const QDate& date) {
    return QLocale{QLocale::French}.dayName(date.dayOfWeek()) + " " + formatLongDateFr(date);
}

QString dayHeading(const QDate& date) {
    const qint64 age = date.daysTo(today());
    // Today and yesterday go by their names; other days, later ones included, get their weekday in
    // front.
    return age == 0 || age == 1 ? dayLabel(date) : weekdayLabel(date);
}

// A missing time is caught here, so no invalid date is made up for the heading.
QString dayHeading(const std::optional<DateTime>& time) { return time ? dayHeading(time->date()) : "Sans date"; }

// Reads a day, a day and month, or a full date, and gives an invalid date if the text has another
// shape or no such day exists. The result may lie outside the range, which is for the caller to
// check.
QDate parseTypedDate(const QString& text, const DateQuestion& within) {
    // Takes "5", "5/3", "5-3-25" or "05.03.2025", also with spaces as separators. The year needs
    // two or four digits, so a year half typed gives no date.
    static const QRegularExpression separated{"^(\\d{1,2})(?:[/. -]+(\\d{1,2})(?:[/. -]+(\\d{4}|\\d{2}))?)?$"};
    // The same without separators, where only two digits for day and month leave no doubt: "0503",
    // "050325" or "05032025".
    static const QRegularExpression joined{"^(\\d{2})(\\d{2})(\\d{4}|\\d{2})?$"};
    const QString typed = text.trimmed();
    auto found = joined.match(typed);
    if (!found.hasMatch()) found = separated.match(typed);
    if (!found.hasMatch()) return {};
    // A part that wasn't typed is captured as an empty text and becomes 0, which means "left out"
    // from here on.
    const int day = found.captured(1).toInt(), month = found.captured(2).toInt(), year = found.captured(3).toInt();
    // Two digits are a year from 2000 on, 25 being 2025. A full date is taken as typed, and the
    // 31st of February comes out invalid.
    if (year) return {year < 100 ? 2000 + year : year, month, day};

    // Parts of the date that are left out are those of the nearest day on offer.
    const QDate now = today();
    QDate nearest;
    // Tries the present month or year, then the one before, then the one after. On the 20th of
    // March, "25" in a field for past dates skips the 25th of March and gives the 25th of
    // February; "5" for a due date fails for March and February and gives the 5th of April.
    for (const int step : {0, -1, 1}) {
        // Only year and month are taken from this date, so it doesn't matter that Qt may shorten
        // the day, as from the 31st of March to the end of February.
        const QDate at = month ? now.addYears(step) : now.addMonths(step);
        const QDate date{at.year(), month ? month : at.month(), day};
        // Keeps the first date that exists in case none is in the range. submit() can then name
        // the range instead of saying that the date doesn't exist.
        if (!nearest.isValid()) nearest = date;
        if (date.isValid() && date >= within.first && date <= within.last) return date;
    }
    return nearest;
}
