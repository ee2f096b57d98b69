#pragma once

#include "engine/views/view.h"

// As `keyed`, also when something else takes the place of what is around: a page has a wide and a narrow look, and what
// was begun in one goes on in the other, wherever it stands there.
View lasting(const QString& id, View view);
