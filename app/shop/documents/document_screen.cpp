/*
 * Shows one invoice with its amounts, lines and notes, and lets the user share, print or delete
 * it. The state's build watches the invoice by id and, once there is data, passes it to free
 * functions that turn it into views. Sharing, printing and deleting are coroutines that take their
 * own copy of the invoice and record themselves in work_; the actions can be tapped only while
 * that is None. Other pages come here through openInvoice, which pushes a route holding just the
 * id, so the invoice itself is loaded here.
 */
#include "app/shop/documents/pages.h"

#include <QDebug>

#include "app/core/openers.h"
#include "app/core/outside_links.h"
#include "app/core/phone_numbers.h"
#include "app/kit/confirm_dialog.h"
#include "app/kit/figures.h"
#include "app/kit/screen.h"
#include "app/shop/documents/invoice_pdf.h"
#include "app/shop/services/documents.h"

namespace {

struct IdentityCard {
    FactureModel invoice;

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        // This is a reference into the invoice member, not a copy, and is valid as long as the
        // card is.
        const auto& customer = invoiceCustomer(invoice);
        return SubjectCard{.leading = Icon{"receipt-text", 20, theme.mutedText},
                           .title = invoice.recipientName(),
                           .facts = {customer ? formatPhone(customer->telephone) : QString{},
                                     formatDateDayMonthYear(invoice.issueDate())},
                           .trailing = badge(theme)};
    }

    View badge(const Theme& theme) const {
        // This test comes before the payment colours: a cancelled document or a quotation gets a
        // plain badge, whatever has been paid. For the others, amber also covers a part payment.
        if (invoice.isCancelled() || invoice.isQuotation()) return AppBadge{invoiceLabel(invoice)};
        return AppBadge{invoiceLabel(invoice), invoice.isFullyPaid() ? theme.accents.emerald : theme.accents.amber};
    }
};

RecordFigures amounts(const FactureModel& invoice) {
    // Decides the alert tone of both the rest and the due date. A cancelled document can still
    // show a rest, but in the neutral tone.
    const bool isOwed = !invoice.isFullyPaid() && !invoice.isCancelled();
    RecordFigures figures{{{.label = "Total", .value = formatMoney(invoice.total), .tone = FigureTone::Accent}}};
    // Appends behind the total, so the order of the calls below is the order on screen.
    const auto add = [&](const QString& label, const QString& value, FigureTone tone = FigureTone::Neutre) {
        figures.figures.push_back({.label = label, .value = value, .tone = tone});
    };
    // The subtotal is shown only together with a discount. The amounts are read from the invoice
    // as they stand; nothing is added up here.
    if (invoice.remise > 0) {
        add("Sous-total", formatMoney(invoice.sousTotal));
        add("Remise", "− " + formatMoney(invoice.remise));
    }
    if (invoice.taxe > 0) add("Taxe", "+ " + formatMoney(invoice.taxe));
    if (!invoice.isQuotation()) {
        add("Payé", formatMoney(invoice.montantPaye));
        if (const qint64 given = invoice.exchanged(); given > 0) add("Repris en échange", formatMoney(given));
        add("Reste", formatMoney(invoice.amountDue()), isOwed ? FigureTone::Alerte : FigureTone::Neutre);
    }
    // A due date in the past is an alert only while money is owed. Once the invoice is paid, the
    // date stays but turns neutral.
    if (const auto due = invoice.dueDate())
        add("Échéance", formatDateDayMonthYear(due),
            isOwed && due->isBefore(now()) ? FigureTone::Alerte : FigureTone::Neutre);
    return figures;
}

RecordListRow lineRow(const ArticleFacture& line) {
    // A missing value and an empty one are treated alike: no colour adds no dash to the subtitle,
    // and no IMEI leaves the badge empty.
    const QString color = line.couleur.value_or(QString{}), imei = line.imei.value_or(QString{});
    return {.title = articleName(line),
            .subtitle = QString::number(line.quantite) + " × " + formatMoney(line.prixUnitaire) +
                        (color.isEmpty() ? color : " - " + color),
            .amount = formatMoney(line.total),
            .badge = imei.isEmpty() ? QString{} : "IMEI " + imei};
}

View lines(const FactureModel& invoice, const Theme& theme) {
    // An invoice without articles gets a sentence in place of an empty group of tiles.
    if (invoice.articles.empty()) return Text{"Le détail des lignes n’est pas disponible.", {.color = theme.mutedText}};
    TileGroup group;
    for (const ArticleFacture& line : invoice.articles) group.tiles.push_back(lineRow(line));
    return group;
}

