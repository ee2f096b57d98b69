#pragma once

#include "engine/tasks.h"

class Context;
class Providers;

// How documents look to a client, drawn by the service for a sample: the shop's own, or those of any template.
Task<void> openInvoiceTemplatePreview(Context from);
Task<void> openSamplePreview(Context from, QString title, std::function<Task<QByteArray>(Providers providers)> fetch);
