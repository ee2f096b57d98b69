/*
 * Shows one cash box with its balance, gestures, settings and movements, and lets the user cancel
 * a movement or close the box. The screen watches the box's file by id and passes the box down to
 * functions that build the card and the lines, whose handlers keep copies because they run later.
 * Cancelling and closing both ask for confirmation first. A cancellation under way is shared
 * through pendingCancellationsProvider under the movement's path, which is how its line knows
 * about it. Closing ends the page with a result that openCashBox waits for.
 */
#include "app/shop/money/cash_box_screen.h"

#include "app/core/openers.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/hidden_amounts.h"
#include "app/kit/screen.h"
#include "app/shop/money/budget_cards.h"
#include "app/shop/money/cash_forms.h"
#include "app/shop/money/money_feed.h"
#include "app/shop/parts/pending_cancellations.h"

namespace {

// --- what can be done

QString pathOf(const CashMovementModel& movement) { return QString{"/mouvements/%1"}.arg(movement.id.value_or(0)); }

// movement.id must be set, as it is read below without a check. lineOf sees to that by offering
// the cancellation just for movements with an id. The parameters are copies because the line that
// started this may be rebuilt while the dialog is open.
Task<void> confirmCancelMovement(Context from, qint64 box, CashMovementModel movement) {
    const bool isSure = co_await showConfirmDialog(
        from, {.title = "Annuler ce mouvement ?",
               .message = movement.isTransfer() ? "Le transfert est annulé dans les deux caisses."
                                                : movement.libelle + " : le montant est remis comme avant.",
               .confirmLabel = "Annuler le mouvement",
               .isDestructive = true,
               .refusalLabel = "Revenir"});
    if (!isSure) co_return;
    Task<void> cancellation = cancelCashMovement(from.providers(), box, *movement.id);
    // Noted under the same path that lineOf looks up, for example /mouvements/42 for id 42. The
    // line then shows the cancellation as under way and doesn't offer a second one.
    co_await tellOutcome(from, notingCancellation(from, pathOf(movement), std::move(cancellation)),
                         "Mouvement annulé.");
}

// The page closes with true, so that openCashBox tells the user that the box is closed.
Task<void> confirmClose(Context page, CashBoxModel box) {
    const bool isSure = co_await showConfirmDialog(
        page, {.title = "Fermer « " + box.nom + " » ?",
               .message = "Elle doit être vide : transférez d’abord son argent vers une autre caisse.",
               .confirmLabel = "Fermer",
               .isDestructive = true});
    if (!isSure) co_return;
    // A refusal is told in its own words and leaves the page open, so popPage is reached after a
    // successful closing alone.
    try {
        co_await closeCashBox(page.providers(), box.id);
    } catch (const ApiException& refusal) {
        showToast(page, {.title = refusal.message, .isFailure = true});
        co_return;
    }
    // The user may have left during the wait, and there is then no page of this box to pop.
    if (page.isShown()) popPage(page, true);
}

std::vector<Action> settingsOf(const Context& page, const CashBoxModel& box) {
    // The box for phones can't be renamed or closed from here; its one setting is the budget form.
    // The box for profits gets no settings button in balanceCard, so the second list serves the
    // remaining boxes.
    if (box.isForPhones())
        return {{.label = "Montant de départ",
                 .icon = "pencil",
                 .onTap = [page] { start(showBudgetForm(page)); },
                 .subtitle = "Ce que vous aviez pour les téléphones"}};
    return {{.label = "Renommer", .icon = "pencil", .onTap = [page, box] { start(showRenameForm(page, box)); }},
            {.label = "Fermer la caisse",
             .icon = "archive",
             .onTap = [page, box] { start(confirmClose(page, box)); },
             .subtitle = "Seulement vide",
             .isDestructive = true}};
}

Task<void> chooseSetting(Context page, CashBoxModel box) {
    co_await openActionSheet(page, box.nom, settingsOf(page, box));
}

// --- what it shows

View balanceCard(const Context& page, const CashBoxModel& box, bool isHidden) {
    const Theme& theme = themeOf(page);
    const bool isClosed = box.isForPhones() && !seesMargins(page.read(sessionProvider));  // it is the owner's budget
    // Two cases leave no button: the box for profits, and the box for phones when the user may not
    // see margins. An ordinary box keeps its button for members too.
    const View settings = box.isForProfits() || isClosed
                              ? View{}
                              : AppButton{.label = "Réglages",
                                          .look = ButtonLook::Outline,
                                          .size = ButtonSize::Small,
                                          .icon = "settings",
                                          .onTap = [page, box] { start(chooseSetting(page, box)); }};
    // Shown below just for an automatic box; a box filled by hand has no such line.
    const char* howFed = box.isForProfits()
                             ? "Tolvi y met la marge de chaque vente encaissée."
                             : "Tolvi y remet le prix d’achat de chaque vente, et en retire vos achats et dépenses.";
    // A balance of 0 keeps the normal colour, while -1 already takes the destructive one.
    const TextStyle balance{.size = theme.text.gigantic,
                            .weight = 700,
                            .color = box.solde < 0 ? theme.destructive : theme.foreground,
                            .lineHeight = 1.3,
                            .shrinks = true};
    // box is a reference to data that may be replaced before the tap, so the handler keeps the id.
    // The form opens with this box as its source, which for a transfer is the one the money
    // leaves.
    const auto gesture = [&](const char* label, ButtonLook look, CashGesture gesture) {
        return AppButton{.label = label, .look = look, .onTap = [page, gesture, id = box.id] {
                             start(showCashMoveForm(page, gesture, id));
                         }};
    };
    const std::vector<AppButton> gestures{gesture("Ajouter", ButtonLook::Primary, CashGesture::ajouter),
                                          gesture("Retirer", ButtonLook::Outline, CashGesture::retirer),
                                          gesture("Transférer", ButtonLook::Outline, CashGesture::transferer)};
    const View kind = Expanded{Text{kindOf(box), {.color = theme.mutedText, .maxLines = 2}}};
    return BorderedCard{
        .child = Column{
            .gap = gap8,
            .children = {
                Row{.gap = gap8, .children = {Icon{iconOf(box), 20, theme.accent}, kind, settings}},
                Text{maskedMoney(box.solde, isHidden), balance},
                box.automatique ? View{Text{howFed, {.size = theme.text.small, .color = theme.mutedText}}} : View{},
                Box{.padding = {0, gap8, 0, 0},
                    .child =
                        theme.isTouch ? buttonRow(gestures) : Row{.gap = gap8, .children = keepingFocus(gestures)}}}}};
}

MoneyByDay::Line lineOf(const Context& page, qint64 box, const CashMovementModel& movement, bool isHidden) {
    // Automatic is tested first, so a transfer made by the program is signed Tolvi and not
    // Transfert.
    const QString author = movement.isAutomatic() ? "Tolvi" : movement.isTransfer() ? "Transfert" : "Vous";
    const bool isBeingCancelled = page.read(pendingCancellationsProvider).contains(pathOf(movement));
    // The id is tested as well because pathOf turns a missing one into 0, which would name no real
    // movement.
    const bool canCancel = movement.annulable && movement.id && !isBeingCancelled;
    // The sign gives the direction: -5000 is Out, 5000 is In, and 0 counts as In.
    return {movement.date,
            {.way = movement.montant < 0 ? MoneyRow::Way::Out : MoneyRow::Way::In,
             .title = movement.libelle,
             .facts = {author, isBeingCancelled ? "annulation…" : ""},
             .amount = movedMoney(movement.montant, isHidden),
             .onCancel = actionIf(canCancel, [=] { start(confirmCancelMovement(page, box, movement)); })}};
}

struct CashBoxScreen {
    qint64 id;

