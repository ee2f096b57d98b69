/*
 * Announces the spoken name of its child after a second without updates, if it differs from the
 * last one noted.
 */
#include "app/kit/spoken_sum.h"

#include "engine/views/spoken.h"

class SpokenSum::State final : public ViewState<SpokenSum> {
    void opened() override {
        // Notes the first name without announcing it.
        afterFrame([this] { said_ = spokenName(*context().part()); });
    }
    void updated(const SpokenSum&) override {
        // Each update replaces the timer: updates at 0, 0.4 and 0.8 seconds lead to one check at
        // 1.8.
        rest_ = after(1s, [this] {
            const QString text = spokenName(*context().part());
            if (std::exchange(said_, text) != text && !text.isEmpty()) announce(context(), text);
        });
    }
    View build(Context&) override { return view().child; }

    QString said_;
    Timer rest_;
};
OpenedPart SpokenSum::open() { return openState<SpokenSum>(); }
