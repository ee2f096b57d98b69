/*
 * Shows the inputs of a listing in one column at most 560 wide, with the kind, brand and defects
 * held by a single form whose changes rebuild the page.
 */
#include "app/network/parts/listing_form.h"
#include "app/kit/defects_field.h"
#include "engine/views/layout.h"
#include "engine/views/scroll.h"
#include "tests/support/look_sample.h"

// What a listing is written with.

namespace {

struct ListingForm {
    class State;
};
class ListingForm::State final : public ViewState<ListingForm> {
    View build(Context&) override {
        const View fields =
            Column{.gap = 24,
                   .across = Across::Stretch,
                   .children = {ListingKindField{kind_}, BrandField{brand_}, DiscountPreview{350'000, 15},
                                DefectsField{&defects_}, ListingTown{"Dakar"}, ListingTown{}}};
        return Scroll{.child = Box{.maxWidth = 560, .child = fields}};
    }

    // Declared first because the three members below are constructed with it. They live in the
    // state, not in build(), since DefectsField keeps to a pointer to defects_.
    FormState form_{[this] { rebuild(); }};
    const FormChoice<TypeAnnonce> kind_{form_, "type"};
    const FormChoice<BrandChoice> brand_{form_, "marque_id"};
    const TypedDefects defects_{form_};
};

const Sample form{"listing-form", [] { return View{ListingForm{}}; }};

}  // namespace
