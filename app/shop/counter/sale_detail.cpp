/*
 * Shows one sale as a page and starts the actions on it. The build watches the sale by its id and
 * passes it to the free functions above, which make the summary, the lines and the notes. Buttons
 * go through doing, which withholds the tap while workOn reports work on this sale, and otherwise
 * hands a copy of the sale to the shared actions. Collecting and cancelling store their answer in
 * the watched provider, so the page follows by itself; a correction gives another sale, and the
 * page has to change its id.
 */
#include "app/core/openers.h"

#include "app/core/destinations.h"
#include "app/core/phone_numbers.h"
#include "app/kit/figures.h"
#include "app/kit/screen.h"
#include "app/shop/counter/sale_actions.h"
#include "app/shop/counter/sale_sheets.h"
#include "app/shop/parts/sale_row.h"
#include "app/shop/services/sales.h"
#include "app/shop/services/suppliers.h"

namespace {

// The figures of a cancelled sale have no colour, since it counts for nothing.
FigureTone toneOf(const VenteModel& sale, FigureTone tone) { return sale.isCancelled() ? FigureTone::Neutre : tone; }

RecordFigures amounts(const VenteModel& sale, bool hasMargin) {
    // A cancelled sale owes nothing, whatever its amounts still say.
    const qint64 due = sale.isCancelled() ? 0 : sale.amountDue();
    RecordFigures all{
        {{.label = "Total", .value = formatMoney(sale.totalVente), .tone = toneOf(sale, FigureTone::Accent)},
         {.label = "Payé", .value = formatMoney(sale.montantPaye)},
         {.label = "Reste", .value = formatMoney(due), .tone = due > 0 ? FigureTone::Alerte : FigureTone::Neutre}}};
    // Goes in before the last figure, so the row reads total, paid, exchanged, remaining. This has
    // to come before the margin is added, or the end would no longer be the remaining amount.
    if (const qint64 exchanged = sale.exchanged(); exchanged > 0 && !sale.isCancelled())
        all.figures.insert(all.figures.end() - 1, {.label = "Repris en échange", .value = formatMoney(exchanged)});
    const std::optional<qint64> margin = sale.margin();
    // The margin is unknown when margin() gives nothing. A user who may see margins then gets a
    // dash and the reason; one who may not gets no figure at all.
    if (hasMargin && margin)
        all.figures.push_back({.label = "Marge",
                               .value = formatMoney(margin),
                               .caption = "Coût d’achat " + formatMoney(sale.totalAchat),
                               .tone = toneOf(sale, *margin < 0 ? FigureTone::Negatif : FigureTone::Positif)});
    else if (hasMargin)
        all.figures.push_back({.label = "Marge", .value = "—", .caption = "Prix d’achat inconnu"});
    if (sale.remise > 0) all.note = "Remise " + formatMoney(sale.remise);
    // The dot separates two parts, so it is added just when both the discount and the tax are
    // there.
    if (sale.remise > 0 && sale.montantTva > 0) all.note += " · ";
    if (sale.montantTva > 0) all.note += "TVA " + formatMoney(sale.montantTva) + " incluse";
    return all;
}

QString originOf(const ArticleVente& line) {
    const QString supplier = line.fournisseurNom.value_or(QString{});
    // For goods from outside the stock the origin is told even without a name. For goods from the
    // stock an unnamed supplier leaves the text empty.
    if (line.horsStock) return " · Pris chez " + (supplier.isEmpty() ? "un autre vendeur" : afterChez(supplier));
    return supplier.isEmpty() ? QString{} : " · Fournisseur : " + supplier;
}

View lines(const VenteModel& sale, const Theme& theme) {
    // A sale can come without its lines, and an empty group would look like a sale of nothing.
    if (sale.articles.empty()) return Text{"Le détail des lignes n’est pas disponible.", {.color = theme.mutedText}};
    TileGroup group;
    for (const ArticleVente& line : sale.articles)
        group.tiles.push_back(RecordListRow{
            .title = line.produit ? formatProductLabel(*line.produit) : "Modèle inconnu",
            .subtitle = formatCount(line.quantite) + " × " + formatMoney(line.prixVenteUnitaire) + originOf(line),
            .amount = formatMoney(line.total)});
    return group;
}

std::vector<View> summaryOf(const VenteModel& sale, Context& context) {
    const SubjectCard buyer{.leading = Icon{"user-round", 20, themeOf(context).mutedText},
                            .title = buyerOf(sale),
                            .facts = {sale.client ? formatPhone(sale.client->telephone) : QString{},
                                      formatDateDayMonthYear(sale.saleDate())},
                            .trailing = SaleStatusBadge{sale}};
    // Watching the session makes the margin appear or go when the user's rights change.
    return {buyer, amounts(sale, seesMargins(context.watch(sessionProvider)))};
}

std::vector<View> sectionsOf(const VenteModel& sale, const Theme& theme) {
    const QString notes = sale.notes.value_or(QString{}).trimmed();
    // Notes of nothing but spaces are trimmed to an empty text and get no section.
    return {PageSection{{.title = "Appareils vendus"}, lines(sale, theme)},
            notes.isEmpty() ? View{} : PageSection{{.title = "Notes"}, Text{notes}}};
}

struct SaleDetailScreen {
    qint64 id;
    class State;
};

class SaleDetailScreen::State : public ViewState<SaleDetailScreen> {
    // Copied from the view because the page may move on to another sale, while the view keeps the
    // id it was opened with.
    void opened() override { id_ = view().id; }

