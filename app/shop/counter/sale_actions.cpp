/*
 * Runs what a seller can do to an existing sale: take a payment, issue a paper, cancel it, or
 * replace it by a corrected one. Collecting, cancelling and correcting end in showAsAnswered,
 * which puts the service's answer into the providers that screens watch. Issuing and cancelling
 * also hold a WorkMark, an entry in one shared map that workOn reads, so that buttons can pause
 * meanwhile. A correction loads the sale afresh while the user reads what will be lost, opens the
 * form, and then carries the old due date over to the new debt.
 */
#include "app/shop/counter/sale_actions.h"

#include "app/core/counter_view.h"
#include "app/core/openers.h"
#include "app/kit/adaptive_sheet.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/payment_sheet.h"
#include "app/kit/screen.h"
#include "app/shop/services/debts.h"
#include "app/shop/services/documents.h"
#include "app/shop/services/payments.h"
#include "app/shop/services/sales.h"

namespace {

using SalesAtWork = std::map<qint64, SaleWork>;

// Keyed by the sale's id. A sale without work has no entry, and workOn reads that as None.
const Provider<SalesAtWork> salesAtWorkProvider{[](Ref&) { return SalesAtWork{}; }};

// While it exists, the sale is shown with work under way.
class WorkMark {
public:
    WorkMark(Providers providers, qint64 sale, SaleWork work) : providers_{std::move(providers)}, sale_{sale} {
        changeSalesAtWork([&](SalesAtWork& all) { all[sale] = work; });
    }
    // Runs when the coroutine that holds the mark ends, by an exception too, so a failed request
    // doesn't leave the sale busy.
    ~WorkMark() {
        changeSalesAtWork([this](SalesAtWork& all) { all.erase(sale_); });
    }
    // A copy would erase the entry at its own end, while the original is still at work.
    WorkMark(const WorkMark&) = delete;

private:
    // Reads the map anew for each change instead of keeping a copy, so marks that other sales got
    // or lost in the meantime survive. There is one entry per sale, so two marks on the same sale
    // must not overlap: the first to go would erase it for both.
    void changeSalesAtWork(const std::function<void(SalesAtWork&)>& how) {
        SalesAtWork all = providers_.read(salesAtWorkProvider);
        how(all);
        providers_.set(salesAtWorkProvider, std::move(all));
    }

    Providers providers_;
    qint64 sale_;
};

// Shows the service's answer at once, whether or not the lists can be loaded again.
void showAsAnswered(const Providers& providers, const VenteModel& sale) {
    // The answer goes in before the invalidation, so that it is there to show while the sale is
    // fetched again.
    providers.setData(saleDetailProvider, sale.id, sale);
    providers.invalidate(saleDetailProvider, sale.id);
    // The list is kept per set of filters; the one changed here belongs to the filters in use now.
    showChanged(providers, salesListProvider, providers.read(salesFiltersProvider), sale);
}

}  // namespace

SaleWork workOn(Context& context, const VenteModel& sale) {
    // Watched, not read, so a view that asks while it builds is built again when a mark comes or
    // goes.
    const SalesAtWork& all = context.watch(salesAtWorkProvider);
    const auto known = all.find(sale.id);
    return known == all.end() ? SaleWork::None : known->second;
}

Task<void> openNewSale(Context from) {
    if (!openCounterIfCounterView(from)) co_await openSaleForm(from);
}

// --- collecting

namespace {

// If the service refuses, the exception passes to the caller before showAsAnswered is reached, and
// the sale stays as it was shown.
Task<void> collect(Providers providers, VenteModel shown, SettlementRequest payment) {
    showAsAnswered(providers, co_await collectOnSale(providers, shown, payment));
}

// The sheet loads what is owed now, and follows it while the payment is typed.
struct CollectionSheet {
    // What the caller had on screen, used until the fresh sale arrives.
    VenteModel known;
    class State;
};

class CollectionSheet::State : public ViewState<CollectionSheet> {
    void opened() override {
        sale_ = view().known;
        // The known sale gives the sheet its figures at once; this makes the watch in build fetch
        // the current ones.
        providers().invalidate(saleDetailProvider, sale_.id);
    }
    View build(Context& context) override {
        const auto& file = context.watch(saleDetailProvider, sale_.id);
        // Data that is still loading may be the old value, so it is passed over. If the load
        // fails, sale_ keeps the last good one.
        if (file.hasData() && !file.isLoading) sale_ = *file;
        // Captures copies and not the state itself, so a payment under way doesn't depend on the
        // sheet staying open. The sale is the one whose figures this build shows.
        const auto save = [providers = providers(), sale = sale_](SettlementRequest payment) {
            return collect(providers, sale, payment);
        };
        return CollectPaymentDialog{sale_.amountDue(), sale_.totalVente, save, sale_.isCancelled()};
    }
    VenteModel sale_;
};

}  // namespace

Task<void> collectSalePayment(Context from, VenteModel sale) {
    if (co_await showAdaptiveSheet<bool>(from, CollectionSheet{sale})) showToast(from, {"Paiement enregistré."});
}

// --- its papers

Task<void> issueDocument(Context from, VenteModel sale, QString type) {
    // Lives until the coroutine ends, so the sale stays marked through the request and through
    // either outcome.
    const WorkMark mark{from, sale.id, SaleWork::Document};
    Awaited page{from};
    try {
        // An ApiException from here skips both outcomes and is told in the catch below.
        const FactureModel document = co_await documentFromSale(from, sale, type);
        if (page.arrives())
            openInvoice(from, document.id);
        else
            showToast(orWindow(from), {"Document créé : " + document.numero + "."});
    } catch (const ApiException& failure) {
        showToast(orWindow(from), {.title = "Document non généré.", .description = failure.message, .isFailure = true});
    }
}

