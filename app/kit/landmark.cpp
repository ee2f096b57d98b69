/*
 * Writes the building context into the target, then returns the child unchanged.
 */
#include "app/kit/landmark.h"

View Landmark::build(Context& context) const {
    if (target) *target = context;
    return child;
}
