#pragma once

#include <initializer_list>
#include <optional>
#include <QStringList>

#include "engine/date_time.h"

struct OfflineState;

// Amounts, counts, dates and names as every screen writes them. What is absent reads "—". Blanks within a number are
// narrow and never break, so that an amount stays on one line.

QString formatMoney(std::optional<double> amount);         // 1 234 567 F
QString formatSignedMoney(double amount);                  // +5 000 F, −5 000 F
QString formatMoneyCompact(std::optional<double> amount);  // 151 k F, 1,50 M F: where room is scarce
QString formatCount(std::optional<double> count);          // 1 234 567
QString formatCountOf(double count, const QString& what);  // 1 vente, 1 250 ventes
QString narrowNumberSpaces(QString text);

QString formatDateDayMonthYear(const QDate& date);  // 3 déc. 2025
QString formatDateDayMonthYear(const std::optional<DateTime>& time);
QString formatLongDateFr(const QDate& date);  // 3 décembre 2025
QString formatLongDateFr(const std::optional<DateTime>& time);
QString formatWeekdayFr(const QDate& date);                       // mercredi
QString formatRelativeTime(const std::optional<DateTime>& time);  // il y a 5 min
QString formatClockTime(const DateTime& time);                    // 09:05
QString clockSuffix(const std::optional<DateTime>& time);         // " · 09:05"; empty when only the day is known
int daysFromToday(const DateTime& time);                          // 1 is yesterday
QString ageOf(const DateTime& time);                              // de 09:05, d'hier 09:05, du 03/12 09:05
QString offlineBannerText(const OfflineState& state);             // Hors ligne — données de 09:05

// Joins the known facts: "Noir · 128 Go". Absent or empty ones leave no gap.
QString joinKnown(std::initializer_list<std::optional<QString>> texts, const QString& between = " · ");
QString joinKnown(QStringList texts, const QString& between = " · ");

QString searchForm(const QString& text);    // what a search compares: lower case, without accents
QString nameInitials(const QString& name);  // of its first two words, or "?"
QString firstLetter(const QString& name);   // in upper case, or "?"
