#include "app/kit/landmark.h"

View Landmark::build(Context& context) const {
    if (place) *place = context;
    return child;
}
