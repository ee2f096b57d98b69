#include "app/shop/money/pages.h"

#include "app/kit/confirm_dialog.h"
#include "app/kit/figures.h"
#include "app/kit/list_page.h"
#include "app/shop/money/free_payment_form.h"
#include "app/shop/parts/pending_cancellations.h"
#include "app/shop/services/payments.h"

namespace {

QString methodOf(const PaiementModel& payment) { return paymentLabel(payment.mode); }

// --- cancelling

QString pathOf(const PaiementModel& payment) { return QString{"/paiements/%1"}.arg(payment.id); }

Task<void> confirmCancelPayment(Context page, PaiementModel payment) {
    const QString notes = payment.notes.value_or("").trimmed();
    const bool isSure = co_await showConfirmDialog(
        page, {.title = "Annuler ce paiement ?",
               .message = formatMoney(payment.montant) +
                          " sortiront de votre journal de caisse. L’opération ne se défait pas depuis l’application." +
                          (notes.isEmpty() ? "" : "\n\nNotes : " + notes),
               .confirmLabel = "Annuler le paiement",
               .isDestructive = true,
               .refusalLabel = "Revenir"});
    if (!isSure) co_return;
    Task<void> cancellation = cancelPayment(page, payment);
    co_await tellOutcome(page, notingCancellation(page, pathOf(payment), std::move(cancellation)), "Paiement annulé.");
}

bool isBeingCancelled(const Context& page, const PaiementModel& payment) {
    return page.read(pendingCancellationsProvider).contains(pathOf(payment));
}
std::function<void()> cancelling(const Context& page, const PaiementModel& payment) {
    return actionIf(!payment.isCancelled() && !isBeingCancelled(page, payment),
                    [page, payment] { start(confirmCancelPayment(page, payment)); });
}

// --- what is shown

// A wide window has a column for origins, so the search looks there, too.
QStringList searchedTextsOf(const PaiementModel& payment, bool isWide) {
    return {payment.client ? payment.client->nom : "", payment.reference.value_or(""), methodOf(payment),
            isWide ? paymentOriginReference(payment) : ""};
}

// A figure that isn't known yet reads "—".
View totals(const std::optional<JournalTotals>& known, bool isWide) {
    const auto [incoming, outgoing] = known.value_or(JournalTotals{});
    const double balance = incoming - outgoing;
    const char* note = "Totaux calculés sur les paiements chargés, annulés exclus.";
    const auto text = [&](auto format, double amount) { return format(known ? std::optional{amount} : std::nullopt); };
    const FigureTone spent = outgoing > 0 ? FigureTone::Alerte : FigureTone::Neutre;
    if (isWide)
        return FigureStrip{
            {{"Encaissé", text(formatMoney, incoming), {}, known ? FigureTone::Positif : FigureTone::Neutre},
             {"Décaissé", text(formatMoney, outgoing), {}, spent},
             {"Solde", text(formatMoney, balance), {}, balance < 0 ? FigureTone::Negatif : FigureTone::Neutre}},
            note};
    return FigureTilesRow{
        .tiles = {{.label = "Entrées", .value = text(formatMoneyCompact, incoming), .tone = FigureTone::Accent},
                  {.label = "Sorties", .value = text(formatMoneyCompact, outgoing), .tone = spent},
                  {.label = "Solde",
                   .value = text(formatMoneyCompact, balance),
                   .tone = balance < 0 ? FigureTone::Alerte : FigureTone::Neutre}},
        .note = note};
}

// --- the table of a wide window

struct DirectionCell {
    PaiementModel payment;
    View build(Context& context) const {
        const AccentPalette& accents = themeOf(context).accents;
        if (payment.isCancelled()) return AppBadge{"Annulé"};
        if (payment.isIncoming())
            return AppBadge{.label = "Encaissé", .color = accents.emerald, .icon = "arrow-down-left"};
        return AppBadge{.label = "Décaissé", .color = accents.orange, .icon = "arrow-up-right"};
    }
};

View cancelCell(const Context& page, const PaiementModel& payment) {
    if (payment.isCancelled()) return {};
    const AppButton button{.label = "Annuler",
                           .look = ButtonLook::Plain,
                           .size = ButtonSize::Small,
                           .icon = "ban",
                           .isBusy = isBeingCancelled(page, payment),
                           .onTap = cancelling(page, payment)};
    return Measured{[button](Context&, QSizeF room) -> View {
        if (room.width() > 80) return Aligned{.x = 1, .child = button};
        return IconOnlyButton{.icon = button.icon,
                              .label = button.label,
                              .look = button.look,
                              .size = button.size,
                              .isBusy = button.isBusy,
                              .onTap = button.onTap};
    }};
}

View paymentsTable(const Context& page, const SharedRecords<PaiementModel>& payments) {
    const auto amountLook = [muted = themeOf(page).mutedText](const PaiementModel& payment) {
        return TextStyle{
            .weight = 500, .color = payment.isCancelled() ? muted : QColor{}, .isStruck = payment.isCancelled()};
    };
    const auto origin = [](const PaiementModel& payment) {
        return TableName{paymentOriginReference(payment),
                         joinKnown({payment.client ? payment.client->nom : QString{}, payment.notes})};
    };
    return DataTableView<PaiementModel>{
        .columns = {{.title = "Date",
                     .text = [](const PaiementModel& payment) { return formatDateDayMonthYear(payment.date()); },
                     .width = 84},
                    {.title = "Sens",
                     .cell = [](const PaiementModel& payment) { return DirectionCell{payment}; },
                     .width = 88},
                    {.title = "Montant", .amount = std::mem_fn(&PaiementModel::montant), .look = amountLook},
                    {.title = "Mode", .text = methodOf, .width = 96},
                    {.title = "Origine", .cell = origin},
                    {.title = "Référence",
                     .text = [](const PaiementModel& payment) { return payment.reference.value_or("—"); },
                     .look = [muted =
                                  themeOf(page).mutedText](const PaiementModel&) { return TextStyle{.color = muted}; },
                     .width = 88,
                     .givesWay = 1},
                    {.cell = [page](const PaiementModel& payment) { return cancelCell(page, payment); },
                     .width = 92,
                     .leastWidth = 32}},
        .rows = payments};
}

// --- the rows of a narrow one

View paymentRow(const Context& page, const PaiementModel& payment) {
    const Theme& theme = themeOf(page);
    const QString origin = paymentOriginLabel(payment), reference = payment.reference.value_or(QString{});
    return RecordListRow{
        .title = payment.client ? payment.client->nom : origin,
        .subtitle = joinKnown({payment.client ? origin : QString{}, formatRelativeTime(payment.date()),
                               reference.isEmpty() ? reference : "réf. " + reference},
                              " - "),
        .amount = (payment.isIncoming() ? "+ " : "− ") + formatMoney(payment.montant),
        .amountColor = payment.isCancelled()  ? theme.mutedText
                       : payment.isIncoming() ? theme.accent
                                              : theme.destructive,
        .isCancelled = payment.isCancelled(),
        .badge = payment.isCancelled()             ? "Annulé"
                 : isBeingCancelled(page, payment) ? "Annulation…"
                                                   : methodOf(payment),
        .badgeColor = payment.isCancelled() ? QColor{} : colorOf(paymentMethodOf(payment.mode), theme.accents),
        .onTap = cancelling(page, payment)};
}

// ---

MessageState nothingYet(bool isWide) {
    if (isWide)
        return {.icon = "wallet",
                .title = "Aucun paiement",
                .message =
                    "Chaque argent qui entre ou sort, avec sa référence : la preuve quand on vous dit « j’ai "
                    "déjà payé »."};
    return {.icon = "wallet",
            .title = "Aucun paiement",
            .message = "Les encaissements de vos ventes et les règlements de vos achats et dettes apparaissent ici."};
}

}  // namespace

