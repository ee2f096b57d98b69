#pragma once

#include "engine/views/view.h"

// As `keyed`, also when the views around it are replaced: a page has a wide and a narrow look, and what was begun in
// one goes on in the other.
View lasting(const QString& id, View view);
