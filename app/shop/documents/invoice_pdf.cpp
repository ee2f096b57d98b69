/*
 * Gets the PDF of an invoice, from the server if it answers and drawn here if not, and supplies
 * the texts that the layouts share. For its own drawing it asks for the invoice's latest state and
 * the shop's picture, each with a time limit, then buildInvoicePdf picks a layout by the shop's
 * template and writes the document. The functions after that settle which field counts when shop,
 * issuer, customer or type is missing, so that the pages and the PDF say the same.
 */
#include "app/shop/documents/invoice_pdf.h"

#include <QDebug>

#include "app/core/media_url.h"
#include "app/core/phone_numbers.h"
#include "app/kit/screen.h"
#include "app/shop/documents/amount_in_words.h"
#include "app/shop/documents/invoice_layouts.h"
#include "app/shop/services/documents.h"
#include "engine/timeout.h"
#include "engine/views/picture_source.h"

namespace {

constexpr QSize picturePixels{600, 600};
constexpr Millis patience = 2s;  // as long as the service has for the document itself

// Loads the head of the shop's template, or its logo when there is none.
Task<QImage> loadInvoiceImage(Providers providers, FactureModel invoice) {
    if (!invoice.boutique) co_return QImage{};
    const QString head = templateText(jsonAt(invoice.boutique->modeleFacture, "image_entete"));
    // The template's head picture goes before the logo. Without a shop or a usable address the
    // result is a null image.
    const auto address = resolveMediaUrl(head.isEmpty() ? invoice.boutique->logo : head);
    if (!address) co_return QImage{};
    const Promise<QImage> picture;
    const auto source = providers.read(pictureSourceProvider);
    // The request and the timer share one promise, so a picture that is late or doesn't come holds
    // up the drawing for 2 s at most and then counts as null. Both must remain named locals, since
    // they have to last until the co_await below is over.
    const Subscription request =
        source->request({*address, picturePixels, false}, [picture](const QImage& found) { picture.resolve(found); });
    const Timer limit = after(patience, [picture] { picture.resolve({}); });
    co_return co_await picture;
}

using Layout = PdfDocument (*)(const FactureModel& invoice, const QImage& picture);

Layout layoutOf(const std::optional<BoutiqueModel>& shop) {
    // Only a template that is a JSON object leads to a printed form. Within it, "double_cadre"
    // selects the double frame, and any other or absent "disposition" the banner.
    if (!shop || !shop->modeleFacture.is_object()) return plainInvoice;
    return jsonText(jsonAt(shop->modeleFacture, "disposition")) == u"double_cadre" ? doubleFrameInvoice : bannerInvoice;
}

// The sale may have been paid since the page last knew it. Without a line, what is shown has to do.
Task<FactureModel> asItIsNow(Providers providers, FactureModel shown) {
    // The stored record is dropped first, or load could return the very state that is already on
    // the page.
    providers.invalidate(invoiceByIdProvider, shown.id);
    try {
        co_return (co_await withTimeout(patience, providers.load(invoiceByIdProvider, shown.id))).value_or(shown);
    } catch (const std::exception&) {
    }
    co_return shown;
}

Task<QByteArray> drawInvoicePdf(Providers providers, FactureModel shown) {
    // This task is created before the picture is awaited and collected after it.
    Task<FactureModel> latest = asItIsNow(providers, shown);
    const QImage picture = co_await loadInvoiceImage(providers, shown);
    const FactureModel invoice = co_await std::move(latest);
    // The lambda holds its own copies of the invoice and the picture, so the drawing doesn't lean
    // on this coroutine's locals.
    co_return co_await offLoop<QByteArray>([=] { return buildInvoicePdf(invoice, picture); });
}

}  // namespace

Task<QByteArray> loadInvoicePdf(Providers providers, FactureModel invoice) {
    Task<QByteArray> drawnHere = drawInvoicePdf(providers, invoice);
    try {
        co_return co_await fetchInvoicePdf(providers, invoice.id);
    } catch (const std::exception& failure) {
        qDebug().noquote() << "Facture du serveur indisponible, faite ici :" << failure.what();
    }
    // C++ allows no co_await inside a catch block, so the handler only logs and the fallback is
    // awaited after it.
    co_return co_await std::move(drawnHere);
}