View CashJournalScreen::build(Context& context) const {
    const bool isWide = isWideLayout(context);
    const auto direction = chosenIn(context, journalDirectionProvider),
               search = chosenIn(context, journalSearchProvider);
    context.watch(pendingCancellationsProvider);  // the rows only read this, so it is watched here for all of them
    const auto textsOf = [isWide](const PaiementModel& payment) { return searchedTextsOf(payment, isWide); };
    const auto payments =
        listed(context, paymentsListProvider, direction.value, "Le journal de caisse n’a pas pu être chargé.")
            .matching(search.value, textsOf);
    const Choices<QString> directions{{"Tout", ""},
                                      {isWide ? "Encaissements" : "Entrées", "entrant"},
                                      {isWide ? "Décaissements" : "Sorties", "sortant"}};
    return ListPage{.title = "Paiements",
                    .subtitle = "Chaque règlement garde son origine et sa référence : c’est votre preuve.",
                    .search = {isWide ? "Référence ou origine…" : "Client, référence, Wave…", search},
                    .add = {"Nouveau paiement", [context] { start(openFreePaymentForm(context)); },
                            isWide ? "Enregistrer un paiement" : ""},
                    .filters = {filterBy(context, direction, directions)},
                    .summary = totals(payments.summed(journalTotals), isWide),
                    .rows = rowsOf(context, payments, paymentsTable, paymentRow),
                    .empty = nothingYet(isWide)};
}