    Task<void> makeDocument(VenteModel sale) {
        // Closing the choice without a type ends here, and nothing is issued.
        if (const auto type = co_await openDocumentChoice(context(), sale))
            co_await issueDocument(context(), sale, *type);
    }

    // A correction makes a new sale, which this page then shows.
    Task<void> correct(VenteModel sale) {
        const auto corrected = co_await openSaleCorrection(context(), sale);
        // The form may have been open for long. If the page has gone in the meantime, there is
        // nothing left to rebuild.
        if (!corrected || !isShown()) co_return;
        id_ = corrected->id;
        rebuild();
    }

    Task<void> cancel(VenteModel sale) { return confirmCancelSale(context(), sale); }
    Task<void> collect(VenteModel sale) { return collectSalePayment(context(), sale); }

    // Gives no action while another one is under way.
    std::function<void()> doing(Task<void> (State::*work)(VenteModel), const VenteModel& sale) {
        // Called during build, so the watch in workOn builds the page again when work begins or
        // ends, and the action is withheld or given back. The callback keeps its own copy of the
        // sale, as it was when the button was drawn.
        return actionIf(workOn(context(), sale) == SaleWork::None, [this, work, sale] { start((this->*work)(sale)); });
    }

    // The two ways made with way turn busy for their own kind of work alone; the other buttons are
    // just withheld. Correcting has no kind in SaleWork, so its action never shows as busy.
    std::vector<Action> waysOn(const VenteModel& sale) {
        const auto way = [&](const char* label, const char* icon, SaleWork kind, auto work) {
            return Action{
                .label = label, .icon = icon, .onTap = doing(work, sale), .isBusy = workOn(context(), sale) == kind};
        };
        std::vector<Action> ways{way("Reçu ou facture", "receipt-text", SaleWork::Document, &State::makeDocument),
                                 {"Modifier", "pencil", doing(&State::correct, sale)},
                                 way("Annuler la vente", "ban", SaleWork::Cancellation, &State::cancel)};
        // The paper is the main action once nothing is left to pay. Until then the button for
        // collecting is on the page as well.
        ways.front().isMain = sale.amountDue() < 1;
        return ways;
    }

    View build(Context& context) override {
        const qint64 id = id_;
        const auto& sale = context.watch(saleDetailProvider, id);
        // Tests for data and not for loading, so a sale that is already known stays on screen
        // while it is fetched again.
        if (!sale.hasData())
            return recordWhileLoading(context, "Vente", "La vente n’a pas pu être chargée.", saleDetailProvider, id);
        RecordPage page{.title = sale->numero,
                        .summary = summaryOf(*sale, context),
                        .sections = sectionsOf(*sale, themeOf(context))};
        // A user who looks after clients may read their sales, and no more.
        const auto may = [&](const char* path) { return canAccess(path, context.watch(sessionProvider).session); };
        if (!sale->isCancelled() && may("/ventes")) page.recordActions = waysOn(*sale);
        // Collecting is open to more users than the other actions: access to payments is enough
        // for it, while the rest needs access to sales.
        const bool canCollect = may("/ventes") || may("/paiements");
        if (const qint64 due = sale->amountDue(); due > 0 && !sale->isCancelled() && canCollect) {
            const QString label = "Encaisser (reste " + formatMoney(due) + ")";
            // Both buttons below share this callback, so they are withheld and given back
            // together.
            const auto onTap = doing(&State::collect, *sale);
            page.actions = {AppButton{.label = label, .icon = "hand-coins", .onTap = onTap}};
            page.bottom = BottomActionButton{.label = label, .onTap = onTap};
        }
        // The key changes with the id, so the page of a corrected sale counts as another one than
        // the page of the sale it replaces.
        return keyed(quint64(id), page);
    }

    qint64 id_ = 0;
};

}  // namespace

Task<void> openSaleDetail(Context from, qint64 id) {
    from.providers().invalidate(saleDetailProvider, id);  // what is known may be old
    co_await pushPage(from, SaleDetailScreen{id});
}
