/*
 * Words the reminder sent to a debtor and keeps the device's due-date notifications in step with
 * the debts. For each debt it is given, syncDueDateReminders asks reminderTime for a moment and
 * then schedules or cancels under the debt's id. debtReminder wraps this in a function tied to the
 * session in which it was made, so it has to be made before the request that brings the debts.
 * Notifications also carry the path of their sale or purchase, by which they can be withdrawn when
 * the debt's id is not known.
 */
#include "app/shop/services/debt_reminders.h"

#include "app/core/session_store.h"
#include "app/kit/text_format.h"
#include "engine/channels/channel_names.h"

namespace {

constexpr int reminderHour = 9;  // Senegal's clocks show UTC all year

QString nameIn(const DetteModel& debt) { return debt.tiers.value_or(QString{}).trimmed(); }

QString duePart(const DetteModel& debt) {
    const auto due = debt.dueDate();
    if (!due) return {};
    if (due->date() == now().date()) return ", prévu pour aujourd’hui";
    return ", prévu pour le " + formatDateDayMonthYear(due);
}

// No time means that the notification is to be withdrawn. A debt due on 12 March gets 09:00 UTC
// that day; asked at 08:00 this gives the time, asked at 09:01 it gives nothing.
std::optional<DateTime> reminderTime(const DetteModel& debt) {
    const auto due = debt.dueDate();
    if (!due || debt.isSettled() || debt.isCancelled()) return std::nullopt;
    const QDate day = due->date();
    const DateTime time = DateTime::utc(day.year(), day.month(), day.day(), reminderHour);
    return time.isBefore(now()) ? std::nullopt : std::optional{time};
}

QString sale(qint64 id) { return QString{"/ventes/%1"}.arg(id); }
QString purchase(qint64 id) { return QString{"/achats/%1"}.arg(id); }

// Must give the same text as forgetRemindersAbout sends, or the notification is not found again;
// hence sale() and purchase() serve both. A debt from neither gives null.
Json originOf(const DetteModel& debt) {
    if (debt.venteId) return sale(*debt.venteId);
    return debt.achatId ? Json(purchase(*debt.achatId)) : Json();
}

Json notificationOf(const DetteModel& debt, const DateTime& time, const RemindingShop& shop) {
    const QString of = shop.name.isEmpty() ? "" : shop.name + " : ";
    const QString name = nameIn(debt), rest = of + formatMoney(debt.resteAPayer);
    const QString client = name.isEmpty() ? "Un client" : name;
    const QString owing = name.isEmpty() ? "Dette à régler aujourd’hui" : "À régler aujourd’hui à " + name;
    // The debt's own id, since "cancel" later names the notification by nothing else.
    return {{"id", debt.id},
            {"time", time.iso()},
            {"title", debt.isReceivable() ? client + " doit payer aujourd’hui" : owing},
            {"text", rest + (debt.isReceivable() ? " restants. Touchez pour lui envoyer un rappel WhatsApp."
                                                 : " restants à payer.")},
            {"location", "/dettes"},
            {"shop", shop.id ? Json(*shop.id) : Json()},
            {"about", originOf(debt)}};
}

}  // namespace

QString buildReminderMessage(const DetteModel& debt, const QString& sender) {
    const QString name = nameIn(debt);
    return "Bonjour" + (name.isEmpty() ? QString{} : ' ' + name) +
           (sender.trimmed().isEmpty() ? QString{} : ", c’est " + sender) + ". Petit rappel : il reste " +
           formatMoney(debt.resteAPayer) + " à régler" + duePart(debt) + ". Merci !";
}

// A matching space ends the search even if its name is empty; buildReminderMessage then leaves out
// who is writing. Without a match the first shop's name is used, or the user's when there is no
// shop or it has no name.
QString reminderSender(const SessionModel& session, std::optional<qint64> activeSpace) {
    for (const EspaceCompte& space : session.espaces)
        if (space.boutiqueId == activeSpace) return space.nom;
    const auto& shops = session.utilisateur.boutiques;
    return shops.empty() || shops.front().nom.isEmpty() ? session.utilisateur.nom : shops.front().nom;
}

namespace {

Task<void> callNotifications(const char* method, Json arguments) {
    try {
        co_await askPlatform(notificationsChannel, method, std::move(arguments));
    } catch (const ChannelFailure& failure) {
        // A platform without notifications is no error, so callers need not ask first. Other
        // failures go on to the caller.
        if (failure.code != notAvailable) throw;
    }
}

// Whoever works in one shop knows its name.
RemindingShop shopWorkedIn(const Providers& providers) {
    const auto& stored = providers.read(storedSessionProvider);
    const auto shop = providers.read(currentShopProvider);
    // With a single space the name stays empty, and the notification's text starts at the amount.
    const bool isOneOfMany = stored.hasData() && *stored && (*stored)->espaces.size() > 1;
    return {shop, isOneOfMany ? reminderSender(**stored, shop) : QString{}};
}

void forgetRemindersAbout(const QString& origin) {
    start(callNotifications("cancelAbout", {{"about", origin}}), "Rappels d’échéance non retirés : ");
}

}  // namespace

// Takes the debts by value, because the coroutine goes on after its caller has returned. Calls run
// one after another; a failure that callNotifications passes on ends the loop, and the debts after
// it keep the notifications they had.
Task<void> syncDueDateReminders(std::vector<DetteModel> debts, RemindingShop shop) {
    for (const DetteModel& debt : debts) {
        if (const auto time = reminderTime(debt))
            co_await callNotifications("schedule", notificationOf(debt, *time, shop));
        else
            co_await callNotifications("cancel", {{"id", debt.id}});
    }
}

DebtReminder debtReminder(const Providers& providers) {
    // The revision is read now and compared when the debts arrive. If the session has changed in
    // between, nothing is scheduled or cancelled, so one user's debts do not reach another's
    // notifications.
    return [providers, session = providers.read(sessionRevisionProvider)](std::vector<DetteModel> debts) {
        if (providers.read(sessionRevisionProvider) == session)
            start(syncDueDateReminders(std::move(debts), shopWorkedIn(providers)),
                  "Rappels d’échéance non planifiés : ");
    };
}

void forgetRemindersOfSale(qint64 id) { forgetRemindersAbout(sale(id)); }
void forgetRemindersOfPurchase(qint64 id) { forgetRemindersAbout(purchase(id)); }
