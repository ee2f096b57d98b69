#pragma once

#include "app/records/documents.h"
#include "app/shop/parts/pdf_document.h"

// The layout of shops without a template of their own.
PdfDocument plainInvoice(const FactureModel& invoice, const QImage& picture);

// A printed form in the shop's colour: a framed block with what the shop does, how one pays and who buys.
PdfDocument bannerInvoice(const FactureModel& invoice, const QImage& picture);

// A page of a classic invoice book: the articles stand in a double frame, under a tilted watermark.
PdfDocument doubleFrameInvoice(const FactureModel& invoice, const QImage& picture);
