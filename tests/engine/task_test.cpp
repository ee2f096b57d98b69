/*
 * Checks that a coroutine begun in a member function keeps its object until it has ended, and that
 * two of them waiting on the same object both get its notes whole.
 */
#include "engine/tasks.h"

#include <gtest/gtest.h>

namespace {

class Till : public std::enable_shared_from_this<Till> {
public:
    explicit Till(Promise<Nothing> delivery) : delivery_{std::move(delivery)} {}
    Task<std::vector<int>> counted() const {
        co_await delivery_;
        co_return notes_;
    }

private:
    const Promise<Nothing> delivery_;
    std::vector<int> notes_{500, 1000};
};

Task<void> keep(Task<std::vector<int>> counted, std::vector<int>* notes) { *notes = co_await counted; }

}  // namespace

TEST(Task, KeepsTheObjectThatItBelongsToUntilItHasEndedAndLeavesItWhole) {
    const Promise<Nothing> delivery;
    auto till = std::make_shared<Till>(delivery);
    const std::weak_ptr<Till> known = till;
    std::vector<int> first, second;
    start(keep(till->counted(), &first));
    start(keep(till->counted(), &second));
    // From here on only the two waiting tasks hold the object.
    till.reset();
    ASSERT_FALSE(known.expired());

    delivery.resolve({});
    EXPECT_EQ(first, (std::vector{500, 1000}));
    // Would differ if the first to end had moved notes_ out instead of copying them.
    EXPECT_EQ(second, first);
    EXPECT_TRUE(known.expired());
}
