/*
 * Checks the cursor reader against small files built in memory: colours, transparency, hot spot,
 * frame order and refusal of incomplete input. Pixels are compared as 0xAARRGGBB values.
 */
#include "CursorFiles.h"

#include "engine/toolkit/CursorFile.h"

#include <gmock/gmock.h>

namespace kivo::toolkit {
namespace {

using testing::ElementsAre;

std::vector<platform::CursorFrame> Read(const std::string &file) {
    return ReadCursorFile({reinterpret_cast<const uint8_t *>(file.data()), file.size()});
}

TEST(CursorFile, ReadsColorsMaskAndHotSpot) {
    auto frames = Read(TwoColorCursor());
    ASSERT_EQ(frames.size(), 1u);
    EXPECT_EQ(frames[0].hotX, 1);
    EXPECT_EQ(frames[0].hotY, 0);
    // The first pixel is opaque red; the mask leaves all four opaque.
    EXPECT_THAT(frames[0].pixels, ElementsAre(0xFFFF0000, 0xFF000000, 0xFF000000, 0xFFFFFFFF));
}

TEST(CursorFile, ReadsTransparency) {
    auto frames = Read(AlphaCursor());
    ASSERT_EQ(frames.size(), 1u);
    // 0x800000FF is blue at about half opacity, and the other pixels are fully transparent.
    EXPECT_THAT(frames[0].pixels, ElementsAre(0, 0, 0x800000FF, 0));
}

TEST(CursorFile, ReadsAnimationsInOrder) {
    std::vector<uint32_t> lengths, lowerLeft;
    for (const auto &frame : Read(AnimatedCursor())) {
        lengths.push_back(frame.milliseconds);
        // The lower left pixel differs between the two images, so it tells which one a frame
        // shows. The first image returns as the third frame.
        lowerLeft.push_back(frame.pixels[2]);
    }
    EXPECT_THAT(lengths, ElementsAre(500, 100, 500));
    EXPECT_THAT(lowerLeft, ElementsAre(0xFF000000, 0x800000FF, 0xFF000000));
}

TEST(CursorFile, RefusesTruncatedFiles) {
    std::string whole = TwoColorCursor();
    // Tries each shorter length, including 0; none may yield a partial frame.
    for (size_t size = 0; size < whole.size(); ++size) EXPECT_TRUE(Read(whole.substr(0, size)).empty()) << size;
}

} // namespace
} // namespace kivo::toolkit
