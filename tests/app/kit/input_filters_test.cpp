/*
 * Checks the formatters that rewrite a field while one types, and the reading of its text as a
 * number. A formatter gets the value before and after an edit, a text with both ends of its
 * selection, and returns the one to show. The tests therefore look at single edits, at pasting
 * over a selection and at letters typed one by one, where the result of one step is the start of
 * the next.
 */
#include "app/kit/input_filters.h"

#include <gtest/gtest.h>

namespace {

TextValue at(const QString& text, int caret) { return {text, caret, caret}; }

}  // namespace

// The caret is kept by what stands before it, not by its index: in "1999.234" four digits precede
// it, which with the new dot makes 5. A whole number converted from the digit row is different:
// there it goes to the end, from 2 to 6.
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
        {"the whole row", azertyDigitFormatter, at("&é\"'(-è_çà", 10), at("1234567890", 10)},
        {"five keys may be a word", azertyNumberFormatter, at("&é\"'(", 5), at("&é\"'(", 5)},
        {"six are a number", azertyNumberFormatter, at(" &é\"'(- ", 2), at("123456", 6)},
        {"a name stays", azertyNumberFormatter, at("Aïcha Sène", 3), at("Aïcha Sène", 3)},
    };
    for (const auto& each : cases) EXPECT_EQ(each.formatter({}, each.typed), each.expected) << each.name;
}

TEST(InputFilters, TakeTheFrancsOfAPastedAmount) {
    // Two digits after a last comma or dot are cents and are dropped, while the three of "25.000"
    // are thousands. Whatever can't be an amount leaves the former "7" in place.
    const std::pair<const char*, const char*> cases[]{
        {"25 000,00", "25.000"}, {"25000.00", "25.000"}, {"1 000,50 F", "1.000"}, {"1,250,000.75", "1.250.000"},
        {"25.000", "25.000"},    {"-500", "7"},          {"77 123 45 67", "7"},   {"rien", "7"}};
    const TextValue before{"7", 0, 1};  // selected, so that it is replaced
    for (const auto& [pasted, expected] : cases)
        EXPECT_EQ(groupedDigitsFormatter(before, TextValue::endingIn(pasted)).text, expected) << pasted;
}

TEST(InputFilters, TellAHyphenFromTheKeyOfThe6) {
    const struct {
        const char *typed, *expected;
        TextFormatter formatter;
    } cases[]{{"-è-&é\"'(", "67612345", azertyNumberFormatter},
              {"77-123-45-67", "77-123-45-67", azertyNumberFormatter},
              {"771234-5", "771234-5", azertyNumberFormatter},
              {"'ç-&", "4961", azertyDigitFormatter},
              {"49-61", "49-61", azertyDigitFormatter}};
    // A hyphen is judged by what is already there: in "'ç-&" it follows keys of the digit row and
    // becomes 6, in "49-61" it follows real digits and stays.
    for (const auto& [typed, expected, formatter] : cases) {
        TextValue field;
        for (const QChar letter : QString{typed}) field = formatter(field, TextValue::endingIn(field.text + letter));
        EXPECT_EQ(field.text, expected) << typed;
    }
}

TEST(InputFilters, ReadNumbersAsTheyWereTyped) {
    EXPECT_EQ(typedNumber("1.275.000"), 1'275'000);
    EXPECT_EQ(typedNumber("5 000 F"), 5000);
    EXPECT_EQ(typedNumber("F"), std::nullopt);
    // Twenty digits overflow 64 bits; the fifteen below would fit, so the limit is lower than that
    // of the type.
    EXPECT_EQ(typedNumber("99999999999999999999"), std::nullopt);
    EXPECT_EQ(typedNumber("359900070000005"), std::nullopt) << "a phone's";
}
