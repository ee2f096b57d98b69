/*
 * Prints the sales of a period as a PDF statement. A tap on the button starts a task that fetches
 * the sales, lays them out away from the event loop and hands the bytes to printing, while the
 * button shows that it is busy. The layout is a heading, a table closed by a total row, and a note
 * when some purchase prices are unknown. It works on a plain Statement value and reads no
 * providers, which lets it run on another thread.
 */
#include "app/shop/dashboard/statement.h"

#include "app/kit/screen.h"
#include "app/shop/parts/pdf_document.h"
#include "app/shop/services/statistics.h"

namespace {

const QColor grey{97, 97, 97}, paleGrey{117, 117, 117}, headingGrey{238, 238, 238};

PdfPart headOf(const Statement& statement) {
    const PdfStyle name{.size = 16, .isBold = true};
    const PdfStyle title{.size = 14, .isBold = true, .align = Qt::AlignRight, .isOneLine = true};
    const QString days = "Du " + formatLongDateFr(statement.days.from) + " au " + formatLongDateFr(statement.days.to);
    return pdfColumn({pdfRow({{.part = pdfText(statement.owner, name)},
                              {.part = pdfText("RELEVÉ D’OPÉRATIONS", title), .width = 210}}),
                      pdfGap(4), pdfText(days, {.size = 10, .color = grey}), pdfGap(16)});
}

PdfPart footOf(int page, int pages) {
    const QString number = QString{"Page %1 / %2"}.arg(page).arg(pages);
    const PdfPart credit = pdfText("Document généré par Tolvi.", {.size = 7, .isItalic = true, .color = paleGrey});
    return pdfColumn(
        {pdfGap(8), pdfRow({{credit}, {pdfText(number, {.size = 7, .color = paleGrey, .align = Qt::AlignRight})}})});
}

// A sale without a client is listed as a counter sale, with its number to tell it from the others.
QString clientOf(const StatementSale& sale) { return sale.client.value_or("Comptoir (" + sale.numero + ")"); }

constexpr auto unknown = "-";

// Gives one row per sale and a last one for the totals. A sale without a margin counts in the sold
// total but in neither of the others. With one sale bought at 100 and sold at 150, and another
// sold at 80 without a margin, the totals are 100, 230 and 50, so the last column needn't equal
// sold minus bought.
std::vector<QStringList> rowsOf(const std::vector<StatementSale>& sales) {
    std::vector<QStringList> rows;
    double bought = 0, sold = 0, gained = 0;
    for (const StatementSale& sale : sales) {
        const std::optional<qint64> margin = sale.margin();
        rows.push_back({sale.dateVente ? sale.dateVente->date().toString("dd/MM/yyyy") : unknown, clientOf(sale),
                        margin ? pdfAmountText(sale.totalAchat) : unknown, pdfAmountText(sale.totalVente),
                        margin ? pdfAmountText(*margin) : unknown});
        sold += sale.totalVente;
        if (!margin) continue;
        bought += sale.totalAchat;
        gained += *margin;
    }
    rows.push_back({"Total", QString::number(sales.size()) + (sales.size() < 2 ? " vente" : " ventes"),
                    pdfAmountText(bought), pdfAmountText(sold), pdfAmountText(gained)});
    return rows;
}

// The columns must keep the order and number of the cells that rowsOf writes, the total row
// included.
PdfTable tableOf(const std::vector<StatementSale>& sales) {
    return {.columns = {{"Date", 2},
                        {"Client", 3},
                        {"Achat", 2, Qt::AlignRight},
                        {"Vente", 2, Qt::AlignRight},
                        {"Bénéfice net", 2, Qt::AlignRight}},
            .rows = rowsOf(sales),
            .headingStyle = {.size = 9, .isBold = true},
            .style = {.size = 9},
            .headingFill = headingGrey};
}

}  // namespace

QByteArray buildStatement(const Statement& statement) {
    PdfDocument document{.title = "Relevé d’opérations", .foot = footOf};
    document.add(headOf(statement));
    if (statement.sales.empty())
        document.add(pdfText("Aucune vente terminée sur cette période.", {.size = 10, .color = grey}));
    else
        for (PdfStrip& row : pdfTable(tableOf(statement.sales))) document.strips.push_back(std::move(row));
    // This has to come before the note is added, while the last strip is still the total, or the
    // message when there are no sales.
    document.strips.back().followsPrevious = true;  // the total never stands alone on a page
    if (std::ranges::any_of(statement.sales, [](const StatementSale& sale) { return !sale.margin(); }))
        document.add(pdfColumn({pdfGap(8), pdfText("Un tiret : le prix d’achat n’est pas noté. Ces ventes ne comptent "
                                                   "ni dans les achats ni dans le bénéfice.",
                                                   {.size = 8, .color = grey})}));
    return writePdf(document);
}

// The providers come by value, as the coroutine outlives the call. The session is read before the
// first wait, so its reference isn't held across a suspension, and the other thread gets its own
// copy of the statement.
static Task<QByteArray> loadStatement(Providers providers, StatsDateRange days) {
    const auto& session = providers.read(sessionProvider).session;
    Statement statement{session ? session->utilisateur.nom : "Tolvi", days};
    statement.sales = co_await fetchStatementSales(providers, days);
    co_return co_await offLoop<QByteArray>([statement] { return buildStatement(statement); });
}

class StatementButton::State final : public ViewState<StatementButton> {
    // Takes the button's values by copy, so the title and the days stay those of the tap even if
    // the button is given another period meanwhile.
    Task<void> print(StatementButton wanted) {
        // The guard needs a name: it lasts until the coroutine ends, whereas an unnamed one would
        // be gone before the wait.
        const auto busy = markMeanwhile(isBusy_);
        co_await printDocument(context(), "Relevé " + wanted.periodName, loadStatement(providers(), wanted.days));
    }

    View build(Context& context) override {
        return AppButton{.label = "Relevé",
                         .look = ButtonLook::Outline,
                         .size = isWideLayout(context) ? ButtonSize::Medium : ButtonSize::Small,
                         .icon = "printer",
                         .isBusy = isBusy_,
                         .onTap = [this] { start(print(view())); }};
    }

    bool isBusy_ = false;
};
OpenedPart StatementButton::open() { return openState<StatementButton>(); }
