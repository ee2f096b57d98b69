#pragma once

#include "engine/views/view.h"

class OpenSale;

// The form of a sale, or of the correction of one.
View saleFormPage(OpenSale& sale);  // with everything that belongs to it
