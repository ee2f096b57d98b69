/*
 * Looks colours up by French names: case, outer spaces and brackets don't matter, unknown words
 * such as "Très" are skipped, and a name without a known word gives none.
 */
#include "app/kit/color_names.h"

#include <gmock/gmock.h>

TEST(ColorNames, FindsAColourWholeOrByItsFirstKnownWord) {
    const std::pair<const char*, std::optional<QColor>> cases[] = {
        {" Doré ", QColor{0xE6C98F}},     {"Noir (sidéral)", QColor{0x2B2B2E}}, {"Rouge corail", QColor{0xC8102E}},
        {"Très  VERT", QColor{0x4E7A5A}}, {"turquoise", std::nullopt},          {"()", std::nullopt},
    };
    for (const auto& [name, color] : cases) EXPECT_EQ(colorFromName(name), color) << name;
}
