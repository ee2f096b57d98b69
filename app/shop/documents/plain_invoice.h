#pragma once

#include "app/records/documents.h"
#include "app/shop/parts/pdf_document.h"

// The layout of shops without a template of their own.
PdfDocument plainInvoice(const FactureModel& invoice, const QImage& picture);