    View build(Context& context) const {
        const auto& file = context.watch(cashBoxProvider, id);
        // This test must come first, as file is dereferenced from here on.
        if (!file.hasData())
            return recordWhileLoading(context, "Caisse", "La caisse n’a pas pu être chargée.", cashBoxProvider, id);
        const bool isHidden = context.watch(hideAmountsProvider);
        context.watch(pendingCancellationsProvider);  // the lines only read this, so it is watched here for all of them
        MoneyByDay days;
        for (const CashMovementModel& movement : file->lignes)
            days.lines.push_back(lineOf(context, id, movement, isHidden));
        // Members aren't told what the program moves by itself.
        const bool isPartHidden = file->caisse.automatique && !seesMargins(context.watch(sessionProvider));
        // The hidden part is tested before the empty list. A member who sees no line in an
        // automatic box is told that some are kept back, not that there are none.
        const char* note = isPartHidden ? "Les mouvements que Tolvi fait lui-même sont réservés à votre patron."
                           : days.lines.empty() ? "Aucun mouvement pour l’instant."
                                                : nullptr;
        // List and note don't exclude each other: a member can get three lines followed by the
        // note on the hidden ones, while the owner of a box without movements gets the note alone.
        return RecordPage{.title = file->caisse.nom,
                          .summary = {balanceCard(context, file->caisse, isHidden)},
                          .sections = {days.lines.empty() ? View{} : days,
                                       note ? View{Text{note, {.color = themeOf(context).mutedText}}} : View{}}};
    }
};

}  // namespace

// The toast is shown from the page the user came from, because the box's own page is gone when the
// result arrives.
Task<void> openCashBox(Context from, qint64 id) {
    if (co_await pushPage<bool>(from, CashBoxScreen{id})) showToast(from, {"Caisse fermée."});
}
