/*
 * Checks the pixel formats and the display mode list of an adapter. The format tests compare
 * derived sizes, the lookup by external id, and pitch and data size for plain and block compressed
 * formats. The adapter tests fill a list with AddMode and search it with FindBestMode, which
 * returns an index.
 */
#include "engine/device/AdapterInfoList.h"

#include <gtest/gtest.h>

namespace kivo::device {
namespace {

using Format = PixelFormat;

TEST(DevicePixelFormat, DerivesSizesFromItsChannels) {
    // Bytes are bits / 8 rounded down, so A1 has 0. R5G6B5 fills whole bytes although its channels
    // are not byte aligned.
    struct Case {
        const Format *format;
        const char *name;
        uint32_t bits, bytes, channels;
        bool byteAligned, wholeBytes;
    } cases[] = {
        {Format::UNKNOWN(), "UNKNOWN", 0, 0, 0, true, true},
        {Format::R5G6B5(), "R5G6B5", 16, 2, 3, false, true},
        {Format::D24X4S4(), "D24X4S4", 32, 4, 3, false, true},
        {Format::Get(Format::IdA32B32G32R32F), "A32B32G32R32F", 128, 16, 4, true, true},
        {Format::Get(Format::IdA1), "A1", 1, 0, 1, false, false},
        {Format::Get(Format::IdDXT1), "DXT1", 0, 0, 0, false, false},
    };
    for (const Case &test : cases) {
        EXPECT_STREQ(test.format->name, test.name);
        EXPECT_EQ(test.format->bitsPerPixel, test.bits) << test.name;
        EXPECT_EQ(test.format->bytesPerPixel, test.bytes) << test.name;
        EXPECT_EQ(test.format->channelCount, test.channels) << test.name;
        EXPECT_EQ(test.format->byteAlignedChannels, test.byteAligned) << test.name;
        EXPECT_EQ(test.format->wholeBytes, test.wholeBytes) << test.name;
    }
}

TEST(DevicePixelFormat, ThreeFormatsHaveNoExternalId) {
    // Runs two past the end to check that ids out of range also give UNKNOWN.
    for (uint32_t id = 0; id < Format::kCount + 2; ++id) {
        const bool gap = id == 6 || id == 10 || id == 18 || id >= Format::kCount;
        EXPECT_EQ(Format::FromId(id), Format::Get(gap ? Format::IdUNKNOWN : Format::Id(id))) << id;
    }
}

TEST(DevicePixelFormat, ComputesPitchAndDataSize) {
    // Alignment 2 pads the 9 bytes of an R8G8B8 row to 12, while 0 and 3 leave it. DXT1 stores 4x4
    // blocks of 8 bytes: 5 pixels need 2 blocks, so the pitch is 16. PVRTC takes at least 2 blocks
    // per direction, so 8x8 at 2 bits has 32 bytes instead of 16.
    struct Case {
        Format::Id id;
        uint32_t width, height, alignment, pitch, size;
    } cases[] = {
        {Format::IdA8R8G8B8, 3, 2, 2, 12, 24},     {Format::IdR8G8B8, 3, 2, 2, 12, 24},
        {Format::IdR8G8B8, 1, 1, 1, 4, 4},         {Format::IdR8G8B8, 3, 2, 0, 9, 18},
        {Format::IdR8G8B8, 3, 2, 3, 9, 18},        {Format::IdA1, 9, 1, 0, 2, 2},
        {Format::IdDXT1, 5, 5, 0, 16, 32},         {Format::IdDXT5, 5, 5, 0, 32, 64},
        {Format::IdPVRTC_RGB2, 8, 8, 0, 16, 32},   {Format::IdPVRTC_RGBA2, 64, 32, 0, 64, 512},
        {Format::IdPVRTC_RGBA4, 8, 16, 0, 16, 64}, {Format::IdETC1_RGB8, 4, 4, 0, 8, 8},
    };
    for (const Case &test : cases) {
        const Format &format = *Format::Get(test.id);
        EXPECT_EQ(format.GetPitch(test.width, test.alignment), test.pitch) << format.name;
        EXPECT_EQ(format.GetDataSize(test.width, test.height, test.alignment), test.size) << format.name;
    }
}

TEST(AdapterInfo, MergesModesOfOneSizeAndFormat) {
    AdapterInfo adapter;
    adapter.AddMode({1024, 768, DisplayMode::kWindowed, 60, Format::X8R8G8B8()});
    adapter.AddMode({1024, 768, DisplayMode::kFullScreen, 75, Format::X8R8G8B8()});
    adapter.AddMode({1024, 768, DisplayMode::kFullScreen, 75, Format::R5G6B5()});
    // The windowed and full screen modes share one entry with both flags and the rate of 75; the
    // other format gets its own.
    ASSERT_EQ(adapter.modes.size(), 2u);
    EXPECT_EQ(adapter.modes[0].refreshRate, 75u);
    EXPECT_EQ(adapter.modes[0].flags, 3u);
}

TEST(AdapterInfo, FindsTheModeWithTheNearestArea) {
    AdapterInfo adapter;
    EXPECT_EQ(adapter.FindBestMode({1000, 700}), 0u);
    for (auto [width, height] : {std::pair(800, 600), {1024, 768}, {1280, 1024}})
        adapter.AddMode({uint32_t(width), uint32_t(height), 0, 60, Format::X8R8G8B8()});
    // The area of 700000 is 86432 away from 1024 * 768 and 220000 away from 800 * 600.
    EXPECT_EQ(adapter.FindBestMode({1000, 700}), 1u);
    EXPECT_EQ(adapter.FindBestMode({1280, 1024}), 2u);
    // No mode has this format. The result is 0, the same as for an empty list.
    EXPECT_EQ(adapter.FindBestMode({1280, 1024, 0, 0, Format::R5G6B5()}), 0u);
}

} // namespace
} // namespace kivo::device
