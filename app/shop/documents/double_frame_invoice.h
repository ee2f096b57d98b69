#pragma once

#include "app/records/documents.h"
#include "app/shop/parts/pdf_document.h"

// A page of a classic invoice book: the articles stand in a double frame, under a tilted watermark.
PdfDocument doubleFrameInvoice(const FactureModel& invoice, const QImage& picture);
