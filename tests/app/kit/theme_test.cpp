/*
 * Checks that brand colours are read strictly and that the colours made from them can be told
 * apart. Contrast ratios are computed from the finished themes, so a change to any tint, surface
 * or accent that lowers one below its limit fails here.
 */
#include "app/kit/theme.h"

#include <gmock/gmock.h>

TEST(Theme, ABrandColourIsReadExactlyOrNotAtAll) {
    EXPECT_EQ(parseBrandColor("#1a2B3c"), QColor(0x1a, 0x2b, 0x3c));
    // A colour is a # and exactly six hex digits, with nothing around them. Names such as "red"
    // are refused although QColor knows them.
    for (const char* text : {"1A2B3C", "#1A2B3", "#1A2B3C4", " #1A2B3C", "#1A2B3C\n", "", "red"})
        EXPECT_FALSE(parseBrandColor(text)) << text;
}

TEST(Theme, ABrandColourBecomesReadableOnItsBackground) {
    struct Case {
        const char *color, *background, *accent, *onAccent;  // an accent left out is worked out, not kept
    };
    // Yellow may stay on the dark ground but is far too pale for the light one, and navy is too
    // dark for the dark one. In those two cases only the contrast of the new accent is checked.
    const Case cases[] = {
        {"#004400", "#FCFCFC", "#004400", "#FFFFFF"},
        {"#FFFF00", "#121212", "#FFFF00", "#111111"},
        {"#FFFF00", "#FCFCFC", nullptr, "#FFFFFF"},
        {"#000080", "#121212", nullptr, nullptr},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(each.color);
        const AccessibleAccent picked = pickAccessibleAccent(each.color, each.background);
        EXPECT_GE(contrastRatio(picked.accent, each.background), 4.5);
        if (each.accent) EXPECT_EQ(picked.accent, QColor(each.accent));
        if (each.onAccent) EXPECT_EQ(picked.onAccent, QColor(each.onAccent));
    }
}

TEST(Theme, TextsAndFieldsAreSeenInEveryLook) {
    for (const bool isDark : {false, true})
        for (const Look look : {Look::Tolvi, Look::Ios})
            for (const char* brand : {"", "#0F766E", "#FFEE00", "#101040"}) {
                // Names the combination, as one failed ratio says nothing about which of the 16
                // themes it came from.
                SCOPED_TRACE(testing::Message() << brand << (isDark ? " dark" : " light") << int(look));
                const Theme& theme = chooseTheme(isDark, look == Look::Tolvi, parseBrandColor(brand), look);
                const auto [fill, ink] = tinted(theme.accent, theme.background);
                // The tint under the pointer is partly see-through, so it is laid over the fill
                // first: contrast needs the colour that is really seen.
                const QColor underPointer = mixed(theme.foreground, fill, theme.tapTints.hovered.alphaF());
                for (const QColor& ground : {fill, underPointer}) EXPECT_GE(contrastRatio(ink, ground), 4.5);
                for (const QColor& surface : {theme.background, theme.card, theme.muted})
                    EXPECT_GE(contrastRatio(theme.mutedText, surface), 4.5) << surface.name().toStdString();
                // A border has to reach only 3, where text needs 4.5.
                for (const QColor& around : {theme.background, theme.card, theme.field})
                    EXPECT_GE(contrastRatio(theme.fieldBorder, around), 3) << around.name().toStdString();
            }
}