// --- cancelling

static Task<void> cancelMarked(Providers providers, VenteModel sale) {
    // The mark is set in a coroutine of its own, which confirmCancelSale calls after the user has
    // agreed: the sale isn't shown as busy while the question is still open.
    const WorkMark mark{providers, sale.id, SaleWork::Cancellation};
    showAsAnswered(providers, co_await cancelSale(providers, sale));
}

Task<void> confirmCancelSale(Context from, VenteModel sale) {
    // Points to a literal, which outlives the wait for the dialog. It is empty when no phone was
    // traded in, and then adds nothing to the message.
    const char* const exchange =
        sale.exchanged() > 0 ? "\nLe téléphone repris en échange est à rendre au client et à sortir de votre stock."
                             : "";
    const bool isSure = co_await showConfirmDialog(
        from, {.title = "Annuler cette vente ?",
               .message = sale.numero + ", " + formatMoney(sale.totalVente) +
                          ". Les appareils reviennent en stock et la vente ne compte plus dans vos chiffres. Ce geste "
                          "ne se défait pas." +
                          exchange,
               .confirmLabel = "Annuler la vente",
               .isDestructive = true,
               .refusalLabel = "Revenir"});
    if (isSure) co_await tellOutcome(from, cancelMarked(from, sale), "Vente annulée, stock restitué.");
}

// --- correcting

namespace {

// The new sale has a debt of its own, which is due when the old one was, or today if that is past.
Task<void> keepDueDate(Context from, VenteModel corrected, QDate due) {
    // With an old date of 10 March, a correction on 1 March keeps the 10th, and one on 15 March
    // gives the 15th.
    due = std::max(due, now().date());
    try {
        const auto debt = co_await findReceivableOf(from, corrected);
        if (debt) co_await setDebtDueDate(from, *debt, due);
    } catch (const ApiException& failure) {
        // The corrected sale is already saved at this point, so a failure here is told and doesn't
        // undo it.
        showToast(orWindow(from),
                  {.title = "L’échéance du " + formatLongDateFr(due) + " est à indiquer de nouveau dans les créances.",
                   .description = failure.message,
                   .isFailure = true,
                   .time = 1min});  // not every seller may do it: some have to tell it to somebody else
    }
}

// Gives no date when nothing is owed, when no debt is found for the sale, or when the debt has
// none. The first case also spares the request.
Task<std::optional<QDate>> dueDateOf(Providers providers, VenteModel sale) {
    if (sale.amountDue() < 1) co_return std::nullopt;
    const std::optional<DetteModel> debt = co_await findReceivableOf(providers, sale);
    const auto due = debt ? debt->dueDate() : std::nullopt;
    co_return due ? std::optional{due->date()} : std::nullopt;
}

// The parts of the old sale that a correction can't take over, because the service doesn't tell or doesn't accept them.
QString lossesIn(const VenteModel& sale) {
    // This line and the last one are there for every sale, so the message is never empty.
    QStringList losses{"S’il y avait une garantie, elle est à indiquer de nouveau."};
    if (sale.montantPaye > 0)
        losses.push_back("Ce qui est payé sera noté en un seul versement : vérifiez son mode de paiement.");
    if (sale.exchanged() > 0) losses.push_back("Le téléphone repris en échange est à indiquer de nouveau.");
    // simplified() folds line breaks into spaces, so the quoted notes stay on one line of the
    // list.
    if (const QString notes = sale.notes.value_or(QString{}).simplified(); !notes.isEmpty())
        losses.push_back("Les notes ne sont pas reprises : « " + notes + " ».");
    if (const auto lost = std::ranges::count_if(sale.articles, [](const ArticleVente& line) { return !line.produit; }))
        losses.push_back(formatCountOf(lost, "article") + " de modèle inconnu : à ajouter de nouveau.");
    losses.push_back("Les reçus et factures déjà émis gardent l’ancien numéro.");
    return losses.join('\n');
}

struct Correction {
    VenteModel sale;
    // Empty when there is no date to carry over.
    std::optional<QDate> due;
};

Task<Correction> correctionOf(Providers providers, qint64 id) {
    // Without this, load could answer with the sale as it was known before, and the correction
    // would start from old figures.
    providers.invalidate(saleDetailProvider, id);
    const VenteModel sale = co_await providers.load(saleDetailProvider, id);
    // Somebody may have cancelled it since the page was loaded. The exception stays in the task
    // until openSaleCorrection awaits it.
    if (sale.isCancelled()) throw ApiException{"Cette vente a été annulée : elle ne se modifie plus."};
    co_return Correction{sale, co_await dueDateOf(providers, sale)};
}

Task<bool> confirmLosses(Context from, VenteModel sale) {
    return showConfirmDialog(
        from, {.title = "Avant de modifier " + sale.numero, .message = lossesIn(sale), .confirmLabel = "Continuer"});
}

}  // namespace

Task<std::optional<VenteModel>> openSaleCorrection(Context from, VenteModel sale) {
    Task<Correction> latest = correctionOf(from, sale.id);  // found while the user reads on
    if (!co_await confirmLosses(from, sale)) co_return std::nullopt;
    const auto begun = co_await awaitForTap(from, std::move(latest));
    if (!begun) co_return std::nullopt;
    const auto& [old, due] = *begun;
    const std::optional<VenteModel> corrected = co_await openSaleForm(from, {.corrected = old});
    if (corrected) showAsAnswered(from, *corrected);
    // Started and not awaited, so the caller gets the new sale without waiting for the debt.
    // keepDueDate catches the service's failures itself. Nothing is carried over when the new sale
    // is fully paid, since it then has no debt.
    if (corrected && due && corrected->amountDue() > 0) start(keepDueDate(from, *corrected, *due));
    co_return corrected;
}
