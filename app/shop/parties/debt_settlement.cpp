#include "app/shop/parties/debt_settlement.h"

#include "app/core/outside_links.h"
#include "app/core/startup_values.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/date_field.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/services/debt_reminders.h"
#include "app/shop/services/debts.h"

namespace {

// The sheet loads what is owed now, and follows it while the payment is typed.
struct SettlementSheet {
    DetteModel known;
    class State;
};

class SettlementSheet::State : public ViewState<SettlementSheet> {
    void opened() override { readDebtAgain(providers(), view().known); }
    View build(Context& context) override {
        const DetteModel debt = latestDebt(context.watch(debtFileProvider, view().known.id), view().known);
        const auto save = [providers = providers(), debt](SettlementRequest payment) {
            return settleDebt(providers, debt, payment);
        };
        return DebtSettlementDialog{debt, save};
    }
};

}  // namespace

Task<void> recordPaymentFlow(Context from, DetteModel debt) {
    if (co_await showAdaptiveSheet<bool>(from, SettlementSheet{debt})) showToast(from, {"Règlement enregistré."});
}

Task<void> changeDueDateFlow(Context from, DetteModel debt) {
    const auto due = debt.dueDate();
    const std::optional<QDate> chosen = co_await pickDueDate(from, due ? due->date() : QDate{});
    if (!chosen) co_return;
    const std::optional<QDate> date = chosen->isValid() ? chosen : std::nullopt;
    co_await tellOutcome(from, setDebtDueDate(from.providers(), debt, date),
                         date ? "Échéance : " + formatDateDayMonthYear(*date) + "." : "Échéance retirée.");
}

Task<void> confirmCancelDebt(Context from, DetteModel debt) {
    const bool isSure = co_await showConfirmDialog(
        from, {.title = "Annuler cette dette ?",
               .message = joinKnown({joinKnown({debt.tiers, detailsOf(debt)}), formatMoney(debt.resteAPayer)}, " : ") +
                          " sortiront de vos totaux. L’opération ne se défait pas depuis l’application.",
               .confirmLabel = "Annuler la dette",
               .isDestructive = true,
               .refusalLabel = "Revenir"});
    if (isSure) co_await tellOutcome(from, cancelDebt(from.providers(), debt), "Dette annulée.");
}

Task<void> sendReminder(Context from, DetteModel debt) {
    const auto& session = from.read(sessionProvider).session;
    const QString sender = session ? reminderSender(*session, from.read(currentShopProvider)) : QString{};
    if (!co_await openWhatsAppChat(debt.telephone.value_or(QString{}), buildReminderMessage(debt, sender)))
        showToast(from, {.title = "WhatsApp n’a pas pu s’ouvrir.", .isFailure = true});
}

QString settlingLabel(const DetteModel& debt) { return debt.isReceivable() ? "Encaisser" : "Régler"; }