std::vector<View> sectionsOf(const FactureModel& invoice, const Theme& theme) {
    const QString notes = invoice.notes.value_or(QString{});
    // Without notes an empty View takes the place of the section, so the list has two entries
    // either way.
    return {PageSection{{.title = "Lignes"}, lines(invoice, theme)},
            notes.isEmpty() ? View{} : PageSection{{.title = "Notes"}, Text{notes}}};
}

}  // namespace

class InvoiceDetailScreen::State : public ViewState<InvoiceDetailScreen> {
    enum class Work { None, Sharing, Printing, Deleting };

    Task<void> print(FactureModel invoice) {
        // The result must stay in a named local, which lives until the coroutine ends, by return
        // or by exception. As a temporary it would be destroyed before the printing starts.
        const auto busy = markMeanwhile(work_, Work::Printing);
        // The PDF is handed over as a task that hasn't been awaited here, unlike in share, where
        // the bytes are awaited first.
        co_await printDocument(context(), invoice.numero, loadInvoicePdf(providers(), invoice));
    }

    Task<void> share(FactureModel invoice) {
        const auto busy = markMeanwhile(work_, Work::Sharing);
        const QString file = invoice.numero + ".pdf";
        try {
            // A false result means that the file was saved and not shared, so the toast tells the
            // user where it is. A failure to load the PDF and a failure to share it both end in
            // the catch below.
            if (!co_await shareFile(file, co_await loadInvoicePdf(providers(), invoice)))
                showToast(context(), {"Document enregistré.", file + " est dans vos téléchargements."});
        } catch (const std::exception& failure) {
            qDebug().noquote() << "Document non partagé :" << failure.what();
            showToast(context(), {.title = "Le document n’a pas pu être partagé.", .isFailure = true});
        }
    }

    Task<void> confirmDeleteInvoice(FactureModel invoice) {
        const bool isSure = co_await showConfirmDialog(
            context(), {.title = "Supprimer ce document ?",
                        .message = invoice.numero + " disparaît de vos factures. La vente qui l’a produit reste "
                                                    "intacte. Ce geste ne se défait pas.",
                        .confirmLabel = "Supprimer",
                        .isDestructive = true});
        // The page may have gone while the dialog was open, so it is checked again after the wait
        // and before anything is deleted.
        if (!isSure || !isShown()) co_return;
        // Marked only after the confirmation, so that the action doesn't look busy while the user
        // is still deciding.
        const auto busy = markMeanwhile(work_, Work::Deleting);
        try {
            co_await deleteInvoice(providers(), invoice.id);
            showToast(context(), {"Document supprimé."});
            // Reached only when the deletion succeeded. On an ApiException the page stays open and
            // shows the message of the failure.
            popPage(context());
        } catch (const ApiException& failure) {
            showToast(context(), {.title = failure.message, .isFailure = true});
        }
    }

    std::vector<Action> actionsFor(const FactureModel& invoice) {
        const auto action = [this](Work kind, const QString& label, const QString& icon, auto work) {
            // The coroutine is created by work() at the moment of the tap, not while the page is
            // built. Only the action whose kind equals work_ shows as busy, but all three are
            // blocked meanwhile.
            return Action{.label = label,
                          .icon = icon,
                          .onTap = actionIf(work_ == Work::None, [this, work] { start(work()); }),
                          .isBusy = work_ == kind,
                          .isMain = kind == Work::Sharing};
        };
        // Each lambda holds its own copy of the invoice, because a tap comes long after the
        // reference given to actionsFor may have ended.
        return {action(Work::Sharing, "Partager", "share-2", [this, invoice] { return share(invoice); }),
                action(Work::Printing, "Imprimer", "printer", [this, invoice] { return print(invoice); }),
                action(Work::Deleting, "Supprimer le document", "trash-2",
                       [this, invoice] { return confirmDeleteInvoice(invoice); })};
    }

    View build(Context& context) override {
        const qint64 id = view().id;
        const auto& invoice = context.watch(invoiceByIdProvider, id);
        // Without data, recordWhileLoading takes over with the same provider and id, and with the
        // text for a failed load.
        if (invoice.hasData())
            return RecordPage{.title = invoice->numero,
                              .summary = {IdentityCard{*invoice}, amounts(*invoice)},
                              .sections = sectionsOf(*invoice, themeOf(context)),
                              .recordActions = actionsFor(*invoice)};
        return recordWhileLoading(context, "Document", "Le document n’a pas pu être chargé.", invoiceByIdProvider, id);
    }

    Work work_ = Work::None;
};
OpenedPart InvoiceDetailScreen::open() { return openState<InvoiceDetailScreen>(); }

// The context is taken by value because the coroutine can outlast the caller's reference. An id of
// 42 leads to "/factures/42".
static Task<void> pushInvoice(Context from, qint64 id) {
    co_await pushLocation(from.providers(), QString{"/factures/%1"}.arg(id));
}

void openInvoice(const Context& from, qint64 id) { start(pushInvoice(from, id)); }
