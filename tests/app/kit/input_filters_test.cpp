#include "app/kit/input_filters.h"

#include <gtest/gtest.h>

namespace {

TextValue at(const QString& text, int caret) { return {text, caret, caret}; }

}  // namespace

TEST(InputFilters, KeepTheCaretAfterTheSameLetter) {
    const struct {
        const char* name;
        TextFormatter formatter;
        TextValue typed, expected;
    } cases[] = {
        {"upper case", upperCaseFormatter, at("abc12x", 2), at("ABC12X", 2)},
        {"dots come", groupedDigitsFormatter, at("1234", 4), at("1.234", 5)},
        {"what isn't a digit goes", groupedDigitsFormatter, at("12 500 F", 8), at("12.500", 6)},
        {"a deleted dot comes back", groupedDigitsFormatter, at("1234", 1), at("1.234", 1)},
        {"in the middle", groupedDigitsFormatter, at("1999.234", 4), at("1.999.234", 5)},
        {"digit row without Shift", azertyDigitFormatter, at("a&éb", 3), at("a12b", 3)},
        {"five keys may be a word", azertyNumberFormatter, at("&é\"'(", 5), at("&é\"'(", 5)},
        {"six are a number", azertyNumberFormatter, at(" &é\"'(- ", 2), at("123456", 6)},
        {"a name stays", azertyNumberFormatter, at("Aïcha Sène", 3), at("Aïcha Sène", 3)},
    };
    for (const auto& each : cases) EXPECT_EQ(each.formatter({}, each.typed), each.expected) << each.name;
    EXPECT_EQ(azertyToDigits("&é\"'(-è_çà"), "1234567890");
}

TEST(InputFilters, ReadNumbersAsTheyWereTyped) {
    EXPECT_EQ(typedNumber("1.275.000"), 1'275'000);
    EXPECT_EQ(typedNumber("5 000 F"), 5000);
    EXPECT_EQ(typedNumber("F"), std::nullopt);
    EXPECT_EQ(typedNumber("99999999999999999999"), std::nullopt);
}
