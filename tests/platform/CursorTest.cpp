#include "platform/Cursor.h"

#include <gmock/gmock.h>

#include <array>

using namespace platform;

static std::vector<uint32_t> s_pixels;

// Replaces SDL's function in this program, to record the image of a cursor.
extern "C" [[gnu::visibility("default")]] void *SDL_CreateRGBSurfaceWithFormatFrom(void *pixels, int width, int height,
                                                                                   int, int, uint32_t) {
    const auto *first = static_cast<const uint32_t *>(pixels);
    s_pixels.assign(first, first + width * height);
    return nullptr;
}

TEST(Cursor, MultipliesColorsByAlpha) {
    CreateCursor(std::array{CursorFrame{.width = 3, .height = 1, .pixels = {0xFFFF8000, 0x80FF8000, 0x00FF8000}}});
    EXPECT_THAT(s_pixels, testing::ElementsAre(0xFFFF8000, 0x80804000, 0)) << "multiplied by their alpha";
}
