#pragma once

#include "engine/tasks.h"

class Context;
class Providers;

// One receipt, invoice or proforma, to be shared, printed or deleted.
void openInvoice(const Context& from, qint64 id);

// How documents look to a client, drawn by the service for a sample: the shop's own, or those of any template.
Task<void> openInvoiceTemplatePreview(Context from);
Task<void> openSamplePreview(Context from, QString title, std::function<Task<QByteArray>(Providers providers)> fetch);
