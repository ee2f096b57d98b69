#include "app/shop/parties/debt_detail.h"

#include "app/core/destinations.h"
#include "app/kit/date_field.h"
#include "app/kit/form_sheet.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/parties/client_detail.h"
#include "app/shop/parties/debt_settlement.h"
#include "app/shop/services/debts.h"

namespace {

View centered(const QString& text, const QColor& color) {
    return Text{text, {.color = color, .align = TextAlign::Center}};
}

View tileOf(const DebtPaymentLine& payment) {
    return ActionTile{.title = formatMoney(payment.montant),
                      .subtitle = payment.mode ? paymentLabel(*payment.mode) : QString{},
                      .value = payment.datePaiement ? dayLabel(payment.datePaiement->date()) : QString{}};
}

// A sale or purchase is paid in part when it is made: that isn't owed any more, and stands with it.
QString noPaymentText(const DetteModel& debt) {
    if (debt.montantPaye > 0) return formatMoney(debt.montantPaye) + " déjà versés.";
    if (debt.venteId) return "Aucun versement depuis la vente. Ce qui a été payé avant est déjà déduit.";
    if (debt.achatId) return "Aucun versement depuis l’achat. Ce qui a été payé avant est déjà déduit.";
    return "Aucun versement pour le moment.";
}

struct DebtPaymentsHistory {
    DetteModel debt;
    bool operator==(const DebtPaymentsHistory&) const = default;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const auto& file = context.watch(debtFileProvider, debt.id);
        if (file.hasFailed())
            return centered(failureMessage(file.failure, "L’historique n’a pas pu être chargé."), theme.destructive);
        if (!file.hasData()) return Row{.along = Along::Center, .children = {Spinner{24, theme.mutedText}}};
        if (file->payments.empty()) return centered(noPaymentText(debt), theme.mutedText);
        TileGroup group;
        for (const DebtPaymentLine& payment : file->payments) group.tiles.push_back(tileOf(payment));
        return group;
    }
};

struct DebtDetailSheet {
    Context page;
    DetteModel debt;

    View build(Context& context) const {
        return DebtDetailSheet{page, latestDebt(context.watch(debtFileProvider, debt.id), debt)}.form(context);
    }

    View form(const Context& context) const {
        const auto settle = actionIf(debt.isOpen(), closingFirst(context, doing(recordPaymentFlow)));
        const std::vector<AppButton> buttons(settle ? 1 : 0, {.label = settlingLabel(debt), .onTap = settle});
        const FormSheet sheet{.title = debt.tiers.value_or(debt.isReceivable() ? "Client" : "Fournisseur"),
                              .subtitle = joinKnown({(debt.isReceivable() ? "On vous doit " : "Vous devez ") +
                                                         formatMoney(debt.resteAPayer),
                                                     detailsOf(debt)}),
                              .fields = {Column{.gap = gap16,
                                                .children = {beginning(themeOf(context)), dueDate(context),
                                                             DebtPaymentsHistory{debt}, ActionRows{ways()}}}},
                              .actions = buttons};
        return SubmitOnEnter{settle, sheet};
    }

    std::function<void()> doing(Task<void> (*flow)(Context, DetteModel)) const {
        return [flow, page = page, debt = debt] { start(flow(page, debt)); };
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
                                 .onTap = closingFirst(context, doing(changeDueDateFlow))}}};
    }

    std::vector<Action> ways() const {
        std::vector<Action> ways;
        if (debt.isOpen() && debt.isReceivable()) ways.push_back(reminder());
        if (debt.clientId && canAccess("/clients", page.read(sessionProvider).session))
            ways.push_back(
                {"Voir le client", "user-round", [page = page, id = *debt.clientId] { openClientDetail(page, id); }});
        if (debt.isOpen())
            ways.push_back(
                {.label = "Annuler la dette", .icon = "ban", .onTap = doing(confirmCancelDebt), .isDestructive = true});
        return ways;
    }

    Action reminder() const {
        const bool hasNumber = !debt.telephone.value_or("").trimmed().isEmpty();
        return {.label = "Rappel WhatsApp",
                .icon = "message-circle",
                .onTap = doing(sendReminder),
                .whyNot = hasNumber ? "" : "Ajoutez son numéro sur sa fiche client pour le relancer."};
    }
};

}  // namespace

Task<void> openDebtActions(Context from, DetteModel debt) {
    readDebtAgain(from, debt);
    co_await showAdaptiveSheet<Nothing>(from, DebtDetailSheet{from, debt}, {.guardsInput = false});
}
