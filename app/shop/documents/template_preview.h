#pragma once

#include "engine/tasks.h"

class Context;

// How the shop's documents look to a client, drawn by the service for a sample.
Task<void> openInvoiceTemplatePreview(Context from);