QByteArray buildInvoicePdf(const FactureModel& invoice, const QImage& picture) {
    return writePdf(layoutOf(invoice.boutique)(invoice, picture));
}

QString invoiceLabel(const FactureModel& invoice) {
    const QString type = documentTypeLabel(invoice.type);
    if (!invoice.isCancelled()) return type;
    // French agreement: "reçu" is masculine and takes "annulé", as does a document without a type;
    // the others take "annulée".
    return type + (!invoice.type || invoice.type == u"recu" ? " annulé" : " annulée");
}

QString invoiceTitle(const FactureModel& invoice) { return invoiceLabel(invoice).toUpper(); }

QString documentTitle(const FactureModel& invoice) { return invoiceTitle(invoice) + " " + invoice.numero; }

QString pageLabel(const QString& numero, int page, int pages) {
    // Page 2 of 3 of "F-12" reads "F-12 - page 2 / 3". A single page needs no label and gets an
    // empty text.
    return pages > 1 ? QString{"%1 - page %2 / %3"}.arg(numero).arg(page).arg(pages) : QString{};
}

QString invoiceShopName(const FactureModel& invoice) {
    if (invoice.boutique) return invoice.boutique->nom;
    return invoice.emetteur && invoice.emetteur->nom ? *invoice.emetteur->nom : "Tolvi";
}

QString invoiceShopPhone(const FactureModel& invoice) {
    // A shop without a phone falls back to the issuer's, and without an issuer the text is empty.
    if (invoice.boutique && invoice.boutique->telephone) return formatPhone(invoice.boutique->telephone);
    return invoice.emetteur ? formatPhone(invoice.emetteur->telephone) : QString{};
}

QString shopAddressLine(const FactureModel& invoice) {
    if (!invoice.boutique) return {};
    const BoutiqueModel& shop = *invoice.boutique;
    // With all parts known this reads "address - district, town".
    return joinKnown({shop.adresse, joinKnown({shop.quartier, shop.ville}, ", ")}, " - ");
}

std::optional<QColor> invoiceBrandColor(const FactureModel& invoice) {
    return invoice.boutique ? parseBrandColor(invoice.boutique->couleurMarque.value_or(QString{})) : std::nullopt;
}

const std::optional<ClientFacture>& invoiceCustomer(const FactureModel& invoice) {
    // Returns a reference to a member of the invoice, so the invoice must outlive it; a temporary
    // passed in would leave it dangling.
    return invoice.client ? invoice.client : invoice.acheteur;
}

QString articleName(const ArticleFacture& article) {
    // The line's own description goes before the product's name, and "Article" stands in when both
    // are missing.
    if (!article.description.isEmpty()) return article.description;
    return article.produit && article.produit->nom ? *article.produit->nom : "Article";
}

QString articleText(const ArticleFacture& article) {
    const QString color = article.couleur.value_or(QString{});
    return color.isEmpty() ? articleName(article) : articleName(article) + " (" + color + ")";
}

QString sumLead(const FactureModel& invoice) {
    const char* what = invoice.type == u"recu" ? "Arrêté le présent reçu" : "Arrêtée la présente facture";
    return what + QString{" à la somme de : "};
}

QString sumInWords(const FactureModel& invoice) {
    // French puts "de" after a round million or milliard: "deux millions de francs", but "deux
    // millions cents francs" without it. The $ limits the match to sums that end in the word.
    static const QRegularExpression round{"(million|milliard)s?$"};
    const QString sum = amountInWordsCapitalised(invoice.total);
    return sum + (sum.contains(round) ? " de" : "") + " francs CFA";
}

// Trimming makes a value of mere spaces count as empty, which the isEmpty test in loadInvoiceImage
// relies on.
QString templateText(const Json& value) { return jsonText(value).trimmed(); }
