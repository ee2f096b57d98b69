/*
 * Lists the shops that have an invoice template of their own, under a line that counts them, and
 * opens a sample on a tap. TemplatesPage watches the provider and passes loaded data to list(),
 * which makes one row for each template. The PDF isn't part of that data: the row hands the
 * preview a function that fetches it after the tap.
 */
#include "app/admin/pages.h"
#include "app/admin/services/invoice_templates.h"
#include "app/core/openers.h"
#include "app/core/phone_numbers.h"
#include "app/kit/avatars.h"
#include "app/kit/screen.h"

namespace {

// A shop without a last invoice passes an empty text for that part, so that "dernière" doesn't
// appear without a date.
QString usageOf(const ShopTemplate& known) {
    return joinKnown({known.layoutName(), formatCount(known.factures) + " facture(s)",
                      known.derniereFacture ? "dernière " + formatDateDayMonthYear(known.derniereFacture) : ""});
}

View templateRow(const Context& page, const ShopTemplate& known) {
    // The owner's part ends with a line break and puts the usage on a second line. Without an
    // owner the subtitle is the usage alone.
    const QString owner =
        known.proprietaire ? *known.proprietaire + " · " + formatPhone(known.telephone) + "\n" : QString{};
    RecordListRow row{.title = known.boutique,
                      .subtitle = owner + usageOf(known),
                      .leading = InitialsAvatar{.name = known.boutique, .photo = known.logo}};
    // The PDF is fetched by shop id, so a template without one gets a row that can't be tapped.
    // The id and the name are copied, because known is a reference that the tap may outlive. Shop
    // 12 gives the document name "apercu-modele-12.pdf".
    if (known.boutiqueId)
        row.onTap = [page, shop = *known.boutiqueId, name = known.boutique] {
            start(openSamplePreview(page,
                                    {.title = "Facture de " + name,
                                     .documentName = QString{"apercu-modele-%1.pdf"}.arg(shop),
                                     .fetch = [shop](Providers providers) { return fetchTemplatePdf(providers, shop); },
                                     .failure = "L’aperçu n’a pas pu s’ouvrir."}));
        };
    return row;
}

View list(const Context& page, const InvoiceTemplates& templates) {
    const QString summary = formatCount(templates.modeles.size()) + " modèle(s) de boutique · " +
                            formatCount(templates.boutiquesModeleTolvi) + " boutique(s) avec la facture de Tolvi";
    TileGroup rows;
    for (const ShopTemplate& known : templates.modeles) rows.tiles.push_back(templateRow(page, known));
    // Takes the place of the rows alone: the summary stays above it, since shops with Tolvi's own
    // invoice are counted even when no template exists.
    const View none =
        MessageState{.icon = "receipt-text",
                     .title = "Aucun carnet refait",
                     .message = "Quand une boutique envoie la photo de son carnet, son modèle apparaîtra ici."};
    return PageBody{Column{
        .gap = gap12,
        .children = {Text{summary, {.color = themeOf(page).mutedText}}, rows.tiles.empty() ? none : View{rows}}}};
}

struct TemplatesPage {
    View build(Context& context) const {
        const auto& templates = context.watch(invoiceTemplatesProvider);
        const auto retry = loadingAgain(context, invoiceTemplatesProvider);
        return TitledSection{
            .title = "Modèles de facture",
            .body = templates.hasData()
                        ? list(context, *templates)
                        : whileLoading(loadStateOf(templates, "Les modèles n’ont pas pu être chargés."), retry)};
    }
};

}  // namespace

Task<void> openInvoiceTemplates(Context from) { co_await pushPage(from, TemplatesPage{}); }
