/*
 * Pins down colour parsers that differ in what they forgive: some refuse a wrong length or prefix,
 * others cut, clamp or replace what doesn't fit.
 */
#include "platform/ui/drawing/ColorParsing.h"

#include <gtest/gtest.h>

namespace {

TEST(ColorParsing, HexCodesHaveExactlySixDigits) {
    EXPECT_EQ(colorWithHexCode("0xf0f7fb"), QColor(0xf0, 0xf7, 0xfb));
    // Read in pairs: Fz stops after F = 15, z1 gives 0, a1 is 0xa1, and the opacity is 0.2 * 255 =
    // 51.
    EXPECT_EQ(colorWithHexCode("Fzz1a1", 0.2).rgba(), qRgba(15, 0, 0xa1, 51));
    EXPECT_EQ(colorWithPsOutput("#2ed536"), QColor(0x2e, 0xd5, 0x36));
    EXPECT_FALSE(colorWithHexCode("0Xf0f7fb").isValid());
    EXPECT_FALSE(colorWithPsOutput("2ed536").isValid());
}

TEST(ColorParsing, SkinDigitsCountThroughTheAlphabet) {
    EXPECT_EQ(colorWithHexStr("#F4FDFE00"), colorWithHexStr("f4fdfe"));
    EXPECT_EQ(colorWithHexStr("#F4FDF"), QColor(Qt::black));
    // G counts as 16, so GG is 16 * 16 + 16 = 272. getRGBA() keeps the excess, rgba() clamps it to
    // 255.
    const auto beyond = colorWithHexStr("GG0000");
    EXPECT_NEAR(getRGBA(beyond)[0], 272 / 255.0, 0.002);
    EXPECT_EQ(beyond.rgba(), qRgb(255, 0, 0));
}

TEST(ColorParsing, SkinColoursAreHexadecimalOrDecimal) {
    // Alpha is a percentage: 40 gives 255 * 0.4 = 102, while 250 is returned as it stands but
    // paints opaque. A part that isn't a number counts as 0, and a fifth part makes the fourth
    // ignored.
    const struct {
        const char *text;
        QRgb color;
        int alpha;
    } cases[] = {{"#0c2238", qRgb(12, 34, 56), 100},       {"#0c2238 60", qRgba(12, 34, 56, 153), 60},
                 {"#fff 20%", qRgba(0, 0, 0, 51), 20},     {"12 +34 56.9", qRgb(12, 34, 56), 100},
                 {"12 34", qRgb(12, 34, 0), 100},          {"12 x 56 40", qRgba(12, 0, 56, 102), 40},
                 {"12 34 56 40 1", qRgb(12, 34, 56), 100}, {"-5 99999999999 0 250", qRgb(0, 255, 0), 250}};
    for (const auto &[text, color, alpha] : cases) {
        EXPECT_EQ(colorWithSkinSyntaxText(text).rgba(), color) << text;
        EXPECT_EQ(alphaWithSkinSyntaxText(text), alpha) << text;
    }
    EXPECT_FALSE(colorWithSkinSyntaxText("").isValid());
    EXPECT_EQ(alphaWithSkinSyntaxText(""), 100);
}

} // namespace
