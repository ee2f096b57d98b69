#pragma once

#include "engine/views/view.h"

class SaleFormState;

// The form of a sale, or of the correction of one.
View saleFormPage(SaleFormState& sale);  // with everything that belongs to it
