#include "app/shop/documents/template_preview.h"

#include "engine/views/view.h"

Task<void> openInvoiceTemplatePreview(Context) { co_return; }
