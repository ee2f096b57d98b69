#pragma once

#include <QDate>

#include "app/kit/form.h"

// Days, typed or picked from a month.

// Any day from the first to the last that is offered. An invalid date is today, whatever the clock said when the form
// was opened.
struct DateField {
    QString label;
    FormChoice<QDate> date;
    QDate first, last;
    View build(Context& context) const;
};

// When something happened: the last two years.
struct PastDateField {
    QString label;
    FormChoice<QDate> date;
    View build(Context& context) const;
};

// One end of a period, in a row of filters.
struct PeriodDateField {
    QString label;
    FormChoice<QDate> date;
    View build(Context& context) const;
};

// "Sans échéance" is an invalid date.
struct DueDateField {
    FormChoice<QDate> date;
    View build(Context& context) const;
};
Task<std::optional<QDate>> pickDueDate(Context from, QDate current);

struct DateQuestion {
    QString title;
    QDate selected = {};
    QDate first, last;
    QDate shown = {};         // its month, when nothing is selected
    QString clearLabel = {};  // a button for no date at all
};
Task<std::optional<QDate>> pickDate(Context from, DateQuestion question);

QString dayLabel(const QDate& date);                                    // Aujourd'hui, Hier, 3 mars 2026
QString weekdayLabel(const QDate& date);                                // lundi 3 mars 2026
QString dayHeading(const QDate& date);                                  // Aujourd'hui, Hier, lundi 3 mars 2026
QString dayHeading(const std::optional<DateTime>& time);                // or "Sans date"
QDate parseTypedDate(const QString& text, const DateQuestion& within);  // 3, 3/3, 03.03.26, 03032026
