#pragma once

#include "app/records/documents.h"
#include "app/shop/parts/pdf_document.h"

// A printed form in the shop's colour: a framed block with what the shop does, how one pays and who buys.
PdfDocument bannerInvoice(const FactureModel& invoice, const QImage& picture);
