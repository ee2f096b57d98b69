/*
 * Shows two sheets over the page and hands the user's choice back to the coroutine that awaits it.
 * Each opener moves the sale into a sheet, and the buttons or tiles of that sheet call
 * closeOverlay with a value of the type the opener was instantiated with: SaleResultChoice for the
 * result of a sale, QString for the choice of a document. The result sheet also listens for a
 * scan, which closes it like its "Nouvelle vente" button and then passes the code on.
 */
#include "app/shop/counter/sale_sheets.h"

#include "app/kit/code_scan.h"
#include "app/kit/form_sheet.h"
#include "app/kit/screen.h"

namespace {

struct SaleResultSheet {
    VenteModel sale;
    std::function<void(const QString& code)> onScan;

    // The context is copied into the callback, since it runs long after build has returned. The
    // type of choice has to stay the one given to showAdaptiveSheet in openSaleResult.
    static std::function<void()> closeWith(const Context& context, SaleResultChoice choice) {
        return [context, choice] { closeOverlay(context, choice); };
    }

    View build(Context& context) const {
        const Theme& theme = themeOf(context);
        const bool isOwed = sale.amountDue() > 0;
        const View mark =
            isOwed ? Icon{"triangle-alert", 20, theme.destructive} : Icon{"circle-check", 20, theme.accent};
        // Shown only while something is owed. The title depends on what was paid: with 40 000 due,
        // 60 000 paid reads "Paiement partiel enregistré" and 0 paid reads "Vente à crédit
        // enregistrée".
        const View rest =
            !isOwed
                ? View{}
                : DestructiveAlert{"Le solde de " + formatMoney(sale.amountDue()) +
                                       " est en dette du client : il le réglera à sa prochaine visite.",
                                   sale.montantPaye > 0 ? "Paiement partiel enregistré" : "Vente à crédit enregistrée"};
        // Shared by the button, the Enter key and a scan, so all three end the sheet with the same
        // choice.
        const auto goOn = closeWith(context, SaleResultChoice::nouvelle);
        const std::vector<AppButton> ways{{.label = "Facture et détail",
                                           .look = ButtonLook::Outline,
                                           .icon = "receipt-text",
                                           .onTap = closeWith(context, SaleResultChoice::voir)},
                                          {.label = "Nouvelle vente", .icon = "plus", .onTap = goOn}};
        // The sheet is closed first, so that the code reaches onScan with the choice of a new sale
        // already made. onScan must not be empty: calling an empty std::function throws.
        const auto scan = [goOn, onScan = onScan](const QString& code) {
            goOn();
            onScan(code);
        };
        const View sheet =
            SubmitOnEnter{goOn, FormSheet{.title = isOwed ? "Vente avec solde restant" : "Vente enregistrée",
                                          .subtitle = "Vente " + sale.numero,
                                          .leading = mark,
                                          .fields = {amounts(theme), articles(theme), rest},
                                          .actions = ways}};
        return ScanListener{scan, sheet};
    }

    View amounts(const Theme& theme) const {
        // Only the amount gets figures of equal width, so that the digits of the rows line up; the
        // label keeps the style as given.
        const auto line = [](const QString& label, qint64 amount, const TextStyle& style) -> View {
            TextStyle figures = style;
            figures.equalFigures = true;
            return Row{.gap = gap12, .children = {Expanded{Text{label, style}}, Text{formatMoney(amount), figures}}};
        };
        // Rows for the exchange and for the rest are left out below 1, whereas the total and the
        // payment are shown even at 0.
        const View exchanged = sale.exchanged() < 1 ? View{} : line("Repris en échange", sale.exchanged(), {});
        const View rest = sale.amountDue() < 1
                              ? View{}
                              : line("Solde restant dû", sale.amountDue(), {.weight = 600, .color = theme.destructive});
        return Column{.gap = gap4,
                      .children = {line("Total", sale.totalVente, {}), line("Payé maintenant", sale.montantPaye, {}),
                                   exchanged, rest}};
    }

    View articles(const Theme& theme) const {
        const TextStyle secondary{.size = theme.text.small, .color = theme.mutedText};
        Column lines{.gap = gap8};
        lines.children.push_back(SectionCaption{"Articles vendus"});
        for (const ArticleVente& article : sale.articles) {
            // An article may come without its product, and then gets a general label instead of a
            // dereference of nothing.
            const QString label = article.produit ? formatProductLabel(*article.produit) : "Article";
            Column block{.children = {Row{.gap = gap12,
                                          .across = Across::Baseline,
                                          .children = {Expanded{Text{label, {.maxLines = 2}}},
                                                       Text{formatMoney(article.total), {.equalFigures = true}}}}}};
            // An article sold without numbers adds no line here.
            for (const QString& imei : article.imeis) block.children.push_back(Text{"IMEI : " + imei, secondary});
            lines.children.push_back(block);
        }
        return lines;
    }
};

}  // namespace

Task<std::optional<SaleResultChoice>> openSaleResult(Context from, VenteModel sale,
                                                     std::function<void(const QString& code)> onScan) {
    // The result is empty when the sheet goes away without a choice, so callers have to handle
    // that besides the two values.
    return showAdaptiveSheet<SaleResultChoice>(from, SaleResultSheet{std::move(sale), std::move(onScan)},
                                               {.dialogWidth = 520, .guardsInput = false});
}

// --- its papers

namespace {

struct DocumentChoiceSheet {
    VenteModel sale;

    View build(Context& context) const {
        // The outer lambda runs during build and may refer to the context; the tap comes later, so
        // the inner one takes copies of the context and the type. That type is the very string the
        // awaiting caller receives.
        const auto choice = [&context](const QString& type, const char* title, const char* use) -> View {
            return ActionTile{.title = title, .subtitle = use, .hasChevron = true, .onTap = [context, type] {
                                  closeOverlay(context, type);
                              }};
        };
        return FormSheet{
            .title = "Quel document ?",
            .subtitle = "Pour " + sale.numero + " - " + formatMoney(sale.totalVente),
            .fields = {TileGroup{.tiles = {choice("recu", "Reçu", "La preuve de paiement que le client emporte."),
                                           choice("facture", "Facture", "Le document comptable, numéroté."),
                                           choice("proforma", "Proforma", "Un devis, avant encaissement.")}}}};
    }
};

}  // namespace

Task<std::optional<QString>> openDocumentChoice(Context from, VenteModel sale) {
    return showAdaptiveSheet<QString>(from, DocumentChoiceSheet{std::move(sale)}, {.guardsInput = false});
}
