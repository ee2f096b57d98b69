#pragma once

#include "engine/tasks.h"

class Context;

// The shops whose documents have a look of their own.
Task<void> openInvoiceTemplates(Context from);
