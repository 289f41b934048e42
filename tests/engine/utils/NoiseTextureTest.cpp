/*
 * Checks noise images through their 8-bit and color forms: known pixels for known settings, the
 * spread of levels, color packing, and refused input. Tests that expect success go through the
 * Generate8 helper, which sizes the buffer and reports a failure itself. The refusal tests call
 * the member directly, because there a false result is the expected one.
 */
#include "engine/utils/NoiseTexture.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <vector>

namespace kivo::utils {
namespace {

using testing::Each;
using Bytes = std::vector<uint8_t>;

// Allows a difference of one, because of rounding.
testing::Matcher<Bytes> NearBytes(const std::vector<int> &expected) {
    // Pointwise also compares the lengths. For an expected 206, the values 205 to 207 pass and 208
    // fails.
    return testing::ResultOf([](const Bytes &bytes) { return std::vector<int>(bytes.begin(), bytes.end()); },
                             testing::Pointwise(testing::Truly([](const auto &pair) {
                                                    return std::abs(std::get<0>(pair) - std::get<1>(pair)) <= 1;
                                                }),
                                                expected));
}

Bytes Generate8(const NoiseTexture &noise, NoiseMode mode, uint32_t first, uint32_t second) {
    Bytes image(size_t(first) * second);
    EXPECT_TRUE(noise.Generate8(mode, image, first, second));
    return image;
}

TEST(NoiseTexture, DrawsTheSameImageForTheSameSettings) {
    NoiseTexture noise;
    noise.SetSeed(7);
    noise.SetDetail(0.125f);
    // Three rows of four pixels in both modes.
    EXPECT_THAT(Generate8(noise, NoiseMode::Blob, 3, 4),
                NearBytes({206, 227, 236, 229, 143, 198, 238, 238, 98, 174, 236, 241}));
    // Seed and detail carry over from above; the Blob bytes were drawn with the default zoom.
    noise.SetZoom(3);
    EXPECT_THAT(Generate8(noise, NoiseMode::Fractal, 4, 3),
                NearBytes({195, 121, 30, 0, 222, 183, 117, 84, 255, 248, 226, 207}));
}

TEST(NoiseTexture, TheDefaultDetailUsesTheFullRange) {
    NoiseTexture noise;
    for (const NoiseMode mode : {NoiseMode::Fractal, NoiseMode::Blob}) {
        const Bytes image = Generate8(noise, mode, 100, 80);
        // The range includes spots that are covered later, so the image may not reach 0 and 255.
        EXPECT_LT(*std::min_element(image.begin(), image.end()), 10);
        EXPECT_GT(*std::max_element(image.begin(), image.end()), 245);
    }
}

TEST(NoiseTexture, GeneratesColors) {
    NoiseTexture noise;
    const Bytes gray = Generate8(noise, NoiseMode::Blob, 20, 30);
    std::vector<uint32_t> image(600);
    ASSERT_TRUE(noise.GenerateColor(NoiseMode::Blob, image, 20, 30, 1, 0, 2));
    std::vector<uint32_t> expected;
    // The factors 1, 0 and 2 scale red, green and blue, and a product above 255 wraps: level 200
    // gives 0xFFC80090, since 400 - 256 = 144.
    for (const uint8_t level : gray) expected.push_back(0xFF000000u | uint32_t(level) << 16 | uint8_t(2 * level));
    // 2 * level is calculated before rounding, so the lowest bit may differ.
    for (uint32_t &pixel : image) pixel &= ~1u;
    EXPECT_EQ(image, expected);

    ASSERT_TRUE(noise.GenerateColor(NoiseMode::Fractal, image, 20, 30, 2, 1, 0));
    const uint32_t brightest = *std::max_element(image.begin(), image.end());
    // Pixels compare by red before green. Red is twice the level and wraps, so it peaks at 255 for
    // a level just below 128, where green is 127.
    EXPECT_EQ(brightest, 0xFFFF7F00);
}

TEST(NoiseTexture, AnImageWithoutDetailIsBlack) {
    NoiseTexture noise;
    noise.SetDetail(0); // no octaves
    EXPECT_THAT(Generate8(noise, NoiseMode::Fractal, 4, 4), Each(0));
    std::vector<uint32_t> image(16);
    ASSERT_TRUE(noise.GenerateColor(NoiseMode::Fractal, image, 4, 4, 0, 0, 0));
    // Zero factors leave the alpha byte alone, so the pixels are opaque black and not 0.
    EXPECT_THAT(image, Each(0xFF000000));
}

TEST(NoiseTexture, RefusesInvalidSizesModesAndDetails) {
    NoiseTexture noise;
    // Larger than 1024 * 1025 bytes, so that the refusal below comes from the size limit and not
    // from a short buffer.
    Bytes image(1 << 21);
    EXPECT_TRUE(noise.Generate8(NoiseMode::Blob, image, 1024, 1024));
    EXPECT_FALSE(noise.Generate8(NoiseMode::Blob, image, 1024, 1025));
    EXPECT_FALSE(noise.Generate8(NoiseMode::Blob, image, 65536, 65536)); // the size overflows to 0 in 32 bits
    EXPECT_FALSE(noise.Generate8(NoiseMode::Blob, std::span(image).first(10), 3, 4));
    EXPECT_FALSE(noise.Generate8(NoiseMode(2), image, 3, 4));
    for (const float detail : {0.06f, 4.1f, -1.f, 1e30f}) {
        // Zero detail is accepted in the test above, but 0.06 is not, so a small detail must not
        // be treated like zero.
        noise.SetDetail(detail);
        EXPECT_FALSE(noise.Generate8(NoiseMode::Blob, image, 10, 10)) << detail;
    }
}

} // namespace
} // namespace kivo::utils
