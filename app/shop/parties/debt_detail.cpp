#include "app/shop/parties/debt_detail.h"

#include "app/kit/adaptive_sheet.h"
#include "app/kit/date_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen_state.h"
#include "app/kit/text_format.h"
#include "app/kit/theme.h"
#include "app/kit/tiles.h"
#include "app/records/payment_methods.h"
#include "app/shop/parties/client_detail.h"
#include "app/shop/parties/debt_settlement.h"
#include "app/shop/services/debts.h"
#include "engine/views/icon.h"
#include "engine/views/layout.h"

namespace {

enum class DebtAction { Settle, Remind, ShowClient, ChangeDueDate, Cancel };

View centered(const QString& text, const QColor& color) {
    return Text{text, {.color = color, .align = TextAlign::Center}};
}

View tileOf(const DebtPaymentLine& payment) {
    return ActionTile{.title = formatMoney(payment.montant),
                      .subtitle = payment.mode ? labelOf(paymentMethodOf(*payment.mode)) : QString{},
                      .value = payment.datePaiement ? dayLabel(payment.datePaiement->date()) : QString{}};
}

struct DebtPaymentsHistory {
    qint64 debt;
    bool operator==(const DebtPaymentsHistory&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const auto& file = context.watch(debtFileProvider, debt);
        if (file.hasFailed())
            return centered(failureMessage(file.failure, "L'historique n'a pas pu être chargé."), theme.destructive);
        if (!file.hasData()) return Row{.along = Along::Center, .children = {Spinner{24, theme.mutedText}}};
        if (file->payments.empty()) return centered("Aucun versement pour le moment.", theme.mutedText);
        TileGroup group;
        for (const DebtPaymentLine& payment : file->payments) group.tiles.push_back(tileOf(payment));
        return group;
    }
};

// Closes with what the user wants to do.
struct DebtDetailSheet {
    DetteModel debt;

    View build(Context& context) const {
        return DebtDetailSheet{latestDebt(context.watch(debtFileProvider, debt.id), debt)}.form(context);
    }

    View form(const Context& context) const {
        return FormSheet{
            .title = debt.tiers.value_or(debt.isReceivable() ? "Client" : "Fournisseur"),
            .subtitle = (debt.isReceivable() ? "On vous doit " : "Vous devez ") + formatMoney(debt.resteAPayer),
            .fields = {Column{.gap = gap16,
                              .across = Across::Stretch,
                              .children = {beginning(themeOf(context)), dueDate(context), DebtPaymentsHistory{debt.id},
                                           ways(context)}}},
            .saveLabel = settlingLabel(debt),
            .onSave = debt.isOpen() ? closeWith(context, DebtAction::Settle) : nullptr};
    }

    static std::function<void()> closeWith(const Context& context, DebtAction action) {
        return [context, action] { closeOverlay(context, action); };
    }

    View beginning(const Theme& theme) const {
        const auto date = dateIn(debt.dateDette);
        if (!date) return {};
        return Text{"Depuis le " + formatDateDayMonthYear(date) + " · " + formatMoney(debt.montant) + " au départ",
                    {.size = theme.text.small, .color = theme.mutedText}};
    }

    View dueDate(const Context& context) const {
        if (!debt.isOpen()) return {};
        return TileGroup{
            .tiles = {ActionTile{.icon = "calendar",
                                 .title = "Échéance",
                                 .value = debt.dueDate() ? formatDateDayMonthYear(debt.dueDate()) : "Aucune",
                                 .hasChevron = true,
                                 .onTap = closeWith(context, DebtAction::ChangeDueDate)}}};
    }

    View ways(const Context& context) const {
        const ActionTile client{.icon = "user-round",
                                .title = "Voir le client",
                                .hasChevron = true,
                                .onTap = closeWith(context, DebtAction::ShowClient)};
        const ActionTile cancel{.icon = "ban",
                                .title = "Annuler la dette",
                                .isDestructive = true,
                                .onTap = closeWith(context, DebtAction::Cancel)};
        TileGroup group;
        if (debt.isOpen() && debt.isReceivable()) group.tiles.push_back(reminder(context));
        if (debt.clientId) group.tiles.push_back(client);
        if (debt.isOpen()) group.tiles.push_back(cancel);
        return group.tiles.empty() ? View{} : group;
    }

    ActionTile reminder(const Context& context) const {
        ActionTile tile{.icon = "message-circle", .title = "Rappel WhatsApp"};
        if (debt.telephone.value_or("").trimmed().isEmpty())
            tile.subtitle = "Ajoutez son numéro sur sa fiche client pour le relancer.";
        else
            tile.onTap = closeWith(context, DebtAction::Remind);
        return tile;
    }
};

}  // namespace

Task<void> openDebtActions(Context from, DetteModel debt) {
    from.providers().invalidate(debtFileProvider, debt.id);
    const auto action = co_await showAdaptiveSheet<DebtAction>(from, DebtDetailSheet{debt}, {.guardsInput = false});
    if (!action) co_return;
    debt = latestDebt(from.read(debtFileProvider, debt.id), debt);
    switch (*action) {
        case DebtAction::Settle: co_return co_await recordPaymentFlow(from, debt);
        case DebtAction::Remind: co_return co_await sendReminder(from, debt);
        case DebtAction::ShowClient: co_return openClientDetail(from, *debt.clientId);
        case DebtAction::ChangeDueDate: co_return co_await changeDueDateFlow(from, debt);
        case DebtAction::Cancel: co_return co_await confirmCancelDebt(from, debt);
    }
}
