/*
 * Reads pages of records in two steps: pageEnvelope brings the different shapes of an answer to
 * one, and parsePaginatedPage reads that shape strictly. The first test calls the strict step
 * alone, the second both together, so a shape that only the envelope understands belongs in the
 * second.
 */
#include "app/records/page.h"

#include <gtest/gtest.h>

#include "app/records/account.h"

namespace {

TEST(Page, ReadsItsElementsAndNumbers) {
    const auto read = [](const char* answer) { return textOf(parsePaginatedPage<BadgeModel>(parseJson(answer))); };
    EXPECT_EQ(read("{}"), "PageModel<BadgeModel>(elements: [], pageCourante: 1, dernierePage: 1, total: 0)");
    // Without numbers the total is the count of elements, here one.
    EXPECT_EQ(read(R"({"data":[{"code":"a","libelle":"A"}],"meta":null})"),
              "PageModel<BadgeModel>(elements: [BadgeModel(code: a, libelle: A)], pageCourante: 1, dernierePage: 1, "
              "total: 1)");
    // Given numbers are kept even when there are no elements to go with them.
    EXPECT_EQ(read(R"({"data":null,"meta":{"current_page":2,"last_page":4,"total":57}})"),
              "PageModel<BadgeModel>(elements: [], pageCourante: 2, dernierePage: 4, total: 57)");
    // Missing or null is accepted, but the wrong kind is not: text for a number, 1.0 for a whole
    // number, or 18446744073709551615, which is beyond a signed 64-bit integer. One bad element
    // fails the page.
    for (const char* answer : {R"([])", R"({"data":{}})", R"({"meta":[]})", R"({"data":[1]})",
                               R"({"data":[{"code":"a"}]})", R"({"meta":{"total":"57"}})",
                               R"({"meta":{"total":18446744073709551615}})", R"({"meta":{"current_page":1.0}})"})
        EXPECT_THROW(read(answer), JsonFailure) << answer;
}

TEST(Page, ReadsEveryEnvelopeAlike) {
    // The numbers may lie under "meta" or beside the data, and either form may be wrapped in
    // another "data". The 4.0 is accepted here because it passes through the envelope first.
    for (const char* answer : {R"({"data":[],"meta":{"current_page":2,"last_page":4,"total":57}})",
                               R"({"data":{"data":[],"meta":{"current_page":2,"last_page":4,"total":57}}})",
                               R"({"data":[],"current_page":2,"last_page":4.0,"total":57})",
                               R"({"data":{"data":[],"current_page":2,"last_page":4,"total":57}})"}) {
        const auto page = parsePaginatedPage<BadgeModel>(pageEnvelope(parseJson(answer)));
        EXPECT_EQ(page, (PageModel<BadgeModel>{{}, 2, 4, 57})) << answer;
    }
    const auto page = parsePaginatedPage<BadgeModel>(pageEnvelope(parseJson(R"({"data":[]})")));
    EXPECT_EQ(page, PageModel<BadgeModel>{});
}

}  // namespace
