#include "engine/render/font/GlyphBitmap.h"

#include <gtest/gtest.h>

namespace kivo::render {
namespace {

using Alphas = std::vector<uint8_t>;

TEST(GlyphBitmap, BlurWeighsNeighborsAndUsesBlurredPixels) {
    // With radius 1, the pixel has a weight of 4 / 12, and its four neighbors 2 / 12 each.
    GlyphBitmap bitmap{3, 2, 0, 0, {0, 240, 0, 0, 0, 0}};
    Blur(bitmap, 1);
    EXPECT_EQ(bitmap.alpha, (Alphas{40, 86, 14, 6, 15, 4}));

    // With radius 2, the pixel has a weight of 16 / 96.
    GlyphBitmap dot{1, 1, 0, 0, {240}};
    for (int32_t nothing : {0, -1}) Blur(dot, nothing);
    Blur(dot, 2);
    EXPECT_EQ(dot.alpha, Alphas{40});

    // Weights must not overflow. For all large radii, the pixel has a weight of 1 / 9.
    dot.alpha = {255};
    Blur(dot, INT32_MAX);
    EXPECT_EQ(dot.alpha, Alphas{28});
}

TEST(GlyphBitmap, StrokesSurroundSolidPixels) {
    const GlyphBitmap stroke = MakeStroke({4, 1, 5, -7, {255, 66, 0, 65}}, {});
    EXPECT_EQ(std::tuple(stroke.width, stroke.height, stroke.left, stroke.top), std::tuple(6, 3, 4, -8));
    EXPECT_EQ(stroke.alpha, (Alphas{255, 255, 255, 255, 0, 0, //
                                    255, 0, 189, 255, 0, 0,   //
                                    255, 255, 255, 255, 0, 0}));
}

TEST(GlyphBitmap, TheModeSelectsWhatIsFeathered) {
    const GlyphBitmap dot{1, 1, 0, 0, {255}};
    const struct {
        FeatherMode mode;
        uint8_t plain, strokeCorner;
        bool isHollow;
    } cases[] = {{FeatherMode::All, 85, 170, false},
                 {FeatherMode::Inner, 85, 255, false},
                 {FeatherMode::Outer, 255, 170, true},
                 {FeatherMode(3), 255, 255, true}};
    for (const auto &c : cases) {
        SCOPED_TRACE(int(c.mode));
        GlyphBitmap plain = dot;
        FeatherPlain(plain, {1, c.mode});
        EXPECT_EQ(plain.At(0, 0), c.plain);
        const GlyphBitmap stroke = MakeStroke(dot, {1, c.mode});
        EXPECT_EQ(stroke.At(0, 0), c.strokeCorner);
        EXPECT_EQ(stroke.At(1, 1) == 0, c.isHollow);
    }
}

TEST(GlyphBitmap, ShadowsHaveAnOffsetOfTwoPixels) {
    const GlyphBitmap shadow = MakeShadow({2, 1, 5, -7, {10, 20}});
    EXPECT_EQ(std::tuple(shadow.width, shadow.height, shadow.left, shadow.top), std::tuple(3, 2, 6, -6));
    EXPECT_EQ(shadow.alpha, (Alphas{0, 0, 0, 0, 10, 20}));
}

} // namespace
} // namespace kivo::render
