#pragma once

#include "app/records/documents.h"
#include "app/shop/parts/pdf_document.h"

// The PDF of a receipt, an invoice or a proforma as it is by now: the service's own, or one drawn here when that can't
// be had, after two seconds at the latest.
Task<QByteArray> loadInvoicePdf(Providers providers, FactureModel invoice);

// Draws it, on any thread. The picture stands at its head, when there is one.
QByteArray buildInvoicePdf(const FactureModel& invoice, const QImage& picture);

// --- What the layouts share. A text that isn't there is empty.

QString invoiceLabel(const FactureModel& invoice);              // Reçu, or Reçu annulé
QString invoiceTitle(const FactureModel& invoice);              // REÇU
QString documentTitle(const FactureModel& invoice);             // REÇU R-00012
QString pageLabel(const QString& numero, int page, int pages);  // R-00012 - page 2 / 3, unless there is only one
QString invoiceShopName(const FactureModel& invoice);
QString invoiceShopPhone(const FactureModel& invoice);
QString shopAddressLine(const FactureModel& invoice);  // Rue 10 - Médina, Dakar
std::optional<QColor> invoiceBrandColor(const FactureModel& invoice);
const std::optional<ClientFacture>& invoiceCustomer(const FactureModel& invoice);
QString articleName(const ArticleFacture& article);
QString articleText(const ArticleFacture& article);  // iPhone 13 (Noir)
QString sumLead(const FactureModel& invoice);        // Arrêté le présent reçu à la somme de
QString sumInWords(const FactureModel& invoice);     // Deux cent mille francs CFA

// The texts of a shop's template.
QString templateText(const Json& value);
